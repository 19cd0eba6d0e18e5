/**
 * What the desktop gives the back end. Nothing above this layer knows a browser, a keychain or an
 * operating system; `index.ts` exports one object for each interface that is marked with its name here.
 */

export type Undo = () => void;

/** Exported as `app`. Application life, folders and the `kavu` scheme. */
export interface DesktopApp {
  /** The application runs from its installed package, not from a checkout. */
  readonly isPackaged: boolean;
  readonly version: string;
  readonly executablePath: string;
  /** This process's command line after the program itself. */
  readonly argv: readonly string[];
  /** The folder that the application runs from: holds `dist/` and "icon.png". */
  readonly appFolder: string;
  readonly resourcesFolder: string;
  /** Per-user data; the environment variable KAVU_USER_DATA names another. Created when missing. */
  readonly userDataFolder: string;
  readonly temporaryFolder: string;
  readonly downloadsFolder: string;
  setName(name: string): void;
  /** Resolves once the desktop can open windows and dialogs; the window's browser starts at the latest now. */
  whenReady(): Promise<void>;
  /** False when another process of this application and user-data folder holds the lock; that one is handed our command line. */
  requestSingleInstanceLock(): Promise<boolean>;
  onSecondInstance(listener: (argv: string[]) => void): Undo;
  /** A link that the operating system hands to the running process (macOS). */
  onOpenUrl(listener: (url: string) => void): Undo;
  /**
   * Makes this application the handler of a URL scheme, to be started in the same environment; false on macOS, where an
   * installed package says so itself.
   */
  registerUrlScheme(scheme: string, environment: Record<string, string>): boolean;
  /** Called for every quit request; returning false holds the request back. */
  onBeforeQuit(listener: () => boolean): Undo;
  /** Called once, synchronously, when the application really ends after a quit; `exit` calls nobody. */
  onQuit(listener: () => void): Undo;
  /** Asks to quit; can be held back. */
  quit(): void;
  /** Ends the process at once. */
  exit(code: number): never;
  onWindowFocus(listener: () => void): Undo;
  onResume(listener: () => void): Undo;
  /** The computer has lost these addresses of its own; connections from there are dead. */
  onNetworkLeft(listener: (addresses: string[]) => void): Undo;
  /** The operating system's dark appearance. */
  isDark(): boolean;
  onAppearanceChange(listener: () => void): Undo;
}

export interface WindowOptions {
  width: number;
  height: number;
  minWidth: number;
  minHeight: number;
  /** The window's ground before the page draws; this layer has its own, which follows a dark system too. */
  backgroundColor: string;
  /** The page's title takes its place. */
  title: string;
  icon?: string;
  /** Runs before the page's own scripts, in the top frame only. */
  bridgeScript: string;
  titleBar: 'default' | 'hidden' | 'hiddenInset';
  titleBarOverlay?: TitleBarOverlay;
  autoHideMenuBar?: boolean;
}

export interface TitleBarOverlay {
  height: number;
  color: string;
  symbolColor: string;
}

/** The frame that sent a message; `url` is null once it has gone. */
export interface SenderFrame {
  readonly url: string | null;
}

export interface Sender {
  /** Identity of the sending page; a reload makes a new one. */
  readonly pageId: string;
  readonly frame: SenderFrame;
  /** Sends to that page alone. */
  push(channel: string, payload?: unknown): void;
}

export interface PageContextMenuParams {
  /** "input-password" marks a password field. */
  formControlType: string;
  isEditable: boolean;
  selectionText: string;
  editFlags: {
    canUndo: boolean;
    canRedo: boolean;
    canCut: boolean;
    canCopy: boolean;
    canPaste: boolean;
    canSelectAll: boolean;
  };
  x: number;
  y: number;
}

export type PageFailure =
  | { kind: 'load-failed'; errorCode: number; isMainFrame: boolean }
  | { kind: 'bridge-script-failed'; error: Error }
  | { kind: 'process-gone'; reason: string; exitCode: number };

export interface PictureOptions {
  format?: 'png' | 'jpeg';
  /** 1 to 100, of a JPEG. */
  quality?: number;
  /** In page coordinates; `scale` makes the picture smaller. */
  clip?: { x: number; y: number; width: number; height: number; scale: number };
}

/** The page inside a window. */
export interface WindowPage {
  loadFile(path: string): Promise<void>;
  loadUrl(url: string): Promise<void>;
  /** The main frame's current address. */
  url(): string;
  onFinishedLoading(listener: () => void): Undo;
  onFailure(listener: (failure: PageFailure) => void): Undo;
  onContextMenu(listener: (params: PageContextMenuParams) => void): Undo;
  /** Runs a script in the page and gives its structured result (development control server only). */
  evaluate(script: string): Promise<unknown>;
  /** A picture of the page, or of a part of it; a whole PNG by default. */
  screenshot(options?: PictureOptions): Promise<Buffer>;
  /** One left click at page coordinates. */
  click(x: number, y: number): Promise<void>;
  typeText(text: string): Promise<void>;
  /** Puts text where the focus is, at once and without keys. */
  insertText(text: string): Promise<void>;
  pressKey(key: string, modifiers?: ('alt' | 'control' | 'meta' | 'shift')[]): Promise<void>;
}

