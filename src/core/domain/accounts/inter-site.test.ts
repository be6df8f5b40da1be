import { expect, it } from 'vitest';
import { aMovement } from '../../testing/records';
import type { InterSitePairRow, InterSiteSettlement } from '../../types/inter-site';
import type { LocationReadModel, LocationType } from '../../types/locations';
import type { StockMovementReadModel } from '../../types/stock';
import { cuentaEntreLocales, posicionPorLocal, trasladosEntreLocales } from './inter-site';

const location = (locationId: string, siteId?: string, type: LocationType = 'store'): LocationReadModel => ({
  tenantId: 'shop',
  locationId,
  code: locationId,
  name: locationId,
  type,
  active: true,
  createdAt: '',
  updatedAt: '',
  siteId,
});
const ubicaciones = [
  location('almacen', 'norte'),
  location('tienda', 'norte'),
  location('sur'),
  location('transito', undefined, 'transit'),
];

type Step = [sourceType: 'transfer_out' | 'transfer_in' | 'merma', at: string, quantity: number, unitCost?: number];
const valued = (...steps: Step[]) =>
  trasladosEntreLocales({
    ubicaciones,
    movimientos: steps.map(([sourceType, locationId, quantity, unitCost], index): StockMovementReadModel => {
      const createdAt = `2026-01-05T10:00:0${index}.000Z`;
      return aMovement(`m${index}`, { sourceType, locationId, quantity, unitCost, createdAt, sourceId: 't' });
    }),
  });

it.each<[string, Step[], object[]]>([
  [
    'at once',
    [
      ['transfer_out', 'almacen', 10, 2.5],
      ['transfer_in', 'sur', 10, 2.5],
    ],
    [{ desde: 'norte', hacia: 'sur', enviado: 25, recibido: 25, enCamino: 0 }],
  ],
  [
    'within a site',
    [
      ['transfer_out', 'almacen', 10, 2.5],
      ['transfer_in', 'tienda', 10, 2.5],
    ],
    [],
  ],
  [
    'without cost',
    [
      ['transfer_out', 'almacen', 10],
      ['transfer_in', 'sur', 10],
    ],
    [{ enviado: 0, recibido: 0, enCamino: 0 }],
  ],
  [
    'with an exit whose mean cost was rounded up',
    [
      ['transfer_out', 'almacen', 1000, 1.8892],
      ['transfer_in', 'sur', 300, 1.1114],
      ['transfer_in', 'sur', 700, 2.2225],
    ],
    [{ enviado: 1889.2, recibido: 1889.17, enCamino: 0 }],
  ],
  ['as a write-off of the shop floor', [['merma', 'tienda', 3, 2]], []],
])('values goods that moved %s', (_, steps, rows) => {
  expect(valued(...steps)).toMatchObject(rows);
});

const settlement = (date: string, amount: number): InterSiteSettlement => ({
  tenantId: 'shop',
  settlementId: date,
  number: date,
  fromSiteId: 'sur',
  toSiteId: 'norte',
  amount,
  method: 'efectivo',
  date,
  createdBy: 'admin',
  createdAt: date,
  status: 'active',
});

it('balances are over all time, the other figures only over the period', () => {
  const [pair] = cuentaEntreLocales({
    traslados: valued(['transfer_out', 'almacen', 10, 2.5], ['transfer_in', 'sur', 10, 2.5]),
    compensaciones: [settlement('2026-01-31', 5), settlement('2026-02-01', 4)],
    nombres: new Map([['norte', 'Zona norte']]),
    periodo: { desde: '2026-01-06T00:00:00.000Z', hasta: '2026-02-01T00:00:00.000Z' },
  });
  expect(pair).toMatchObject({ sitioA: 'sur', nombreB: 'Zona norte', saldo: -16, detalle: [], compensadoEnPeriodo: 5 });
  expect(pair?.bHaciaA.recibido).toBe(0);
});

it('each site has its sums with all the others; the site that is owed most comes first', () => {
  const pair = (sitioA: string, sitioB: string, saldo: number) =>
    ({ sitioA, sitioB, nombreA: sitioA, nombreB: sitioB, saldo }) as InterSitePairRow;
  const positions = posicionPorLocal([pair('A', 'B', 30), pair('A', 'C', -10)]);
  expect(positions.map(({ siteId, leDeben, debe, neto }) => [siteId, leDeben, debe, neto])).toEqual([
    ['A', 30, 10, 20],
    ['C', 10, 0, 10],
    ['B', 0, 30, -30],
  ]);
});
