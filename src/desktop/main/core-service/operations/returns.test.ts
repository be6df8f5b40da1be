import { afterEach, beforeEach, expect, it } from 'vitest';
import { aProduct } from '../../../../core/testing/records';
import { units } from '../../../../core/testing/selling';
import { type LoneTill, openLoneTill } from '../../testing/lone-till';
import type { CoreService } from '../core-service';
import { cash } from './cash';
import { inventory } from './inventory';
import { places } from './places';
import { reports } from './reports';
import { returns } from './returns';
import { sales } from './sales';

let till: LoneTill;
let service: CoreService;
beforeEach(async () => {
  till = await openLoneTill();
  ({ service } = till);
});
afterEach(() => till.close());

it('the window finds a sale and its return in its lists and reports', async () => {
  const { locationId } = await places(service).createLocation({ code: 'T', name: 'Tienda', type: 'store' });
  await service.requireContext().readModelStore.saveProduct(aProduct('arroz', { tenantId: service.tenantId }));
  const { recordStockEntry, recordStockExit, traceOrigin } = inventory(service);
  // Goods always come in at the terminal's own location, whatever the window says.
  const entry = { productId: 'arroz', quantity: 10, unitCost: 1, locationId: 'elsewhere' };
  expect(await recordStockEntry(entry)).toMatchObject({ locationId, quantity: 10 });
  expect(await recordStockExit({ productId: 'arroz', quantity: 1, exitType: 'merma' })).toMatchObject({ quantity: 9 });
  expect(await traceOrigin('arroz')).toMatchObject({ purchaseId: '', entrada: { sourceType: 'manual_adjustment' } });

  await cash(service).openCashSession({ openingAmount: 0 });
  const { saleId, totals } = await sales(service).createSale({ items: [units('arroz', 4)] });
  await sales(service).addPayment({ saleId, payment: { methodCode: 'cash', amount: totals.total } });
  const { devolverVenta, listReturns, listSales, getReturnsReport } = returns(service);
  const lines = [{ saleLineIndex: 0, quantity: 1 }];
  const answer = await devolverVenta({ saleId, lines, refunds: [{ methodCode: 'cash', amount: 10 }] });
  expect(answer).toEqual({ documentNumber: 'NC-00-000001', storeCreditVoucher: undefined });

  expect(await listSales()).toMatchObject([{ saleId, returned: 'partial', terminalName: 'terminal-01' }]);
  expect(await listReturns()).toMatchObject([{ originalSaleId: saleId, total: 10 }]);
  expect((await getReturnsReport()).totals).toMatchObject({ returns: 1, creditTotal: 10 });
  expect((await reports(service).getProfitability()).summary).toMatchObject({ revenueGross: 30, cost: 3 });
});
