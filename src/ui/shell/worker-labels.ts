const ROLE_LABEL: Readonly<Record<string, string>> = {
  stocker: 'Repositor',
  cashier: 'Cajero',
  supervisor: 'Supervisor',
  admin: 'Admin',
};

export const roleLabel = (role: string) => (Object.hasOwn(ROLE_LABEL, role) ? ROLE_LABEL[role] : undefined) ?? role;

/** "Ana María Quispe" → "AM" */
export function initials(name: string) {
  const words = name.trim().split(/\s+/).slice(0, 2);
  return words.map(([first = '']) => first.toUpperCase()).join('') || '?';
}
