import { expect, test } from 'vitest';
import type { SaleReceipt, SaleReceiptLine } from '../../../../core/types/receipts';
import { aReceiptLine, aSaleReceipt } from '../testing';
import { awaitsFiscalNumber, canReturn, canVoid, effectsOfVoiding } from './receipt-rules';

const sold = '2026-03-01T15:00:00.000Z';
const after = (days: number) => Date.parse(sold) + days * 86_400_000;
const boleta: SaleReceipt['fiscal'] = {
  tipo: 'boleta',
  serie: 'B001',
  numero: '1',
  status: 'accepted',
  emittedAt: sold,
};
const sale = (fields: Partial<SaleReceipt> = {}) => aSaleReceipt({ date: sold, ...fields });
const line = (fields: Partial<SaleReceiptLine>) => aReceiptLine({ quantity: 2, ...fields });

test('what is left of a sale can be returned within the time limit, and later by an administrator', () => {
  const partly = sale({ lines: [line({ returnedQuantity: 2 }), line({ returnedQuantity: 1 })] });
  expect(canReturn(partly, 30, false, after(30))).toBe(true);
  expect(canReturn(partly, 30, false, after(30.1))).toBe(false);
  expect(canReturn(partly, 30, true, after(300))).toBe(true);
  expect(canReturn(partly, 0, false, after(300))).toBe(true);
  expect(canReturn(sale({ lines: [line({ returnedQuantity: 2 })] }), 30, true, after(1))).toBe(false);
  expect(canReturn(sale({ status: 'open' }), 30, true, after(1))).toBe(false);
});

test('a sale with a factura, or of which something was returned, can’t be voided', () => {
  expect(canVoid(sale({ fiscal: boleta }), true)).toBe(true);
  expect(canVoid(sale({ fiscal: boleta }), false)).toBe(false);
  expect(canVoid(sale({ fiscal: { ...boleta, tipo: 'factura' } }), true)).toBe(false);
  expect(canVoid(sale({ lines: [line({ returnedQuantity: 1 })] }), true)).toBe(false);
});

test('voiding promises only what it will undo', () => {
  const payments = [{ methodCode: 'store_credit', amount: 5, paymentIndex: 0 }];
  expect(effectsOfVoiding(sale(), false)).toBe('');
  expect(effectsOfVoiding(sale(), true)).toBe(': repone el stock');
  expect(effectsOfVoiding(sale({ fiscal: boleta, payments }), true)).toBe(
    ': repone el stock, se pedirá la BAJA de la boleta ante SUNAT y el saldo a favor usado vuelve a su dueño',
  );
});

test('voiding a sale that two tills charged names the boletas of both', () => {
  const [fiscal, other] = ['B001', 'B002'].map((serie) => ({ ...boleta, serie, numero: '7' }));
  expect(effectsOfVoiding(sale({ fiscal, otherFiscal: other && [other] }), false)).toBe(
    ': se pedirá la BAJA de las boletas B001-00000007 y B002-00000007 ante SUNAT',
  );
});

test('a sale waits an hour for its number if there is a biller to give it one', () => {
  const minutes = (count: number) => Date.parse(sold) + count * 60_000;
  expect(awaitsFiscalNumber(sale(), true, minutes(59))).toBe(true);
  expect(awaitsFiscalNumber(sale(), true, minutes(60))).toBe(false);
  expect(awaitsFiscalNumber(sale(), null, minutes(1))).toBe(false);
  expect(awaitsFiscalNumber(sale({ fiscal: boleta }), true, minutes(1))).toBe(false);
  expect(awaitsFiscalNumber(sale({ fiscalOptOut: true }), true, minutes(1))).toBe(false);
  expect(awaitsFiscalNumber(sale({ status: 'open' }), true, minutes(1))).toBe(false);
});
