import { DomainError } from '../../../core/domain/domain-error';
import { isRecord, isText } from '../../../core/domain/kinds';
import { requireMinimumRole, roleAtLeast, roleReaches } from '../../../core/domain/roles';
import type { RoleCode } from '../../../core/types/actor';
import type { Horario } from '../../../core/types/schedules';
import type { CashierAdminRow, CreateCashierRequest } from '../../../core/types/workers';
import { askBackend, contentOf, fetchBackend } from './backend';
import { cashierFromBackend, refreshCashierCache } from './cashier-cache';
import type { CoreService } from './core-service';
import { backendConnectionOf } from './terminal-settings';

const PIN_MESSAGE = 'El PIN debe ser de 4 a 6 dígitos numéricos.';
const FIRST_PIN_MISSING = 'El primer usuario necesita un PIN: sin él nadie puede iniciar turno.';
const PASSWORD_MESSAGE = 'La contraseña debe tener al menos 8 caracteres.';
const EMAIL_TAKEN = 'Ya existe un cajero con ese correo en este negocio.';
const NO_SERVER = 'Sin conexión con el servidor: no se pudo listar cajeros. Revisa la conexión e intenta de nuevo.';

const withStatus = (what: string, status: number) => `${what} (HTTP ${status}).`;

function rowFromBackend(record: Record<string, unknown>): CashierAdminRow {
  const { pinHash: _, ...worker } = cashierFromBackend(record);
  return {
    ...worker,
    email: typeof record.email === 'string' ? record.email : null,
    horario: isRecord(record.horario) ? (record.horario as Horario) : {},
    habilitadoHasta: typeof record.habilitado_hasta === 'string' ? record.habilitado_hasta : null,
    habilitadoPor: typeof record.habilitado_por === 'string' ? record.habilitado_por : null,
  };
}

/** The company's workers from its backend, else those that this terminal knows; null without a backend. */
export async function listCashiers(service: CoreService): Promise<CashierAdminRow[] | null> {
  const connection = backendConnectionOf(service.settingsStore.current);
  if (!connection) return null;
  const answer = await askBackend(connection, '/v1/tenant/cashiers/manage').catch(() => null);
  if (answer && !answer.ok && answer.status < 500) {
    throw new Error(withStatus('No se pudo listar cajeros', answer.status));
  }
  const body: unknown = answer?.ok ? await answer.json().catch(() => null) : null;
  if (!isRecord(body) || !Array.isArray(body.cashiers)) return inPlaceOfServer(service);
  const rows = body.cashiers.filter(isRecord).map(rowFromBackend);
  for (const { cashierId, name } of rows) service.cashierNames.set(cashierId, name);
  const [only, ...others] = rows;
  if (!only || others.length > 0 || !(await lacksFirstPin(service, only))) return rows;
  return [{ ...only, awaitsFirstPin: true }];
}

/** Whether the business's only worker has no PIN yet. Only the backend's list for signing in tells who has one. */
async function lacksFirstPin(service: CoreService, { cashierId }: CashierAdminRow) {
  if (service.activeWorker || !(await refreshCashierCache(service))) return false;
  return service.cashierCache.find(cashierId)?.pinHash === null;
}

export const listKnownCashiers = ({ cashierCache }: CoreService): CashierAdminRow[] =>
  cashierCache.read().map(({ pinHash: _, ...worker }) => ({ ...worker, email: null }));

function inPlaceOfServer(service: CoreService) {
  const known = listKnownCashiers(service);
  // An empty list would read as "this business has no workers yet" and offer to create its owner.
  if (known.length === 0) throw new Error(NO_SERVER);
  return known;
}

/** One change of the workers' records: what it is called, what it sends and what the server's refusals mean. */
interface Change {
  /** The end of the sentence "no se pudo …". */
  action: string;
  path: string;
  method?: 'POST' | 'PUT';
  body: Record<string, unknown>;
  refusals?: Record<number, string>;
  /** The message for every other status. */
  failure: string;
  /** If the server gives a reason in words, that is the message. */
  tellsWhy?: boolean;
  /** The change concerns the list of workers that the terminal keeps for signing in, so the terminal gets it again. */
  refreshesCache?: boolean;
}

async function send(service: CoreService, change: Change): Promise<Response> {
  const { action, path, method = 'PUT', body, refusals = {}, failure, tellsWhy, refreshesCache } = change;
  const connection = backendConnectionOf(service.settingsStore.current);
  if (!connection) throw new Error(`Esta terminal no está conectada a un servidor: no se pudo ${action}.`);
  const answer = await fetchBackend(connection, path, { method, body }, action);
  if (!answer.ok) {
    const reason = tellsWhy ? await reasonIn(answer) : undefined;
    throw new Error(reason ?? refusals[answer.status] ?? withStatus(failure, answer.status));
  }
  if (refreshesCache) void refreshCashierCache(service);
  return answer;
}

