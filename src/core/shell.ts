/** Interface between the desktop shell and the game page. */

export interface UpdateLine {
  readonly version: string;
  /** True if the player has to download the new version manually. */
  readonly manual: boolean;
}

/** The page storage as the bridge exposes it: `length` is a function. */
export interface BridgeStorage {
  length(): number;
  key(index: number): string | null;
  getItem(key: string): string | null;
  setItem(key: string, value: string): void;
  /** As `setItem`, but does not block the page. Missing in older shells. */
  setItemLater?(key: string, value: string): Promise<void>;
  removeItem(key: string): void;
  /** The beginning of each save and its last character, by key. Missing in older shells. */
  saveEnds?(): Readonly<Record<string, string>>;
}

/** The object that the shell adds to the game page before any of its scripts run. */
export interface CorvelShell {
  readonly platform: string;
  readonly versions: Readonly<Record<string, string>>;
  readonly savesPath: string;
  /** Addresses of the project's pages by their names. Missing in older shells. */
  readonly links?: Readonly<Record<string, string>>;
  relockPointer(): void;
  /** Toggles full screen. Missing in older shells. */
  toggleFullScreen?(): void;
  /** Closes the window and opens the game again, which then trusts the key under `ONLINE_KEY`. */
  startAnew(): void;
  /** Serves the province that comes with the game, now and at later starts. Missing if there is none. */
  playProvince?(): void;
  /** Also notifies the shell that the game has started. */
  onUpdateReady(callback: (line: UpdateLine) => void): void;
  /** Whether this run draws without waiting for the screen (VSync off). */
  readonly framesLifted: boolean;
  readonly storage: BridgeStorage;
}

/** Events of the page while the shell shows a menu or a question over it. */
export const SHELL_LAYER_EVENTS = { opened: 'corvel-layer-opened', closed: 'corvel-layer-closed' } as const;

/** Files that a data folder must have. */
export const REQUIRED_KELTH2: readonly string[] = Object.freeze([
  'ARCH3D.QBA',
  'BLOCKS.QBA',
  'MAPS.QBA',
  'MONSTER.QBA',
  'WOODS.WLD',
  'TEXT.RSC',
  'ART_PAL.COL',
]);

/** Keys of the page storage that the shell stores as files of a save slot. Each ends in the slot's number. */
export const SAVE_PREFIX = 'corvel.save.';
export const SAVE_INFO_PREFIX = 'corvel.saveinfo.';
export const SAVE_SHOT_PREFIX = 'corvel.saveshot.';

/** Keys of saves of the shared world, each until the service has it. They end in the character's id. */
export const ONLINE_SAVE_PREFIX = 'corvel.realm.';

/** Storage key of the public key in the shared world's address. */
export const ONLINE_KEY = 'corvel.online.key';

export const SETTINGS_KEY = 'corvel.settings.v1';
/** Preferences of the interface, including its language. */
export const UI_PREFS_KEY = 'corvel.ui.v1';

/** The page's IndexedDB database. The shell clears these stores when another data folder is chosen. */
export const GAME_DATABASE = 'project-corvel';
export const KELTH2_STORE = 'kelth2';
/** Earlier builds stored here what they had derived from the folder. */
export const DERIVED_STORE = 'derived';

/** Cost of one frame. */
export interface FrameFigures {
  /** Milliseconds of script. */
  readonly scriptMs: number;
  readonly draws: number;
  readonly triangles: number;
}

/** Measurements for tools that watch the page from outside; `systems/pageReport` fills them in. */
export interface PageReport {
  /** Milliseconds from the page's start until everything was loaded; null until then. */
  loadedAt: number | null;
  /** Named measurements of the loading code. */
  figures: Record<string, number>;
  frames: number;
  /** The last frames, newest last. */
  readonly lastFrames: FrameFigures[];
}
