import { addDays } from '../../domain/calendar';
import { assertPromotionValid, promotionUsage, withUnitsSold } from '../../domain/catalogue/promotions';
import { requireMinimumRole } from '../../domain/roles';
import { roundMoney, roundQuantity } from '../../domain/rounding';
import { promotionSaving } from '../../domain/sales/line-discounts';
import { askedUnits } from '../../domain/sales/line-quantities';
import { newestFirst } from '../../domain/text';
import type { CommandBase } from '../../types/actor';
import type { AllFields } from '../../types/all-fields';
import type { CoreContext } from '../../types/context';
import type { EventType } from '../../types/event-contents';
import type {
  CreatePromotionCommand,
  PromotionFields,
  PromotionReadModel,
  PromotionReportPeriod,
  PromotionReportRow,
  PromotionSaleRow,
  PromotionUsageLine,
  SetPromotionActiveCommand,
  UpdatePromotionCommand,
} from '../../types/promotions';
import type { ReadModelStore } from '../../types/read-model-store';
import type { SaleReturnLine } from '../../types/returns';
import type { SaleLine } from '../../types/sales';
import { originalsOf } from '../documents/returned-sales';
import { newEvent, ownRecord, record, runCommand } from '../frame';

export const listPromotions = (core: CoreContext, tenantId: string, includeInactive = false) =>
  core.readModelStore.listPromotions(tenantId, includeInactive);

export function createPromotion(core: CoreContext, command: CreatePromotionCommand) {
  return runCommand(core, 'promotion.create', command, async () => {
    requireMinimumRole(command.actor, 'supervisor');
    const now = core.clock.nowISO();
    const blank: PromotionReadModel = {
      tenantId: command.actor.tenantId,
      promotionId: core.idGenerator.nextId(),
      name: '',
      active: true,
      startsAt: '',
      endsAt: '',
      scope: 'all',
      productIds: [],
      categoryIds: [],
      locationIds: [],
      benefit: 'percent',
      value: 0,
      unitsUsed: 0,
      createdAt: now,
      updatedAt: now,
    };
    return savePromotion(core, command, 'PromotionCreated', withFields(blank, command));
  });
}

export function updatePromotion(core: CoreContext, command: UpdatePromotionCommand) {
  return runCommand(core, 'promotion.update', command, async () => {
    requireMinimumRole(command.actor, 'supervisor');
    const changed = withFields(await findPromotion(core, command), command);
    return savePromotion(core, command, 'PromotionUpdated', { ...changed, updatedAt: core.clock.nowISO() });
  });
}

export function setPromotionActive(core: CoreContext, command: SetPromotionActiveCommand) {
  return runCommand(core, 'promotion.set-active', command, async () => {
    requireMinimumRole(command.actor, 'supervisor');
    const promotion = await findPromotion(core, command);
    const { active } = command;
    const type = active ? 'PromotionActivated' : 'PromotionDeactivated';
    return savePromotion(core, command, type, { ...promotion, active, updatedAt: core.clock.nowISO() });
  });
}

const findPromotion = async (core: CoreContext, { actor, promotionId }: CommandBase & { promotionId: string }) =>
  ownRecord(await core.readModelStore.getPromotionById(promotionId), actor, 'Promoción no encontrada.');

async function savePromotion(
  core: CoreContext,
  command: CommandBase,
  type: EventType<'promotion'>,
  promotion: PromotionReadModel,
) {
  const event = newEvent(core, command, {
    aggregateId: promotion.promotionId,
    aggregateType: 'promotion',
    type,
    payload: promotion,
  });
  await record(core, [event], () => core.readModelStore.savePromotion(promotion));
  return promotion;
}

