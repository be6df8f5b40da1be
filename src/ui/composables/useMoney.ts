import { computed } from 'vue';
import { useTenantConfig } from './useTenantConfig';

/** What stands before an amount, by the currency's ISO code. */
export const CURRENCY_SYMBOLS: Readonly<Record<string, string>> = {
  PEN: 'S/',
  USD: '$',
  EUR: '€',
  GBP: '£',
  BRL: 'R$',
  MXN: '$',
  CLP: '$',
  COP: '$',
  ARS: '$',
  BOB: 'Bs',
  UYU: '$',
};

/** The symbol of the company's currency; a code without one stands for itself. */
export function currencySymbol() {
  const currency = useTenantConfig().config.value.businessProfile?.currency;
  if (!currency) return 'S/';
  return Object.hasOwn(CURRENCY_SYMBOLS, currency) ? (CURRENCY_SYMBOLS[currency] ?? currency) : currency;
}

const sym = computed(currencySymbol);

/** "S/ 1200.50": without grouping, as on the ticket. */
const format = (amount?: number | null) => `${sym.value} ${(amount ?? 0).toFixed(2)}`;

const thousands = new Intl.NumberFormat('es-PE', { minimumFractionDigits: 2, maximumFractionDigits: 2 });

/** "S/ 1,200.50": for documents that are read rather than typed from. */
const grouped = (amount?: number | null) => `${sym.value} ${thousands.format(amount ?? 0)}`;

/** For running text: an amount stays in one line with its currency. */
export const unbroken = (text: string) => text.replace(/ (?=[-\d])/g, '\u00a0');

export const useMoney = () => ({ sym, format, grouped });
