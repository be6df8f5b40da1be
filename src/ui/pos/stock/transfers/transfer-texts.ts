import type { TransferReadModel, TransferStatus } from '../../../../core/types/transfers';

/** How a list says it in a word, and the look of its chip. */
export const TRANSFER_STATE: Readonly<Record<TransferStatus, { label: string; look: string }>> = {
  shipped: { label: 'En tránsito', look: 'transito' },
  partially_received: { label: 'Parcial', look: 'parcial' },
  received: { label: 'Recibida', look: 'recibida' },
  cancelled: { label: 'Anulada', look: 'anulada' },
};

/** What covers the goods on the road; nothing where nothing has to. */
export function dispatchGuideOf({
  dispatchGuide,
  dispatchGuideWaiver,
  requiresDispatchGuide,
  status,
}: Pick<TransferReadModel, 'dispatchGuide' | 'dispatchGuideWaiver' | 'requiresDispatchGuide' | 'status'>) {
  if (dispatchGuide) return `${dispatchGuide.serie}-${dispatchGuide.numero}`;
  if (dispatchGuideWaiver) return `Salió sin guía: ${dispatchGuideWaiver.reason}`;
  return requiresDispatchGuide && status !== 'cancelled' ? 'sin anotar' : undefined;
}
