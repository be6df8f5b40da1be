import type { CapaDevuelta } from '../../core/types/returns';
import { formatFechaVencimiento } from './expiry-text';

/** Goods of one document line that share their serials, their lot or their expiry. */
export type TrackedGoods = CapaDevuelta;

/** "L-204 · vence 05/03/2026"; several groups tell how much is of each. */
export function textoDeRastreo(groups: readonly TrackedGoods[] = []) {
  return groups
    .map(({ quantity, serialNumbers, lotCode, expiresAt }) => {
      if (serialNumbers?.length) return serialNumbers.join(', ');
      const text = [lotCode, expiresAt && `vence ${formatFechaVencimiento(expiresAt)}`].filter(Boolean).join(' · ');
      return text && groups.length > 1 ? `${quantity} × ${text}` : text;
    })
    .filter(Boolean)
    .join(' | ');
}

/** What the tracking text tells, for its column; empty when nothing is tracked. */
export function rotuloDeRastreo(groups: readonly TrackedGoods[] = []) {
  if (groups.some(({ serialNumbers }) => serialNumbers?.length)) return 'Series';
  if (groups.some(({ lotCode }) => lotCode)) return 'Lote';
  return groups.some(({ expiresAt }) => expiresAt) ? 'Vence' : '';
}

/** Both, for a line of text: "Series: A-1, A-2", "Vence 05/03/2026"; empty when nothing is tracked. */
export function labelledTracking(groups: readonly TrackedGoods[] = []) {
  const text = textoDeRastreo(groups);
  const label = rotuloDeRastreo(groups);
  // Where only the expiry is known, the text says itself what it is.
  return text && (label === 'Vence' ? text.charAt(0).toUpperCase() + text.slice(1) : `${label}: ${text}`);
}
