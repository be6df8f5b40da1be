import { DomainError } from '../../domain/domain-error';
import type { Actor, CommandBase } from '../../types/actor';
import type { CoreContext } from '../../types/context';
import type { DomainEvent } from '../../types/events';
import type { SaleEvents } from '../../types/sale-events';
import type { SaleReadModel } from '../../types/sales';
import { newEvent, record } from '../frame';

/** Payments, deliveries and returns of one sale wait for each other. */
export const lockSale = (core: CoreContext, { tenantId }: Actor, saleId: string) =>
  core.lockManager.acquireLocks([`sale:${tenantId}:${saleId}`]);

export async function findSale(core: CoreContext, { tenantId }: Actor, saleId: string) {
  const sale = await core.readModelStore.getSaleById(saleId);
  if (!sale) throw new DomainError('No se encontró la venta.');
  if (sale.tenantId !== tenantId) throw new DomainError('Esa venta es de otro negocio.');
  return sale;
}

export const saleEvent = <Type extends keyof SaleEvents>(
  core: CoreContext,
  command: Pick<CommandBase, 'actor' | 'terminalId'>,
  saleId: string,
  type: Type,
  payload: SaleEvents[Type],
): DomainEvent<SaleEvents[Type]> =>
  newEvent(core, command, { aggregateId: saleId, aggregateType: 'sale', type, payload });

/** Saves a changed sale together with the event that tells the other terminals. */
export async function recordSale<Type extends keyof SaleEvents>(
  core: CoreContext,
  command: Pick<CommandBase, 'actor' | 'terminalId'>,
  sale: SaleReadModel,
  type: Type,
  payload: SaleEvents[Type],
) {
  await record(core, [saleEvent(core, command, sale.saleId, type, payload)], () => core.readModelStore.saveSale(sale));
  return sale;
}
