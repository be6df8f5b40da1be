import { beforeEach, expect, it } from 'vitest';
import { DEFAULT_PAYMENT_METHODS } from '../../domain/sales/payment-methods';
import { createTestShop, type TestShop } from '../../testing/shop';
import type { Actor } from '../../types/actor';
import type { CashMovementInput } from '../../types/cash';
import { addCashMovement } from './cash-movements';
import { openCashSession } from './cash-sessions';

let shop: TestShop;
let sessionId: string;

beforeEach(async () => {
  const paymentMethods = DEFAULT_PAYMENT_METHODS.map((method) =>
    method.code === 'cash' ? { ...method, movementLimit: 500 } : method,
  );
  shop = await createTestShop({ config: { paymentMethods } });
  ({ sessionId } = await openCashSession(shop, { ...shop.as('cashier'), openingAmount: 1000 }));
});

const move = (movement: Partial<CashMovementInput>, by: { actor: Actor } = shop.as('cashier'), authorizedBy?: string) =>
  addCashMovement(shop, {
    ...shop.as('cashier'),
    ...by,
    sessionId,
    movement: { type: 'out', amount: 10, reason: 'Hielo', ...movement },
    authorizedBy,
  });

const stored = () => shop.readModelStore.listCashMovementsBySession('shop', sessionId);
const beer = (quantity: number) => ({ code: 'cerveza', label: '', quantity, deposit: 99 });

it('stores the same movement that its event tells the other terminals', async () => {
  await move({ amount: 10.004, reason: ' Hielo ', reference: ' ' });
  const [movement] = await stored();
  const event = (await shop.eventStore.listByAggregate(sessionId)).find(({ type }) => type === 'CashMovementAdded');
  expect(event?.payload).toMatchObject({
    sessionId,
    movement: { type: 'out', amount: 10, reason: 'Hielo', methodCode: 'cash' },
  });
  expect(movement).toMatchObject({ movementId: event?.eventId, createdAt: event?.deviceTs, amount: 10 });
});

it('works out the deposit for containers from their type', async () => {
  await move({
    type: 'in',
    concept: 'envases',
    envase: beer(5),
    reason: '',
    amount: 0.01,
    methodCode: 'card',
    reference: '1',
  });
  expect(await stored()).toMatchObject([
    { amount: 5, reason: 'Envases: 5 × Cerveza', envase: { label: 'Cerveza', quantity: 5, deposit: 1 } },
  ]);
});

it.each<[Partial<CashMovementInput>, string]>([
  [{ amount: 0.004 }, 'Movement amount tiene que ser mayor a cero.'],
  [{ reason: ' ' }, 'El movimiento exige un motivo.'],
  [{ methodCode: 'plin' }, 'Método de pago no encontrado.'],
  [{ methodCode: 'card' }, 'No se pueden registrar movimientos de caja con Tarjeta.'],
  [{ methodCode: 'wallet_yape' }, 'Yape necesita el número de operación.'],
  [{ concept: 'envases', envase: beer(1.5) }, 'La cantidad de envases tiene que ser un número entero mayor a cero.'],
  [
    { concept: 'envases', envase: beer(1), methodCode: 'card' },
    'La garantía de envases se devuelve en efectivo o Yape, no con Tarjeta.',
  ],
])('refuses %j', async (movement, message) => {
  await expect(move(movement)).rejects.toThrow(message);
  expect(await stored()).toEqual([]);
});

it('lets nobody below a supervisor take more than the limit, or than there is', async () => {
  await expect(move({ amount: 600 })).rejects.toMatchObject({
    message: 'Sacar más de 500 en Efectivo necesita autorización de un supervisor.',
    code: 'authorization_required',
  });
  await move({ amount: 600 }, undefined, 'sonia');
  const code = 'outflow_authorization_required';
  await expect(move({ amount: 400.5 })).rejects.toMatchObject({
    message: 'Sacar 400.5 dejaría Efectivo en negativo. Necesita autorización de un supervisor.',
    code,
  });
  await shop.configure({ blindCashClose: false });
  await expect(move({ amount: 400.5 })).rejects.toMatchObject({
    message: 'Sacar 400.5 dejaría Efectivo en -0.5. Necesita autorización de un supervisor.',
    code,
  });
  await move({ amount: 400 });
  await move({ amount: 900 }, shop.as('supervisor'));
  expect((await stored()).map(({ amount }) => amount)).toEqual([600, 400, 900]);
});
