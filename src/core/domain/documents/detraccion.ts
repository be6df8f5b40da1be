import type { DepositoDetraccion, DetraccionTablas, PedidoDetraccion, SaleDetraction } from '../../types/fiscal';
import type { PaymentMethod } from '../../types/tenant-config';
import { isDay } from '../calendar';
import { DomainError } from '../domain-error';
import { facturaCents } from '../rounding';
import { esRuc } from './customer-documents';

/** In soles; a factura above it carries detracción. */
export const UMBRAL_DETRACCION_DEFAULT = 700;
export const MEDIO_PAGO_DETRACCION_DEFAULT = '001';

/** The deposited part of a factura is recorded as a payment by this method, which no shop configures. */
export const DETRACTION_METHOD = 'detraccion';
export const DETRACTION_METHOD_DEF: PaymentMethod = {
  code: DETRACTION_METHOD,
  label: 'Detracción (depósito BN)',
  kind: 'other',
  reconciliationMode: 'auto',
  active: true,
  requiresReference: false,
  allowSplit: true,
  icon: 'transfer',
  color: '#6b7785',
};

const THREE_DIGITS = /^\d{3}$/;

export const superaUmbralDetraccion = (total: number, threshold: number = UMBRAL_DETRACCION_DEFAULT) =>
  total > threshold;

/** What the buyer deposits, in whole soles, and what they pay the seller. */
export function calcularDetraccion(total: number, percentage: number) {
  if (!Number.isFinite(total) || total < 0) throw new DomainError('El total de la factura no es válido.');
  if (!Number.isFinite(percentage) || percentage <= 0 || percentage > 100) {
    throw new DomainError('El porcentaje de detracción debe ser mayor que 0 y no pasar de 100.');
  }
  const monto = Math.floor(facturaCents((total * percentage) / 100) + 0.5);
  return { monto, neto: facturaCents(total - monto) };
}

export function assertCodigoDetraccionEmitible(tables: DetraccionTablas, code: string) {
  const found = tables.codigos.find(({ codigo }) => codigo === code);
  if (!found) throw new DomainError(`El código ${code} no está en el catálogo de detracciones vigente.`);
  if (!found.soportado) {
    throw new DomainError(`Código ${code} (${found.nombre}): ${found.motivo ?? 'todavía no se puede emitir.'}`);
  }
  return found;
}

/** The seller's account at the Banco de la Nación, without blanks; undefined if none is given. */
export function normalizarCuentaDetraccion(text: string | null | undefined) {
  const account = (text ?? '').replace(/\s/g, '');
  if (!account) return undefined;
  if (!/^[\d-]{1,20}$/.test(account) || account.replace(/-/g, '').length < 6) {
    throw new DomainError(
      'La cuenta de detracciones debe ser el número de la cuenta del Banco de la Nación (solo números y guiones, hasta 20 caracteres).',
    );
  }
  return account;
}

type Entry = Record<string, unknown>;
const isEntry = (value: unknown): value is Entry => typeof value === 'object' && value !== null;
const isText = (value: unknown): value is string => typeof value === 'string';

/** Reads the published tables. Malformed entries are left out. Without any usable type or code the answer is null. */
export function parseTablasDetraccion(received: unknown, obtenidasEn?: string): DetraccionTablas | null {
  if (!isEntry(received) || !Array.isArray(received.tipos) || !Array.isArray(received.codigos)) return null;
  const tipos = received.tipos
    .filter(isEntry)
    .flatMap(({ value, label, tasa }) =>
      isText(value) && isText(label) && typeof tasa === 'number' && tasa > 0 && tasa <= 100
        ? [{ value, label, tasa }]
        : [],
    );
  const codigos = received.codigos
    .filter(isEntry)
    .flatMap(({ codigo, nombre, soportado, motivo }) =>
      isText(codigo) && THREE_DIGITS.test(codigo) && isText(nombre)
        ? [{ codigo, nombre, soportado: soportado !== false, ...(isText(motivo) && { motivo }) }]
        : [],
    );
  if (tipos.length === 0 || codigos.length === 0) return null;
  const means = Array.isArray(received.medios_pago) ? received.medios_pago : [];
  const medios_pago = means
    .filter(isEntry)
    .flatMap(({ codigo, nombre }) => (isText(codigo) && isText(nombre) ? [{ codigo, nombre }] : []));
  return { tipos, codigos, medios_pago, ...(obtenidasEn && { obtenidasEn }) };
}

/** The detracción of a sale. The screen decides whether the total needs one. */
export function armarDetraccionDeVenta(sale: {
  docCliente: string | null | undefined;
  pedido: PedidoDetraccion;
  cuenta: string | null | undefined;
  totalPen: number;
}): SaleDetraction {
  const { tipo, tipoLabel, codigo, porcentaje, medioPago: requestedMeans } = sale.pedido;
  if (!esRuc(sale.docCliente)) throw new DomainError('La detracción va en FACTURA: el cliente necesita RUC.');
  if (!THREE_DIGITS.test(codigo)) {
    throw new DomainError('Elige el código del bien o servicio sujeto a detracción.');
  }
  const cuenta = normalizarCuentaDetraccion(sale.cuenta);
  if (!cuenta) {
    throw new DomainError(
      'Falta la cuenta de detracciones del Banco de la Nación: configúrala en Configuración → Identidad.',
    );
  }
  const medioPago = requestedMeans?.trim() || MEDIO_PAGO_DETRACCION_DEFAULT;
  if (!THREE_DIGITS.test(medioPago)) throw new DomainError('Elige el medio de pago de la detracción.');
  const { monto } = calcularDetraccion(sale.totalPen, porcentaje);
  if (monto <= 0) throw new DomainError('Con ese total la detracción da cero: no corresponde.');
  return { tipo, tipoLabel, codigo, porcentaje, monto, cuenta, medioPago };
}

/** The receipt of a deposit as typed, checked against today's date. */
export function normalizarDepositoDetraccion(
  deposit: Pick<DepositoDetraccion, 'constancia' | 'fecha'>,
  today: string,
): Pick<DepositoDetraccion, 'constancia' | 'fecha'> {
  const constancia = deposit.constancia.trim();
  if (!constancia) throw new DomainError('Escribe el N° de la constancia de depósito.');
  if (constancia.length > 40) throw new DomainError('El N° de constancia no puede pasar de 40 caracteres.');
  if (!isDay(deposit.fecha)) throw new DomainError('Elige la fecha del depósito.');
  if (deposit.fecha > today) throw new DomainError('La fecha del depósito no puede ser futura.');
  return { constancia, fecha: deposit.fecha };
}
