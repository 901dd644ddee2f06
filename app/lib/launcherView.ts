/** Builds everything that the launcher shows from its state; the page itself has no state. */

import { compareVersions, parseVersion, type Version } from '../updates/versions';
import type { Find } from './kelth2Answers';
import {
  canPlay,
  justUpdated,
  type LauncherState,
  NEWS_MAX,
  type NewsState,
  type Refusal,
  SETUP_DONE,
  type SetupState,
} from './launcherState';
import { KEPT_FILES } from './shellDialogs';

/**
 * A button as plain data. Several buttons may share an id, and arg then tells them apart, as
 * 'open' does with 'zip', 'steam' and 'gog'.
 */
export interface Action {
  readonly id: string;
  readonly label: string;
  /** The main button, which Enter presses. */
  readonly primary?: boolean;
  readonly arg?: string;
}

export interface FoundEntry {
  /**
   * Position in the state's found list, so it refers to a folder only as long as that list keeps
   * its order.
   */
  readonly index: number;
  readonly dir: string;
  readonly from: string;
  /**
   * True only for a single find while the setup status is 'found'; with two finds no entry is
   * marked.
   */
  readonly primary: boolean;
}

export interface SetupCard {
  readonly title: string;
  readonly detail: string;
  readonly found: readonly FoundEntry[];
  readonly actions: readonly Action[];
}

export interface NewsEntry {
  readonly version: string;
  readonly date: string;
  readonly text: string;
  readonly badge: 'update' | 'new' | null;
  /**
   * Left out altogether, not set to undefined, unless the news item names a plain three-number
   * version.
   */
  readonly update?: string;
}

export interface NewsView {
  readonly items: readonly NewsEntry[];
  /**
   * Empty as soon as there is at least one item.
   */
  readonly note: string;
}

export interface LauncherView {
  readonly version: string;
  readonly busy: boolean;
  readonly status: string;
  readonly detail: string;
  readonly progress: { readonly percent: number; readonly label: string } | null;
  readonly statusActions: readonly Action[];
  /**
   * Follows canPlay alone, so the button can be enabled while busy is true.
   */
  readonly play: { readonly enabled: boolean; readonly label: string };
  readonly panel: 'news' | 'setup';
  /**
   * Null exactly when panel is 'news'.
   */
  readonly setup: SetupCard | null;
  readonly news: NewsView;
  readonly options: {
    readonly files: {
      readonly path: string;
      readonly note: string;
      readonly label: string;
      /** Offers to switch back to the included province, for players who use other files. */
      readonly province: boolean;
    };
    /** Null if no release service is configured. */
    readonly checkOnLaunch: boolean | null;
  };
  /** Keys of the links that have an address; the shell has the addresses. */
  readonly links: readonly string[];
}

/**
 * One constant for both the key in PAGE_WORDS and the button label, so the two texts cannot drift
 * apart.
 */
const PLAY_PROVINCE = 'Play the province that comes with the game';

/** The launcher page's fixed texts, with themselves as keys. */
export const PAGE_WORDS: Readonly<Record<string, string>> = Object.fromEntries(
  [
    'Patch notes',
    'Game files',
    'Saves',
    'Open saves folder',
    'Updates',
    'Check automatically',
    'Reinstall...',
    'Use these files',
    'Website',
    'New',
    'Update',
    'Update {version}',
    'Links',
    'Options',
    PLAY_PROVINCE,
  ].map((word) => [word, word]),
);

/**
 * A source without an entry here gets an empty label in setupView.
 */
export const SOURCE_LABEL: Readonly<Record<string, string>> = {
  cvu: 'from Corvelline CVU',
  steam: 'Steam',
  gog: 'GOG',
  folder: 'on this computer',
};

/**
 * Used only when the list has no entries, which is why 'ready' has a text too.
 */
export const NEWS_NOTE: Readonly<Record<NewsState['status'], string>> = {
  loading: 'Loading the patch notes',
  failed: 'The patch notes could not be loaded - GitHub did not answer.',
  off: 'The patch notes come with the update check, which is off.',
  ready: 'No patch notes yet.',
};

const MONTHS = ['Jan', 'Feb', 'Mar', 'Apr', 'May', 'Jun', 'Jul', 'Aug', 'Sep', 'Oct', 'Nov', 'Dec'];

/**
 * Reads the day in UTC because a date without a time is parsed as midnight UTC; local getters
 * would show the day before to players west of Greenwich. An unreadable date gives an empty string
 * instead of 'NaN undefined NaN'.
 */
export function dateLabel(iso: string): string {
  const date = new Date(iso);
  if (Number.isNaN(date.getTime())) return '';
  return `${date.getUTCDate()} ${MONTHS[date.getUTCMonth()]} ${date.getUTCFullYear()}`;
}

