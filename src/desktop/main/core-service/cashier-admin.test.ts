import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import type { RoleCode } from '../../../core/types/actor';
import type { CoreOperations } from '../../../core/types/operations';
import { soon } from '../testing/soon';
import { openStaffedTill } from '../testing/staffed-till';

const PIN = '1234';
const PASSWORD = 'una clave larga';

let till: Awaited<ReturnType<typeof openStaffedTill>>;
let core: CoreOperations;

beforeEach(async () => {
  for (const method of ['log', 'error'] as const) vi.spyOn(console, method).mockReturnValue();
  till = await openStaffedTill({ Eva: 'cashier', Sol: 'supervisor', Ana: 'admin' }, PIN);
  core = till.core;
  await soon(() => till.service.cashierCache.find('ana'));
});
afterEach(() => till.close());

const changes = () =>
  till.backend.requests
    .filter(({ method, path }) => method !== 'GET' && /cashiers|change-pin/.test(path))
    .map(({ method, path, body }) => [`${method} ${path}`, body]);
const answerChanges = (status: number, body: unknown = {}) => {
  const { answers } = till.backend;
  const list = answers['/v1/tenant/cashiers'] ?? expect.unreachable();
  answers['/v1/tenant/cashiers'] = (request) => (request.method === 'GET' ? list(request) : { status, body });
};

const horario = { 1: { desde: '08:00', hasta: '16:00' } };

/**
 * Each change with what the backend gets, the lowest role that may change a cashier in this way, and the lowest for an
 * administrator.
 */
const CHANGES: [string, (target: string) => Promise<unknown>, object, RoleCode, RoleCode][] = [
  ['PUT role', (id) => core.setCashierRole(id, 'stocker'), { role: 'stocker' }, 'admin', 'admin'],
  ['PUT email', (id) => core.setCashierEmail(id, 'a@b.pe'), { email: 'a@b.pe' }, 'supervisor', 'admin'],
  ['PUT locations', (id) => core.setCashierLocations(id, ['t']), { location_ids: ['t'] }, 'supervisor', 'admin'],
  ['PUT permissions', (id) => core.setCashierPermissions(id, []), { permissions: [] }, 'supervisor', 'admin'],
  ['PUT price-limit', (id) => core.setCashierPriceLimit(id, 5), { max_discount_pct: 5 }, 'admin', 'admin'],
  ['PUT horario', (id) => core.setCashierHorario(id, horario), { horario }, 'admin', 'admin'],
  ['PUT pin', (id) => core.setCashierPin(id, '567890'), { pin: '567890' }, 'supervisor', 'admin'],
  ['PUT password', (id) => core.resetCashierPassword(id, PASSWORD), { password: PASSWORD }, 'supervisor', 'admin'],
  ['POST habilitar-hoy', (id) => core.habilitarCashierHoy(id, null), { hasta: null }, 'supervisor', 'supervisor'],
];
const WORKERS: [string, RoleCode][] = [
  ['eva', 'cashier'],
  ['sol', 'supervisor'],
  ['ana', 'admin'],
];

it('a worker’s record can only be changed by somebody with the role for it', async () => {
  answerChanges(200);
  const ranks = WORKERS.map(([, role]) => role);
  for (const [worker, role] of WORKERS) {
    await core.signInWorker(worker, PIN);
    for (const [name, change, body, forCashier, forAdmin] of CHANGES) {
      const [method, what] = name.split(' ');
      for (const [target, needed] of Object.entries({ eva: forCashier, ana: forAdmin })) {
        const before = changes().length;
        if (ranks.indexOf(role) < ranks.indexOf(needed)) {
          const refused = expect(change(target), `${worker}: ${name} of ${target}`).rejects;
          await refused.toMatchObject({ code: 'insufficient_permissions' });
          expect(changes()).toHaveLength(before);
        } else {
          await change(target);
          const by = what === 'habilitar-hoy' ? { por: worker } : {};
          expect(changes().at(-1)).toEqual([`${method} /v1/tenant/cashiers/${target}/${what}`, { ...body, ...by }]);
        }
      }
    }
  }
  await core.lockWorker();
  for (const [, change] of CHANGES) await expect(change('eva')).rejects.toThrow('No hay un turno iniciado.');
});

