import { gunzipSync } from 'node:zlib';
import shapes from 'virtual:request-shapes';
import { afterAll, beforeAll, expect, it, vi } from 'vitest';
import { OPERATIONS, type OperationName } from '../../../core/types/operations';
import { PackedAnswer, packAnswer } from '../../shell/packed-answer';
import { makeBusyCompany, recordsFor } from '../testing/busy-company';
import { type LoneTill, openLoneTill } from '../testing/lone-till';
import { usualValue } from '../testing/requests';
import type { HeavyOperation } from './forms';
import { coreOperations } from './operations';

/** The answers of these lists are kept until something changes them. */
const KEPT = [
  ...(['listCustomerBalances', 'listCustomerAging', 'listSupplierBalances', 'listSupplierAging'] as const),
  ...(['listPurchases', 'listSupplierInvoices'] as const),
] satisfies OperationName[];

let till: LoneTill;

beforeAll(async () => {
  for (const method of ['log', 'error'] as const) vi.spyOn(console, method).mockReturnValue();
  till = await openLoneTill();
  till.service.currentRole = 'admin';
});
afterAll(() => till.close());

const unpacked = (pieces: readonly Uint8Array[]) => pieces.map((piece) => gunzipSync(piece).toString());

type Operations = Record<OperationName, HeavyOperation<unknown[], unknown>>;

async function compare(operations: Operations, after: string) {
  for (const list of KEPT) {
    const kept = await operations[list].packed();
    const fresh = await packAnswer(await operations[list]());
    expect(kept instanceof PackedAnswer && unpacked(kept.pieces), `${list} after ${after}`).toEqual(unpacked(fresh));
  }
}

it('after every operation the kept lists are the same as new ones', async () => {
  const { service } = till;
  const operations = coreOperations(service) as unknown as Operations;
  const core = coreOperations(service);
  const known = await makeBusyCompany(core, 'bodega');
  // A customer whose debt changes only by a sale.
  if (!(await core.findOpenCashSession())) await core.openCashSession({ openingAmount: 0 });
  const { customerId } = await core.createCustomer({ code: 'CREDITO', name: 'Fía Rosa' });
  const line = { productId: 'servicio', sku: '', name: 'Reparto', quantity: 1, unitPrice: 10, taxRate: 0.18 };
  const items = [{ ...line, unitCode: 'ZZ', kind: 'service' as const }];
  const { saleId, totals } = await core.createSale({ items, customerId });
  await compare(operations, 'createSale');
  await core.addPayment({ saleId, payment: { methodCode: 'credit', amount: totals.total } });
  await compare(operations, 'addPayment');
  expect(await core.listCustomerBalances()).toContainEqual(expect.objectContaining({ customerId, balance: 10 }));

  for (const name of Object.keys(OPERATIONS) as OperationName[]) {
    // This one opens another company, which has other lists.
    if (name === 'setWorkspace') continue;
    const request = Object.entries(shapes[name]).map(([argument, shape]) =>
      usualValue(shape, argument, recordsFor(name, known)),
    );
    const asked = { ...service };
    await operations[name](...request).catch(() => undefined);
    Object.assign(service, { activeWorker: asked.activeWorker, currentRole: 'admin' });
    await compare(operations, name);
  }
});
