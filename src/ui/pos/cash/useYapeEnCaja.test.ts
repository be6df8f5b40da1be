import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import type { AvisoYape } from '../../../core/types/yape';
import { openTestWindow } from '../../stores/testing';
import { detenerYapeEnCaja, iniciarYapeEnCaja, useYapeEnCaja } from './useYapeEnCaja';

const at = (time: string) => `2025-03-05T${time}:00.000Z`;
const notice = (avisoId: string, time: string): AvisoYape => ({
  avisoId,
  monto: 25,
  nombre: avisoId,
  publicadoAt: at(time),
});
const account = { numero: '987654321', titular: 'Rosa', desde: at('00:00') };

let siteId = '';
let yape: unknown;
let openedAt: string | undefined;
let published: AvisoYape[] = [];

const { pos } = await openTestWindow({
  getTerminalSiteId: () => siteId,
  listSites: () => [{ siteId: 's1', name: 'Centro', yape }] as never,
  findOpenCashSession: () => (openedAt ? { openedAt } : null) as never,
  yapeAvisos: () => ({ avisos: published.filter(({ publicadoAt }) => publicadoAt >= desdeTurno.value) }),
});
const { activo, actual, estado, desdeTurno } = useYapeEnCaja();
const wait = (seconds: number) => vi.advanceTimersByTimeAsync(seconds * 1000);

beforeEach(() => {
  vi.useFakeTimers({ now: new Date(at('15:00')) });
  pos.isInitialized = true;
  siteId = 's1';
  yape = { cuentas: [account] };
  openedAt = at('14:30');
  published = [notice('Ana', '14:40'), notice('Luis', '14:50')];
});
afterEach(() => {
  detenerYapeEnCaja();
  vi.useRealTimers();
});

it('announces only what arrives while the till is open, the newest for eight seconds', async () => {
  iniciarYapeEnCaja(pos);
  await wait(0);
  expect([estado.value, actual.value]).toEqual(['conectado · 2 en el turno', undefined]);
  published = [...published, notice('Eva', '15:01'), notice('Raúl', '15:00')];
  await wait(4);
  expect([estado.value, actual.value?.nombre]).toEqual(['conectado · 4 en el turno', 'Eva']);
  await wait(5);
  published = [...published, notice('Inés', '15:02')];
  await wait(4);
  expect(actual.value?.nombre).toBe('Inés');
  await wait(6);
  expect(actual.value?.nombre).toBe('Inés');
  await wait(1);
  expect(actual.value).toBeUndefined();
});

it('doesn’t announce earlier payments that are listed again when a short shift ends', async () => {
  published.unshift(notice('Ayer', '13:00'));
  iniciarYapeEnCaja(pos);
  await wait(0);
  expect(estado.value).toBe('conectado · 2 en el turno');
  openedAt = undefined;
  await wait(64);
  expect([estado.value, actual.value]).toEqual(['conectado · 3 en el turno', undefined]);
});

it.each([
  ['', null, 'no se sabe el local de esta caja'],
  ['s9', null, 'esta caja no encuentra su local (s9)'],
  ['s1', { cuentas: [{ ...account, hasta: at('01:00') }] }, 'Centro no tiene Yape vigente'],
])('explains why nothing arrives (%s)', async (site, history, text) => {
  siteId = site;
  yape = history;
  iniciarYapeEnCaja(pos);
  await wait(0);
  expect([activo.value, estado.value]).toEqual([false, text]);
});