export function mb(bytes: number): string {
  // NaN and undefined become 0 and negative counts are raised to 0, so the label always has a
  // number. A megabyte is a million bytes here: 12_340_000 gives '12.3'.
  return (Math.max(Number(bytes) || 0, 0) / 1_000_000).toFixed(1);
}

/** Explains why a folder is not a complete data folder. */
export function notKelth2Detail(
  missing: readonly string[] | null | undefined,
  { unreadable = false, late = false, cut = false, platform = 'win32' }: Refusal & { platform?: string } = {},
): string {
  const where =
    platform === 'darwin'
      ? 'Choose the kelth2 folder inside the unpacked CorvellineGameFiles.zip.'
      : "Choose the KELTH2 folder inside your Corvelline install - on Steam it is under CORV/CORVEL/KELTH2, on GOG it is in the game's own folder.";
  // The first cause that applies wins. A folder that did not answer or could not be read says
  // nothing reliable about its contents, so those two come before the missing names, and the names
  // come before the search that was cut short.
  const opening = () => {
    if (late) return 'It did not answer in time - is its drive asleep, or disconnected?';
    if (unreadable) return 'It could not be read - is its drive connected?';
    if (missing && missing.length > 0) return `It has no ${missing.join(', ')}.`;
    if (cut) return 'It holds too many folders to look through them all.';
    return 'It holds no Corvelline files.';
  };
  return `${opening()} ${where}`;
}

/**
 * These actions are shared by several cards and have no primary mark. setupView marks a copy of
 * this one, so the constant stays as it is.
 */
const PROVINCE: Action = { id: 'use-province', label: PLAY_PROVINCE };
const SKIP: Action = { id: 'skip-setup', label: 'Choose in the game instead' };
const ARCHIVE: Action = { id: 'open', arg: 'zip', label: 'Get CorvellineGameFiles.zip' };
const STORES: readonly Action[] = [
  { id: 'open', arg: 'steam', label: 'Get it on Steam' },
  { id: 'open', arg: 'gog', label: 'Get it on GOG' },
];

/**
 * Each reason ends its own sentence, so the remark about other finds can follow it. That remark
 * ends in a colon because the card lists the found folders next.
 */
function savedDetail(saved: NonNullable<SetupState['saved']>, foundElsewhere: boolean): string {
  const why = saved.unreadable
    ? 'cannot be read right now - is its drive connected?'
    : saved.missing && saved.missing.length > 0
      ? `has no ${saved.missing.join(', ')}.`
      : 'holds no Corvelline files any more.';
  return `CVO Zuvuvu plays from ${saved.dir}, which ${why}${foundElsewhere ? ' Corvelline is also here:' : ''}`;
}

/**
 * The order of the branches matters: a running search hides everything else, then a saved folder
 * with a problem comes before new finds, and each status not handled by then gets the card for a
 * rejected folder. At most one thing on a card is primary: the province is marked only without
 * finds, and choose drops its own mark when the province has one.
 */
export function setupView(setup: SetupState, platform: string): SetupCard {
  const { status, saved } = setup;
  const any = setup.found.length > 0;
  // After a rejection Enter must not choose the same folder again.
  const primary = setup.found.length === 1 && status === 'found';
  const found = setup.found.map(({ dir, source }: Find, index) => ({
    index,
    dir,
    from: SOURCE_LABEL[source] ?? '',
    primary,
  }));
  /** Lets players without the original files start at once. */
  const provinceFirst = setup.province !== null && !any && !saved && status !== 'bad';
  const province = setup.province ? [{ ...PROVINCE, ...(provinceFirst ? { primary: true } : {}) }] : [];
  const choose = (marked: boolean): Action => ({
    id: 'choose-folder',
    label: any ? 'Choose a different folder' : 'Choose the KELTH2 folder',
    ...(marked && !provinceFirst ? { primary: true } : {}),
  });

  // Finds made so far are held back until the search has a result; only the province can be chosen
  // meanwhile.
  if (status === 'looking') {
    return { title: 'Looking for your Corvelline files', detail: '', found: [], actions: province };
  }
  // After a rejection this card is passed over, so the player reads why the folder just chosen was
  // refused and not about the saved one. Retry is primary only if no other folder was found.
  if (saved && status !== 'bad') {
    const retry: Action = { id: 'retry-saved', label: 'Try again', ...(any ? {} : { primary: true }) };
    return {
      title: saved.unreadable
        ? 'Your Corvelline folder cannot be reached'
        : 'Your Corvelline folder is not whole',
      detail: savedDetail(saved, any),
      found,
      actions: [retry, choose(false), ...province, SKIP],
    };
  }
  if (status === 'found') {
    return {
      title: found.length === 1 ? 'Found your Corvelline files' : 'Found Corvelline on this computer',
      detail:
        "CVO Zuvuvu plays from the original game's KELTH2 folder. Nothing is copied or uploaded - it is read where it is.",
      found,
      actions: [...province, choose(!any), SKIP],
    };
  }
  const mac = platform === 'darwin';
  if (status === 'none') {
    // The status can be 'none' while slower drives are still searched. Finds that arrive then are
    // listed, but none is primary, since the status is not 'found'.
    const still = setup.searching
      ? 'Still looking on slower drives - they are added here if they turn up. '
      : '';
    const how = mac
      ? 'on a Mac, get CorvellineGameFiles.zip, unpack it, and choose the kelth2 folder inside.'
      : 'get it from Steam or GOG, then choose its KELTH2 folder.';
    return {
      title: 'Where is Corvelline?',
      detail: `${still}CVO Zuvuvu plays from the original game's KELTH2 folder. The Osselwyn II: Corvelline is free to download - ${how}`,
      found,
      actions: [...province, choose(!any), ...(mac ? [ARCHIVE] : STORES), SKIP],
    };
  }
  return {
    title: setup.unreadable ? 'That folder cannot be read' : 'That folder is not a whole KELTH2',
    detail: notKelth2Detail(setup.missing, { ...setup, platform }),
    found,
    actions: [choose(true), ...(mac ? [ARCHIVE] : []), ...province, SKIP],
  };
}

