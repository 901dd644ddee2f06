/**
 * Places where the classic game may be installed: settings of another engine, store libraries, unpacked
 * archives.
 */

import { readdirSync } from 'node:fs';
import os from 'node:os';
import path from 'node:path';
import type { Source } from './kelth2Answers';
import { CORVELLINE_DIR_RE, childDirs, isFolder, readText } from './kelth2Judge';
import { exportKey, regFileValues } from './registry';

/**
 * Part of the manifest's file name in each library, from which `steamPlaces` reads the install
 * folder.
 */
export const STEAM_APP_ID = '5073648';
export const GOG_PRODUCT_ID = '6207714086';
const STEAM_FLATPAK = 'com.valvesoftware.Steam';
/**
 * Serves both as a registry key and as a folder name below the program folders.
 */
const GOG_VENDOR = 'GOG.com';

/** Returns all values with that name in a registry key; with `recursive` also those in its subkeys. */
export type RegistryQuery = (key: string, value: string, recursive: boolean) => string[];

export interface SearchContext {
  readonly platform: string;
  readonly home: string;
  /**
   * Callers test these values with `||` or a condition, so an empty variable counts as unset.
   */
  readonly env: Readonly<Record<string, string | undefined>>;
  /** The player's downloads, desktop and documents folders, as the platform reports them. */
  readonly looseDirs: readonly string[];
  /**
   * Outside Windows the default returns an empty list, so `gogPlaces` can call it without checking
   * the platform.
   */
  readonly regQuery: RegistryQuery;
}

export interface SearchPlace {
  readonly folder: string;
  readonly source: Source;
  /**
   * `judge`: only the folder itself. `walk`: everything below it. `loose`: the folder, and everything below
   * children named after the game.
   */
  readonly look: 'judge' | 'walk' | 'loose';
  /** Opening the folder triggers a permission dialog of the system, so it is the last resort. */
  readonly onlyIfNothing?: boolean;
}

/**
 * The key is passed on a second time because the exported text can also hold subkeys, which count
 * only with `recursive`.
 */
const defaultRegQuery: RegistryQuery = (key, value, recursive) =>
  regFileValues(exportKey(key), key, value, recursive);

/**
 * Fills only what is null or undefined; an empty `home` would stay empty. The registry default
 * follows the given platform, not the running one.
 */
export function searchContext(given: Partial<SearchContext>): SearchContext {
  const platform = given.platform ?? process.platform;
  return {
    platform,
    home: given.home ?? os.homedir(),
    env: given.env ?? process.env,
    looseDirs: given.looseDirs ?? [],
    regQuery: given.regQuery ?? (platform === 'win32' ? defaultRegQuery : () => []),
  };
}

/** All values of a key in the store client's nested text files. */
export function vdfValues(text: string, key: string): string[] {
  // Characters with a meaning in patterns are escaped, so the key is matched literally.
  const name = key.replace(/[.*+?^${}()|[\]\\]/g, '\\$&');
  // An escaped character is consumed as a pair, so `\"` does not end the value. Nesting is
  // ignored: matches from all levels are returned in text order. A key that opens a block has no
  // quoted value after it and is not matched.
  const pairs = text.matchAll(new RegExp(`"${name}"\\s*"((?:[^"\\\\]|\\\\.)*)"`, 'gis'));
  // Removes one backslash from each pair, so `C:\\new` in the file becomes `C:\new`. Sequences
  // such as `\n` are not decoded into control characters.
  return Array.from(pairs, ([, value = '']) => value.replace(/\\(.)/gs, '$1'));
}

/** The path of the classic game in the other engine's settings. */
export function cvuCorvellinePath(text: string): string | null {
  // Stays empty until the first header, so a path that stands before any section is ignored.
  let section = '';
  for (const raw of text.split(/\r?\n/)) {
    const line = raw.trim();
    const opened = /^\[(.*)\]$/.exec(line)?.[1];
    if (opened !== undefined) section = opened.trim().toLowerCase();
    const value = section === 'corvelline' ? /^MyCorvellinePath\s*=\s*(.*)$/i.exec(line)?.[1] : undefined;
    // The first entry in the section decides. If it is empty the result is null, even if another
    // follows.
    if (value !== undefined) return value.trim() || null;
  }
  return null;
}

