import { afterEach, expect, test, vi } from 'vitest';
import { SystemClock } from './clock';

afterEach(() => vi.useRealTimers());

test('the clock never stands still, and goes back only where the machine’s was plainly wrong', () => {
  vi.useFakeTimers({ now: Date.parse('2026-01-01T10:00:00.000Z') });
  const clock = new SystemClock();
  const milliseconds = () => clock.nowISO().slice(17);
  expect([milliseconds(), milliseconds(), milliseconds()]).toEqual(['00.000Z', '00.001Z', '00.002Z']);
  vi.setSystemTime(Date.parse('2026-01-01T09:59:00.000Z'));
  expect(milliseconds()).toBe('00.003Z');
  vi.setSystemTime(Date.parse('2026-01-01T10:00:07.000Z'));
  expect(milliseconds()).toBe('07.000Z');
  vi.setSystemTime(Date.parse('2025-12-31T10:00:00.000Z'));
  expect([clock.nowISO(), clock.nowISO()]).toEqual(['2025-12-31T10:00:00.000Z', '2025-12-31T10:00:00.001Z']);
});