it('in the practice company people can change their own PIN, but no worker of the real business', async () => {
  answerChanges(200);
  const { answers } = till.backend;
  answers['/v1/auth/cashier/change-pin'] = () => ({ status: 200 });
  const refusesAll = async () => {
    for (const [, change] of CHANGES) await expect(change('eva')).rejects.toThrow('Estás en la empresa de práctica');
    await expect(core.createCashier({ name: 'Rosa', role: 'admin' })).rejects.toThrow(
      'Estás en la empresa de práctica',
    );
    expect(changes()).toEqual([]);
  };
  await core.setWorkspace('practice');
  await refusesAll();
  await core.signInWorker('ana', PIN);
  await refusesAll();
  await core.changeMyPin(PIN, '5678');
  expect(changes()).toHaveLength(1);
});

it('nobody can widen their own permissions or locations, except an owner who is the only administrator', async () => {
  answerChanges(200);
  for (const worker of till.staff) Object.assign(worker, { location_ids: ['t', 'a'], permissions: ['pay_supplier'] });
  const widened = (worker: string) => [
    () => core.setCashierLocations(worker, []),
    () => core.setCashierLocations(worker, ['a', 'b']),
    () => core.setCashierPermissions(worker, ['pay_supplier', 'override_price']),
  ];
  const refusesItself = async (worker: string) => {
    for (const widen of widened(worker)) await expect(widen()).rejects.toThrow('Nadie amplía sus propios permisos');
  };

  await core.signInWorker('sol', PIN);
  await refusesItself('sol');
  expect(changes()).toEqual([]);
  await core.setCashierLocations('sol', ['a']);
  await core.setCashierPermissions('sol', ['pay_supplier']);
  for (const widen of widened('eva')) await widen();
  expect(changes()).toHaveLength(5);

  await core.signInWorker('ana', PIN);
  for (const widen of widened('ana')) await widen();
  till.staff.push({ ...(till.staff[2] ?? expect.unreachable()), cashier_id: 'leo', name: 'Leo' });
  await refusesItself('ana');
});

it('in a business without workers anybody can create the owner', async () => {
  const owner = { name: 'Rosa', role: 'admin' as const, pin: PIN };
  await expect(core.createCashier(owner)).rejects.toMatchObject({ code: 'insufficient_permissions' });

  till.staff.splice(0);
  answerChanges(201, { cashier: { cashier_id: 'rosa', name: 'Rosa', role: 'admin', active: true } });
  expect(await core.listCashiers()).toEqual([]);
  expect(await core.createCashier(owner)).toEqual({
    cashierId: 'rosa',
    name: 'Rosa',
    role: 'admin',
    active: true,
    email: null,
    locationIds: [],
    permissions: [],
    maxDiscountPct: null,
  });
  expect(changes()).toEqual([['POST /v1/tenant/cashiers', { ...owner, email: null, password: null }]]);
});

it('the first worker needs a PIN; if she was created without one, anybody can set it, but only once', async () => {
  const [eva] = till.staff.splice(0);
  answerChanges(201);
  await expect(core.createCashier({ name: 'Rosa', role: 'admin' })).rejects.toThrow('necesita un PIN');

  const rosa = { ...(eva ?? expect.unreachable()), cashier_id: 'rosa', name: 'Rosa', role: 'admin' as const };
  till.staff.push({ ...rosa, pin_verifier: null });
  expect(await core.listCashiers()).toMatchObject([{ cashierId: 'rosa', awaitsFirstPin: true }]);
  await core.setCashierPin('rosa', '5678');
  expect(changes()).toEqual([['PUT /v1/tenant/cashiers/rosa/pin', { pin: '5678' }]]);

  const refuses = () =>
    expect(core.setCashierPin('rosa', '9999')).rejects.toMatchObject({ code: 'insufficient_permissions' });
  till.staff.push({ ...rosa, cashier_id: 'leo', role: 'cashier' });
  await refuses();
  till.staff.splice(0, 2, rosa);
  expect(await core.listCashiers()).toMatchObject([{ cashierId: 'rosa' }]);
  await refuses();
  expect(changes()).toHaveLength(1);
});

