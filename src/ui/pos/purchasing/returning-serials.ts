import { diaDe } from '../../composables/moments';
import { serialsIn } from '../../composables/tracked-goods';
import { confirmar } from '../../composables/usePrompt';
import type { usePos } from '../../stores/pos-store';
import type { IncomingLine } from './incoming-lines';

/** Serials that have been here before may be units that come back, or a slip of the keyboard: the worker says which. */
export async function mayEnterSerials(
  pos: Pick<ReturnType<typeof usePos>, 'revisarSeries'>,
  lines: readonly Pick<IncomingLine, 'productId' | 'name' | 'tracking' | 'serials'>[],
) {
  const items = [];
  for (const { productId, name, tracking, serials } of lines) {
    const typed = tracking === 'serial' ? serialsIn(serials) : [];
    const known = typed.length > 0 ? await pos.revisarSeries(productId, typed).catch(() => []) : [];
    for (const { serialNumber, ultimoAt, ultimoDocumento, ultimoDocKind, ultimoSourceId } of known) {
      items.push({
        texto: `${name} — ${serialNumber}: salió el ${diaDe(ultimoAt)}`,
        documentNumber: ultimoDocumento,
        docKind: ultimoDocKind,
        sourceId: ultimoSourceId,
      });
    }
  }
  if (items.length === 0) return true;
  const [title, are] =
    items.length === 1 ? ['Número de serie ya registrado', 'está'] : ['Números de serie ya registrados', 'están'];
  return confirmar({
    title,
    message: `Con movimientos previos. Hoy no ${are} en stock:`,
    items,
    footer: '¿Es la misma unidad que reingresa, o un error de digitación?',
    confirmLabel: 'Ingresar igual',
  });
}
