import { describe, expect, it } from 'vitest';
import type { Actor, RoleCode } from '../types/actor';
import { hasPermission, requireLocation, requireMinimumRole, requireRoleOrPermission, requireSell } from './roles';

const actor = (role: string, rights: object = {}): Actor => ({
  tenantId: 'shop',
  userId: 'ana',
  role: role as RoleCode,
  ...rights,
});

const refusal = (check: () => void) => {
  try {
    check();
    return 'passes';
  } catch (error) {
    return error instanceof Error ? error.message : error;
  }
};

describe('what a worker may do', () => {
  it.each<[string, RoleCode, string]>([
    ['admin', 'supervisor', 'passes'],
    ['cashier', 'cashier', 'passes'],
    ['stocker', 'cashier', 'No tienes permiso para esta operación. Se necesita un cajero.'],
    ['supervisor', 'admin', 'No tienes permiso para esta operación. Se necesita un administrador.'],
    // A role of a newer version. This one doesn't know what it may do.
    ['owner', 'stocker', 'No tienes permiso para esta operación. Se necesita un repositor.'],
    ['toString', 'stocker', 'No tienes permiso para esta operación. Se necesita un repositor.'],
  ])('%s where %s is needed: %s', (role, needed, outcome) => {
    expect(refusal(() => requireMinimumRole(actor(role), needed))).toBe(outcome);
  });

  it('includes single rights, and a refusal names the role that is needed', () => {
    const names = 'No tienes permiso para esta operación. Se necesita un cajero.';
    expect(refusal(() => requireSell(actor('stocker', { permissions: ['sell'] })))).toBe('passes');
    expect(refusal(() => requireSell(actor('stocker')))).toBe(names);
    expect(refusal(() => requireSell(actor('stocker', { permissions: 'sell' })))).toBe(names);
    expect(refusal(() => requireRoleOrPermission(actor('stocker'), 'supervisor', 'restock_store'))).toBe('passes');
    expect(hasPermission(actor('cashier'), 'restock_store')).toBe(false);
  });

  it.each([
    [undefined, undefined, true],
    [[], 'sur', true],
    [['norte'], 'norte', true],
    [['norte'], 'sur', false],
    [['norte'], '', false],
    [['norte'], undefined, false],
  ])('tied to %j, at %s: %s', (locationIds, locationId, allowed) => {
    expect(refusal(() => requireLocation(actor('admin', { locationIds }), locationId))).toBe(
      allowed ? 'passes' : 'Ese almacén no está habilitado para ti. Pídeselo a un administrador.',
    );
  });
});
