/** What the desktop shell and the game page agree on. */

export interface UpdateLine {
  readonly version: string;
  /** True when the player downloads the new copy by hand. */
  readonly manual: boolean;
}

/** The page storage as the bridge hands it out: `length` is a function. */
export interface BridgeStorage {
  length(): number;
  key(index: number): string | null;
  getItem(key: string): string | null;
  setItem(key: string, value: string): void;
  /** The same without holding up the page. Shells of before have no such thing. */
  setItemLater?(key: string, value: string): Promise<void>;
  removeItem(key: string): void;
}

/** The one object that the shell puts into the game page, before any of its scripts run. */
export interface CorvelShell {
  readonly platform: string;
  readonly versions: Readonly<Record<string, string>>;
  readonly savesPath: string;
  relockPointer(): void;
  /** Fills the screen with the window, or gives it back. Shells of before have no such thing. */
  toggleFullScreen?(): void;
  /** Closes the window and opens the game again: it trusts the key under `ONLINE_KEY` then. */
  startAnew(): void;
  /** Serves the province that comes with the game, from now on and at later starts. Only where there is one. */
  playProvince?(): void;
  /** Also tells the shell that the game came up. */
  onUpdateReady(callback: (line: UpdateLine) => void): void;
  readonly framesLifted: boolean;
  readonly storage: BridgeStorage;
}

/** The files that make a data folder whole. */
export const REQUIRED_KELTH2: readonly string[] = Object.freeze([
  'ARCH3D.QBA',
  'BLOCKS.QBA',
  'MAPS.QBA',
  'MONSTER.QBA',
  'WOODS.WLD',
  'TEXT.RSC',
  'ART_PAL.COL',
]);

/** Keys of the page storage that become files of a save slot; each ends in the slot's whole number. */
export const SAVE_PREFIX = 'corvel.save.';
export const SAVE_INFO_PREFIX = 'corvel.saveinfo.';
export const SAVE_SHOT_PREFIX = 'corvel.saveshot.';

/** The key of the shared world's service, as its address names it. */
export const ONLINE_KEY = 'corvel.online.key';

export const SETTINGS_KEY = 'corvel.settings.v1';
/** Preferences of the interface, its language among them. */
export const UI_PREFS_KEY = 'corvel.ui.v1';

/** The page's database; the shell empties these stores when another data folder is chosen. */
export const GAME_DATABASE = 'project-corvel';
export const KELTH2_STORE = 'kelth2';
export const DERIVED_STORE = 'derived';

/** What one frame cost. */
export interface FrameFigures {
  /** Milliseconds of script. */
  readonly scriptMs: number;
  readonly draws: number;
  readonly triangles: number;
}

/** What the page tells those who watch it from outside; `systems/pageReport` fills it. */
export interface PageReport {
  /** Milliseconds from the page's start until everything stood; null until then. */
  loadedAt: number | null;
  /** Named figures of the code that loaded. */
  figures: Record<string, number>;
  frames: number;
  /** The last frames, newest last. */
  readonly lastFrames: FrameFigures[];
}