/**
 * Skips variables that are not set. With `Steam` and both variables set it returns two folders,
 * the one for 32-bit programs first.
 */
function programFiles({ env }: SearchContext, ...below: string[]): string[] {
  const roots = [env['ProgramFiles(x86)'], env['ProgramFiles']];
  return roots.flatMap((root) => (root ? [path.join(root, ...below)] : []));
}

function cvuSettingsDirs({ platform, home, env }: SearchContext): string[] {
  const names = ['Corvelline Workshop', 'Corvelline CVU'];
  if (platform === 'win32') return [path.join(env['USERPROFILE'] || home, 'AppData', 'LocalLow', ...names)];
  if (platform === 'darwin') {
    const support = path.join(home, 'Library', 'Application Support');
    // The two names form either nested folders or a single folder joined with dots; both are
    // tried.
    return [path.join(support, ...names), path.join(support, `unity.${names.join('.')}`)];
  }
  return [path.join(env['XDG_CONFIG_HOME'] || path.join(home, '.config'), 'unity3d', ...names)];
}

function* cvuPlaces(context: SearchContext): Generator<SearchPlace> {
  for (const folder of cvuSettingsDirs(context)) {
    let names: string[] = [];
    try {
      names = readdirSync(folder);
    } catch {
      // A settings folder that cannot be read is normal on machines without that engine; the next
      // one is tried.
      continue;
    }
    // Accepts `settings.ini` and `Settings-2.ini`, but not `settings2.ini`.
    for (const name of names.filter((one) => /^settings(-.*)?\.ini$/i.test(one))) {
      const found = cvuCorvellinePath(readText(path.join(folder, name)));
      // Relative paths belong to a portable copy in an unknown folder.
      if (found && path.isAbsolute(found)) yield { folder: found, source: 'cvu', look: 'judge' };
    }
  }
}

function steamRoots(context: SearchContext): string[] {
  const { platform, home, env, regQuery } = context;
  if (platform === 'win32') {
    // On Windows, `normalize` turns forward slashes in the stored path into backslashes.
    const named = regQuery('HKCU\\Software\\Valve\\Steam', 'SteamPath', false).map((root) =>
      path.normalize(root),
    );
    return [...named, ...programFiles(context, 'Steam')];
  }
  if (platform === 'darwin') return [path.join(home, 'Library', 'Application Support', 'Steam')];
  return [
    path.join(home, '.steam', 'steam'),
    path.join(env['XDG_DATA_HOME'] || path.join(home, '.local', 'share'), 'Steam'),
    path.join(home, '.var', 'app', STEAM_FLATPAK, '.local', 'share', 'Steam'),
    path.join(home, 'snap', 'steam', 'common', '.local', 'share', 'Steam'),
  ];
}

function* steamPlaces(context: SearchContext): Generator<SearchPlace> {
  // Compares exact spelling only. Libraries written in two ways both stay, and `detectKelth2`
  // removes the duplicate finds by real path.
  const libraries = new Set<string>();
  for (const root of steamRoots(context)) {
    // The root is a library itself, even if its list is missing.
    libraries.add(root);
    // The second file is read only if the first is missing, unreadable or empty.
    const list =
      readText(path.join(root, 'steamapps', 'libraryfolders.vdf')) ||
      readText(path.join(root, 'config', 'libraryfolders.vdf'));
    for (const library of vdfValues(list, 'path')) libraries.add(library);
  }
  for (const library of libraries) {
    const apps = path.join(library, 'steamapps');
    const manifest = readText(path.join(apps, `appmanifest_${STEAM_APP_ID}.acf`));
    const named = vdfValues(manifest, 'installdir').map((name) => path.join(apps, 'common', name));
    // Folder names are compared only if the manifest gives no install folder.
    const candidates = named.length > 0 ? named : gameFolders(path.join(apps, 'common'));
    for (const folder of candidates) if (isFolder(folder)) yield { folder, source: 'steam', look: 'walk' };
  }
}

