import type { PaymentInput, PaymentPart, PaymentPartInput } from '../../types/sales';
import type { YapeCuenta, YapeHistory } from '../../types/sites';
import type { PaymentMethod } from '../../types/tenant-config';
import type { AvisoYape, YapeStamp } from '../../types/yape';
import { DomainError } from '../domain-error';
import { roundMoney } from '../rounding';

/** A notice older than this belongs to an earlier customer. */
const NOTICE_WINDOW_MS = 300_000;

type NumeroYape = Pick<YapeCuenta, 'numero' | 'titular'>;

/** The digits, without the country's prefix. */
export function normalizarNumeroYape(text: string) {
  const digits = text.replace(/\D/g, '');
  return digits.length === 11 && digits.startsWith('51') ? digits.slice(2) : digits;
}

export function validarNumeroYape(entered: NumeroYape): NumeroYape {
  const numero = normalizarNumeroYape(entered.numero);
  if (!/^9\d{8}$/.test(numero)) throw new DomainError('El número Yape tiene 9 dígitos y empieza con 9.');
  const titular = entered.titular.trim();
  if (!titular) throw new DomainError('Falta el titular: el nombre que el cliente ve al yapear.');
  return { numero, titular };
}

/** "987 654 321". */
export const formatoNumeroYape = (numero: string) =>
  numero.length === 9 ? `${numero.slice(0, 3)} ${numero.slice(3, 6)} ${numero.slice(6)}` : numero;

export const cuentaYapeVigente = (yape: YapeHistory | null | undefined) =>
  yape?.cuentas.find((account) => !account.hasta);

/**
 * A site's accounts after its number was set, or closed with null. Old accounts stay, so that past payments keep
 * pointing at a number in the history.
 */
export function fijarNumeroYape(
  yape: YapeHistory | null | undefined,
  entered: NumeroYape | null,
  now: string,
): YapeHistory | undefined {
  const current = cuentaYapeVigente(yape);
  const replaceCurrent = (change: Partial<YapeCuenta>) =>
    (yape?.cuentas ?? []).map((account) => (account === current ? { ...account, ...change } : account));

  if (!entered) {
    const cuentas = replaceCurrent({ hasta: now });
    return cuentas.length > 0 ? { cuentas } : undefined;
  }
  const { numero, titular } = validarNumeroYape(entered);
  if (current?.numero === numero) return { cuentas: replaceCurrent({ titular }) };
  return { cuentas: [...replaceCurrent({ hasta: now }), { numero, titular, desde: now }] };
}

export const esMetodoYape = ({ code, label }: Pick<PaymentMethod, 'code' | 'label'>) =>
  `${code} ${label}`.toLowerCase().includes('yape');

type StampedPart = Pick<PaymentPart, 'methodCode' | 'amount' | 'reference' | 'yape'>;

/** A payment with only those fields that the window may set, and the Yape stamp, which is made here. */
export interface StampedPayment extends StampedPart {
  splits?: StampedPart[];
  storeCreditVoucher?: string;
}

/**
 * Puts a stamp on every Yape part of a payment: the shop's account, and the worker who saw the money arrive. It
 * replaces the window's confirmation. Without an account there is nothing to confirm, so the confirmation is only
 * removed.
 */
export function sellarPagoYape(
  payment: PaymentInput,
  account: YapeCuenta | undefined,
  yapeMethodCodes: ReadonlySet<string>,
  userId: string,
  at: string,
): StampedPayment {
  const stamp = ({ yapeVerificado, yapeAviso, ...part }: PaymentPartInput): StampedPart => {
    const plain = plainPart(part);
    if (!account || !yapeMethodCodes.has(part.methodCode) || !(part.amount > 0)) return plain;
    if (yapeVerificado !== true) throw new DomainError('Confirma el yapeo recibido antes de cobrar.');
    const { numero, titular } = account;
    const yape: YapeStamp = {
      numero,
      titular,
      verificadoPor: userId,
      verificadoAt: at,
      ...(yapeAviso?.avisoId
        ? { via: 'aviso', avisoId: yapeAviso.avisoId, pagador: yapeAviso.pagador }
        : { via: 'manual' }),
    };
    return { ...plain, yape };
  };
  const { splits, storeCreditVoucher } = payment;
  return {
    ...(splits?.length ? { ...plainPart(payment), splits: splits.map(stamp) } : stamp(payment)),
    ...(storeCreditVoucher && { storeCreditVoucher }),
  };
}

const plainPart = ({ methodCode, amount, reference }: PaymentPartInput): StampedPart => ({
  methodCode,
  amount,
  ...(reference && { reference }),
});

/** The notices that may be the payment at hand, newest first. */
export function avisosQueCalzan(
  notices: readonly AvisoYape[],
  amount: number,
  now: string,
  windowMs: number = NOTICE_WINDOW_MS,
): AvisoYape[] {
  const earliest = Date.parse(now) - windowMs;
  return notices
    .filter(({ monto, publicadoAt }) => roundMoney(monto) === roundMoney(amount) && Date.parse(publicadoAt) >= earliest)
    .sort((one, other) => Date.parse(other.publicadoAt) - Date.parse(one.publicadoAt));
}

const NOTICE_TEXT =
  /^(?:Yape!\s+)?(.+?)\s+te\s+envi[oó]\s+un\s+pago\s+por\s+S\/\s*((?:\d{1,3}(?:,\d{3})+|\d+)(?:\.\d{1,2})?)\.?(?=\s|$)/;

/** Payer and amount from the text of a phone's notification; undefined if it says something else. */
export function leerAvisoYape(text: string) {
  const [, name, amount] = NOTICE_TEXT.exec(text.trim()) ?? [];
  const monto = roundMoney(Number(amount?.replace(/,/g, '')));
  return name && monto > 0 ? { nombre: name.trim(), monto } : undefined;
}
