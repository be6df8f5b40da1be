import { describe, expect, it } from 'vitest';
import type { SupplierReturnItem } from '../../../../core/types/supplier-returns';
import { daysWaited, estadoDeReclamo, quePasoConElReclamo, returnReason } from './claim-texts';

describe('the texts of a claim', () => {
  it.each([
    ['sent', undefined, 'En garantía'],
    ['cancelled', undefined, 'Anulada'],
    ['resolved', undefined, 'Resuelta'],
    ['resolved', 'replacement', 'Reemplazado'],
  ] as const)('name the state %s with the outcome %s "%s"', (status, kind, label) => {
    expect(estadoDeReclamo(status, kind)).toBe(label);
  });

  it('say where the goods of a rejected claim are', () => {
    expect(quePasoConElReclamo('rejected', true)).toBe(
      'El proveedor no reconoció el reclamo. Devolvió el aparato sin reparar: entró a «Dañados».',
    );
    expect(quePasoConElReclamo('rejected')).toBe('El proveedor no reconoció el reclamo. Se quedó con el aparato.');
  });

  it.each([
    [[], '—'],
    [['expired', 'expired'], 'Vencido'],
    [['expired', 'other'], 'Varios'],
  ] as const)('name the reasons %o together "%s"', (reasons, label) => {
    expect(returnReason({ items: reasons.map((reason) => ({ reason }) as SupplierReturnItem) })).toBe(label);
  });

  it.each([
    [23, '0 días'],
    [24, '1 día'],
    [49, '2 días'],
    [-5, '0 días'],
  ])('count %d hours as %s', (hours, days) => {
    const now = Date.parse('2026-03-05T12:00:00Z');
    expect(daysWaited(new Date(now - hours * 3_600_000).toISOString(), now)).toBe(days);
  });
});
