/*
 * Checks how a set of policy changes is applied to a stored configuration, how the markdown ladder
 * is put in order and how the next version timestamp is chosen. Most cases go through `apply`,
 * which first runs checkedChoices on the changes and then hands both to applyPolicyChanges, always
 * starting from the same `stored` configuration.
 */
import { describe, expect, it } from 'vitest';
import type { MarkdownStep, PolicyChanges } from '../../types/tenant-config';
import { applyPolicyChanges, checkedChoices, normalizeMarkdownLadder } from './policies';
import { buildDefaultTenantConfig, despuesDe } from './tenant-config';

/**
 * The threshold is set on top of the defaults, so a result rebuilt from defaults alone would lose
 * it and fail the comparisons.
 */
const stored = { ...buildDefaultTenantConfig('t1'), customerDocThreshold: 500 };
const apply = (changes: PolicyChanges) => applyPolicyChanges(stored, changes, checkedChoices(changes));

describe('policy changes', () => {
  it('replaces what the change carries and keeps the rest', () => {
    // 0 and false are real values and must replace the stored ones, while an undefined
    // `costMethod` leaves the stored one alone.
    const changes: PolicyChanges = { transferMode: 'two_step', layawayDays: 0, practiceEnabled: false };
    expect(apply({ ...changes, costMethod: undefined })).toEqual({ ...stored, ...changes });
  });

  it('takes over policies only: a request cannot reach another business or the payment methods', () => {
    // Typed as `object`, the value compiles with fields that PolicyChanges wouldn't accept in a
    // literal, just as request data may carry them.
    const smuggled: object = { tenantId: 't2', paymentMethods: [], businessProfile: {}, requireShiftLogin: true };
    expect(apply(smuggled)).toEqual({ ...stored, requireShiftLogin: true });
  });

  it('trims a choice and refuses one that is not offered, as it was written', () => {
    const padded: object = { measurementMode: ' advanced ' };
    const shouted: object = { measurementMode: ' ADVANCED' };
    expect(apply(padded).measurementMode).toBe('advanced');
    // Blanks are trimmed but case is not folded, and the message quotes the text with its leading
    // blank.
    expect(() => apply(shouted)).toThrow('Valor inválido para measurementMode: " ADVANCED".');
  });

  it.each<[PolicyChanges]>([
    [{ timeZone: 'Lima' }],
    [{ demandPlanning: { windowDays: 999_999_999 } }],
    [{ demandPlanning: { coverDays: 3651 } }],
    [{ creditTermDays: 3651 }],
  ])('refuses values with which screens couldn’t calculate: %j', (changes) => {
    expect(() => apply(changes)).toThrow('Valor inválido para');
  });

  it('keeps the stored figure where none was given', () => {
    // Zero is a valid lead time but not a valid window, so `windowDays` stays 30 while
    // `leadTimeDays` becomes 0. The blank and the negative figure also leave the stored values.
    const unreadable: object = { demandPlanning: { windowDays: 0, leadTimeDays: 0, coverDays: '' }, layawayDays: -1 };
    const { demandPlanning, layawayDays } = apply(unreadable);
    expect(demandPlanning).toEqual({ windowDays: 30, leadTimeDays: 0, safetyDays: 3, coverDays: 14 });
    expect(layawayDays).toBe(30);
  });

  it('removes the access matrix and the receiving location when told so', () => {
    // Keys are trimmed, and an entry whose key is blank is dropped.
    expect(apply({ navAccess: { ' caja ': 'manage', '': 'all' } }).navAccess).toEqual({ caja: 'manage' });
    const set = { ...stored, navAccess: { caja: 'manage' } as const, defaultReceiveLocationId: 'deposito' };
    // Calls applyPolicyChanges directly because the start must already hold both settings. toEqual
    // treats an undefined property like a missing one, so either form of removal passes.
    const changed = applyPolicyChanges(set, { navAccess: null, defaultReceiveLocationId: '' }, {});
    expect(changed).toEqual(stored);
  });

  it('stores emission points in their clean form and refuses clashing ones', () => {
    const point = {
      series: 1,
      label: ' Caja 1 ',
      terminalId: ' t-1 ',
      fiscalSeries: { boleta: ' b001 ', factura: '' },
    };
    // Texts are trimmed, the series is put in capitals and the blank factura series disappears.
    expect(apply({ emissionPoints: [point] }).emissionPoints).toEqual([
      { series: 1, label: 'Caja 1', terminalId: 't-1', fiscalSeries: { boleta: 'B001' } },
    ]);
    expect(() => apply({ emissionPoints: [point, point] })).toThrow('La serie 01 está declarada dos veces.');
  });

  it('gives new container types a code of their own', () => {
    const bottle = { code: '', label: 'Cerveza', deposit: 1.005, active: true };
    // Both entries are identical and have no code, so a code derived from the label alone would
    // come out twice and fail here.
    const codes = apply({ containerTypes: [bottle, bottle] }).containerTypes?.map(({ code }) => code);
    expect(new Set(codes).size).toBe(2);
    expect(() => apply({ containerTypes: [{ ...bottle, deposit: 0 }] })).toThrow('La garantía de «Cerveza»');
  });

  it.each<[MarkdownStep[], MarkdownStep[]]>([
    [
      [
        { desdeDias: 2.7, pct: 96.4 },
        { desdeDias: 2, pct: 10 },
        { desdeDias: 5, pct: 0 },
      ],
      [
        { desdeDias: 5, pct: 1 },
        { desdeDias: 2, pct: 10 },
      ],
    ],
    [[{ desdeDias: Number.NaN, pct: 10 }], [{ desdeDias: 9, pct: 9 }]],
  ])('orders the markdown ladder %j', (given, ladder) => {
    // A start of 2.7 days becomes 2 and meets the next step, whose 10 percent wins; 0 percent is
    // raised to 1, and the longest wait comes first. With no readable step left, the fallback
    // ladder is returned.
    expect(normalizeMarkdownLadder(given, [{ desdeDias: 9, pct: 9 }])).toEqual(ladder);
  });
});

describe('the version of a configuration', () => {
  it.each([
    ['2026-01-02T00:00:00.000Z', null, '2026-01-02T00:00:00.000Z'],
    ['2026-01-02T00:00:00.000Z', '2026-01-01T00:00:00.000Z', '2026-01-02T00:00:00.000Z'],
    ['2026-01-02T00:00:00.000Z', '2026-01-02T00:00:00.000Z', '2026-01-02T00:00:00.001Z'],
    ['2020-01-01T00:00:00.000Z', '2026-01-02T00:00:00.999Z', '2026-01-02T00:00:01.000Z'],
  ])('for a change made at %s after version %s is %s', (deviceTs, version, expected) => {
    // The version must move forward even if the device's clock stands still or lags. The device
    // time is used when it is later; otherwise the old version plus one millisecond, so
    // 00:00:00.999 becomes 00:00:01.000.
    expect(despuesDe(deviceTs, version)).toBe(expected);
  });
});
