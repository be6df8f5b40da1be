import { expect, it } from 'vitest';
import type { RestockControlInput } from '../../types/restock-control';
import type { ShopFloorChange } from '../../types/store-restock';
import { computeRestockControl } from './restock-control';

/** A time of 10 March 2026 in Lima. */
const at = (time: string) => new Date(`2026-03-10T${time}:00.000-05:00`).toISOString();
const change = (time: string, productId: string, delta: number): ShopFloorChange => ({
  at: at(time),
  productId,
  delta,
  tipo: delta < 0 ? 'venta' : 'entrada',
});

/** Leche runs out at 10:00 and comes back at 10:30; pan is refilled soon after a sale. Open from 9:00 to 13:00. */
const day = (changes: Partial<RestockControlInput> = {}): RestockControlInput => ({
  desde: at('00:00'),
  hasta: '2026-03-11T05:00:00.000Z',
  ahora: '2026-03-12T15:00:00.000Z',
  zona: 'America/Lima',
  minutos: { outOfStockMinutes: 5, normalMinutes: 15 },
  productos: ['leche', 'pan'],
  tiendaHoy: new Map([
    ['leche', 4],
    ['pan', 5],
  ]),
  almacenHoy: new Map([['leche', 5]]),
  movTienda: [
    change('09:00', 'leche', -1),
    change('09:10', 'pan', -1),
    change('09:30', 'pan', 1),
    change('10:00', 'leche', -2),
    change('10:30', 'leche', 5),
    change('13:00', 'leche', -1),
  ],
  movAlmacen: [change('10:30', 'leche', -5)],
  claims: [],
  traslados: [],
  capacidades: new Map([
    ['leche', { capacity: 5, basis: 'foto' }],
    ['pan', { capacity: 5, basis: 'foto' }],
  ]),
  precios: new Map([['leche', 2]]),
  ...changes,
});

it('counts the opening time without a product and what it would have sold', () => {
  const report = computeRestockControl(day());
  // 4 units in 240 minutes: half a unit in 30.
  expect(report.faltantes).toEqual([
    { productId: 'leche', minConStock: 30, minSinStock: 0, veces: 1, ventaPerdida: 1, ventaPerdidaSinStock: 0 },
  ]);
  expect(report.resumen).toMatchObject({ ventaPerdida: 1, disponibilidad: 1 - 30 / 480 });
  expect(report.dias).toMatchObject([{ dia: '2026-03-10', agotadoConStockMin: 30, productosAgotadosConStock: 1 }]);
  expect(report.agotadosConStockAhora).toBe(0);
});

it('counts separately what the warehouses lacked too', () => {
  const { faltantes } = computeRestockControl(day({ almacenHoy: new Map(), movAlmacen: [] }));
  expect(faltantes).toMatchObject([{ minConStock: 0, minSinStock: 30, veces: 0, ventaPerdidaSinStock: 1 }]);
});

it('counts restocks in time and late ones for each worker', () => {
  const claim = { closedAt: at('10:30'), status: 'done' as const };
  const report = computeRestockControl(
    day({
      claims: [
        { ...claim, claimId: '1', productId: 'leche', claimedBy: 'ana', claimedAt: at('10:06'), quantity: 5 },
        { ...claim, claimId: '2', productId: 'pan', claimedBy: 'beto', claimedAt: at('09:24'), quantity: 1 },
        { claimId: '3', productId: 'pan', claimedBy: 'beto', claimedAt: at('11:00'), status: 'released', quantity: 1 },
      ],
      traslados: [
        { at: at('10:30'), kind: 'marked', conLoLlevo: true, unidades: 5 },
        { at: at('12:00'), kind: 'unmarked', conLoLlevo: false, unidades: 2 },
        { at: at('21:30'), kind: 'marked', conLoLlevo: false, unidades: 7 },
      ],
      // Leche has to be refilled only when one unit or less is left. That was at 10:00, six minutes before Ana took it.
      puntoDeReposicion: new Map([['leche', 1]]),
    }),
  );
  expect(report.trabajadores).toEqual([
    expect.objectContaining({ workerId: 'ana', repuso: 1, atrasadas: 1, sinMarcar: 1, empezarPromMin: 6 }),
    expect.objectContaining({ workerId: 'beto', repuso: 1, atrasadas: 0, soltadas: 1, empezarPeorMin: 14 }),
  ]);
  expect(report.resumen).toMatchObject({ reposiciones: 2, aTiempo: 1 });
  expect(report.dias).toMatchObject([
    { noMarcadas: 1, unidadesNoMarcadas: 2, reposicionesDeCierre: 1, unidadesDeCierre: 7 },
  ]);
});

it('counts what a closed shift left undone; an open shift counts up to now', () => {
  const report = computeRestockControl(
    day({
      ahora: at('13:00'),
      turnos: [
        { sessionId: 'morning', openedAt: at('08:00'), openedBy: 'ana', closedAt: at('10:20'), closedBy: 'beto' },
        { sessionId: 'noon', openedAt: at('10:20'), openedBy: 'ana' },
      ],
    }),
  );
  expect(report.turnos).toMatchObject([
    { sessionId: 'noon', responsable: 'ana', agotadoConStockMin: 10 },
    { sessionId: 'morning', responsable: 'beto', agotadoConStockMin: 20, alCierre: { productos: 1, unidades: 5 } },
  ]);
  expect(report.turnos[0]).not.toHaveProperty('alCierre');
  expect(report.trabajadores).toMatchObject([{ workerId: 'beto', cierres: 1, cierresSinReponer: 1 }]);
});

it('a period without sales has no opening time', () => {
  const { faltantes, resumen, dias } = computeRestockControl(day({ movTienda: [], tiendaHoy: new Map() }));
  expect([faltantes, dias]).toEqual([[], []]);
  expect(resumen).not.toHaveProperty('disponibilidad');
});
