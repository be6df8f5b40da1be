import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import type { RoleCode } from '../../../core/types/actor';
import type { CoreOperations } from '../../../core/types/operations';
import { hashSecret } from '../../../core/use-cases/settings/pin';
import { type LoneTill, openLoneTill } from '../testing/lone-till';
import type { CoreService } from './core-service';

const PIN = '1234';

let till: LoneTill;
let service: CoreService;
let core: CoreOperations;

beforeEach(async () => {
  vi.spyOn(console, 'log').mockReturnValue();
  till = await openLoneTill();
  ({ service, core } = till);
  const pinHash = await hashSecret(PIN);
  const worker = (cashierId: string, role: RoleCode) => ({
    cashierId,
    name: cashierId,
    role,
    active: true,
    pinHash,
    locationIds: [],
    permissions: ['override_price' as const],
    maxDiscountPct: null,
  });
  service.cashierCache.write([worker('ana', 'admin'), worker('sol', 'supervisor'), worker('leo', 'cashier')]);
});
afterEach(() => till.close());

const createCustomer = (code: string) => core.createCustomer({ code, name: code });
const lastActor = () =>
  service.sqlite?.db.prepare<[], string>('SELECT actor_id FROM core_events ORDER BY rowid DESC').pluck().get();

it('if the shop wants its workers to sign in, nothing can be changed without that', async () => {
  await core.updatePolicies({ requireShiftLogin: true });
  const refused = { message: 'No hay un turno iniciado.', code: 'insufficient_permissions' };
  await expect(createCustomer('A')).rejects.toMatchObject(refused);
  expect(await core.listCustomers()).toEqual([]);

  await core.signInWorker('leo', PIN);
  await createCustomer('A');
  expect(lastActor()).toBe('leo');
  await core.lockWorker();
  await expect(createCustomer('B')).rejects.toMatchObject(refused);

  await core.setWorkspace('practice');
  await createCustomer('B');
});

it('a shop can’t require a PIN as long as no supervisor or administrator has one', async () => {
  service.cashierCache.write(service.cashierCache.read().filter(({ role }) => role === 'cashier'));
  await expect(core.updatePolicies({ requireShiftLogin: true })).rejects.toThrow('Nadie podría volver a entrar');
  await createCustomer('A');
});

it('a shop without a backend has no administrator, so it can’t require one to approve orders', async () => {
  await expect(core.updatePolicies({ purchaseOrderApproval: 'always' })).rejects.toThrow('no hay administrador');
  expect(await core.updatePolicies({ purchaseOrderApproval: 'off' })).toMatchObject({ purchaseOrderApproval: 'off' });
});

it('on a locked screen nothing can be changed, also if the shop doesn’t require a sign-in', async () => {
  await createCustomer('A');
  expect(lastActor()).toBe('supervisor-01');
  await core.signInWorker('leo', PIN);
  await core.lockWorker();
  await expect(createCustomer('B')).rejects.toThrow('No hay un turno iniciado.');
  await expect(core.setRole('cashier')).rejects.toThrow('No hay un turno iniciado.');
  await expect(core.setTerminalLocation('depot')).rejects.toThrow('No hay un turno iniciado.');
});

it('only an administrator can choose the role of an administrator', async () => {
  await expect(core.setRole('owner' as RoleCode)).rejects.toThrow('Ese rol no existe.');
  await expect(core.setRole('admin')).rejects.toThrow('un administrador');
  await core.signInWorker('sol', PIN);
  await expect(core.setRole('admin')).rejects.toThrow('un administrador');
  await core.signInWorker('ana', PIN);
  await core.setRole('admin');
  expect(service.currentRole).toBe('admin');
  await core.signOutWorker();
  expect(service.actor).toMatchObject({ userId: 'supervisor-01', role: 'supervisor' });
});

it('a supervisor has to agree with their PIN, and again after the next sign-in', async () => {
  await core.updatePolicies({ priceOverridePolicy: 'supervisor' });
  await core.createLocation({ code: 'T', name: 'Tienda', type: 'store' });
  const { productId } = await core.createProduct({ name: 'Arroz', baseUnitCode: 'NIU', salePrice: 10 });
  await core.signInWorker('leo', PIN);
  await core.openCashSession({ openingAmount: 0 });
  const cheap = { productId, sku: '', name: 'Arroz', quantity: 1, unitPrice: 8, taxRate: 0.18, unitCode: 'NIU' };
  const sell = () => core.createSale({ items: [cheap], priceAuthorizedBy: 'sol' });

  await expect(sell()).rejects.toMatchObject({ code: 'price_authorization_required' });
  await expect(core.authorizeBySupervisor('sol', '0000')).rejects.toThrow('PIN incorrecto.');
  await expect(core.authorizeBySupervisor('leo', PIN)).rejects.toThrow('no puede autorizar');
  await core.authorizeBySupervisor('sol', PIN);
  expect(await sell()).toMatchObject({ items: [{ priceAuthorizedBy: 'sol' }] });
  await core.signInWorker('leo', PIN);
  await expect(sell()).rejects.toMatchObject({ code: 'price_authorization_required' });
});
