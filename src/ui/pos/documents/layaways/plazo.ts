import { DAY_MS } from '../../../../core/domain/calendar';
import { layawayDueDate } from '../../../../core/domain/sales/commitments';
import type { SaleReceipt } from '../../../../core/types/receipts';
import { dayText } from '../../../composables/moments';

export interface Plazo {
  vencida: boolean;
  texto: string;
}

/** How long a layaway still keeps its goods, counted from its last advance. */
export function plazoDe(inicio: string | undefined, dias: number): Plazo {
  if (!inicio) return { vencida: false, texto: '—' };
  if (!(dias > 0)) return { vencida: false, texto: 'Sin plazo' };
  const left = Math.ceil((Date.parse(inicio) + dias * DAY_MS - Date.now()) / DAY_MS);
  if (left < 0) return { vencida: true, texto: `Vencida hace ${-left} d` };
  return { vencida: false, texto: left > 0 ? `${left} d` : 'Vence hoy' };
}

/** " · apartado hasta 05/03/2025", while the customer may still come for the goods. */
export function heldUntil({ status, advances, layawayDays }: SaleReceipt) {
  const due = status === 'open' && layawayDueDate({ advances, layawayDays });
  return due ? ` · apartado hasta ${dayText(due)}` : '';
}
