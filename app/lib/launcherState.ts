/**
 * The launcher's state machine, without side effects. The shell passes in events, shows the view made from
 * the state, and asks for the next step. States are never modified.
 */

import type { NewsItem } from '../updates/patchNotes';
import { compareVersions, parseVersion } from '../updates/versions';
import type { Find } from './kelth2Answers';

/** Play is enabled if the launch check has no answer after this time. */
export const CHECK_TIMEOUT_MS = 8000;
export const RECHECK_MS = 3_600_000;
export const NEWS_MAX = 8;
/** Time to read the message before the installer starts. */
export const INSTALL_NOTICE_MS = 1500;
export const INSTALL_GIVEUP_MS = 15_000;
/** The search results so far are shown after this time; the search continues. */
export const DETECT_DEADLINE_MS = 5000;
export const JUDGE_DEADLINE_MS = 5000;
/** Longer, because the folders below a chosen one may be searched. */
export const PICK_DEADLINE_MS = 15_000;
export const DOWNLOAD_STALL_MS = 45_000;

export const PLAY_SWITCH = '--play';

export type UpdateStatus =
  /** No release service is configured. */
  | 'alone'
  | 'skipped'
  | 'checking'
  | 'current'
  | 'offline'
  | 'downloading'
  | 'background'
  | 'installing'
  | 'failed'
  | 'stuck'
  | 'notice';

export type SetupStatus = 'checking' | 'ready' | 'skipped' | 'looking' | 'found' | 'none' | 'bad';

/** The card waits for the player. */
export const SETUP_WAITING: readonly SetupStatus[] = ['found', 'none', 'bad'];
/** Setup is finished. */
export const SETUP_DONE: readonly SetupStatus[] = ['ready', 'skipped'];
/** Play is disabled. */
export const UPDATE_HOLDS: readonly UpdateStatus[] = ['checking', 'downloading', 'installing'];
/** An update may still be reported. */
export const MAY_FIND: readonly UpdateStatus[] = ['checking', 'offline', 'current', 'failed', 'notice'];

/** `updater` installs automatically; with `notice` the player downloads the new version. */
export type Transport = 'updater' | 'notice';

export interface UpdateState {
  readonly status: UpdateStatus;
  /** `game` updates only the game's files, which need no installation. */
  readonly kind: 'game' | null;
  readonly version: string | null;
  readonly percent: number;
  readonly transferred: number;
  /** 0 if unknown. */
  readonly total: number;
  readonly download: string | null;
  /** Bytes that must be free for the download, if the disk is too full; otherwise 0. */
  readonly needed: number;
}

export interface SavedFolder {
  readonly dir: string;
  readonly missing: readonly string[] | null;
  readonly unreadable: boolean;
}

export interface SetupState {
  readonly status: SetupStatus;
  readonly dir: string | null;
  readonly found: readonly Find[];
  readonly missing: readonly string[] | null;
  readonly unreadable: boolean;
  readonly late: boolean;
  readonly cut: boolean;
  /** On an earlier launch the player chose to pick files in the game. */
  readonly inGamePicker: boolean;
  /** The folder of the included province. */
  readonly province: string | null;
  /** The search continues after its deadline. */
  readonly searching: boolean;
  readonly judging: boolean;
  /** The saved folder, if it is no longer complete. */
  readonly saved: SavedFolder | null;
}

export interface NewsState {
  readonly status: 'loading' | 'ready' | 'failed' | 'off';
  readonly items: readonly NewsItem[];
}

export interface LauncherState {
  readonly current: string;
  readonly transport: Transport;
  readonly platform: string;
  readonly checkOnLaunch: boolean;
  /** A version whose installation failed on an earlier launch. */
  readonly installFailedFor: string | null;
  readonly lastPlayed: string | null;
  /** The settings are older than the launcher, so this version is new to the player. */
  readonly returning: boolean;
  readonly update: UpdateState;
  readonly setup: SetupState;
  readonly news: NewsState;
  readonly launch: null | 'requested' | 'started';
  /** The finished fraction while `npm run play` still builds the game, otherwise null. */
  readonly preparing: number | null;
}

