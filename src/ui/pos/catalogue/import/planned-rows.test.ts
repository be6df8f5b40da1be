import { expect, it } from 'vitest';
import { planImport } from '../../../../core/domain/catalogue/import-planning';
import { packRows, unpackRows } from './planned-rows';

it('planned rows are handed over as they are, one by one or all in their order', async () => {
  const records = [
    { Nombre: 'Piña «Golden» ½ kg', Precio: '4,50' },
    { Nombre: 'Té\n"verde"', Precio: 'gratis' },
    { Unidad: 'caja', Factor: 12, Precio: 40 },
  ];
  const { rows } = planImport(
    { records, titles: ['Nombre', 'Unidad', 'Factor', 'Precio'] },
    {
      attributeDefs: [],
      categories: [],
      existingBySku: new Map(),
      updateExisting: true,
      costsIncludeIgv: true,
      igvCredit: true,
      nameTemplate: [],
    },
  );
  const received = unpackRows(await packRows(rows));
  expect(received.positions.map(received.at)).toEqual(rows);
  const inOrder = [];
  for await (const row of received) inOrder.push(row);
  expect(inOrder).toEqual(rows);
});
