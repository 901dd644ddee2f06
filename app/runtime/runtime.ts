/**
 * What the shell needs from the desktop. All other code uses only this interface and `corvel://` addresses,
 * so that the browser can be replaced by another engine.
 */

export interface Facts {
  /** As Node.js names it: "win32", "darwin", "linux". */
  readonly platform: string;
  /** The folder of the main module. */
  readonly appFolder: string;
  readonly appVersion: string;
  readonly packaged: boolean;
  /** The system's language, such as "de-AT". */
  readonly locale: string;
  readonly arguments: readonly string[];
  readonly engine: { readonly name: string; readonly version: string };
}

export type PlaceName = 'downloads' | 'desktop' | 'documents';

/** The response for a `corvel://` address. Files are streamed. */
export type SchemeAnswer =
  | { readonly status: number; readonly type: string; readonly text: string }
  | { readonly file: string; readonly type: string }
  /** Forwards the request to a development server. */
  | { readonly forward: string };

export type SchemeHandler = (address: string) => SchemeAnswer | Promise<SchemeAnswer>;

/** What to do when a page navigates: `browser` blocks it and opens the address in the player's browser. */
export type Verdict = 'go' | 'stop' | 'browser';

export type WindowKind = 'launcher' | 'game';

/**
 * A window's position on the screen, including its frame. For a maximized window it is the position to return
 * to.
 */
export interface WindowPlace {
  readonly left: number;
  readonly top: number;
  readonly width: number;
  readonly height: number;
  readonly state: 'normal' | 'maximized' | 'fullscreen';
}

export interface WindowOptions {
  readonly kind: WindowKind;
  readonly title: string;
  /** Size of the page without the window's frame. */
  readonly width: number;
  readonly height: number;
  /** The saved position; without one the window is centred. */
  readonly place?: WindowPlace | null;
  readonly background: string;
  /** The script that creates the page's bridge object. It runs before any script of the page. */
  readonly bridge: string;
  /** Called for every document that the page, or a window opened by it, wants to load. */
  readonly navigationRule: (address: string) => Verdict;
  readonly events: WindowEvents;
}

export interface WindowEvents {
  /** The main frame is about to request a new document; nothing of it has been served yet. */
  documentStarts?(): void;
  firstPaint?(): void;
  /** The main frame shows another document. */
  navigated?(address: string): void;
  loaded?(): void;
  /** The main frame could not load, or the page's process crashed. An aborted load does not count. */
  failed?(reason: 'load' | 'process'): void;
  /** The player has moved or resized the window. */
  placed?(place: WindowPlace): void;
  /** The player closes the window. The page's own unload handlers run afterwards. */
  closing?(): void;
  /** The page objects to unloading. Return true to unload it anyway. */
  unloadHeld?(): boolean | Promise<boolean>;
  closed?(): void;
  /** A message of the bridge without a reply. */
  message?(message: unknown): void;
  /** A question of the bridge, which blocks the page. Errors thrown here are thrown in the page. */
  ask?(question: string, key: string, value: string): string | null;
}

export interface ShellWindow {
  readonly kind: WindowKind;
  readonly isClosed: boolean;
  /** Resolves once the page has loaded; rejects if it cannot. */
  load(address: string): Promise<void>;
  /** Resolves to true if another document has replaced the page, false if the page objected. */
  reload(): Promise<boolean>;
  /** Brings the window to the front, also if it is minimized. */
  focus(): void;
  /** Switches full screen on and off. */
  toggleFullScreen(): Promise<void>;
  /** As if the player closed it: the page may object. */
  close(): void;
  /** Closes it at once; the page cannot object. */
  destroy(): void;
  /** Sends a message to the page's bridge. */
  send(message: unknown): void;
  /**
   * Evaluates an expression in the page as if the player had just pressed something. Resolves with its value.
   */
  run(expression: string): Promise<unknown>;
}