/**
 * With current 1.4.0 and lastPlayed 1.2.0, version 1.5.0 is 'update', 1.4.0 and 1.3.0 are 'new',
 * and 1.2.0 has no badge.
 */
function badgeOf(version: Version, { current, lastPlayed, returning }: LauncherState): NewsEntry['badge'] {
  const now = parseVersion(current);
  if (!now) return null;
  if (compareVersions(version, now) > 0) return 'update';
  const before = parseVersion(lastPlayed);
  // Without a readable last played version there is no range to compare, so only the running
  // version is marked, and only for a returning player.
  const isNew = before
    ? compareVersions(version, before) > 0
    : returning && compareVersions(version, now) === 0;
  return isNew ? 'new' : null;
}

/**
 * Also matches an empty text. The anchors matter: a note that says anything beyond the stock
 * phrase counts as telling.
 */
const SAYS_NOTHING = /^(fixes and improvements\.?)?$/i;

export function newsView(state: LauncherState): NewsView {
  // An item whose version cannot be parsed is dropped, because neither its label nor its badge
  // could be worked out.
  const entries = state.news.items.flatMap((item): NewsEntry[] => {
    const version = parseVersion(item.version);
    if (!version) return [];
    // The whole string must match, so '1.4' and 'v1.4.0' are both refused.
    const update = /^\d+\.\d+\.\d+$/.test(item.update ?? '') ? item.update : undefined;
    return [
      {
        version: version.join('.'),
        date: dateLabel(item.date),
        text: item.text ?? '',
        badge: badgeOf(version, state),
        ...(update === undefined ? {} : { update }),
      },
    ];
  });
  // An entry with a badge stays even if its text says nothing, so an available update is not
  // hidden.
  const telling = entries.filter(({ badge, text }) => badge !== null || !SAYS_NOTHING.test(text.trim()));
  // If every entry says nothing, the first one is still shown instead of an empty list. The cut to
  // NEWS_MAX comes last, so dropped entries take no places.
  const items = (telling.length > 0 ? telling : entries.slice(0, 1)).slice(0, NEWS_MAX);
  return { items, note: items.length > 0 ? '' : (NEWS_NOTE[state.news.status] ?? '') };
}

/**
 * The optional fields get their defaults in viewOf, so a case names only what differs.
 */
type StatusBar = Pick<LauncherView, 'status' | 'detail'> &
  Partial<Pick<LauncherView, 'busy' | 'progress' | 'statusActions'>>;

/**
 * Preparing comes before launching, and both come before the update, whose status is then not
 * shown.
 */
