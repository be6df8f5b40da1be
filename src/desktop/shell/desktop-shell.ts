/**
 * All that the host asks of the desktop platform. What stands behind it (the Chromium found on the
 * machine) is known to this folder alone.
 */
export interface DesktopShell {
  /** False in a development run. */
  readonly packaged: boolean;
  /** The terminal's folder: database, settings and the window's own storage. */
  readonly userDataPath: string;

  /**
   * Answers the page's requests on a channel; of a failure only the message reaches the page. A one-way
   * message is a request whose answer the page doesn't wait for.
   */
  handle(channel: string, handler: (payload: unknown, sender: ShellWindow) => unknown): void;
  /** Sends a message to every open window; one that is closing is left out. */
  push(channel: string, payload: unknown): void;

  openWindow(options: WindowOptions): Promise<ShellWindow>;

  /** Lays out a self-contained HTML text where nobody sees it; its scripts don't run. */
  openHiddenDocument(html: string): Promise<HiddenDocument>;
  listPrinters(): Promise<PrinterInfo[]>;
  /** Whether the spooler knows that printer or, without a name, which one is the system's default. */
  hasPrinter(name?: string): Promise<boolean>;
  /** False where paper is reached only through the system's print dialog. */
  readonly printsWithoutDialog: boolean;
  /** Hands a PDF to the system's spooler, or fails with the spooler's own words. */
  printPdf(pdf: Uint8Array, job: PrintJob): Promise<void>;

  /** Opens a web address in the system's browser, and no other kind of address; false where nothing opened. */
  openExternal(address: string): Promise<boolean>;
  /** Shows a file in its folder. */
  showInFolder(path: string): void;

  /** Fetches and installs new versions; undefined where this build can't replace itself. */
  readonly updates: UpdateService | undefined;

  /** Closes the window, as its user can too; everything that the shell started ends with it. */
  quit(): Promise<void>;
  /** Settles when the shell has ended. */
  readonly closed: Promise<void>;
}

export interface WindowOptions {
  width: number;
  height: number;
  minWidth: number;
  minHeight: number;
  /** What shows until the page has drawn itself. */
  backgroundColor: string;
  /** The folder with the built page; its index.html is loaded. */
  pageFolder: string;
  /** Headers that every response to the page carries. */
  responseHeaders: Record<string, string>;
  /** All that the page may ask of the system; everything else is refused. */
  permissions: 'clipboard-write'[];
  /**
   * Makes the objects that the page finds as globals. The function travels to the page as text, so it
   * uses nothing from outside itself.
   */
  bridge(host: HostLink): object;
  /** Channels that are asked, without a payload, while the page is still loading: the first answers of each. */
  askedAhead: readonly string[];
  onConsoleMessage(message: string, source: string, line: number): void;
}

/** The page's only road to the host. */
export interface HostLink {
  /** False where the system draws the title bar, so that the page needs no buttons of its own. */
  frameless: boolean;
  request(channel: string, payload?: unknown): Promise<unknown>;
  send(channel: string, payload?: unknown): void;
  /** Answers the function that ends exactly this subscription. */
  subscribe(channel: string, listener: (payload: unknown) => void): () => void;
}

/** A window that is gone ignores what is asked of it. */
export interface ShellWindow {
  minimize(): Promise<void>;
  /** Restores a maximised window, maximises any other. */
  toggleMaximize(): Promise<void>;
  close(): Promise<void>;
  /** Gives the window and its page the keyboard; a minimised window stays as it is. */
  focus(): Promise<void>;
  /** Asks where to save a file and writes it there, or fails; null when the user cancels. */
  saveFile(suggestedName: string, content: Uint8Array): Promise<string | null>;
  /** Prints an HTML text through the system's print dialog; settles when the dialog is closed. */
  printWithDialog(html: string, page: PageSize): Promise<void>;
}

/** A size in CSS pixels. "a4" lets the size that the document's own style declares go first. */
export type PageSize = 'a4' | { width: number; height: number };

export interface HiddenDocument {
  readonly title: string;
  /** What the content takes up, in CSS pixels; null when it can't be told. */
  readonly size: { width: number; height: number } | null;
  toPdf(page: PageSize): Promise<Uint8Array>;
  close(): Promise<void>;
}

export interface PrintJob {
  title: string;
  /** The system's default printer when left out. */
  printer?: string;
  page: PageSize;
}

export interface PrinterInfo {
  name: string;
  displayName: string;
}

export interface UpdateService {
  readonly feed: string;
  onEvent(listener: (event: UpdateEvent) => void): void;
  /** Looks for a newer version and fetches it; what comes of it is told by events. */
  check(): void;
  /** Ends the application and installs the fetched version. */
  quitAndInstall(): void;
}

export type UpdateEvent =
  | { type: 'checking' }
  | { type: 'up-to-date' }
  | { type: 'downloading' }
  | { type: 'downloaded'; version: string }
  | { type: 'error'; error: unknown };
