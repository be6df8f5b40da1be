import { expect, it } from 'vitest';
import { createRestockedShop } from '../../testing/restocked-shop';
import { enterStock, openTestTill, sell, stockProduct, units } from '../../testing/selling';
import { closeCashSession } from '../cash/cash-sessions';
import { claimStoreRestock } from './restock-claims';
import { getStoreRestockControl } from './restock-control';
import { completeStoreRestock } from './restock-round';

it('tells a supervisor how a day went, from the shop’s own records', async () => {
  let minute = 0;
  // The clock goes on by a millisecond each time it is read, so that no two things happen at the same time.
  const clock = {
    reading: 0,
    nowISO: () => new Date(Date.UTC(2026, 2, 10, 14, minute, 0, clock.reading++)).toISOString(),
  };
  const shop = await createRestockedShop({ clock });
  const siteId = 'centro';
  await openTestTill(shop);
  await stockProduct(shop, 'cola', 3);
  await stockProduct(shop, 'celular', 1, { trackingMode: 'serial' }, { serialNumbers: ['A1'] });
  await enterStock(shop, 'cola', 20, { locationId: 'almacen' });

  await sell(shop, [units('celular', 1, { serialNumbers: ['A1'] })]);
  minute = 10;
  await sell(shop, [units('cola', 3)]);
  minute = 30;
  const stocker = shop.as('stocker');
  const { claimId } = await claimStoreRestock(shop, { ...stocker, siteId, productId: 'cola', quantity: 3 });
  await completeStoreRestock(shop, { ...stocker, siteId, lines: [{ productId: 'cola', quantity: 3, claimId }] });
  minute = 50;
  await sell(shop, [units('cola', 5)]);
  await closeCashSession(shop, { ...shop.as('cashier'), sessionId: 'shift', countedAmount: 0 });

  const ask = (hasta: string, role: 'cashier' | 'supervisor' = 'supervisor') =>
    getStoreRestockControl(shop, { actor: shop.actor(role), siteId, desde: '2026-03-10T05:00:00.000Z', hasta });
  const report = await ask('2026-03-11T05:00:00.000Z');
  expect(report).toMatchObject({
    zona: 'America/Lima',
    minutos: { outOfStockMinutes: 5, normalMinutes: 15 },
    // The shelf is empty from minute 10 to 30, and again since the last sale. 8 units are sold in 50 minutes, at S/ 10
    // each.
    faltantes: [{ productId: 'cola', minConStock: 20, veces: 2 }],
    trabajadores: [
      { workerId: 'stocker', repuso: 1, unidades: 3, atrasadas: 1, sinMarcar: 1, empezarPromMin: 20 },
      { workerId: 'cashier', cierres: 1, cierresSinReponer: 1 },
    ],
    dias: [{ dia: '2026-03-10', noMarcadas: 1, unidadesNoMarcadas: 2, reposicionesDeCierre: 0 }],
    turnos: [{ sessionId: 'shift', responsable: 'cashier', alCierre: { productos: 1, unidades: 5 } }],
    agotadosConStockAhora: 1,
  });
  expect(report.resumen.ventaPerdida).toBeCloseTo(20 * (8 / 50) * 10, 1);

  await expect(ask('2026-03-11T05:00:00.000Z', 'cashier')).rejects.toMatchObject({ code: 'insufficient_permissions' });
  await expect(ask('2026-03-10T05:00:00.000Z')).rejects.toThrow('El período del control no es válido.');
});
