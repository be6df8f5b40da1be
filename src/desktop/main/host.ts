import type { DesktopShell } from '../shell/desktop-shell';
import { type QuotationPdf, registerPrintChannels } from './printing';
import { registerUpdateChannels } from './update';
import { openMainWindow, registerWindowChannels } from './window';

/** What the host asks of the core service, beside answering its own channels. */
export interface HostedCore {
  cotizacionPdf: QuotationPdf;
}

/**
 * Starts the terminal on a shell: channels first, then the core, then the window that talks to both.
 * `startCore` makes the core service and binds its channels; the database waits for the window to ask.
 */
export async function startHost(
  shell: DesktopShell,
  startCore: (shell: DesktopShell) => HostedCore,
  pageFolder: string,
  onClosed: () => void,
): Promise<void> {
  let core: HostedCore | undefined;
  registerWindowChannels(shell);
  registerPrintChannels(shell, () => core && ((quotationId) => core.cotizacionPdf(quotationId)));
  const setupAutoUpdate = registerUpdateChannels(shell);
  core = startCore(shell);
  await openMainWindow(shell, pageFolder, onClosed);
  setupAutoUpdate();
}
