import type { CoreSnapshot } from './snapshot';

/** The objects that the host gives the window's page as globals, and the records that travel through them. */
export interface DesktopBridge {
  coreApi: CoreApi;
  /** Absent if the system draws the window's title bar. */
  windowControls?: WindowControls;
  printApi: PrintApi;
  updatesApi: UpdatesApi;
}

/** Ends a subscription. */
export type Unsubscribe = () => void;

export interface CoreApi {
  invoke(channel: string, payload?: unknown): Promise<unknown>;
  onState(listener: (snapshot: CoreSnapshot) => void): Unsubscribe;
  getState(): Promise<CoreSnapshot>;
}

export interface WindowControls {
  minimize(): void;
  maximize(): void;
  close(): void;
}

export interface PrintApi {
  printHtml(html: string, options?: PrintOptions): Promise<PrintResult>;
  listPrinters(): Promise<PrinterInfo[]>;
  getSettings(): Promise<PrintSettings>;
  setSettings(settings: PrintSettings): Promise<PrintSettings>;
  savePdf(html: string, nombre: string, papel?: Papel): Promise<PrintResult>;
  showInFolder(path: string): Promise<boolean>;
  saveQuotationPdf(quotationId: string): Promise<PrintResult>;
}

export type Papel = 'a4' | 'ticket';

export interface PrintOptions {
  papel?: Papel;
  /** This and `deviceName` replace the terminal's settings for one job. */
  silent?: boolean;
  deviceName?: string;
}

export interface PrintResult {
  ok: boolean;
  reason?: string;
  /** Where a PDF was saved. */
  path?: string;
  /** The user closed the save dialog without saving. */
  cancelado?: true;
}

export interface PrinterInfo {
  name: string;
  displayName: string;
}

export interface PrintSettings {
  /** The ticket printer; the system's default one when absent. */
  deviceName?: string;
  /** Tickets go to the printer without the system's print dialog. */
  silent: boolean;
  /** Whether the payment screen proposes to print the receipt. */
  autoPrint: boolean;
}

export interface UpdatesApi {
  getPending(): Promise<string | null>;
  onUpdateDownloaded(listener: (update: { version: string }) => void): Unsubscribe;
  installNow(): void;
  getState(): Promise<UpdateState>;
  checkNow(): Promise<UpdateState>;
  onState(listener: (state: UpdateState) => void): Unsubscribe;
}

export type UpdateState =
  | { status: 'unsupported' | 'idle' | 'checking' | 'downloading' }
  | { status: 'ready'; version: string }
  | { status: 'up-to-date'; checkedAt: string }
  | { status: 'error'; error: string };
