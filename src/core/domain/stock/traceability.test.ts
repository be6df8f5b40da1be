import { describe, expect, it } from 'vitest';
import type { InventoryLayerReadModel, StockMovementReadModel } from '../../types/stock';
import { listarSeries, seriesYaEnStock, whereIsSerial } from './serials';
import {
  entradaDeUnidad,
  historiaDeUnidad,
  mapaDeDocumentos,
  rastrearCompraDeOrigen,
  rastreoDeDocumento,
} from './traceability';

type Step = Partial<StockMovementReadModel> & Pick<StockMovementReadModel, 'type' | 'sourceType' | 'sourceId'>;

/** Movements in the order of time, as the store lists them: newest first. */
const history = (...steps: Step[]) =>
  steps
    .map(
      (step, index): StockMovementReadModel => ({
        tenantId: 'shop',
        movementId: `m${index + 1}`,
        productId: 'p',
        locationId: 'tienda',
        ownership: 'owned',
        quantity: 1,
        createdAt: `2026-01-${String(index + 10)}`,
        effectiveAt: `2026-01-${String(index + 10)}`,
        createdBy: 'u',
        ...step,
      }),
    )
    .reverse();
const bought = (sourceId: string, ...serialNumbers: string[]): Step => ({
  type: 'in',
  sourceType: 'purchase',
  sourceId,
  serialNumbers,
});
const layer = (fields: Partial<InventoryLayerReadModel>) =>
  ({ productId: 'p', locationId: 'tienda', remainingQuantity: 1, ...fields }) as InventoryLayerReadModel;

describe('serials', () => {
  it('are compared without regard to case, and returned as they were written', () => {
    const layers = [
      layer({ serialNumbers: ['gone'], remainingQuantity: 0 }),
      layer({ serialNumbers: ['x1'], productId: 'other' }),
      layer({ serialNumbers: [' ab1 ', 'ab2'], locationId: 'almacen' }),
    ];
    expect(seriesYaEnStock(layers, 'p', ['AB2', 'Ab1', 'gone', 'x1'])).toEqual(['Ab1', 'AB2']);
    expect(whereIsSerial(layers, 'AB1')).toEqual({ productId: 'p', locationId: 'almacen', serialNumber: ' ab1 ' });
    expect(whereIsSerial(layers, 'AB1', 'tienda')).toBeNull();
    expect(whereIsSerial(layers, ' ')).toBeNull();
  });

  it('are listed with how they came and where they are', () => {
    const rows = listarSeries(
      history(
        bought('c1', 'A'),
        { type: 'out', sourceType: 'sale', sourceId: 'v1', serialNumbers: ['old'] },
        { type: 'out', sourceType: 'sale', sourceId: 'v2', serialNumbers: ['A'] },
        { type: 'in', sourceType: 'sale_return', sourceId: 'd1', serialNumbers: ['a'], locationId: 'almacen' },
      ),
    );
    expect(rows).toMatchObject([
      { estado: 'en_stock', locationId: 'almacen', entrada: { sourceId: 'c1' }, ultimo: { sourceId: 'd1' }, pasos: 3 },
      { serialNumber: 'old', estado: 'fuera', entrada: { sourceId: 'v1' }, pasos: 1 },
    ]);
    expect(rows[1]).not.toHaveProperty('locationId');
  });
});

