import { expect, it } from 'vitest';
import type { CashLedgerEntry, CashMovement } from '../../types/cash';
import {
  ENVASES_DE_EJEMPLO,
  envaseDelMovimiento,
  envasesDelTurno,
  envasesEnLaCalle,
  montoDelEnvase,
  sanearTiposDeEnvase,
  tiposDeEnvase,
} from './containers';

it('offers example types until the shop has a list of its own, even an empty one', () => {
  expect(tiposDeEnvase(null)).toEqual(ENVASES_DE_EJEMPLO);
  expect(tiposDeEnvase({ containerTypes: [] })).toEqual([]);
});

it('gives every entered type a code of its own', () => {
  const entered = [
    { label: 'Gaseosa chica', deposit: 0.5 },
    { label: ' Gaseosa chica ', deposit: 0.504, active: false },
    { label: 'Gaseosa chica', deposit: 1 },
    { label: 'Ñandú 1L', deposit: 1 },
    { label: '¡!', deposit: 1 },
    { label: ' ', deposit: 0 },
  ];
  expect(sanearTiposDeEnvase(entered).map(({ code, deposit, active }) => [code, deposit, active])).toEqual([
    ['gaseosa-chica', 0.5, true],
    ['gaseosa-chica-2', 0.5, false],
    ['gaseosa-chica-2-2', 1, true],
    ['nandu-1l', 1, true],
    ['envase', 1, true],
  ]);
  // Two people added the same type at the same time. Customers already hold containers of the one that was saved, so
  // that one keeps its code.
  const added = { label: 'Cerveza', deposit: 1 };
  const types = sanearTiposDeEnvase([added, { ...added, code: 'cerveza' }]);
  expect(types.map(({ code }) => code)).toEqual(['cerveza-2', 'cerveza']);
  expect(() => sanearTiposDeEnvase([{ label: 'Cerveza', deposit: 0.004 }])).toThrow(
    'La garantía de «Cerveza» tiene que ser mayor a cero.',
  );
});

it('takes whole containers of a known type', () => {
  const choose = (code: string, quantity: unknown) =>
    envaseDelMovimiento(ENVASES_DE_EJEMPLO, { code, quantity: quantity as number });
  const bottles = choose('gaseosa-chica', '3');
  expect(bottles).toEqual({ code: 'gaseosa-chica', label: 'Gaseosa chica', quantity: 3, deposit: 0.5 });
  expect(montoDelEnvase(bottles)).toBe(1.5);
  expect(() => choose('barril', 1)).toThrow('Elige el tipo de envase.');
  for (const quantity of [2.5, 0, -1]) expect(() => choose('cerveza', quantity)).toThrow('número entero');
});

it('counts what customers hold at the deposit that each paid', () => {
  const moved = (type: 'in' | 'out', quantity: number, deposit: number, code = 'cerveza') => ({
    type,
    amount: quantity * deposit,
    concept: 'envases' as const,
    envase: { code, label: code, quantity, deposit },
  });
  const movements = [moved('in', 5, 1), moved('out', 2, 1), moved('in', 2, 0.5), moved('in', 1, 3, 'sifon')];
  expect(envasesEnLaCalle(movements as CashMovement[], ENVASES_DE_EJEMPLO)).toEqual([
    { code: 'cerveza', label: 'Cerveza', salieron: 7, volvieron: 2, enLaCalle: 5, garantia: 4 },
    { code: 'sifon', label: 'sifon', salieron: 1, volvieron: 0, enLaCalle: 1, garantia: 3 },
  ]);
  const ledger = movements.map((movement) => ({ ...movement, kind: movement.type === 'in' ? 'cash_in' : 'cash_out' }));
  expect(envasesDelTurno(ledger as unknown as CashLedgerEntry[])).toEqual([
    { code: 'cerveza', label: 'cerveza', salieron: 7, volvieron: 2, neto: 4 },
    { code: 'sifon', label: 'sifon', salieron: 1, volvieron: 0, neto: 3 },
  ]);
});
