import { describe, expect, it } from 'vitest';
import { isWholeStep, nextStep } from './ladder-rows';

describe('the markdown ladder', () => {
  it('proposes the next step below the last one, within its limits', () => {
    expect(nextStep({ desdeDias: 3, pct: 30 })).toEqual({ desdeDias: 2, pct: 40 });
    expect(nextStep({ desdeDias: 0, pct: 90 })).toEqual({ desdeDias: 0, pct: 95 });
    expect(nextStep({ desdeDias: '', pct: '' })).toEqual({ desdeDias: 0, pct: 10 });
  });

  it('leaves out steps with an empty field, but not the day of expiry, which is 0', () => {
    const rows = [
      { desdeDias: 0, pct: 70 } as const,
      { desdeDias: '', pct: 20 } as const,
      { desdeDias: 3, pct: '' } as const,
    ];
    expect(rows.filter(isWholeStep)).toEqual([{ desdeDias: 0, pct: 70 }]);
  });
});
