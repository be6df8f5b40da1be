import { addDays } from '../../domain/calendar';
import { codeRefusal } from '../../domain/catalogue/product-codes';
import { comparableCode, tieneCodigo } from '../../domain/catalogue/product-model';
import {
  CATALOGO_DE_ARRANQUE,
  elegirProductosParaPracticar,
  precioDe,
  STOCK_INICIAL_PRACTICA,
} from '../../domain/settings/practice';
import { rateForAffectation } from '../../domain/tax';
import type { CommandBase } from '../../types/actor';
import type { AdjustmentItemInput } from '../../types/adjustments';
import type { CoreContext } from '../../types/context';
import type { LocationReadModel } from '../../types/locations';
import type { ProductReadModel } from '../../types/products';
import { createCategory } from '../catalogue/categories';
import { createProduct } from '../catalogue/products';
import { approveAdjustment, createAdjustment } from '../stock/adjustments';

/** The actor is a worker in the practice company. */
export interface FillPracticeCompany extends CommandBase {
  terminalSeries: string;
  /** The company whose catalogue is copied. */
  realTenantId: string;
  /** The place that gets the goods for practising. */
  locationId: string;
}

/** Gives an empty practice company products and stock. Returns how many products. */
export async function fillPracticeCompany(core: CoreContext, command: FillPracticeCompany): Promise<number> {
  const store = core.readModelStore;
  const { actor, terminalId, realTenantId } = command;
  const locations = await store.listLocations(realTenantId);
  const stocked = new Set<string>();
  for (const { locationId } of locations) {
    for (const { productId, quantity } of await store.listStockBalancesByLocation(realTenantId, locationId)) {
      if (quantity > 0) stocked.add(productId);
    }
  }
  const chosen = elegirProductosParaPracticar(await store.listProducts(realTenantId), (id) => stocked.has(id));
  if (chosen.length === 0) await createStarterCatalogue(core, { actor, terminalId });
  else await copyProducts(core, { actor, terminalId }, chosen, locations);
  return enterInitialStock(core, command);
}

async function copyProducts(
  core: CoreContext,
  signed: CommandBase,
  chosen: readonly ProductReadModel[],
  locations: readonly LocationReadModel[],
) {
  const copies = new Map<string, string>();
  const copied: ProductReadModel[] = [];
  for (const product of chosen) {
    // Tills that couldn't see each other may have given two products the same code. For practising, one of them is
    // enough.
    const copyWith = (code: string) =>
      copied.find((copy) => comparableCode(copy.sku) === comparableCode(code) || tieneCodigo(copy, code));
    if (codeRefusal(product, undefined, copyWith)) continue;
    copied.push(product);
    const { categoryId = '' } = product;
    const category = copies.has(categoryId) ? null : await core.readModelStore.getCategoryById(categoryId);
    if (category?.active)
      copies.set(categoryId, (await createCategory(core, { ...signed, name: category.name })).categoryId);
    const [baseUnit, ...others] = product.presentations;
    await createProduct(core, {
      ...signed,
      sku: product.sku,
      gtin: product.gtin,
      extraGtins: baseUnit.extraGtins,
      name: product.name,
      categoryId: copies.get(categoryId),
      baseUnitCode: product.baseUnitCode,
      salePrice: precioDe(product),
      presentations: others,
      priceTiers: product.priceTiers,
      taxAffectation: product.taxAffectation,
      defaultTaxRate: product.defaultTaxRate,
      detractionRate: product.detractionRate,
      detractionCode: product.detractionCode,
      trackingMode: product.trackingMode,
      esPerecedero: product.esPerecedero,
      returnable: product.returnable,
      saleQuantityStep: product.saleQuantityStep,
      standardCost: (await costInStock(core, product, locations)) ?? product.standardCost,
    });
  }
}

/** The unit cost of the oldest goods in stock whose cost is known. */
async function costInStock(
  core: CoreContext,
  { tenantId, productId }: ProductReadModel,
  locations: readonly LocationReadModel[],
) {
  for (const { locationId } of locations) {
    const position = [tenantId, productId, locationId, 'owned', null, true] as const;
    const layers = await core.readModelStore.listInventoryLayersByProductLocation(...position);
    const costed = layers.find(({ unitCost }) => unitCost > 0);
    if (costed) return costed.unitCost;
  }
  return undefined;
}

async function createStarterCatalogue(core: CoreContext, signed: CommandBase) {
  const categories = new Map<string, string>();
  for (const { categoria, nombre, unidad, precio, costo } of CATALOGO_DE_ARRANQUE) {
    const categoryId =
      categories.get(categoria) ?? (await createCategory(core, { ...signed, name: categoria })).categoryId;
    categories.set(categoria, categoryId);
    await createProduct(core, {
      ...signed,
      name: nombre,
      categoryId,
      baseUnitCode: unidad,
      taxAffectation: 'gravado',
      defaultTaxRate: rateForAffectation('gravado'),
      salePrice: precio,
      standardCost: costo,
      trackingMode: 'none',
    });
  }
}

async function enterInitialStock(
  core: CoreContext,
  { actor, terminalId, terminalSeries, locationId }: FillPracticeCompany,
) {
  const products = await core.readModelStore.listProducts(actor.tenantId);
  if (products.length === 0) return 0;
  const expiresAt = addDays(core.clock.nowISO().slice(0, 10), 365);
  const { adjustmentId, status } = await createAdjustment(core, {
    actor,
    terminalId,
    terminalSeries,
    locationId,
    reason: 'saldo_inicial',
    note: 'Carga inicial de la empresa de práctica',
    items: products.map((product) => initialItem(product, expiresAt)),
  });
  if (status !== 'registered') await approveAdjustment(core, { actor, terminalId, adjustmentId });
  return products.length;
}

/**
 * Goods that need a lot, an expiry date or serials get invented ones, because they can't come into stock without them.
 */
function initialItem(product: ProductReadModel, expiresAt: string): AdjustmentItemInput {
  const { productId, sku, baseUnitCode, standardCost, trackingMode, esPerecedero } = product;
  const quantity = STOCK_INICIAL_PRACTICA;
  return {
    productId,
    countLines: [{ quantity, unitCode: baseUnitCode, conversionFactor: 1 }],
    unitCost: standardCost,
    ...(trackingMode === 'lot' && { lotCode: 'PRACTICA' }),
    ...(esPerecedero && { expiresAt }),
    ...(trackingMode === 'serial' && {
      serialNumbers: Array.from({ length: quantity }, (_, index) => `${sku}-${index + 1}`),
    }),
  };
}
