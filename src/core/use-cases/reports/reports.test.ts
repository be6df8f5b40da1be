import { beforeEach, expect, it } from 'vitest';
import { aReturnedLine, aSale, aSaleReturn } from '../../testing/records';
import { stockProduct } from '../../testing/selling';
import { createTestShop, type TestShop } from '../../testing/shop';
import { getComprobantesReport } from './fiscal-report';
import { getProfitability } from './profitability';

const january = { from: '2026-01-01T05:00:00.000Z', to: '2026-02-01T05:00:00.000Z' };

let shop: TestShop;
beforeEach(async () => {
  shop = await createTestShop();
  const { saveCategory, saveSale, saveSaleReturn } = shop.readModelStore;
  await saveCategory({
    tenantId: 'shop',
    categoryId: 'lacteos',
    code: 'LACTEOS',
    name: 'Lácteos',
    active: true,
    createdAt: '',
    updatedAt: '',
  });
  await stockProduct(shop, 'leche', 0, { categoryId: 'lacteos' });
  const boleta = { tipo: 'boleta', serie: 'B001', status: 'pending' } as const;
  // Laid away in November, paid and numbered in January.
  const fiscal = { ...boleta, numero: '9', emittedAt: '2026-01-10T10:00:00.000Z' };
  await saveSale(aSale('layaway', { createdAt: '2025-11-05T10:00:00.000Z', fiscal }));
  await saveSale(aSale('autumn', { createdAt: '2025-10-05T10:00:00.000Z', customerSnapshot: { name: 'Ana' } }));
  await saveSale(aSale('now', { createdAt: '2026-01-20T10:00:00.000Z' }));
  await saveSale(aSale('december', { createdAt: '2025-12-20T10:00:00.000Z' }));
  await saveSaleReturn(
    aSaleReturn('return', {
      originalSaleId: 'autumn',
      createdAt: '2026-01-15T10:00:00.000Z',
      fiscal: { ...boleta, tipo: 'nota_credito', numero: '4', emittedAt: '2026-01-15T10:00:00.000Z' },
      items: [aReturnedLine('leche', { quantity: 0.5, baseQuantity: 0.5, lineSubtotal: 0.84, lineTotal: 1 })],
    }),
  );
});

it('the profit of a period uses its sales, the period before and the original sales of its returns', async () => {
  const { rows, summary, bySite } = await getProfitability(shop, 'shop', january);
  expect(rows).toMatchObject([{ productId: 'leche', category: 'Lácteos', unitsSold: 0.5, revenue: 0.85 }]);
  expect(summary).toMatchObject({ saleCount: 1, prev: { saleCount: 1, revenue: 1.69 } });
  expect(bySite).toMatchObject([{ siteId: 'tienda' }]);
  expect((await getProfitability(shop, 'shop')).summary.saleCount).toBe(4);
});

it('a product has its name even if a late cost comes before its sales, and the day’s regime counts', async () => {
  const at = (day: string) => `2026-01-${day}T10:00:00.000Z`;
  const regime = (taxRegime: string, day: string) => ({
    tenantId: 'shop',
    eventId: day,
    idempotencyKey: day,
    aggregateId: 'shop',
    aggregateType: 'tenant',
    type: 'TenantConfigUpdated',
    payload: { taxRegime },
    deviceTs: at(day),
    actorId: '',
    terminalId: '',
    schemaVersion: '1',
  });
  await shop.eventStore.append([regime('rus', '05'), regime('general', '25')]);
  const freight = { varianceId: 'late', movementId: '', sourceType: 'revaluation', sourceId: '', quantity: 1 } as const;
  const costs = { standardUnitCost: 0, actualUnitCost: 1, varianceAmount: 1, createdBy: '', createdAt: at('02') };
  const place = { tenantId: 'shop', productId: 'leche', locationId: 'tienda' };
  await shop.readModelStore.saveCostVariance({ ...freight, ...costs, ...place });
  const { rows } = await getProfitability(shop, 'shop', january);
  // A litre sold with IGV, less the return of half an older one without.
  expect(rows).toMatchObject([{ name: 'leche', sku: 'LECHE', revenue: 1.16, costAdjustment: 1 }]);
  const regimes = await Promise.all([at('20'), at('30')].map((to) => getProfitability(shop, 'shop', { to })));
  expect(regimes.map(({ igvCredit }) => igvCredit)).toEqual([false, true]);
});

it('the fiscal report finds documents of older sales', async () => {
  const { filas } = await getComprobantesReport(shop, 'shop', january);
  expect(filas.map((row) => [row.tipo, row.saleId, row.cliente])).toEqual([
    ['sin_numero', 'now', undefined],
    ['nota_credito', 'autumn', 'Ana'],
    ['boleta', 'layaway', undefined],
  ]);
  expect((await getComprobantesReport(shop, 'shop')).filas).toHaveLength(5);
});