/** The promotion with the fields that a command gives. A list is kept only if the promotion uses it. */
function withFields(stored: PromotionReadModel, given: Partial<PromotionFields>): PromotionReadModel {
  const benefit = given.benefit ?? stored.benefit;
  const customerScope = given.customerScope ?? stored.customerScope;
  const bundleItems = benefit === 'bundle_price' ? (given.bundleItems ?? stored.bundleItems ?? []) : undefined;
  const changed: AllFields<PromotionReadModel> = {
    ...stored,
    name: (given.name ?? stored.name).trim(),
    startsAt: given.startsAt ?? stored.startsAt,
    endsAt: given.endsAt ?? stored.endsAt,
    weekdays: given.weekdays ?? stored.weekdays,
    startTime: condition(given.startTime, stored.startTime),
    endTime: condition(given.endTime, stored.endTime),
    scope: bundleItems ? 'products' : (given.scope ?? stored.scope),
    productIds: bundleItems
      ? [...new Set(bundleItems.map(({ productId }) => productId))]
      : (given.productIds ?? stored.productIds),
    categoryIds: given.categoryIds ?? stored.categoryIds,
    locationIds: given.locationIds ?? stored.locationIds,
    benefit,
    value: given.value ?? stored.value,
    fixedPriceFactor: given.fixedPriceFactor ?? stored.fixedPriceFactor,
    bundleItems,
    minQuantity: condition(given.minQuantity, stored.minQuantity),
    minOrderTotal: condition(given.minOrderTotal, stored.minOrderTotal),
    // The editor sends the cap every time; without a value there is none.
    maxUnits: 'maxUnits' in given ? (given.maxUnits ?? undefined) : stored.maxUnits,
    unitsUsed: stored.unitsUsed,
    priority: given.priority ?? stored.priority,
    customerScope,
    priceListIds: customerScope === 'with_list' ? (given.priceListIds ?? stored.priceListIds) : undefined,
  };
  assertPromotionValid(changed);
  return {
    ...changed,
    productIds: changed.scope === 'products' ? changed.productIds : [],
    categoryIds: changed.scope === 'category' ? changed.categoryIds : [],
  };
}

/** A condition that the command leaves out stays; `null` takes it off. */
const condition = <Value>(given: Value | null | undefined, stored: Value | undefined) =>
  given === null ? undefined : (given ?? stored);

/**
 * What each promotion sold in a period and how much discount it gave, the largest discount first. Goods that came back
 * are subtracted.
 */
export async function buildPromotionReport(
  core: CoreContext,
  tenantId: string,
  { fromISO, toISO }: PromotionReportPeriod,
): Promise<PromotionReportRow[]> {
  const store = core.readModelStore;
  // The store leaves out its upper bound, the period includes it: ask up to just after it.
  const sales = await store.listSalesWithPromotion(tenantId, fromISO, `${toISO} `);
  const names = new Map(
    (await store.listPromotions(tenantId, true)).map(({ promotionId, name }) => [promotionId, name]),
  );

  const returns = await store.listSaleReturnsBetween(tenantId, fromISO, `${toISO} `);
  const soldBy = new Map([...sales, ...(await originalsOf(core, returns, sales))].map((sale) => [sale.saleId, sale]));

  const groups = new Map<string, { sales: Set<string>; units: number; discount: number; revenue: number }>();
  const add = (line: SaleLine | undefined, quantity: number, revenue: number) => {
    if (!line?.promotionId || !line.promotionDiscount) return;
    const group = groups.get(line.promotionId) ?? { sales: new Set(), units: 0, discount: 0, revenue: 0 };
    groups.set(line.promotionId, group);
    group.units += quantity;
    group.discount += (promotionSaving(line) * quantity) / line.quantity;
    group.revenue += revenue;
    return group;
  };
  for (const { saleId, status, items } of sales) {
    if (status !== 'paid') continue;
    for (const line of items) add(line, line.quantity, line.lineTotal)?.sales.add(saleId);
  }
  for (const { originalSaleId, items } of returns) {
    for (const { saleLineIndex, quantity, lineTotal } of items) {
      add(soldBy.get(originalSaleId)?.items[saleLineIndex], -quantity, -lineTotal);
    }
  }
  return [...groups]
    .map(([promotionId, group]) => ({
      promotionId,
      name: names.get(promotionId) ?? 'Promoción eliminada',
      sales: group.sales.size,
      units: roundQuantity(group.units),
      discountTotal: roundMoney(group.discount),
      revenue: roundMoney(group.revenue),
    }))
    .sort((a, b) => b.discountTotal - a.discountTotal);
}