it('without the server the workers that the terminal knows are listed, never an empty list', async () => {
  expect(await core.listCashiers()).toMatchObject([{ name: 'Eva', horario: {} }, { name: 'Sol' }, { name: 'Ana' }]);
  await core.signInWorker('ana', PIN);
  const known = [{ name: 'Eva', email: null }, { name: 'Sol' }, { name: 'Ana' }];
  for (const [status, body] of [
    [503, {}],
    [200, 'Bienvenido'],
  ] as const) {
    till.backend.answers['/v1/tenant/cashiers'] = () => ({ status, body });
    expect(await core.listCashiers()).toMatchObject(known);
  }
  till.backend.answers['/v1/tenant/cashiers'] = () => ({ status: 404 });
  await expect(core.listCashiers()).rejects.toThrow('No se pudo listar cajeros (HTTP 404).');

  await till.backend.close();
  expect(await core.listCashiers()).toMatchObject(known);
  await expect(core.setCashierRole('eva', 'stocker')).rejects.toThrow(
    'Sin conexión con el servidor: no se pudo cambiar el rol. Revisa la conexión e intenta de nuevo.',
  );
  till.service.cashierCache.write([]);
  await expect(core.listCashiers()).rejects.toThrow('Sin conexión con el servidor: no se pudo listar cajeros.');
});

it('a terminal without a server says so when somebody changes a worker', async () => {
  till.service.settingsStore.merge({ token: '' });
  expect(await core.listCashiers()).toBeNull();
  await expect(core.setCashierPin('eva', PIN)).rejects.toThrow(
    'no está conectada a un servidor: no se pudo fijar el PIN',
  );
});

it('a PIN or password that the server would refuse isn’t sent to it', async () => {
  await core.signInWorker('ana', PIN);
  const pinRule = 'El PIN debe ser de 4 a 6 dígitos numéricos.';
  for (const pin of ['123', '1234567', '12a4', '']) {
    await expect(core.setCashierPin('eva', pin)).rejects.toThrow(pinRule);
    await expect(core.changeMyPin(PIN, pin)).rejects.toThrow(pinRule);
  }
  await expect(core.resetCashierPassword('eva', '1234567')).rejects.toThrow('al menos 8 caracteres');
  await core.signOutWorker();
  await expect(core.changeMyPin(PIN, '5678')).rejects.toThrow('No hay un turno iniciado.');
  expect(changes()).toEqual([]);
});

it('if the server refuses a change, the message says why', async () => {
  await core.signInWorker('ana', PIN);
  const overlap = { error: { message: 'Ese turno se cruza con otro.' } };
  const [role, email, schedule, pin] = [
    () => core.setCashierRole('eva', 'stocker'),
    () => core.setCashierEmail('eva', 'a@b.pe'),
    () => core.setCashierHorario('eva', horario),
    () => core.setCashierPin('eva', PIN),
  ];
  for (const [change, status, body, message] of [
    [role, 409, {}, 'No puedes quitar el último administrador activo del negocio.'],
    [email, 409, {}, 'Ya existe un cajero con ese correo en este negocio.'],
    [schedule, 422, overlap, 'Ese turno se cruza con otro.'],
    [schedule, 422, {}, 'No se pudo guardar el horario (HTTP 422).'],
    [pin, 500, {}, 'No se pudo fijar el PIN del cajero (HTTP 500).'],
  ] as const) {
    answerChanges(status, body);
    await expect(change()).rejects.toThrow(message);
  }
});
