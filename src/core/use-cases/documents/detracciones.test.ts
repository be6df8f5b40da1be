import { expect, it } from 'vitest';
import { aSale, aSaleReturn } from '../../testing/records';
import { createTestShop } from '../../testing/shop';
import { listarDetracciones, registrarDepositoDetraccion } from './detracciones';

it('lists the facturas with detracción and the receipt of their deposit', async () => {
  const shop = await createTestShop();
  const detraction = {
    tipo: '',
    tipoLabel: '',
    codigo: '037',
    porcentaje: 12,
    monto: 12,
    cuenta: '1',
    medioPago: '001',
  };
  const { saveSale } = shop.readModelStore;
  await saveSale(aSale('plain'));
  await saveSale(aSale('old', { detraction, createdAt: '2026-01-01', orderNumber: 'PV-1', documentNumber: 'V-1' }));
  await saveSale(aSale('void', { detraction, status: 'voided' }));
  await saveSale(aSale('returned', { detraction }));
  const totals = { subtotal: 2, taxTotal: 0, total: 2 };
  await shop.readModelStore.saveSaleReturn(aSaleReturn('back', { originalSaleId: 'returned', totals }));
  const fiscal = { tipo: 'factura', serie: 'F001', numero: '12', status: 'pending', emittedAt: '' } as const;
  const customerSnapshot = { name: 'Sur SAC', docNumber: '20123456789' };
  await saveSale(aSale('new', { detraction, createdAt: '2026-01-09', fiscal, customerSnapshot }));

  const deposit = (constancia: string, saleId = 'old') =>
    registrarDepositoDetraccion(shop, { ...shop.as('cashier'), saleId, constancia, fecha: '2026-01-02' });
  await expect(deposit('1', 'plain')).rejects.toThrow('Esta venta no tiene detracción.');
  await expect(deposit('1', 'void')).rejects.toThrow('La venta está anulada.');
  await deposit('111');
  await deposit(' 222 ');
  expect(await listarDetracciones(shop, 'shop')).toMatchObject([
    { saleId: 'new', documento: 'F001-00000012', cliente: 'Sur SAC', clienteDoc: '20123456789', total: 2 },
    { saleId: 'old', documento: 'V-1', cliente: '—', detraction: { deposito: { constancia: '222' } } },
  ]);
});
