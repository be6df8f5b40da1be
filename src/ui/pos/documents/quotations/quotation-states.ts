import type { quotationView } from '../../../../core/domain/quotations';

export type QuotationView = ReturnType<typeof quotationView>;

export const ESTADO_COTIZACION: Readonly<Record<QuotationView, string>> = {
  draft: 'Borrador',
  sent: 'Enviada',
  accepted: 'Aceptada',
  converted: 'Convertida',
  cancelled: 'Cancelada',
  expired: 'Vencida',
};
