/**
 * Everything the shell wants of the desktop it runs on. All other shell code speaks to this interface only, and
 * only of `corvel://` addresses, so that another engine can take the place of the browser without a change above.
 */

export interface Facts {
  /** As Node.js names it: "win32", "darwin", "linux". */
  readonly platform: string;
  /** The folder of the main module. */
  readonly appFolder: string;
  readonly appVersion: string;
  readonly packaged: boolean;
  /** The language of the player's system, such as "de-AT". */
  readonly locale: string;
  readonly arguments: readonly string[];
  readonly engine: { readonly name: string; readonly version: string };
}

export type PlaceName = 'downloads' | 'desktop' | 'documents';

/** What a `corvel://` address is answered with; a file is streamed, its body never read whole. */
export type SchemeAnswer =
  | { readonly status: number; readonly type: string; readonly text: string }
  | { readonly file: string; readonly type: string }
  /** A development server answers in our place. */
  | { readonly forward: string };

export type SchemeHandler = (address: string) => SchemeAnswer | Promise<SchemeAnswer>;

/** What becomes of an address that a page wants to go to: `browser` stops it and opens the player's own browser. */
export type Verdict = 'go' | 'stop' | 'browser';

export type WindowKind = 'launcher' | 'game';

/** Where a window stands on the screen, its frame included. A full one goes back to the place named. */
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
  /** Of the page, not of the frame around it. */
  readonly width: number;
  readonly height: number;
  /** Where the player left it; else it stands in the middle. */
  readonly place?: WindowPlace | null;
  readonly background: string;
  /** The script that builds the page's bridge object; it runs before any script of the page. */
  readonly bridge: string;
  /** Asked for every document that the page, or a window opened by it, wants to load. */
  readonly fence: (address: string) => Verdict;
  readonly events: WindowEvents;
}

export interface WindowEvents {
  /** The main frame is about to ask for a new document: the last moment before anything of it is served. */
  documentStarts?(): void;
  firstPaint?(): void;
  /** The main frame shows another document. */
  navigated?(address: string): void;
  loaded?(): void;
  /** The main frame could not load, or the page's process is gone; an aborted load is no failure. */
  failed?(reason: 'load' | 'process'): void;
  /** The player has put the window elsewhere. */
  placed?(place: WindowPlace): void;
  /** The player closes the window; the page's own unload handlers come after. */
  closing?(): void;
  /** The page holds its unload. True lets it go. */
  unloadHeld?(): boolean | Promise<boolean>;
  closed?(): void;
  /** One-way message of the bridge. */
  message?(message: unknown): void;
  /** Question of the bridge; the page waits. What is thrown here is thrown in the page. */
  ask?(question: string, key: string, value: string): string | null;
}

export interface ShellWindow {
  readonly kind: WindowKind;
  readonly isClosed: boolean;
  /** Settles once the page has loaded; fails when it cannot. */
  load(address: string): Promise<void>;
  /** True once another document has taken the page's place; false when the page held its unload. */
  reload(): Promise<boolean>;
  /** Brings the window to the front, also out of the task bar. */
  focus(): void;
  /** Fills the screen, or goes back to its place on it. */
  toggleFullScreen(): Promise<void>;
  /** As the player closes it: the page may hold its unload. */
  close(): void;
  /** At once, whatever the page says. */
  destroy(): void;
  /** To the listeners of the page's bridge. */
  send(message: unknown): void;
  /** Runs an expression in the page as if the player had just pressed something; answers its value. */
  run(expression: string): Promise<unknown>;
}

export interface MessageBox {
  readonly type: 'question' | 'warning' | 'info' | 'error';
  readonly message: string;
  readonly detail: string;
  readonly buttons: readonly string[];
  /** The button that Enter presses. */
  readonly defaultId: number;
  /** The button that Escape and closing the box press. */
  readonly cancelId: number;
}

export type MenuItem =
  | {
      readonly label: string;
      readonly keys?: string;
      /** Set on a check box. */
      readonly checked?: boolean;
      /** The runtime awaits what it returns, and shows a failure to the player. */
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

/** A look for a newer version of the whole application. */
export interface UpdaterCheck {
  readonly version: string | null;
  /** Settles with the download that the check began; null when it began none. */
  readonly download: Promise<unknown> | null;
  cancel(): void;
}

export interface UpdaterEvents {
  failed(): void;
  none(): void;
  available(version: string | null): void;
  progress(progress: DownloadProgress): void;
  downloaded(version: string | null): void;
  /** The installer runs, and the application is about to quit for it. False keeps it open. */
  takingOver(): boolean;
}

/**
 * Puts newer versions of the whole application in its place: downloads them by itself and installs them when the
 * application quits, never an older or an unfinished one. Where the installer takes over, the runtime lets go of the
 * storage root, so that the new copy can start.
 */
export interface Updater {
  listen(events: UpdaterEvents): void;
  /** Null when it declines to look. */
  check(): Promise<UpdaterCheck | null>;
  /** Without a window of the installer's own; the application starts again afterwards. */
  quitAndInstall(): void;
}

export interface StartOptions {
  /** One instance runs for each storage root. */
  readonly storageRoot: string;
  /** Switches of the page engine, without their dashes. */
  readonly engineSwitches: () => readonly string[];
  readonly serve: SchemeHandler;
  /** Another start on the same storage root was refused in our favour. */
  secondStart(): void;
  /** The last window has closed. */
  allClosed(): void;
}

export interface DesktopRuntime {
  readonly facts: Facts;
  /** A folder as the platform names it, or null. */
  place(name: PlaceName): string | null;
  /** The folder under which programs keep what belongs to this user. */
  readonly applicationData: string;
  /** Null for a copy that cannot replace itself. */
  readonly updater: Updater | null;

  /** False when another instance holds the storage root: it has come to the front, and this one has to end. */
  start(options: StartOptions): Promise<boolean>;
  openWindow(options: WindowOptions): Promise<ShellWindow>;
  /** Those still open, the focused one first. */
  readonly windows: readonly ShellWindow[];
  setMenu(menus: readonly Menu[]): void;

  messageBox(parent: ShellWindow | null, box: MessageBox): Promise<number>;
  /** `known`: a folder that is offered beside the usual places. */
  pickFolder(
    parent: ShellWindow | null,
    title: string,
    message: string,
    known?: string | null,
  ): Promise<string | null>;

  openFolder(folder: string): void;
  openAddress(address: string): void;
  startChild(module: string, events: ChildEvents): ChildTask;

  /** Runs when the application ends, before any process or window is ended for it. */
  onQuit(listener: () => void): void;
  /** Closes the windows as the player would; a page that is told to stay keeps the application. */
  quit(): void;
}
