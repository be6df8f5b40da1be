import { beforeEach, describe, expect, it } from 'vitest';
import { buildDefaultTenantConfig } from '../../core/domain/settings/tenant-config';
import type { PermissionKey, RoleCode } from '../../core/types/actor';
import type { TenantConfig } from '../../core/types/tenant-config';
import { openTestWindow } from '../stores/testing';
import { useNavCatalog } from './useNavCatalog';

let config: TenantConfig;
let version = 0;
const { push, asked } = await openTestWindow({ getTenantConfig: () => config });
const nav = useNavCatalog();

const labels = () => nav.groups.value.flatMap(({ items }) => items.map(({ label }) => label));

async function signIn(currentRole: RoleCode, permissions: PermissionKey[] = [], changes: Partial<TenantConfig> = {}) {
  config = { ...config, ...changes };
  await push({ isInitialized: true, currentRole, permissions, areaVersions: { tenant: ++version } });
}

beforeEach(() => {
  config = buildDefaultTenantConfig('bodega');
});

describe('what a worker sees', () => {
  it('an admin of a company that only invoices', async () => {
    await signIn('admin', [], { operationMode: 'invoicing_only' });
    expect(labels().join(', ')).toBe(
      'Venta, Cotizaciones, Factura de servicio, Clientes, Productos, Devolución, Importar, Detracciones, ' +
        'Notificaciones, Historial de ventas, Comprobantes, Reporte de devoluciones, Locales, Cajeros, Configuración',
    );
  });

  it('a stocker, who may always refill the shop floor', async () => {
    await signIn('stocker');
    expect(labels()).toEqual(['Productos', 'Reponer tienda', 'Notificaciones']);
    await signIn('stocker', ['sell']);
    expect(labels()).toEqual(expect.arrayContaining(['Venta', 'Caja', 'Reponer tienda']));
  });

  it('a cashier who receives goods', async () => {
    await signIn('cashier', ['receive_goods']);
    expect(labels()).toEqual(expect.arrayContaining(['Recepciones', 'Ajustes', 'Kardex']));
    expect(labels()).not.toContain('Compra rápida');
    expect(nav.canSeeKind('promociones')).toBe(false);
    expect(nav.canSeeKind('receipt')).toBe(true);
  });

  it('what the company decided for a module, unless the level is unknown', async () => {
    await signIn('supervisor', [], { navAccess: JSON.parse('{ "caja": "admin", "clientes": "nadie" }') });
    expect(labels()).not.toContain('Caja');
    expect(labels()).toContain('Clientes');
  });
});

it('puts the quick purchase first only if the company buys in no other way', async () => {
  const order = () => labels().filter((label) => label === 'Recepciones' || label === 'Compra rápida');
  await signIn('admin');
  expect(order()).toEqual(['Recepciones', 'Compra rápida']);
  await signIn('admin', [], { procurementMode: 'direct_purchase_only' });
  expect(order()).toEqual(['Compra rápida', 'Recepciones']);
});

it('reads the configuration once after each change of the company, however many screens need it', async () => {
  asked.length = 0;
  for (let i = 0; i < 5; i++) useNavCatalog();
  await signIn('admin');
  expect(asked).toEqual(['getTenantConfig']);
});