export interface MessageBox {
  readonly type: 'question' | 'warning' | 'info' | 'error';
  readonly message: string;
  readonly detail: string;
  readonly buttons: readonly string[];
  /** The button for Enter. */
  readonly defaultId: number;
  /** The button for Escape and for closing the box. */
  readonly cancelId: number;
}

export type MenuItem =
  | {
      readonly label: string;
      readonly keys?: string;
      /** Only for check boxes. */
      readonly checked?: boolean;
      /** The runtime awaits the result, and shows an error to the player. */
      click(window: ShellWindow | null): unknown;
    }
  | { readonly role: 'quit' | 'fullScreen' | 'developerTools' }
  | { readonly separator: true };

export interface Menu {
  readonly label: string;
  readonly items: readonly MenuItem[];
}

export interface ChildTask {
  post(message: unknown): void;
  kill(): void;
}

export interface ChildEvents {
  message(message: unknown): void;
  exit(): void;
}

export interface DownloadProgress {
  readonly percent: number;
  /** In bytes. */
  readonly transferred: number;
  readonly total: number;
}

/** A check for a newer version of the application. */
export interface UpdaterCheck {
  readonly version: string | null;
  /** Settles with the download that the check started; null if it started none. Rejects with a `NoRoomError` if the disk is full. */
  readonly download: Promise<unknown> | null;
  cancel(): void;
}

export interface UpdaterEvents {
  failed(): void;
  none(): void;
  available(version: string | null): void;
  progress(progress: DownloadProgress): void;
  downloaded(version: string | null): void;
  /** The application is about to quit, so that the new version can start. */
  takingOver(): void;
}

/**
 * Updates the whole application: downloads new versions automatically and installs them on quitting. Never
 * installs older or incomplete versions. When the installer starts, the runtime releases the storage root, so
 * that the new version can start.
 */
export interface Updater {
  /** A newer version that did not start, so that this one runs; null if there is none. */
  readonly passedOver: string | null;
  listen(events: UpdaterEvents): void;
  /** Call when a window shows its page: the version has proved that it starts. */
  cameUp(): void;
  /** Null if it cannot install the newest release. */
  check(): Promise<UpdaterCheck | null>;
  /** Installs without a window, and restarts the application. With `plays` the game opens at once. */
  quitAndInstall(plays: boolean): void;
}

export interface StartOptions {
  /** One instance can run per storage root. */
  readonly storageRoot: string;
  /** The browser engine's switches without their dashes. */
  readonly engineSwitches: () => readonly string[];
  readonly serve: SchemeHandler;
  /**
   * A second instance, of this version, was started for the same storage root. Returns true if this one shows itself and
   * the other ends, false if this one makes way.
   */
  secondStart(version: string): boolean;
  /** The player has closed the last window, but has not quit. */
  allClosed(): void;
}

export interface DesktopRuntime {
  readonly facts: Facts;
  /** One of the platform's user folders, or null. */
  place(name: PlaceName): string | null;
  /** The folder for application data of this user. */
  readonly applicationData: string;
  /** Null if this copy cannot update itself. */
  readonly updater: Updater | null;

  /**
   * Resolves to false if another instance uses the storage root: it has been focused, and this one must end.
   */
  start(options: StartOptions): Promise<boolean>;
  /** Lets another instance start, because this one opens no more windows. */
  release(): void;
  openWindow(options: WindowOptions): Promise<ShellWindow>;
  /** Open windows, the focused one first. */
  readonly windows: readonly ShellWindow[];
  setMenu(menus: readonly Menu[]): void;

  messageBox(parent: ShellWindow | null, box: MessageBox): Promise<number>;
  /** `known` is an extra folder to offer beside the usual places. */
  pickFolder(
    parent: ShellWindow | null,
    title: string,
    message: string,
    known?: string | null,
  ): Promise<string | null>;

  openFolder(folder: string): void;
  openAddress(address: string): void;
  startChild(module: string, events: ChildEvents): ChildTask;

  /** Called when the application ends, before processes and windows are closed. */
  onQuit(listener: () => void): void;
  /** Closes the windows as the player would. If the player decides to stay, the application continues. */
  quit(): void;
}
