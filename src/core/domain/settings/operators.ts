import type { Actor, RoleCode } from '../../types/actor';

/** The two built-in operators that act while no worker has signed in. */
export const GENERIC_ACTOR: Readonly<Record<string, string>> = {
  'supervisor-01': 'Supervisor (terminal)',
  'cashier-01': 'Cajero (terminal)',
};

/** Which of them signs what is done in that role. */
export const genericOperator = (role: RoleCode) => (role === 'cashier' ? 'cashier-01' : 'supervisor-01');

/** Work that the system does on its own is signed with this name. */
export const PROVISIONING_USER_ID = 'system:provisioning';

/** The last five letters and digits, enough to tell two ids apart on a ticket. */
export const idCorto = (id: string) =>
  `#${id
    .replace(/[^A-Za-z0-9]/g, '')
    .slice(-5)
    .toUpperCase()}`;

export function etiquetaDeOperador(userId: string | null | undefined, name?: string | null) {
  if (!userId) return undefined;
  return name ?? (Object.hasOwn(GENERIC_ACTOR, userId) ? GENERIC_ACTOR[userId] : undefined) ?? idCorto(userId);
}

/** Who signs what the system sets up for a company by itself. */
export const provisioningActor = (tenantId: string): Actor => ({
  tenantId,
  userId: PROVISIONING_USER_ID,
  role: 'admin',
});
