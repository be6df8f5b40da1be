import { DomainError } from '../../domain/domain-error';
import { claimsBefore, computeCommitments } from '../../domain/sales/commitments';
import { isInvoicingOnly } from '../../domain/settings/operation-mode';
import { serialKey } from '../../domain/stock/serials';
import type { CoreContext } from '../../types/context';
import type { SaleReadModel } from '../../types/sales';
import type { TenantConfig } from '../../types/tenant-config';

const salesBefore = async (core: CoreContext, sale: SaleReadModel, { layawayDays }: TenantConfig) =>
  claimsBefore(
    sale,
    await core.readModelStore.findSales(sale.tenantId, { tipo: 'apartan' }),
    core.clock.nowISO(),
    layawayDays,
  );

/** The goods that layaways and undelivered sales hold for their customers, as far as those come before this sale. */
export const heldByOthers = async (core: CoreContext, sale: SaleReadModel, config: TenantConfig) =>
  computeCommitments(await salesBefore(core, sale, config), core.clock.nowISO(), config);

/** A unit with a serial that somebody has paid for, or left an advance on, isn't sold to anybody else. */
export async function assertSerialsFree(core: CoreContext, sale: SaleReadModel, config: TenantConfig) {
  const wanted = serialsOf(sale);
  if (wanted.size === 0 || isInvoicingOnly(config)) return;
  const promised = new Set((await salesBefore(core, sale, config)).flatMap((other) => [...serialsOf(other).keys()]));
  const taken = [...wanted].flatMap(([key, serial]) => (promised.has(key) ? serial : []));
  if (taken.length === 0) return;
  const which =
    taken.length === 1
      ? `La serie ${taken[0]} está comprometida`
      : `Las series ${taken.join(', ')} están comprometidas`;
  throw new DomainError(`${which} para otra venta (separación o pedido sin entregar): elige otra unidad.`);
}

/**
 * The serials of the units that a sale still has to hand over. The keys are made of product and serial, the values are
 * the serials as they were written.
 */
const serialsOf = ({ items }: SaleReadModel) =>
  new Map(
    items
      .filter(({ baseQuantity, deliveredQuantity = 0 }) => deliveredQuantity < baseQuantity)
      .flatMap(({ productId, serialNumbers = [] }) =>
        serialNumbers.map((serial) => [`${productId} ${serialKey(serial)}`, serial] as const),
      ),
  );