/**
 * Every line sold under a promotion and every return of one, the latest first. The units covered add up to the
 * promotion's counter, so held sales are included and voided ones aren't.
 */
export async function listPromotionSales(
  core: CoreContext,
  tenantId: string,
  promotionId: string,
): Promise<PromotionSaleRow[]> {
  const store = core.readModelStore;
  const promotion = await store.getPromotionById(promotionId);
  if (promotion?.tenantId !== tenantId) return [];
  // Another till's clock may run behind the one that created the promotion.
  const since = addDays(promotion.createdAt.slice(0, 10), -1);
  const sales = new Map(
    (await store.listSalesWithPromotion(tenantId, since))
      .filter((sale) => sale.status !== 'voided' && sale.items.some((line) => line.promotionId === promotionId))
      .map((sale) => [sale.saleId, sale]),
  );
  if (sales.size === 0) return [];

  const rows = [...sales.values()].flatMap(({ saleId, createdAt, documentNumber, items }) =>
    items
      .filter((line) => line.promotionId === promotionId)
      .map((line) => ({ saleId, date: createdAt, documentNumber, ...soldUnder(line) })),
  );
  for (const saleReturn of await store.listSaleReturnsBetween(tenantId, since)) {
    const sale = sales.get(saleReturn.originalSaleId);
    for (const returned of saleReturn.items) {
      const line = sale?.items[returned.saleLineIndex];
      if (!sale || line?.promotionId !== promotionId) continue;
      const { createdAt: date, documentNumber } = saleReturn;
      rows.push({ saleId: sale.saleId, date, documentNumber, ...broughtBack(returned, line) });
    }
  }
  return rows.sort(newestFirst('date'));
}

type UnitsMoved = Omit<PromotionSaleRow, 'saleId' | 'date' | 'documentNumber'>;

/** Quantities in base units, as the cap counts them. */
function soldUnder(line: SaleLine): UnitsMoved {
  const { listUnitPrice = line.unitPrice, promotionDiscount = 0, promotionLineAmount, lineTotal } = line;
  const quantity = askedUnits(line);
  const covered = line.promotionCoveredQuantity ?? quantity;
  const fullPriced = ((quantity - covered) / line.conversionFactor) * (listUnitPrice + promotionDiscount);
  const part = promotionLineAmount ? 1 - fullPriced / promotionLineAmount : 1;
  const promoAmount = roundMoney(lineTotal * part);
  return { quantity, coveredQuantity: covered, promoUnitPrice: roundMoney(promoAmount / covered), promoAmount };
}

/** A return frees all its units, even those that were sold at the full price because the cap was reached. */
function broughtBack({ quantity: returned, lineTotal }: SaleReturnLine, { conversionFactor }: SaleLine): UnitsMoved {
  const quantity = askedUnits({ quantity: returned, conversionFactor });
  return {
    quantity,
    coveredQuantity: -quantity,
    promoUnitPrice: roundMoney(lineTotal / quantity),
    promoAmount: -lineTotal,
    isReturn: true,
  };
}

/**
 * Sales use up the units of their promotions' caps. If a sale is changed or voided, or goods come back, their units are
 * free again.
 */
export async function moveUsedPromotionUnits(
  store: Pick<ReadModelStore, 'getPromotionById' | 'savePromotion'>,
  lines: readonly PromotionUsageLine[],
  sign: 1 | -1,
  nowISO: string,
) {
  for (const [promotionId, units] of promotionUsage(lines)) {
    const promotion = await store.getPromotionById(promotionId);
    if (promotion?.maxUnits) {
      await store.savePromotion({ ...withUnitsSold(promotion, sign * units), updatedAt: nowISO });
    }
  }
}
