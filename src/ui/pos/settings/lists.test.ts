import { expect, it } from 'vitest';
import { DEFAULT_PAYMENT_METHODS } from '../../../core/domain/sales/payment-methods';
import type { EmissionPoint, NavAccess } from '../../../core/types/tenant-config';
import { changedFields } from '../../composables/changed-fields';
import { defaultLevels, editedAccess, levelForCashier, levelForSupervisor } from './access-matrix';
import { editedEmission, emissionDraft, newPoint, type PointRow, seriesOptions } from './emission-draft';
import { editedMethods, type MethodRow, methodsDraft, newMethod } from './payment-draft';

const edit = <Draft extends object>(before: Draft, draft: Draft, now = before) => ({
  before,
  draft,
  now,
  changes: changedFields(before, draft),
});

it('sends the whole list of payment methods, with clean codes, names and limits', () => {
  const before = methodsDraft({ paymentMethods: DEFAULT_PAYMENT_METHODS });
  const save = (...methods: MethodRow[]) => editedMethods(edit(before, { methods }));
  expect(save(...before.methods)).toEqual(DEFAULT_PAYMENT_METHODS);
  const [cash, ...others] = before.methods;
  if (!cash) throw new Error('Every shop takes cash.');
  const plin = { ...newMethod(), code: ' plin ', label: ' Plin ', movementLimit: -1 };
  const saved = save({ ...cash, movementLimit: 0 }, ...others, plin);
  expect(saved[0]).toEqual({ ...DEFAULT_PAYMENT_METHODS[0], movementLimit: 0 });
  expect(saved.at(-1)).toMatchObject({ code: 'plin', label: 'Plin' });
  expect(saved.at(-1)).not.toHaveProperty('movementLimit');
  expect(saved.at(-1)).not.toHaveProperty('isNew');
  const twice = () => save(cash, { ...newMethod(), code: 'CASH' });
  expect(twice).toThrow(expect.objectContaining({ field: 'code', row: 1 }));
});

it('stores only the modules whose access differs from the program’s default', () => {
  const before = { levels: defaultLevels() };
  const save = (levels: NavAccess, now = before) =>
    editedAccess(edit(before, { levels: { ...before.levels, ...levels } }, now));
  expect(save({})).toBeNull();
  expect(save({ venta: levelForCashier({ access: 'all' }, false) })).toEqual({ venta: 'manage' });
  expect(save({ recepciones: levelForCashier({ access: 'receiver' }, false) })).toBeNull();
  expect(levelForSupervisor({ access: 'receiver' }, true)).toBe('receiver');
  const now = { levels: { ...before.levels, clientes: 'manage' as const } };
  expect(save({ configuracion: levelForSupervisor({ access: 'manage' }, false) }, now)).toEqual({
    clientes: 'manage',
    configuracion: 'admin',
  });
});

const points: EmissionPoint[] = [
  { series: 1, label: 'Caja', terminalId: 't1', fiscalSeries: { boleta: 'B001' } },
  { series: 4, label: 'Mostrador' },
];

it('sends only changed emission points, and a refusal names its field', () => {
  const before = emissionDraft({ emissionPoints: points });
  const [caja, mostrador] = before.points;
  if (!caja || !mostrador) throw new Error('There are two points.');
  const save = (rows: PointRow[], customerDocThreshold: number | '' = 700) =>
    editedEmission(edit(before, { points: rows, customerDocThreshold }));
  expect(save(before.points, '')).toEqual({ customerDocThreshold: 0 });
  expect(save([])).toEqual({ emissionPoints: null });
  expect(save([caja, { ...mostrador, factura: 'f001' }])).toEqual({
    emissionPoints: [points[0], { ...points[1], fiscalSeries: { factura: 'F001' } }],
  });
  expect(() => save([caja, { ...mostrador, boleta: 'b001' }])).toThrow(
    expect.objectContaining({
      field: 'boleta',
      row: 1,
      message: 'La serie fiscal B001 está en dos cajas a la vez: cada una necesita la suya.',
    }),
  );
  expect(newPoint(before.points, [{ series: 6 }]).series).toBe(7);
});

it('names the point that already uses a declared series', () => {
  const { points: rows } = emissionDraft({
    emissionPoints: [...points, { series: 5, label: '', fiscalSeries: { ncBoleta: 'BC01' } }],
  });
  const own = rows[1];
  if (!own) throw new Error('There are three points.');
  const declared = ['B001', 'BC01', 'B002'].map((serie) => ({ serie, tipo: 'boleta', ultimoNumero: 0 }));
  expect(seriesOptions(declared, rows, own).map(({ label }) => label)).toEqual([
    '— sin serie —',
    'B001 · ya es de Caja',
    'BC01 · ya es de serie 05',
    'B002',
  ]);
});
