import { describe, expect, it } from 'vitest';
import { coberturaPerecedera, finDelDia, finDeVenta } from './perishables';

const NOW = '2026-03-01T00:00:00.000Z';
const lot = (remainingQuantity: number, expiresAt?: string, unitCost?: number) => ({
  remainingQuantity,
  expiresAt,
  unitCost,
});

describe('perishable goods', () => {
  it('may be sold until their day ends', () => {
    expect(finDelDia('2026-12-31')).toBe(Date.parse('2027-01-01T00:00:00.000Z'));
    expect(finDeVenta('2026-03-10T15:00:00.000Z')).toBe('2026-03-11T00:00:00.000Z');
  });

  it('sell by expiry, and what nobody will buy in time is waste', () => {
    const cover = coberturaPerecedera([lot(10, '2026-03-04', 2), lot(10, '2026-03-02', 1)], 3, NOW);
    expect(cover).toEqual({ usable: 12, waste: 8, wasteValue: 12, nextExpiry: '2026-03-02' });
    expect(coberturaPerecedera([lot(5, NOW), lot(7)], 0, NOW)).toMatchObject({ usable: 7, waste: 5, wasteValue: 0 });
  });

  it('show the next expiry of goods that can still be marked down', () => {
    const expired = lot(2, '2026-02-20T10:00:00.000Z');
    expect(coberturaPerecedera([expired, lot(40, '2026-03-05')], 1, NOW).nextExpiry).toBe('2026-03-05');
    expect(coberturaPerecedera([expired], 1, NOW).nextExpiry).toBe('2026-02-20');
    expect(coberturaPerecedera([lot(0, '2026-03-05')], 1, NOW).nextExpiry).toBeNull();
  });
});