/**
 * Tests the last part of the path only; otherwise a parent named after the game would make every
 * child match.
 */
function gameFolders(folder: string): string[] {
  return childDirs(folder).filter((child) => CORVELLINE_DIR_RE.test(path.basename(child)));
}

function gogRoots(context: SearchContext): string[] {
  const { platform, home, env } = context;
  if (platform === 'win32') {
    // With `SystemDrive` set to `D:` this gives `D:\GOG Games`; without it, drive C is used.
    return [
      path.join(env['SystemDrive'] ? `${env['SystemDrive']}\\` : 'C:\\', 'GOG Games'),
      ...programFiles(context, 'GOG Galaxy', 'Games'),
      ...programFiles(context, GOG_VENDOR),
    ];
  }
  if (platform === 'darwin') return [];
  return [path.join(home, 'GOG Games'), path.join(home, 'Games', 'Heroic'), path.join(home, 'Games', 'gog')];
}

function* gogPlaces(context: SearchContext): Generator<SearchPlace> {
  const games = `HKLM\\SOFTWARE\\WOW6432Node\\${GOG_VENDOR}\\Games`;
  const own = context.regQuery(`${games}\\${GOG_PRODUCT_ID}`, 'path', false);
  // This covers the product's own key again and tests the whole path. Repeated folders are dropped
  // later, in `detectKelth2`.
  const others = context.regQuery(games, 'path', true).filter((folder) => CORVELLINE_DIR_RE.test(folder));
  const installed = gogRoots(context).flatMap(gameFolders);
  for (const folder of [...own, ...others, ...installed]) yield { folder, source: 'gog', look: 'walk' };
}

/** Folders in which players unpack archives. On macOS some of them trigger a permission dialog. */
export function looseRoots(
  { platform, home, env }: SearchContext,
  looseDirs: readonly string[],
): { folder: string; guarded: boolean }[] {
  const usual = ['Downloads', 'Desktop', 'Documents'].map((name) => path.join(home, name));
  // Relative paths are dropped, as they would depend on the working directory. The set keeps a
  // reported folder that is also a usual one only once.
  const mine = new Set([...looseDirs.filter((folder) => path.isAbsolute(folder)), ...usual]);
  const open = [path.join(home, 'Games')];
  if (platform === 'win32')
    open.push(path.join(env['SystemDrive'] ? `${env['SystemDrive']}\\` : 'C:\\', 'Games'));
  // A Games folder that is also among the player's folders is listed once, and on macOS it is then
  // guarded.
  const roots = [
    ...Array.from(mine, (folder) => ({ folder, guarded: platform === 'darwin' })),
    ...open.filter((folder) => !mine.has(folder)).map((folder) => ({ folder, guarded: false })),
  ];
  // Guarded folders must come last: `detectKelth2` skips them only if something was found before
  // their turn.
  return [...roots.filter(({ guarded }) => !guarded), ...roots.filter(({ guarded }) => guarded)];
}

function* loosePlaces(context: SearchContext): Generator<SearchPlace> {
  for (const { folder, guarded } of looseRoots(context, context.looseDirs)) {
    yield { folder, source: 'folder', look: 'loose', onlyIfNothing: guarded };
  }
}

/**
 * The order sets the reported source, because the first find of a folder wins: one named in the
 * settings and also present in a Steam library is reported as `cvu`. Places are produced one by
 * one as the caller asks for them.
 */
export function* searchPlaces(context: SearchContext): Generator<SearchPlace> {
  yield* cvuPlaces(context);
  yield* steamPlaces(context);
  yield* gogPlaces(context);
  yield* loosePlaces(context);
}