/** Why a folder was rejected. */
export interface Refusal {
  readonly missing?: readonly string[] | null;
  readonly unreadable?: boolean;
  readonly late?: boolean;
  readonly cut?: boolean;
}

export type LauncherEvent =
  | { readonly type: 'check-start' | 'check-none' | 'check-failed' | 'check-timeout' }
  | {
      readonly type: 'check-available';
      readonly version: string | null;
      readonly download?: string | null;
      readonly total?: number;
      /** The player has to download it, also if other releases install automatically. */
      readonly byHand?: boolean;
    }
  | {
      readonly type: 'progress';
      readonly percent: number;
      readonly transferred: number;
      readonly total: number;
    }
  | { readonly type: 'downloaded'; readonly version?: string }
  | { readonly type: 'download-failed'; readonly needed?: number }
  | { readonly type: 'play-now' | 'game-failed' | 'install-failed' }
  | { readonly type: 'game-available'; readonly version: string | null; readonly total?: number }
  | { readonly type: 'game-applied'; readonly version: string }
  | ({ readonly type: 'saved-judged'; readonly dir?: string } & Refusal)
  | { readonly type: 'found'; readonly found: readonly Find[]; readonly searching: boolean }
  | { readonly type: 'found-more'; readonly found: Find }
  | { readonly type: 'detect-done' | 'skip-setup' | 'play' | 'launching' | 'news-failed' }
  | { readonly type: 'judging' | 'check-on-launch'; readonly on: boolean }
  | { readonly type: 'picked'; readonly dir: string }
  | { readonly type: 'preparing'; readonly share: number | null }
  | ({ readonly type: 'picked-bad' | 'saved-bad' } & Refusal)
  | { readonly type: 'news'; readonly items: readonly NewsItem[] };

export interface InitialOptions {
  readonly current?: string;
  readonly transport?: Transport;
  readonly platform?: string;
  /** Whether a release service is configured. */
  readonly hasService?: boolean;
  readonly checkEnabled?: boolean;
  readonly checkOnLaunch?: boolean;
  /** A folder that has been checked and is complete. */
  readonly kelth2Dir?: string | null;
  /** The saved folder, which has not been checked yet. */
  readonly savedDir?: string | null;
  readonly province?: string | null;
  readonly inGamePicker?: boolean;
  /** The saved folder, which has been checked and is incomplete. */
  readonly savedKelth2?: SavedFolder | null;
  readonly news?: readonly NewsItem[];
  readonly lastPlayed?: unknown;
  readonly returning?: boolean;
  readonly installFailedFor?: unknown;
}

function versionText(value: unknown): string | null {
  return parseVersion(value) ? String(value).trim() : null;
}

function number(value: unknown): number {
  return Number(value) || 0;
}

const NO_UPDATE: UpdateState = {
  status: 'skipped',
  kind: null,
  version: null,
  percent: 0,
  transferred: 0,
  total: 0,
  download: null,
  needed: 0,
};

export function initialState(options: InitialOptions = {}): LauncherState {
  const {
    hasService = true,
    checkEnabled = false,
    inGamePicker = false,
    savedKelth2 = null,
    news = [],
  } = options;
  const kelth2Dir = options.kelth2Dir || null;
  const checked = kelth2Dir === null ? options.savedDir || null : null;
  const status = kelth2Dir ? 'ready' : checked ? 'checking' : inGamePicker ? 'skipped' : 'looking';
  return {
    current: options.current ?? '',
    transport: options.transport ?? 'notice',
    platform: options.platform ?? 'win32',
    checkOnLaunch: options.checkOnLaunch ?? checkEnabled,
    installFailedFor: versionText(options.installFailedFor),
    lastPlayed: versionText(options.lastPlayed),
    returning: options.returning ?? false,
    update: { ...NO_UPDATE, status: checkEnabled ? 'checking' : hasService ? 'skipped' : 'alone' },
    setup: {
      status,
      dir: kelth2Dir ?? checked,
      found: [],
      missing: null,
      unreadable: false,
      late: false,
      cut: false,
      inGamePicker,
      province: options.province ?? null,
      searching: false,
      judging: false,
      saved: kelth2Dir || checked ? null : savedKelth2,
    },
    news: { status: checkEnabled ? 'loading' : 'off', items: news },
    launch: null,
    preparing: null,
  };
}

