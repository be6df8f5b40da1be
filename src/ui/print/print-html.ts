import type { Papel, PrintResult } from '../../core/types/desktop-bridge';
import { avisar, confirmar } from '../composables/usePrompt';
import { bridge } from '../stores/bridge';
import { formatError } from '../stores/format-error';
import { printInFrame } from './frame-print';

/*
 * Every document of the window is a whole HTML page in a text. Here it goes to the host, and here the user hears when
 * that failed: callers only learn whether it worked.
 */

const NOT_PRINTED = 'No se pudo imprimir';

/** Without a paper it is an 80 mm ticket. */
export async function printHtmlDoc(html: string, papel?: Papel): Promise<boolean> {
  const { printApi } = bridge();
  if (!printApi) return printInFrame(html);
  const { ok, reason } = await (papel ? printApi.printHtml(html, { papel }) : printApi.printHtml(html)).catch(failed);
  // Whoever closed the system's dialog knows that nothing was printed.
  if (!ok && !/cancel/i.test(reason ?? '')) tell(NOT_PRINTED, reason);
  return ok;
}

/** For a document that couldn't even be put together. */
export const tellPrintFailure = (error: unknown) => tell(NOT_PRINTED, formatError(error));

/** `nombre` is the proposed file name, without extension. */
export async function savePdfDoc(html: string, nombre: string, papel?: Papel): Promise<boolean> {
  const { printApi } = bridge();
  if (!printApi) return printInFrame(html);
  const { ok, path, cancelado, reason } = await printApi.savePdf(html, nombre, papel).catch(failed);
  if (!ok || !path) {
    if (!cancelado) tell('No se pudo guardar el PDF', reason);
    return false;
  }
  await offerFolderOf(path);
  return true;
}

/** The customer's copy goes on from its folder, by chat or mail. */
export async function offerFolderOf(path: string) {
  const file = path.split(/[\\/]/).at(-1) || path;
  const show = await confirmar({
    title: 'PDF guardado',
    message: `Se guardó «${file}». Desde su carpeta lo puedes arrastrar a WhatsApp o adjuntarlo a un correo.`,
    confirmLabel: 'Mostrar en la carpeta',
    cancelLabel: 'Cerrar',
  });
  if (show) await bridge().printApi?.showInFolder(path);
}

const failed = (error: unknown): PrintResult => ({ ok: false, reason: formatError(error) });

/** Nobody waits for the notice to be read: the sale goes on. */
function tell(title: string, reason: string | undefined) {
  void avisar({ title, message: reason || 'error desconocido' });
}