/** Made by `createWindow(options): Promise<DesktopWindow> | DesktopWindow`, exported from the door. */
export interface DesktopWindow {
  readonly page: WindowPage;
  isDestroyed(): boolean;
  isMinimized(): boolean;
  restore(): void;
  show(): void;
  focus(): void;
  bounds(): { x: number; y: number; width: number; height: number };
  /** The window never has a menu bar, and always the system's own title bar: these two, like `titleBar`, change nothing. */
  setMenuBarVisible(visible: boolean): void;
  setTitleBarOverlay(overlay: TitleBarOverlay): void;
  onClosed(listener: () => void): Undo;
  /** Sends a message to the page; dropped without error when the window has gone. */
  push(channel: string, payload?: unknown): void;
}

/** Exported as `bridge`: the transport between every window's page and the back end. */
export interface BridgeTransport {
  /** Registers the one handler of a request channel. Only the message text of its failure reaches the page. */
  handle(channel: string, handler: (sender: Sender, ...args: never[]) => unknown): void;
  /** Receives one-way messages of a channel. */
  on(channel: string, listener: (sender: Sender, payload: never) => void): void;
  handledChannels(): string[];
  /** Sends to every open window, in order. */
  broadcast(channel: string, payload?: unknown): void;
  /** Decides the headers of the responses that the window's pages load; by address. */
  setResponseHeaders(headersFor: (url: string) => Record<string, string> | null): void;
  /** Gives the frames of a page a document of the application's own, at an address that is never asked for outside. */
  serveFrame(url: string, html: string, headers: Record<string, string>): void;
}

/** Exported as `dialogs`. */
export interface Dialogs {
  /** Modal, also before any window exists; resolves once it is closed. */
  showError(options: { title: string; message: string; detail?: string; button?: string }): Promise<void>;
  showWarning(options: { title: string; message: string; detail?: string }): Promise<void>;
  /** The chosen path, or null when cancelled. */
  chooseSavePath(options: {
    window?: DesktopWindow | null;
    defaultPath?: string;
    filter?: { name: string; extensions: string[] };
  }): Promise<string | null>;
  chooseFolder(options: { window?: DesktopWindow | null; defaultPath?: string }): Promise<string | null>;
}

export type StandardCommand = 'undo' | 'redo' | 'cut' | 'copy' | 'paste' | 'selectAll';

export type MenuItem =
  | { type: 'separator' }
  | { command: StandardCommand; label?: string; enabled: boolean }
  | { label: string; enabled?: boolean; onClick: () => void };

/** Exported as `menus`. */
export interface Menus {
  /** Opens a menu over the window's page, at the pointer unless a place is given; the page's focus stays. */
  popup(window: DesktopWindow, items: MenuItem[], place?: { x: number; y: number }): void;
}

/** Exported as `clipboard`. */
export interface Clipboard {
  writeText(text: string): Promise<void>;
}

/** Exported as `system`: what the operating system opens, shows and shares. */
export interface SystemOpener {
  /** Opens an http, https or mailto address with its default program; fails with the system's text. */
  openAddress(url: string): Promise<void>;
  /** Opens a file or folder with its default program; fails with the system's text. */
  openPath(path: string): Promise<void>;
  showInFolder(path: string): Promise<void>;
  /** Resolves when the share menu is closed; `supported` is false where the system has none. */
  shareFile(window: DesktopWindow, path: string): Promise<{ supported: boolean; completed: boolean }>;
}

/** Exported as `processes`. */
export interface SystemProcesses {
  /** With what a running process was started, its arguments divided by blanks; empty when there is none to be seen. */
  commandLineOf(pid: number): string;
}

/** Exported as `secureStorage`: encrypts under a random key of the system's credential store, or says that it cannot. */
export interface SecureStorage {
  isAvailable(): Promise<boolean>;
  encrypt(text: string): Promise<Buffer>;
  decrypt(bytes: Buffer): Promise<string>;
}

/** Exported as `credentials`: single secrets in the system's credential store. */
export interface CredentialStore {
  get(service: string, account: string): Promise<string | null>;
  set(service: string, account: string, secret: string): Promise<void>;
  delete(service: string, account: string): Promise<void>;
}

/** Made by `openSettingsFile(name, folder?)`: a JSON key-value file `<name>.json`, in the user-data folder by default. */
export interface SettingsFile {
  get<Value>(key: string): Value | undefined;
  set(key: string, value: unknown): void;
  delete(key: string): void;
  clear(): void;
  readonly path: string;
}

/** Exported as `fileLog`: the application's log file; never a token, a code or a `kavu://` link. */
export interface FileLog {
  info(message: string, details?: unknown): void;
  warn(message: string, details?: unknown): void;
  error(message: string, details?: unknown): void;
}

export interface UpdateEvents {
  checking: undefined;
  available: { version: string; notes?: string };
  none: undefined;
  progress: { percent: number };
  downloaded: { version: string };
  error: Error;
}

/** Exported as `updates`. Installs only a package whose signature it has verified; without a feed it never finds any. */
export interface UpdateService {
  check(): Promise<void>;
  download(): Promise<void>;
  /** Why the update of the last run was not installed, told once. */
  takeInstallFailure(): string | null;
  /** Quits and installs; passes the held quit with the install kept in mind. */
  quitAndInstall(): void;
  on<Name extends keyof UpdateEvents>(name: Name, listener: (payload: UpdateEvents[Name]) => void): Undo;
}

/** Exported as `crashReporter`. */
export interface CrashReporter {
  /** Keeps compressed dumps locally and uploads nothing. */
  start(): void;
  readonly dumpFolder: string;
}

/** Exported as `printToPdf(html): Promise<Buffer>`: A4, backgrounds on, the document's own page size wins, scripts off. */
export type PrintToPdf = (html: string) => Promise<Buffer>;
