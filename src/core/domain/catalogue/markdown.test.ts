import { describe, expect, it } from 'vitest';
import { efectoDeLaLiquidacion, efectoDelPrecio, escaleraDe, escalonSugerido, planLiquidacion } from './markdown';

describe('the markdown ladder', () => {
  it('names its steps', () => {
    expect(escaleraDe().map(({ cuando }) => cuando)).toEqual([
      'faltan 6 días o más',
      'faltan 3 a 5 días',
      'faltan 1 a 2 días',
      'vence hoy',
    ]);
    const ladder = [2, 1, 4].map((desdeDias) => ({ desdeDias, pct: 10 }));
    expect(escaleraDe(ladder).map(({ cuando }) => cuando)).toEqual([
      'faltan 4 días o más',
      'faltan 2 a 3 días',
      'falta 1 día',
    ]);
  });

  it.each([
    [10, 20],
    [6, 20],
    [5.9, 30],
    [3, 30],
    [1, 50],
    [0.4, 70],
    [-3, 70],
  ])('suggests for %d days left %d %%', (days, pct) => {
    expect(escalonSugerido(days).pct).toBe(pct);
  });

  it('suggests its only step whatever is left', () => {
    expect(escalonSugerido(0, [{ desdeDias: 2, pct: 40 }]).pct).toBe(40);
  });
});

describe('selling off', () => {
  const stock = { onHand: 10, salePrice: 10, unitCost: 7, wasteValue: 70, dailyVelocity: 0 };

  it('plans until the end of the expiry day', () => {
    const plan = planLiquidacion({ ...stock, nextExpiry: '2026-03-06', nowISO: '2026-03-06T18:00:00.000Z' });
    expect(plan).toMatchObject({ diasRestantes: 0.25, velocidadNecesaria: 40, descuentoMaximo: 30, sinMargen: false });
    expect(plan.aceleracion).toBeUndefined();
    const expired = planLiquidacion({
      ...stock,
      unitCost: 10,
      nextExpiry: '2026-03-01',
      nowISO: '2026-03-06T18:00:00.000Z',
    });
    expect(expired).toMatchObject({ diasRestantes: 0, velocidadNecesaria: 0, descuentoMaximo: 0, sinMargen: true });
  });

  const facts = { onHand: 12, wasteQty: 8, salePrice: 5, unitCost: 2.5 };

  it('weighs what comes in against what is given up', () => {
    expect(efectoDelPrecio(facts, 3)).toEqual({
      precio: 3,
      descuentoPct: 40,
      recupera: 24,
      resigna: 8,
      paraEmpatar: 2.67,
      imposible: false,
      bajoCosto: false,
    });
    expect(efectoDeLaLiquidacion({ ...facts, unidades: 10, precio: 3 })).toEqual({
      subtotal: 50,
      descuento: 20,
      descuentoPct: 40,
      total: 30,
      costo: 25,
      margen: 5,
      seVendianIgual: 4,
      enRiesgo: 6,
      dejaDeCobrar: 8,
      costoEnRiesgo: 15,
      recupera: 18,
      conviene: true,
    });
  });
});
