import { expect, test } from 'vitest';
import { scanNotices } from '../keys/scans';
import { serialsOnEnter } from './tracked-goods';

test('a serial number that was scanned twice counts once, and a message says so', () => {
  expect(serialsOnEnter('SN-1, SN-2')).toEqual(['SN-1', 'SN-2']);
  expect([...scanNotices.keys()]).toEqual([]);
  expect(serialsOnEnter('SN-1, SN-2, SN-1')).toEqual(['SN-1', 'SN-2']);
  expect([...scanNotices.keys()]).toEqual(['La serie SN-1 ya está anotada.']);
});
