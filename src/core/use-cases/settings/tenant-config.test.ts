import { beforeEach, describe, expect, it } from 'vitest';
import { createTestShop, type TestShop } from '../../testing/shop';
import type { CashSessionReadModel } from '../../types/cash';
import type { PaymentMethod } from '../../types/tenant-config';
import { ensureTenantConfig, updateBusinessProfile, updatePaymentMethods, updatePolicies } from './tenant-config';

let shop: TestShop;
let by: ReturnType<TestShop['as']>;
beforeEach(async () => {
  shop = await createTestShop();
  by = shop.as('supervisor');
});

const stored = () => shop.tenantConfigStore.getByTenantId(shop.tenantId);

describe('policies', () => {
  it('about the value of stock can’t change once goods have moved', async () => {
    await updatePolicies(shop, { ...by, costMethod: 'FIFO' });
    const now = shop.clock.nowISO();
    await shop.readModelStore.appendStockMovements([
      {
        tenantId: shop.tenantId,
        movementId: 'm1',
        productId: 'arroz',
        locationId: 'almacen',
        ownership: 'owned',
        type: 'in',
        quantity: 1,
        sourceType: 'saldo_inicial',
        sourceId: 's1',
        effectiveAt: now,
        createdAt: now,
        createdBy: 'supervisor',
      },
    ]);
    await updatePolicies(shop, { ...by, costMethod: 'FIFO', stockRotationPolicy: 'FIFO', layawayDays: 10 });
    await expect(
      updatePolicies(shop, { ...by, costMethod: 'AVG', stockRotationPolicy: 'FEFO', layawayDays: 20 }),
    ).rejects.toThrow(
      'No puedes cambiar la rotación de stock (FIFO/FEFO), el método de costo: ya hay movimientos de inventario y ' +
        'cambiarlo reinterpretaría el stock/costo existente. Estas políticas se fijan al iniciar el negocio.',
    );
    expect(await stored()).toMatchObject({ costMethod: 'FIFO', layawayDays: 10 });
  });

  it('change also on a terminal whose clock is behind', async () => {
    const ahead = '2999-01-01T00:00:00.000Z';
    const config = await stored();
    if (config) await shop.tenantConfigStore.saveTenantConfig(config, ahead);
    await updatePolicies(shop, { ...by, layawayDays: 7 });
    expect(await stored()).toMatchObject({ layawayDays: 7 });
    expect(await shop.adapters.tenantConfigStore.getVersion(shop.tenantId)).toBe('2999-01-01T00:00:00.001Z');
  });

  it('that are saved at the same moment from two cards are all kept', async () => {
    await Promise.all([
      updatePolicies(shop, { ...by, layawayDays: 7 }),
      updatePolicies(shop, { ...by, creditTermDays: 15 }),
      updateBusinessProfile(shop, { ...by, tradeName: 'Bodega' }),
    ]);
    expect(await stored()).toMatchObject({
      layawayDays: 7,
      creditTermDays: 15,
      businessProfile: { tradeName: 'Bodega' },
    });
  });

  it('let a shop stop using the till only when no cash session is open', async () => {
    const session: CashSessionReadModel = {
      tenantId: shop.tenantId,
      sessionId: 'turno-1',
      terminalId: shop.terminalId,
      cashierId: 'cashier',
      openedAt: shop.clock.nowISO(),
      openedAmount: 50,
      status: 'open',
    };
    const toInvoicing = () => updatePolicies(shop, { ...shop.as('admin'), operationMode: 'invoicing_only' });
    await shop.readModelStore.saveCashSession(session);
    await expect(toInvoicing()).rejects.toThrow('Cierra la caja de esta terminal antes de pasar a solo facturación');
    await shop.readModelStore.saveCashSession({ ...session, status: 'closed', closedAt: shop.clock.nowISO() });
    expect(await toInvoicing()).toMatchObject({ operationMode: 'invoicing_only' });
    // Sending the present mode again is no change: the policies card sends it too, also for a supervisor.
    await updatePolicies(shop, { ...by, operationMode: 'invoicing_only' });
  });

  it('can’t be saved for a business without a configuration', async () => {
    const newcomer = { ...by, actor: shop.actor('admin', { tenantId: 'nuevo' }) };
    await expect(updatePolicies(shop, { ...newcomer, layawayDays: 1 })).rejects.toThrow(
      'No se encontró la configuración del negocio.',
    );
    await ensureTenantConfig(shop, 'nuevo');
    await updatePolicies(shop, { ...newcomer, layawayDays: 1 });
    await ensureTenantConfig(shop, 'nuevo');
    expect(await shop.tenantConfigStore.getByTenantId('nuevo')).toMatchObject({ layawayDays: 1 });
  });
});

describe('payment methods', () => {
  const save = (paymentMethods: PaymentMethod[]) => updatePaymentMethods(shop, { ...by, paymentMethods });

  it('are refused if payments couldn’t tell them apart or none could be used', async () => {
    const cash = (await stored())?.paymentMethods[0];
    if (!cash) throw new Error('A new shop takes cash.');
    await expect(save([])).rejects.toThrow('al menos un método de pago.');
    await expect(save([{ ...cash, code: ' ' }])).rejects.toThrow('necesita un código');
    await expect(save([cash, { ...cash, code: ' CASH ' }])).rejects.toThrow('está en dos métodos de pago');
    await expect(save([{ ...cash, code: 'detraccion' }])).rejects.toThrow('está reservado');
    await expect(save([{ ...cash, active: false }])).rejects.toThrow('al menos un método de pago activo');
    expect((await stored())?.paymentMethods).toHaveLength(6);
  });
});

describe('the business profile', () => {
  const save = (profile: Omit<Parameters<typeof updateBusinessProfile>[1], 'actor' | 'terminalId'>) =>
    updateBusinessProfile(shop, { ...by, ...profile });

  it('keeps the fields that a command doesn’t name, but not the district when the address changes', async () => {
    await save({
      tradeName: 'Bodega',
      address: 'Jr. Unión 1',
      addressUbigeo: '150101',
      detractionAccount: '00-123-456789',
    });
    const fromScreen = await save({ tradeName: 'Bodega Rosa', address: 'Jr. Unión 1' });
    expect(fromScreen.businessProfile).toMatchObject({ addressUbigeo: '150101', detractionAccount: '00-123-456789' });
    const moved = await save({ address: 'Av. Sol 2' });
    expect(moved.businessProfile).toMatchObject({ tradeName: 'Bodega Rosa', address: 'Av. Sol 2' });
    expect(moved.businessProfile?.addressUbigeo).toBeUndefined();
  });

  it('refuses an impossible RUC, but one that is already stored doesn’t stop other changes', async () => {
    await expect(save({ taxId: '2012345' })).rejects.toThrow('El RUC tiene 11 dígitos');
    const config = await stored();
    if (!config) throw new Error('Every shop has its settings.');
    const { businessProfile } = await save({ tradeName: 'Bodega', taxId: '20123456789' });
    if (!businessProfile) throw new Error('It was just saved.');
    const before = { ...config, businessProfile: { ...businessProfile, taxId: '99' } };
    await shop.tenantConfigStore.saveTenantConfig(before, '2099-01-01T00:00:00.000Z');
    expect((await save({ taxId: '99', phone: '999' })).businessProfile).toMatchObject({ taxId: '99', phone: '999' });
  });

  it('refuses an impossible account for detracciones', async () => {
    await expect(save({ detractionAccount: 'BN 12' })).rejects.toThrow('La cuenta de detracciones debe ser el número');
  });
});