async function reasonIn(answer: Response) {
  const body: unknown = await answer.json().catch(() => null);
  const error = isRecord(body) && isRecord(body.error) ? body.error : {};
  return isText(error.message) ? error.message : undefined;
}

const pathOf = (cashierId: string, what: string) => `/v1/tenant/cashiers/${encodeURIComponent(cashierId)}/${what}`;

/**
 * The server knows which terminal asks, but not which worker. So the terminal itself checks that it is an
 * administrator. A business without workers has no administrator yet: there anybody may create the first one.
 */
export async function requireAdmin(service: CoreService) {
  const actor = await service.companyActor();
  if (!roleAtLeast(actor, 'admin') && !(await hasNoWorkers(service))) requireMinimumRole(actor, 'admin');
}

/**
 * Whether this is the only worker of a new business, created without a PIN. Nobody can sign in yet, so anybody may give
 * her the first PIN.
 */
async function awaitsFirstPin(service: CoreService, cashierId: string) {
  await service.companyActor();
  const workers = service.activeWorker ? null : await listCashiers(service);
  return workers?.some((worker) => worker.cashierId === cashierId && worker.awaitsFirstPin);
}

const hasNoWorkers = async (service: CoreService) =>
  !service.activeWorker && (await listCashiers(service))?.length === 0;

/**
 * Checks that the worker on shift may change this worker's record. The record of somebody with a higher role is
 * refused: one could set their PIN and sign in as them. Nobody may widen their own permissions or locations either,
 * unless nobody else can do it for them. That is so for the owner of a shop without another administrator.
 */
async function requireRankOf(
  service: CoreService,
  cashierId: string,
  isWider: (target: CashierAdminRow) => boolean = () => false,
) {
  const actor = await service.companyActor();
  requireMinimumRole(actor, 'supervisor');
  const workers = await listCashiers(service);
  if (!workers) return; // without a backend `send` refuses the change, and its message says why
  const target = workers.find((worker) => worker.cashierId === cashierId);
  if (!target) throw new DomainError('Ese cajero no existe en este negocio.');
  if (!roleReaches(actor.role, target.role)) requireMinimumRole(actor, target.role);
  if (cashierId !== actor.userId || !isWider(target)) return;
  if (workers.some((other) => other !== target && other.active && roleReaches(other.role, actor.role))) {
    throw new DomainError(
      'Nadie amplía sus propios permisos ni almacenes: pídeselo a otro encargado.',
      'insufficient_permissions',
    );
  }
}

const isWithin = (asked: readonly string[], held: readonly string[]) => asked.every((one) => held.includes(one));

export async function createCashier(service: CoreService, worker: CreateCashierRequest): Promise<CashierAdminRow> {
  await requireAdmin(service);
  const { name, role, email = null, pin = null, password = null } = worker;
  if (!pin && (await hasNoWorkers(service))) throw new DomainError(FIRST_PIN_MISSING);
  const answer = await send(service, {
    action: 'crear el usuario',
    path: '/v1/tenant/cashiers',
    method: 'POST',
    body: { name, email, role, pin, password },
    refusals: {
      409: EMAIL_TAKEN,
      403: 'Solo un administrador puede dar de alta cajeros.',
      400: 'Datos inválidos: revisa nombre, rol, PIN (4-6 dígitos) y contraseña (8+ caracteres, con correo).',
    },
    failure: 'No se pudo crear el cajero',
    refreshesCache: true,
  });
  const body = await contentOf(answer);
  const created = isRecord(body) && isRecord(body.cashier) ? body.cashier : body;
  const {
    horario: _h,
    habilitadoHasta: _u,
    habilitadoPor: _b,
    ...row
  } = rowFromBackend(isRecord(created) ? created : {});
  return { ...row, maxDiscountPct: null };
}

export async function setCashierRole(service: CoreService, cashierId: string, role: RoleCode) {
  await requireAdmin(service);
  await send(service, {
    action: 'cambiar el rol',
    path: pathOf(cashierId, 'role'),
    body: { role },
    refusals: {
      409: 'No puedes quitar el último administrador activo del negocio.',
      403: 'Solo un administrador puede cambiar el rol de cajeros.',
    },
    failure: 'No se pudo cambiar el rol del cajero',
    refreshesCache: true,
  });
}

