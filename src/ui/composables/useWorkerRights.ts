import { computed } from 'vue';
import { esEncargado, hasPermission } from '../../core/domain/roles';
import type { PermissionKey } from '../../core/types/actor';
import { usePos } from '../stores/pos-store';

/*
 * What the worker on shift may do. Screens hide by these what the core would refuse; the refusal itself is the core's.
 */

export function useCanManage() {
  const pos = usePos();
  return computed(() => esEncargado(pos.currentRole));
}

export function useIsAdmin() {
  const pos = usePos();
  return computed(() => pos.currentRole === 'admin');
}

function useManagerOr(permission: PermissionKey) {
  const pos = usePos();
  return computed(
    () =>
      esEncargado(pos.currentRole) ||
      hasPermission({ role: pos.currentRole, permissions: pos.currentPermissions }, permission),
  );
}

export const useCanSeeCost = () => useManagerOr('see_purchase_cost');
export const useCanReceive = () => useManagerOr('receive_goods');
export const useCanOverridePrice = () => useManagerOr('override_price');
export const useCanPaySuppliers = () => useManagerOr('pay_supplier');

/** Only a stocker needs the permission to sell. */
export function useCanSell() {
  const pos = usePos();
  return computed(() => pos.currentRole !== 'stocker' || pos.currentPermissions.includes('sell'));
}