function statusBar(state: LauncherState): StatusBar {
  const { update, current } = state;
  const { version } = update;
  const filesSet = SETUP_DONE.includes(state.setup.status);
  const game = update.kind === 'game';
  // Compared with null because 0 is a valid start and must show as '0 %'. Rounding down keeps 100
  // % back until the work is complete: 0.999 shows 99.
  if (state.preparing !== null) {
    // Not translated: only engineers start the game from its sources.
    const percent = Math.floor(state.preparing * 100);
    return {
      status: 'Painting the province',
      detail: 'This takes some minutes, once. Then the game starts.',
      progress: { percent, label: `${percent} %` },
      busy: true,
    };
  }
  if (state.launch !== null) return { status: 'Starting CVO Zuvuvu', detail: '', busy: true };
  switch (update.status) {
    // Without game files the install waits for the player, so that case is not busy and the text
    // asks for the files.
    case 'installing': {
      const progress = { percent: 100, label: 'Downloaded' };
      return filesSet
        ? {
            status: `Installing v${version}`,
            detail:
              'CVO Zuvuvu closes and reopens by itself in a few seconds. Your saves, settings and game files stay where they are.',
            progress,
            busy: true,
          }
        : {
            status: `v${version} is ready to install`,
            detail: 'It installs once your game files are set - then CVO Zuvuvu reopens by itself.',
            progress,
          };
    }
    case 'downloading': {
      const same = 'so you are on the same version as everyone online.';
      // A total of 0 means the size is not known yet; the label then avoids showing '0.0 of 0.0
      // MB'.
      const known = update.total > 0;
      const label = known ? `${mb(update.transferred)} of ${mb(update.total)} MB` : 'Starting the download';
      return {
        status: `Downloading v${version}`,
        detail: game
          ? `Only the files that changed. It is ready before you play, ${same}`
          : `It installs before you play, ${same}`,
        progress: { percent: update.percent, label },
        statusActions: filesSet ? [{ id: 'play-now', label: 'Play without updating' }] : [],
        busy: true,
      };
    }
    case 'checking':
      return { status: 'Checking for updates', detail: '', busy: true };
    case 'notice':
      return {
        status: `Version ${version} is out`,
        detail: `You have v${current}. Download it, quit, and put it in place of this copy - ${KEPT_FILES}`,
        statusActions: [{ id: 'download', label: 'Download', primary: true }],
      };
    case 'background':
      return {
        status: game ? `v${version} plays from your next start` : `v${version} installs when you quit`,
        detail: 'It finishes downloading while you play.',
      };
    case 'failed':
      return {
        status: `Could not download v${version}`,
        detail:
          update.needed > 0
            ? `The disk is too full: ${Math.ceil(update.needed / 1_000_000)} MB must be free. This version plays as it is.`
            : 'The download stopped. This version plays as it is, and the update is tried again.',
      };
    case 'stuck':
      return {
        status: `v${version} did not install`,
        detail: `Play this version - it tries again when you quit. Or run the installer yourself: ${KEPT_FILES}`,
        statusActions: [{ id: 'reinstall', label: 'Get the installer' }],
      };
    case 'offline':
      return {
        status: 'Could not check for updates',
        detail: 'GitHub did not answer. This version plays as it is, and the next launch asks again.',
      };
    case 'alone':
      return { status: canPlay(state) ? 'Ready to play' : '', detail: '' };
    case 'skipped':
      return {
        status: 'Update checks are off',
        detail: 'Turn them on under Updates to hear of new versions.',
      };
    default:
      return justUpdated(state)
        ? { status: `Updated to v${current}`, detail: 'What changed is in the patch notes.' }
        : { status: 'Up to date', detail: '' };
  }
}

/**
 * A folder still being checked is shown like a ready one. The switch to the province is offered
 * only if there is one and it is not the folder in use.
 */
function filesOption({ status, dir, province }: SetupState): LauncherView['options']['files'] {
  if (status === 'ready' || status === 'checking') {
    const elsewhere = province !== null && dir !== province;
    return { path: dir ?? '', note: '', label: 'Change folder', province: elsewhere };
  }
  const skipped = status === 'skipped';
  const note = skipped ? 'Chosen in the game' : 'Not set yet';
  // The card has its own button for it.
  return { path: '', note, label: 'Choose folder', province: skipped && province !== null };
}

export function viewOf(state: LauncherState): LauncherView {
  const { setup } = state;
  const bar = statusBar(state);
  // Work on the game files keeps the page busy even when the status bar itself reports nothing in
  // progress.
  const working = ['looking', 'checking'].includes(setup.status) || setup.searching || setup.judging;
  // 'checking' counts as done here, so the setup card does not show up while a folder is being
  // checked.
  const front = SETUP_DONE.includes(setup.status) || setup.status === 'checking';
  // The defaults stand before the spread bar so that it can replace them, while busy stands after
  // it so that the bar cannot hide setup work. An empty current version stays empty and does not
  // become a lone 'v'.
  return {
    version: state.current && `v${state.current}`,
    progress: null,
    statusActions: [],
    ...bar,
    busy: bar.busy === true || working,
    play: { enabled: canPlay(state), label: 'Play' },
    panel: front ? 'news' : 'setup',
    setup: front ? null : setupView(setup, state.platform),
    news: newsView(state),
    options: {
      files: filesOption(setup),
      checkOnLaunch: state.update.status === 'alone' ? null : state.checkOnLaunch,
    },
    links: [],
  };
}
