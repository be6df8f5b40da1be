import type { CoreApi, PrintApi, UpdatesApi, WindowControls } from '../../src/core/types/desktop-bridge';

/** What functions that run in the page find there. */
declare global {
  const coreApi: CoreApi;
  const windowControls: WindowControls;
  const printApi: PrintApi;
  const updatesApi: UpdatesApi;
  /** What the host tells the page travels through it. */
  function __hostPush(channel: string, payload: string): void;
}