export async function setCashierEmail(service: CoreService, cashierId: string, email?: string | null) {
  await requireRankOf(service, cashierId);
  await send(service, {
    action: 'cambiar el correo',
    path: pathOf(cashierId, 'email'),
    body: { email: email ?? '' },
    refusals: {
      409: EMAIL_TAKEN,
      403: 'Solo un administrador puede cambiar el correo de cajeros.',
      400: 'El correo no tiene un formato válido.',
    },
    failure: 'No se pudo cambiar el correo del cajero',
    refreshesCache: true,
  });
}

export async function setCashierLocations(service: CoreService, cashierId: string, locationIds: string[]) {
  await requireRankOf(
    service,
    cashierId,
    // An empty list means all locations.
    ({ locationIds: held }) => held.length > 0 && (locationIds.length === 0 || !isWithin(locationIds, held)),
  );
  await send(service, {
    action: 'asignar los almacenes',
    path: pathOf(cashierId, 'locations'),
    body: { location_ids: locationIds },
    failure: 'No se pudo asignar almacenes al cajero',
  });
}

export async function setCashierPermissions(service: CoreService, cashierId: string, permissions: string[]) {
  await requireRankOf(service, cashierId, ({ permissions: held }) => !isWithin(permissions, held));
  await send(service, {
    action: 'guardar los permisos',
    path: pathOf(cashierId, 'permissions'),
    body: { permissions },
    failure: 'No se pudo asignar permisos al cajero',
    refreshesCache: true,
  });
}

export async function setCashierPriceLimit(service: CoreService, cashierId: string, maxDiscountPct: number | null) {
  await requireAdmin(service);
  await send(service, {
    action: 'guardar el descuento máximo',
    path: pathOf(cashierId, 'price-limit'),
    body: { max_discount_pct: maxDiscountPct },
    refusals: { 403: 'Solo un administrador puede fijar el descuento máximo.' },
    failure: 'No se pudo fijar el descuento máximo del cajero',
    refreshesCache: true,
  });
}

export async function setCashierHorario(service: CoreService, cashierId: string, horario: Horario) {
  await requireAdmin(service);
  await send(service, {
    action: 'guardar el horario',
    path: pathOf(cashierId, 'horario'),
    body: { horario },
    failure: 'No se pudo guardar el horario',
    tellsWhy: true,
  });
}

export async function habilitarCashierHoy(service: CoreService, cashierId: string, hasta: string | null) {
  requireMinimumRole(await service.companyActor(), 'supervisor');
  await send(service, {
    action: 'habilitar por hoy',
    path: pathOf(cashierId, 'habilitar-hoy'),
    method: 'POST',
    body: { hasta, por: service.activeWorker?.userId },
    failure: 'No se pudo habilitar',
    tellsWhy: true,
  });
}

function requirePin(pin: string) {
  if (!/^\d{4,6}$/.test(pin)) throw new Error(PIN_MESSAGE);
}

export async function setCashierPin(service: CoreService, cashierId: string, pin: string) {
  requirePin(pin);
  if (!(await awaitsFirstPin(service, cashierId))) await requireRankOf(service, cashierId);
  await send(service, {
    action: 'fijar el PIN',
    path: pathOf(cashierId, 'pin'),
    body: { pin },
    refusals: { 400: PIN_MESSAGE },
    failure: 'No se pudo fijar el PIN del cajero',
    refreshesCache: true,
  });
}

export async function resetCashierPassword(service: CoreService, cashierId: string, password: string) {
  if (typeof password !== 'string' || password.length < 8) throw new Error(PASSWORD_MESSAGE);
  await requireRankOf(service, cashierId);
  await send(service, {
    action: 'restablecer la contraseña',
    path: pathOf(cashierId, 'password'),
    body: { password },
    refusals: { 400: PASSWORD_MESSAGE },
    failure: 'No se pudo resetear la contraseña',
  });
}

export async function changeMyPin(service: CoreService, currentPin: string, newPin: string) {
  const worker = service.activeWorker;
  if (!worker) throw new Error('No hay un turno iniciado.');
  requirePin(newPin);
  await send(service, {
    action: 'cambiar tu PIN',
    path: '/v1/auth/cashier/change-pin',
    method: 'POST',
    body: { cashier_id: worker.userId, current_pin: currentPin, new_pin: newPin },
    refusals: {
      401: 'El PIN actual es incorrecto.',
      400: PIN_MESSAGE,
      429: 'Demasiados intentos. Esperá unos minutos.',
    },
    failure: 'No se pudo cambiar el PIN',
    refreshesCache: true,
  });
}
