import type {
  CreditInstallment,
  DepositoDetraccion,
  DetraccionTablas,
  PedidoDetraccion,
  SaleDetraction,
} from '../../types/fiscal';
import type { SaleLineInput, SalePayment } from '../../types/sales';
import type { PaymentMethod } from '../../types/tenant-config';
import { addDays, MOST_DAYS } from '../calendar';
import { UNIDADES_DE_SERVICIO } from '../catalogue/unit-catalog';
import { DomainError } from '../domain-error';
import { roundMoney } from '../rounding';
import { paymentParts } from '../sales/sale-model';
import { esRuc } from './customer-documents';

/** In soles; a factura above it carries detracción. */
export const UMBRAL_DETRACCION_DEFAULT = 700;
export const MEDIO_PAGO_DETRACCION_DEFAULT = '001';
const PLAZO_CREDITO_POR_DEFECTO_DIAS = 30;

/** In how many days a document on credit is due, by the business's own term. */
export const creditTermOf = (termDays: number | undefined) =>
  Math.min(termDays && termDays > 0 ? termDays : PLAZO_CREDITO_POR_DEFECTO_DIAS, MOST_DAYS);
/** Every free-text service line has this product id. */
export const SERVICE_LINE_PRODUCT_ID = 'servicio';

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

const MAX_CUOTAS = 60;
const DAY = /^\d{4}-\d{2}-\d{2}$/;
const THREE_DIGITS = /^\d{3}$/;

/** Facturas count a half cent that doubles keep just below the half (1.005) as a half. */
const toCents = (value: number) => roundMoney(value + Number.EPSILON);

export const superaUmbralDetraccion = (total: number, threshold: number = UMBRAL_DETRACCION_DEFAULT) =>
  total > threshold;

/** What the buyer deposits, in whole soles, and what they pay the seller. */
export function calcularDetraccion(total: number, percentage: number) {
  if (!Number.isFinite(total) || total < 0) throw new DomainError('El total de la factura no es válido.');
  if (!Number.isFinite(percentage) || percentage <= 0 || percentage > 100) {
    throw new DomainError('El porcentaje de detracción debe ser mayor que 0 y no pasar de 100.');
  }
  const monto = Math.floor(toCents((total * percentage) / 100) + 0.5);
  return { monto, neto: toCents(total - monto) };
}

export function assertCodigoDetraccionEmitible(tables: DetraccionTablas, code: string) {
  const found = tables.codigos.find(({ codigo }) => codigo === code);
  if (!found) throw new DomainError(`El código ${code} no está en el catálogo de detracciones vigente.`);
  if (!found.soportado) {
    throw new DomainError(`Código ${code} (${found.nombre}): ${found.motivo ?? 'todavía no se puede emitir.'}`);
  }
  return found;
}

/** The seller's account at the Banco de la Nación, without blanks; nothing when none is given. */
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

/** Reads the published tables; malformed entries drop out, and tables without a usable type or code are none. */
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

export const esLineaDeServicio = (line: Pick<SaleLineInput, 'kind'>) => line.kind === 'service';

/** Lines of goods pass untouched. */
export function assertLineaDeServicio(line: Pick<SaleLineInput, 'kind' | 'productId' | 'name' | 'unitCode'>) {
  if (!esLineaDeServicio(line)) return;
  if (line.productId !== SERVICE_LINE_PRODUCT_ID) {
    throw new DomainError('Una línea de servicio no lleva producto del catálogo.');
  }
  const description = line.name.trim();
  if (!description) throw new DomainError('Cada servicio necesita una descripción.');
  if (description.length > 500) {
    throw new DomainError('La descripción del servicio no puede pasar de 500 caracteres.');
  }
  if (!UNIDADES_DE_SERVICIO.some(({ code }) => code === line.unitCode)) {
    throw new DomainError('Un servicio se factura por servicio (ZZ) o por hora (HUR).');
  }
}

/** The detracción of a sale. Whether the total calls for one is the screen's question. */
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

/** Checks the cuotas of a factura on credit against what the customer pays the seller. */
export function assertCuotasDeCredito(
  installments: readonly CreditInstallment[],
  expected: number,
  issuedOn: string,
): CreditInstallment[] {
  if (installments.length === 0) throw new DomainError('Una factura al crédito necesita al menos una cuota.');
  if (installments.length > MAX_CUOTAS) throw new DomainError('Una factura no puede tener más de 60 cuotas.');
  const checked = installments.map(({ fecha, monto }, index) => {
    const cuota = `La cuota ${index + 1}`;
    if (!DAY.test(fecha)) throw new DomainError(`${cuota} necesita una fecha de vencimiento.`);
    if (fecha <= issuedOn) {
      throw new DomainError(`${cuota} tiene que vencer después de la emisión (${issuedOn}).`);
    }
    if (!(monto > 0)) throw new DomainError(`${cuota} necesita un monto mayor que cero.`);
    return { fecha, monto: toCents(monto) };
  });
  const sum = toCents(checked.reduce((total, { monto }) => total + monto, 0));
  if (Math.abs(sum - expected) > 0.009) {
    throw new DomainError(
      `Las cuotas suman S/ ${sum.toFixed(2)} y tienen que sumar S/ ${expected.toFixed(2)}, lo que el cliente te paga a ti (el total menos la detracción).`,
    );
  }
  return checked;
}

/** The cuotas that a factura shows: its own, else one for whatever was sold on credit. */
export function cuotasDeFactura(
  document: {
    creditInstallments?: CreditInstallment[];
    detraction?: SaleDetraction;
    payments: Pick<SalePayment, 'methodCode' | 'amount' | 'splits'>[];
    total: number;
  },
  isCreditMethod: (methodCode: string) => boolean,
  termDays: number | undefined,
  issuedOn: string,
): CreditInstallment[] {
  if (document.creditInstallments?.length) {
    return document.creditInstallments.map(({ fecha, monto }) => ({ fecha, monto: toCents(monto) }));
  }
  if (document.detraction) return [];
  const onCredit = toCents(
    document.payments
      .flatMap((payment) => paymentParts(payment))
      .reduce((sum, part) => (isCreditMethod(part.methodCode) ? sum + part.amount : sum), 0),
  );
  if (onCredit <= 0) return [];
  return [{ fecha: addDays(issuedOn, creditTermOf(termDays)), monto: Math.min(onCredit, document.total) }];
}

/** The receipt of a deposit as typed, checked against today's date. */
export function normalizarDepositoDetraccion(
  deposit: Pick<DepositoDetraccion, 'constancia' | 'fecha'>,
  today: string,
): Pick<DepositoDetraccion, 'constancia' | 'fecha'> {
  const constancia = deposit.constancia.trim();
  if (!constancia) throw new DomainError('Escribe el N° de la constancia de depósito.');
  if (constancia.length > 40) throw new DomainError('El N° de constancia no puede pasar de 40 caracteres.');
  if (!DAY.test(deposit.fecha)) throw new DomainError('Elige la fecha del depósito.');
  if (deposit.fecha > today) throw new DomainError('La fecha del depósito no puede ser futura.');
  return { constancia, fecha: deposit.fecha };
}
