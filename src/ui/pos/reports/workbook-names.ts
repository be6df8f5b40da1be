import { withoutAccents } from '../../../core/domain/text';
import { partesDe } from '../../composables/moments';

const slug = (label: string) =>
  withoutAccents(label.toLowerCase())
    .replace(/[^a-z0-9]+/g, '-')
    .replace(/^-|-$/g, '');

/** "rentabilidad-01-12-al-15-12-tienda-centro.xlsx"; labels that say nothing leave no trace. */
export const sheetName = (report: string, ...labels: string[]) =>
  `${[report, ...labels].map(slug).filter(Boolean).join('-')}.xlsx`;

/** Day 0 of spreadsheets, in days before 1970. */
const SPREADSHEET_EPOCH = 25_569;

/** A moment as spreadsheets count it, by the shop's clock: in days, the hours as their part. */
export function sheetDate(instant: string) {
  const parts = partesDe(instant);
  if (!parts) return instant;
  const [hours = 0, minutes = 0] = parts.time.split(':').map(Number);
  return Date.UTC(parts.year, parts.month - 1, parts.day, hours, minutes) / 86_400_000 + SPREADSHEET_EPOCH;
}
