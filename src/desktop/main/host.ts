import { type ChromiumShell, createChromiumShell } from '../shell/chromium-shell';
import { registerPrintChannels } from './printing';
import { registerUpdateChannels } from './update';
import { openMainWindow, registerWindowChannels } from './window';

/** Starts the terminal: every channel first, then the window that talks on them. */
export async function startHost(options: {
  packaged: boolean;
  userDataPath: string;
  /** The folder with the window's built page. */
  pageFolder: string;
}): Promise<ChromiumShell> {
  const shell = createChromiumShell(options);
  try {
    registerWindowChannels(shell);
    const setupAutoUpdate = registerUpdateChannels(shell);
    const core = { cotizacionPdf: () => Promise.reject(new Error('Núcleo no inicializado.')) };
    registerPrintChannels(shell, core);
    await openMainWindow(shell, options.pageFolder);
    setupAutoUpdate();
    return shell;
  } catch (error) {
    await shell.quit();
    throw error;
  }
}
