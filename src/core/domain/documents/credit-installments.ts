import type { CreditInstallment, SaleDetraction } from '../../types/fiscal';
import type { SalePayment } from '../../types/sales';
import { addDays, isDay, MOST_DAYS } from '../calendar';
import { DomainError } from '../domain-error';
import { facturaCents } from '../rounding';
import { paymentParts } from '../sales/sale-model';

const MAX_CUOTAS = 60;
const PLAZO_CREDITO_POR_DEFECTO_DIAS = 30;

/** In how many days a document on credit is due, by the business's own term. */
export const creditTermOf = (termDays: number | undefined) =>
  Math.min(termDays && termDays > 0 ? termDays : PLAZO_CREDITO_POR_DEFECTO_DIAS, MOST_DAYS);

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
    if (!isDay(fecha)) throw new DomainError(`${cuota} necesita una fecha de vencimiento.`);
    if (fecha <= issuedOn) {
      throw new DomainError(`${cuota} tiene que vencer después de la emisión (${issuedOn}).`);
    }
    if (!(monto > 0)) throw new DomainError(`${cuota} necesita un monto mayor que cero.`);
    return { fecha, monto: facturaCents(monto) };
  });
  const sum = facturaCents(checked.reduce((total, { monto }) => total + monto, 0));
  if (Math.abs(sum - expected) > 0.009) {
    throw new DomainError(
      `Las cuotas suman S/ ${sum.toFixed(2)} y tienen que sumar S/ ${expected.toFixed(2)}, lo que el cliente te paga a ti (el total menos la detracción).`,
    );
  }
  return checked;
}

/** The cuotas that a factura shows: its own or, without any, one for the part that was sold on credit. */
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
    return document.creditInstallments.map(({ fecha, monto }) => ({ fecha, monto: facturaCents(monto) }));
  }
  if (document.detraction) return [];
  const onCredit = facturaCents(
    document.payments
      .flatMap((payment) => paymentParts(payment))
      .reduce((sum, part) => (isCreditMethod(part.methodCode) ? sum + part.amount : sum), 0),
  );
  if (onCredit <= 0) return [];
  return [{ fecha: addDays(issuedOn, creditTermOf(termDays)), monto: Math.min(onCredit, document.total) }];
}