export function canPlay({ launch, setup, update, preparing }: LauncherState): boolean {
  return (
    preparing === null &&
    launch === null &&
    SETUP_DONE.includes(setup.status) &&
    !UPDATE_HOLDS.includes(update.status)
  );
}

export function nextStep(state: LauncherState): 'detect' | 'install' | 'launch' | 'wait' {
  if (state.launch === 'started') return 'wait';
  if (state.setup.status === 'looking') return 'detect';
  // An install waits until the player has chosen the game's files.
  if (state.update.status === 'installing')
    return SETUP_DONE.includes(state.setup.status) ? 'install' : 'wait';
  return state.launch === 'requested' ? 'launch' : 'wait';
}

/** Whether this version is newer than the one last played. */
export function justUpdated({ current, lastPlayed, returning }: LauncherState): boolean {
  const now = parseVersion(current);
  if (!now) return false;
  const before = parseVersion(lastPlayed);
  return before ? compareVersions(now, before) > 0 : returning;
}

export function reduce(state: LauncherState, event: LauncherEvent): LauncherState {
  const { setup, update, news } = state;
  const withUpdate = (change: Partial<UpdateState>) => ({ ...state, update: { ...update, ...change } });
  const withSetup = (change: Partial<SetupState>) => ({ ...state, setup: { ...setup, ...change } });
  const waiting = SETUP_WAITING.includes(setup.status);
  /** Updates found after Play are reported to the running game instead. */
  const mayFind = state.launch === null && MAY_FIND.includes(update.status);

  switch (event.type) {
    case 'check-start':
      return {
        ...state,
        update: update.status === 'skipped' ? { ...update, status: 'checking' } : update,
        news: news.status === 'off' ? { ...news, status: 'loading' } : news,
      };
    case 'check-none':
      return update.status === 'checking' || update.status === 'offline'
        ? withUpdate({ status: 'current' })
        : state;
    case 'check-failed':
    case 'check-timeout':
      return update.status === 'checking' ? withUpdate({ status: 'offline' }) : state;
    case 'check-available': {
      if (!mayFind) return state;
      const version = event.version ?? null;
      if (state.transport === 'notice' || event.byHand) {
        return withUpdate({ kind: null, status: 'notice', version, download: event.download ?? null });
      }
      const total = number(event.total);
      return withUpdate({ kind: null, status: 'downloading', version, percent: 0, transferred: 0, total });
    }
    case 'game-available':
      return mayFind
        ? withUpdate({
            kind: 'game',
            status: 'downloading',
            version: event.version ?? null,
            percent: 0,
            transferred: 0,
            total: number(event.total),
          })
        : state;
    case 'progress':
      return update.status === 'downloading'
        ? withUpdate({
            percent: Math.min(Math.max(number(event.percent), 0), 100),
            transferred: number(event.transferred),
            total: number(event.total) || update.total,
          })
        : state;
    case 'downloaded': {
      if (update.status !== 'downloading' || update.kind === 'game') return state;
      const failed = parseVersion(state.installFailedFor);
      const version = parseVersion(update.version);
      const again = failed && version && compareVersions(version, failed) <= 0;
      return withUpdate({ percent: 100, status: again ? 'stuck' : 'installing' });
    }
    case 'download-failed':
      return update.status === 'downloading'
        ? withUpdate({ status: 'failed', needed: number(event.needed) })
        : state;
    case 'play-now': {
      if (update.status !== 'downloading') return state;
      const next = withUpdate({ status: 'background' });
      return canPlay(next) ? { ...next, launch: 'requested' } : next;
    }
    case 'game-applied': {
      const current = versionText(event.version);
      if (state.launch !== null || current === null) return state;
      if (update.kind === 'game') {
        return { ...withUpdate({ status: 'current', kind: null, percent: 100 }), current };
      }
      const asked = update.status === 'checking' || update.status === 'offline';
      return { ...(asked ? withUpdate({ status: 'current' }) : state), current };
    }
    case 'game-failed':
      return update.kind === 'game' && (update.status === 'downloading' || update.status === 'background')
        ? withUpdate({ status: 'checking', kind: null, version: null })
        : state;
    case 'install-failed':
      return update.status === 'installing' ? withUpdate({ status: 'stuck' }) : state;
    case 'saved-judged': {
      if (setup.status !== 'checking') return state;
      if (event.dir) return withSetup({ status: 'ready', dir: event.dir });
      const saved = {
        dir: setup.dir ?? '',
        missing: event.missing ?? null,
        unreadable: event.unreadable ?? false,
      };
      return withSetup({ status: setup.inGamePicker ? 'skipped' : 'looking', dir: null, saved });
    }
    case 'found':
      return setup.status === 'looking'
        ? withSetup({
            found: event.found,
            status: event.found.length > 0 ? 'found' : 'none',
            searching: event.searching,
          })
        : state;
    case 'found-more':
      return waiting && !setup.found.some(({ dir }) => dir === event.found.dir)
        ? withSetup({
            found: [...setup.found, event.found],
            status: setup.status === 'none' ? 'found' : setup.status,
          })
        : state;
    case 'detect-done':
      return withSetup({ searching: false });
    case 'judging':
      return withSetup({ judging: event.on });
    case 'picked':
      return event.dir && state.launch === null
        ? withSetup({
            status: 'ready',
            dir: event.dir,
            found: [],
            missing: null,
            unreadable: false,
            late: false,
            cut: false,
            searching: false,
            saved: null,
          })
        : state;
    case 'picked-bad':
      return waiting
        ? withSetup({
            status: 'bad',
            missing: event.missing ?? null,
            unreadable: event.unreadable ?? false,
            late: event.late ?? false,
            cut: event.cut ?? false,
          })
        : state;
    case 'saved-bad':
      return waiting && setup.saved
        ? withSetup({
            saved: {
              dir: setup.saved.dir,
              missing: event.missing ?? null,
              unreadable: event.unreadable ?? false,
            },
          })
        : state;
    case 'skip-setup':
      return waiting ? withSetup({ status: 'skipped', searching: false }) : state;
    case 'play':
      return canPlay(state) ? { ...state, launch: 'requested' } : state;
    case 'launching':
      return { ...state, launch: 'started' };
    case 'news':
      return Array.isArray(event.items) ? { ...state, news: { status: 'ready', items: event.items } } : state;
    case 'news-failed':
      return news.status === 'loading' ? { ...state, news: { ...news, status: 'failed' } } : state;
    case 'preparing':
      return { ...state, preparing: event.share };
    case 'check-on-launch':
      return { ...state, checkOnLaunch: event.on };
    default:
      return state;
  }
}

/** If the old version is still running after an install was started, that install has failed. */
export function installAttemptFor(
  saved: unknown,
  current: unknown,
): { failed: string | null; keep: boolean } {
  const version = (saved as { version?: unknown } | null | undefined)?.version;
  const attempted = parseVersion(version);
  const running = parseVersion(current);
  const failed =
    attempted && running && compareVersions(attempted, running) > 0 ? versionText(version) : null;
  return { failed, keep: failed !== null };
}

/**
 * The folder to start the game with directly, '' to let the game ask for one, or null to show the launcher.
 */
export function directPlay(
  argv: readonly string[],
  config: { readonly kelth2Path?: unknown; readonly kelth2InGame?: unknown },
): string | null {
  if (!Array.isArray(argv) || !argv.includes(PLAY_SWITCH)) return null;
  if (typeof config.kelth2Path === 'string' && config.kelth2Path !== '') return config.kelth2Path;
  return config.kelth2InGame === true ? '' : null;
}
