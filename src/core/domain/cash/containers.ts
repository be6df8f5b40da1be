import type { CashLedgerEntry, CashMovement } from '../../types/cash';
import type { EnvaseLine, EnvasesDelTurnoRow, EnvasesEnLaCalleRow } from '../../types/containers';
import type { ContainerType } from '../../types/tenant-config';
import { DomainError, FieldError } from '../domain-error';
import { roundMoney } from '../rounding';
import { withoutAccents } from '../text';

/** What a shop that never set up its containers starts with. */
export const ENVASES_DE_EJEMPLO: readonly ContainerType[] = [
  { code: 'gaseosa-chica', label: 'Gaseosa chica', deposit: 0.5, active: true },
  { code: 'gaseosa-grande', label: 'Gaseosa grande', deposit: 1, active: true },
  { code: 'cerveza', label: 'Cerveza', deposit: 1, active: true },
];

export const tiposDeEnvase = (
  config: { containerTypes?: readonly ContainerType[] } | null | undefined,
): readonly ContainerType[] => config?.containerTypes ?? ENVASES_DE_EJEMPLO;

/** A container type as the settings screen sends it: new ones have no code yet. */
export type ContainerTypeInput = Pick<ContainerType, 'label' | 'deposit'> &
  Partial<Pick<ContainerType, 'code' | 'active'>>;

/**
 * The list as it is stored. Rows without a name are left out, and every type gets a code of its own. The deposits that
 * customers left are stored with that code, so a new type never gets the code of a type further down.
 */
export function sanearTiposDeEnvase(entered: readonly ContainerTypeInput[] | null | undefined): ContainerType[] {
  const known = new Set(entered?.map(({ code }) => code?.trim()));
  const clean: ContainerType[] = [];
  for (const [row, entry] of (entered ?? []).entries()) {
    const label = String(entry.label ?? '').trim();
    if (!label) continue;
    const deposit = roundMoney(Number(entry.deposit));
    if (!(deposit > 0)) throw new FieldError(`La garantía de «${label}» tiene que ser mayor a cero.`, 'deposit', row);
    const own = entry.code?.trim();
    let code = own || slugOf(label) || 'envase';
    while ((!own && known.has(code)) || clean.some((earlier) => earlier.code === code)) code += '-2';
    clean.push({ code, label, deposit, active: entry.active !== false });
  }
  return clean;
}

const slugOf = (label: string) =>
  withoutAccents(label)
    .toLowerCase()
    .trim()
    .replace(/[^a-z0-9]+/g, '-')
    .replace(/^-|-$/g, '');

export function envaseDelMovimiento(
  types: readonly ContainerType[],
  choice: Pick<EnvaseLine, 'code' | 'quantity'> | null | undefined,
): EnvaseLine {
  const type = types.find(({ code }) => code === choice?.code);
  if (!type) throw new DomainError('Elige el tipo de envase.');
  const quantity = Number(choice?.quantity);
  if (!Number.isInteger(quantity) || quantity <= 0) {
    throw new DomainError('La cantidad de envases tiene que ser un número entero mayor a cero.');
  }
  return { code: type.code, label: type.label, quantity, deposit: type.deposit };
}

export const montoDelEnvase = ({ quantity, deposit }: EnvaseLine) => roundMoney(quantity * deposit);

/** Containers that customers still hold and the deposits owed for them, over all shifts. */
export function envasesEnLaCalle(
  movements: readonly CashMovement[],
  types: readonly ContainerType[],
): EnvasesEnLaCalleRow[] {
  const emptyRow = ({ code, label }: { code: string; label: string }): EnvasesEnLaCalleRow => ({
    code,
    label,
    salieron: 0,
    volvieron: 0,
    enLaCalle: 0,
    garantia: 0,
  });
  const rows = new Map(types.map((type) => [type.code, emptyRow(type)]));
  for (const { concept, envase, type, amount } of movements) {
    if (concept !== 'envases' || !envase) continue;
    const row = rows.get(envase.code) ?? emptyRow(envase);
    rows.set(envase.code, row);
    if (type === 'in') row.salieron += envase.quantity;
    else row.volvieron += envase.quantity;
    row.garantia = roundMoney(row.garantia + (type === 'in' ? amount : -amount));
    row.enLaCalle = row.salieron - row.volvieron;
  }
  return [...rows.values()].filter(({ salieron, volvieron }) => salieron || volvieron);
}

export function envasesDelTurno(ledger: readonly CashLedgerEntry[]): EnvasesDelTurnoRow[] {
  const rows = new Map<string, EnvasesDelTurnoRow>();
  for (const { kind, concept, envase, amount } of ledger) {
    if ((kind !== 'cash_in' && kind !== 'cash_out') || concept !== 'envases' || !envase) continue;
    const { code, label, quantity } = envase;
    const row = rows.get(code) ?? { code, label, salieron: 0, volvieron: 0, neto: 0 };
    rows.set(code, row);
    if (kind === 'cash_in') row.salieron += quantity;
    else row.volvieron += quantity;
    row.neto = roundMoney(row.neto + (kind === 'cash_in' ? 1 : -1) * Math.abs(amount));
  }
  return [...rows.values()];
}
