import type { MarkdownStep } from '../../types/tenant-config';
import { DAY_MS } from '../calendar';
import { roundMoney, wholeTimes } from '../rounding';
import { finDelDia } from './perishables';
import { discountPctOf } from './price-rule';

/** A step of the ladder with the text that the dialog shows for it. */
export interface LabelledMarkdownStep extends MarkdownStep {
  cuando: string;
}

/** The discounts for goods close to their expiry, as long as the shop hasn't set its own. */
export const ESCALONES_MARKDOWN: readonly LabelledMarkdownStep[] = [
  { desdeDias: 6, pct: 20, cuando: 'falta una semana o más' },
  { desdeDias: 3, pct: 30, cuando: 'faltan 3 a 5 días' },
  { desdeDias: 1, pct: 50, cuando: 'falta 1 o 2 días' },
  { desdeDias: 0, pct: 70, cuando: 'vence hoy' },
];

/** `daysBefore` is where the step before this one begins, which has more days left. */
function stepLabel(days: number, daysBefore: number | undefined) {
  if (days <= 0) return 'vence hoy';
  if (daysBefore === undefined) return `faltan ${days} días o más`;
  const last = daysBefore - 1;
  if (last !== days) return `faltan ${days} a ${last} días`;
  return days === 1 ? 'falta 1 día' : `faltan ${days} días`;
}

/** The ladder from the most days left to the fewest, with labels. */
export function escaleraDe(ladder?: readonly MarkdownStep[]): LabelledMarkdownStep[] {
  const steps = ladder?.length ? ladder : ESCALONES_MARKDOWN;
  return steps
    .map(({ desdeDias, pct }) => ({ desdeDias, pct }))
    .sort((a, b) => b.desdeDias - a.desdeDias)
    .map((step, index, sorted) => ({ ...step, cuando: stepLabel(step.desdeDias, sorted[index - 1]?.desdeDias) }));
}

/** The step that applies with so many days left; the last one if none does. */
export function escalonSugerido(daysLeft: number, ladder?: readonly MarkdownStep[]): LabelledMarkdownStep {
  const days = Math.max(0, Math.floor(daysLeft));
  return escaleraDe(ladder).reduce((suggested, step) => (suggested.desdeDias <= days ? suggested : step));
}

export interface ExpiringStockFacts {
  /** Date or instant; the day counts. */
  nextExpiry: string;
  nowISO: string;
  onHand: number;
  salePrice: number;
  unitCost: number;
  /** Value of the units that are expected to expire unsold. */
  wasteValue: number;
  /** Units sold a day. */
  dailyVelocity: number;
}

export interface LiquidationPlan {
  precioMinimo: number;
  /** With decimals. */
  diasRestantes: number;
  sePierde: number;
  /** Units a day that would sell the whole stock in time. */
  velocidadNecesaria: number;
  /** How many times the present sales that is. */
  aceleracion?: number;
  /** The highest discount, in whole percent, at which the price isn't below the cost. */
  descuentoMaximo: number;
  sinMargen: boolean;
}

export function planLiquidacion(facts: ExpiringStockFacts): LiquidationPlan {
  const { nextExpiry, nowISO, onHand, salePrice, unitCost, wasteValue, dailyVelocity } = facts;
  const daysLeft = Math.max(0, (finDelDia(nextExpiry) - Date.parse(nowISO)) / DAY_MS);
  const velocidadNecesaria = daysLeft > 0 ? roundMoney(onHand / daysLeft) : 0;
  const margin = salePrice - unitCost;
  return {
    precioMinimo: roundMoney(unitCost),
    diasRestantes: roundMoney(daysLeft),
    sePierde: roundMoney(wasteValue),
    velocidadNecesaria,
    ...(dailyVelocity > 0 && velocidadNecesaria > 0 && { aceleracion: roundMoney(velocidadNecesaria / dailyVelocity) }),
    descuentoMaximo: salePrice > 0 && margin > 0 ? wholeTimes(margin * 100, salePrice) : 0,
    sinMargen: margin <= 0,
  };
}

export interface MarkdownFacts {
  onHand: number;
  /** Units expected to expire unsold. */
  wasteQty: number;
  salePrice: number;
  unitCost: number;
}

export interface PriceEffect {
  precio: number;
  descuentoPct: number;
  /** Money that the expiring units bring in at this price. */
  recupera: number;
  /** Money given up on the units that would sell anyway. */
  resigna: number;
  /** Expiring units that must sell to make up for it. */
  paraEmpatar: number;
  /** Whether that is more than there are. */
  imposible: boolean;
  bajoCosto: boolean;
}

const sellsAnyway = ({ onHand, wasteQty }: Pick<MarkdownFacts, 'onHand' | 'wasteQty'>) =>
  Math.max(0, onHand - wasteQty);

export function efectoDelPrecio(facts: MarkdownFacts, price: number): PriceEffect {
  const { wasteQty, salePrice, unitCost } = facts;
  const precio = roundMoney(Math.max(0, price));
  const resigna = roundMoney(sellsAnyway(facts) * (salePrice - precio));
  const paraEmpatar = precio > 0 ? roundMoney(resigna / precio) : 0;
  return {
    precio,
    descuentoPct: discountPctOf(salePrice, precio),
    recupera: roundMoney(wasteQty * precio),
    resigna,
    paraEmpatar,
    imposible: paraEmpatar > wasteQty,
    bajoCosto: precio < unitCost,
  };
}

export const efectoDelDescuento = (facts: MarkdownFacts, pct: number) =>
  efectoDelPrecio(facts, facts.salePrice * (1 - Math.min(100, Math.max(0, pct)) / 100));

export interface LiquidationRequest extends MarkdownFacts {
  /** Units offered at the reduced price. */
  unidades: number;
  precio: number;
}

export interface LiquidationEffect {
  subtotal: number;
  descuento: number;
  descuentoPct: number;
  total: number;
  costo: number;
  margen: number;
  /** Of the offered units, those that would have sold at the full price, and those that would expire. */
  seVendianIgual: number;
  enRiesgo: number;
  dejaDeCobrar: number;
  costoEnRiesgo: number;
  recupera: number;
  /** Whether more comes in than is given up. */
  conviene: boolean;
}

export function efectoDeLaLiquidacion(request: LiquidationRequest): LiquidationEffect {
  const { salePrice, precio, unitCost } = request;
  const units = Math.max(0, request.unidades);
  const same = Math.min(units, sellsAnyway(request));
  const enRiesgo = roundMoney(units - same);
  const dejaDeCobrar = roundMoney(same * Math.max(0, salePrice - precio));
  const recupera = roundMoney(enRiesgo * precio);
  const subtotal = roundMoney(units * salePrice);
  const total = roundMoney(units * precio);
  const costo = roundMoney(units * unitCost);
  return {
    subtotal,
    descuento: roundMoney(subtotal - total),
    descuentoPct: discountPctOf(salePrice, precio),
    total,
    costo,
    margen: roundMoney(total - costo),
    seVendianIgual: roundMoney(same),
    enRiesgo,
    dejaDeCobrar,
    costoEnRiesgo: roundMoney(enRiesgo * unitCost),
    recupera,
    conviene: recupera > dejaDeCobrar,
  };
}