describe('where a unit comes from', () => {
  const exchanged = (sourceId: string, back: string, given: string): Step[] => [
    { type: 'out', sourceType: 'supplier_return', sourceId, serialNumbers: [back] },
    { type: 'in', sourceType: 'supplier_return', sourceId, serialNumbers: [given] },
  ];

  it('is its purchase, by serial or lot; the latest one when no unit is named', () => {
    const movements = history(
      { ...bought('c1', 'A'), unitCost: 5 },
      { ...bought('c2'), lotCode: 'L' },
      { type: 'in', sourceType: 'saldo_inicial', sourceId: 'ini', serialNumbers: ['Z'] },
    );
    expect(rastrearCompraDeOrigen(movements, 'p', { serialNumber: ' a ', lotCode: 'L' })).toMatchObject({
      purchaseId: 'c1',
      unitCost: 5,
      precision: 'exact',
    });
    expect(rastrearCompraDeOrigen(movements, 'p', { lotCode: 'L' })?.purchaseId).toBe('c2');
    expect(rastrearCompraDeOrigen(movements, 'p')).toMatchObject({ purchaseId: 'c2', precision: 'approximate' });
    expect(rastrearCompraDeOrigen(movements, 'p', { serialNumber: 'Z' })).toBeNull();
    expect(entradaDeUnidad(movements, 'p', { serialNumber: 'Z' })).toMatchObject({ sourceId: 'ini' });
    expect(rastrearCompraDeOrigen(movements, 'other')).toBeNull();
  });

  it('is the purchase of the unit that it replaced, through four exchanges at most', () => {
    const four = [bought('c1', 'A'), ...exchanged('r1', 'A', 'B'), ...exchanged('r2', 'B', 'C')];
    four.push(...exchanged('r3', 'C', 'D'), ...exchanged('r4', 'D', 'E'));
    expect(rastrearCompraDeOrigen(history(...four), 'p', { serialNumber: 'E' })).toMatchObject({
      purchaseId: 'c1',
      precision: 'exact',
      viaSupplierReturnId: 'r4',
    });
    const five = history(...four, ...exchanged('r5', 'E', 'F'));
    expect(rastrearCompraDeOrigen(five, 'p', { serialNumber: 'F' })).toBeNull();
  });

  it('is listed step by step, oldest first, for a unit, a batch or the product', () => {
    const movements = history(
      bought('c1', 'A'),
      { type: 'in', sourceType: 'transfer_in', sourceId: 't1' },
      { type: 'out', sourceType: 'sale', sourceId: 'v1', layerId: 'moved' },
      { type: 'out', sourceType: 'sale', sourceId: 'v2', serialNumbers: ['A'] },
    );
    const moved = layer({ layerId: 'moved', sourceMovementId: 'm2', sourceId: 'c1', sourceType: 'purchase' });
    const steps = (unit: Parameters<typeof historiaDeUnidad>[3]) => {
      const { grano, compra, pasos } = historiaDeUnidad(movements, [moved], 'p', unit);
      return [grano, compra?.precision, pasos.map((step) => step.movementId).join()];
    };
    expect(steps({ serialNumber: 'a' })).toEqual(['serial', 'exact', 'm1,m4']);
    expect(steps({ layerId: 'moved' })).toEqual(['layer', 'exact', 'm2,m3']);
    expect(steps({})).toEqual(['product', 'approximate', 'm1,m2,m3,m4']);
  });
});

describe('documents', () => {
  it('of a transfer in two steps count their goods once', () => {
    const moved = { sourceId: 't', lotCode: 'L', quantity: 2 };
    const movements = history(
      { ...moved, type: 'out', sourceType: 'transfer_out' },
      { ...moved, type: 'in', sourceType: 'transfer_in', locationId: 'road' },
      { ...moved, type: 'out', sourceType: 'transfer_out', locationId: 'road' },
      { ...moved, type: 'in', sourceType: 'transfer_in', locationId: 'almacen' },
    );
    const once = [{ productId: 'p', quantity: 2, lotCode: 'L' }];
    expect(rastreoDeDocumento(movements, 't', 'in', (locationId) => locationId === 'road')).toEqual(once);
    expect(rastreoDeDocumento(movements, 't', 'out', (locationId) => locationId === 'road')).toEqual(once);
  });

  it('are found by the id that movements carry', () => {
    const documents = mapaDeDocumentos({
      ventas: [{ saleId: 'v', documentNumber: 'V-01' }, { saleId: 'open' }],
      compras: [{ purchaseId: 'c', documentNumber: 'F001-1' }],
      traslados: [{ transferId: 't', internalNumber: 'T-01' }],
    });
    expect([...documents]).toEqual([
      ['v', { number: 'V-01', kind: 'venta' }],
      ['c', { number: 'F001-1', kind: 'compra' }],
      ['t', { number: 'T-01', kind: 'transferencia' }],
    ]);
  });
});
