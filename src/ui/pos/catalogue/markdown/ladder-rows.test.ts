import { describe, expect, it } from 'vitest';
import { isWholeStep, nextStep } from './ladder-rows';

describe('the markdown ladder', () => {
  it('goes on below the last step, within its bounds', () => {
    expect(nextStep({ desdeDias: 3, pct: 30 })).toEqual({ desdeDias: 2, pct: 40 });
    expect(nextStep({ desdeDias: 0, pct: 90 })).toEqual({ desdeDias: 0, pct: 95 });
    expect(nextStep({ desdeDias: '', pct: '' })).toEqual({ desdeDias: 0, pct: 10 });
  });

  it('leaves out a step with an emptied field, and keeps the day of expiry', () => {
    const rows = [
      { desdeDias: 0, pct: 70 } as const,
      { desdeDias: '', pct: 20 } as const,
      { desdeDias: 3, pct: '' } as const,
    ];
    expect(rows.filter(isWholeStep)).toEqual([{ desdeDias: 0, pct: 70 }]);
  });
});
