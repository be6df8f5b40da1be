/*
 * Checks how clock events become work sessions, how lateness is measured against a weekly schedule
 * and how it is worded. The two helpers build events with only the fields that the pairing reads,
 * and `more` overrides the defaults of a clock-in.
 */
import { describe, expect, it } from 'vitest';
import { emparejarJornadas, puntualidad, textoTardanza } from './attendance';

const clockedIn = (workSessionId: string, clockInAt: string, more = {}) => ({
  type: 'WorkerClockedIn',
  payload: { workSessionId, cashierId: 'c1', name: 'Ana', clockInAt, ...more },
});
const clockedOut = (workSessionId: string, clockOutAt: string) => ({
  type: 'WorkerClockedOut',
  payload: { workSessionId, clockOutAt },
});

it('pairs clock-ins with clock-outs, the newest first', () => {
  // The clock-out of b comes before its clock-in and is ignored, so b stays open. The second
  // clock-out of a replaces the first: 13:00:00 to 21:30:30 is 510.5 minutes, rounded to 511. The
  // null payload is skipped.
  const sessions = emparejarJornadas([
    clockedOut('b', '2026-01-05T12:00:00.000Z'),
    clockedIn('a', '2026-01-05T13:00:00.000Z'),
    clockedIn('b', '2026-01-06T13:00:00.000Z', { origen: 'celular' }),
    clockedOut('a', '2026-01-05T20:00:00.000Z'),
    clockedOut('a', '2026-01-05T21:30:30.000Z'),
    { type: 'WorkerClockedIn', payload: null },
    clockedIn('c', '2026-01-04T13:00:00.000Z', { cashierId: null, name: null }),
  ]);
  const worker = { cashierId: 'c1', name: 'Ana' };
  expect(sessions).toEqual([
    { ...worker, workSessionId: 'b', clockInAt: '2026-01-06T13:00:00.000Z', origen: 'celular' },
    {
      ...worker,
      workSessionId: 'a',
      clockInAt: '2026-01-05T13:00:00.000Z',
      origen: 'caja',
      clockOutAt: '2026-01-05T21:30:30.000Z',
      durationMin: 511,
    },
    { cashierId: '', name: '', workSessionId: 'c', clockInAt: '2026-01-04T13:00:00.000Z', origen: 'caja' },
  ]);
});

describe('punctuality', () => {
  // This shift ends at an earlier hour than it starts, which is what marks it as running past
  // midnight.
  const night = { desde: '22:00', hasta: '06:00' };
  const day = { desde: '08:00', hasta: '17:00' };

  // 5 January 2026 is a Monday; Lima is five hours behind UTC.
  it.each([
    ['Monday 21:50, before the night shift', { 1: night }, '2026-01-06T02:50:00Z', { turno: night, minutosTarde: 0 }],
    ['Monday 22:05', { 1: night }, '2026-01-06T03:05:00Z', { turno: night, minutosTarde: 5 }],
    [
      'Tuesday 05:00, still Monday’s shift',
      { 1: night, 2: day },
      '2026-01-06T10:00:00Z',
      { turno: night, minutosTarde: 420 },
    ],
    ['Tuesday 08:10, after it ended', { 1: night, 2: day }, '2026-01-06T13:10:00Z', { turno: day, minutosTarde: 10 }],
    ['Monday 01:00, Sunday’s shift', { 7: night }, '2026-01-05T06:00:00Z', { turno: night, minutosTarde: 180 }],
    ['a day off', { 1: day }, '2026-01-06T13:00:00Z', undefined],
    ['no schedule', undefined, '2026-01-06T13:00:00Z', undefined],
  ])('%s', (_when, horario, clockInAt, expected) => {
    // No time zone is passed, so the expected values rest on the default zone being Lima's.
    // Tuesday 10:00Z is 05:00 there, seven hours after 22:00, hence 420.
    expect(puntualidad({ horario, clockInAt })).toEqual(expected);
  });

  it.each([
    [-3, 'a tiempo'],
    [5, '5 min tarde'],
    [60, '1 h tarde'],
    [75, '1 h 15 min tarde'],
  ])('%i minutes reads "%s"', (minutes, text) => {
    expect(textoTardanza(minutes)).toBe(text);
  });
});
