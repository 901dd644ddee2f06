// @ts-check
/** Finds an installed Chromium, Chrome or Edge. Plain JavaScript, because commands use it before anything is built. */

import { accessSync, constants, readFileSync, statSync } from 'node:fs';
import path from 'node:path';

const NAMES = [
  'chromium',
  'chromium-browser',
  'google-chrome-stable',
  'google-chrome',
  'microsoft-edge-stable',
  'microsoft-edge',
];

/** On Mac and Windows Chromium comes last, because it does not update itself and may be years old. */
const MAC_APPS = ['Google Chrome', 'Microsoft Edge', 'Chromium'];
const WINDOWS_FILES = [
  ['Google', 'Chrome', 'Application', 'chrome.exe'],
  ['Microsoft', 'Edge', 'Application', 'msedge.exe'],
  ['Chromium', 'Application', 'chrome.exe'],
];

/** @type {Readonly<Record<string, string>>} */
const INSTALL = {
  win32: 'winget install Google.Chrome',
  darwin: 'brew install --cask google-chrome',
  linux: 'sudo apt-get install chromium',
};

export const NO_BROWSER =
  `The game needs an installed Chromium, Chrome or Edge, and none was found: ${INSTALL[process.platform] ?? INSTALL['linux']}` +
  ' (or name one in CORVEL_BROWSER).';

/** @typedef {Readonly<Record<string, string | undefined>>} Environment */

/**
 * Paths where a browser may be installed, most likely first.
 *
 * @param {string} platform
 * @param {Environment} env
 */
export function browserPlaces(platform, env) {
  if (platform === 'win32') {
    const roots = [env['ProgramFiles'], env['ProgramFiles(x86)'], env['LocalAppData']];
    return roots.flatMap((root) => (root ? WINDOWS_FILES.map((file) => path.win32.join(root, ...file)) : []));
  }
  const onPath = (env['PATH'] ?? '')
    .split(':')
    .filter((folder) => folder !== '')
    .flatMap((folder) => NAMES.map((name) => path.posix.join(folder, name)));
  if (platform !== 'darwin') return [...onPath, ...NAMES.map((name) => `/snap/bin/${name}`)];
  const home = env['HOME'];
  const roots = ['/Applications', ...(home ? [`${home}/Applications`] : [])];
  return [
    ...roots.flatMap((root) => MAC_APPS.map((app) => `${root}/${app}.app/Contents/MacOS/${app}`)),
    ...onPath,
  ];
}

/** @param {string} file */
function isProgram(file) {
  try {
    accessSync(file, constants.X_OK);
    return statSync(file).isFile();
  } catch {
    return false;
  }
}

/** Larger files are not start scripts. */
const SCRIPT_BYTES = 20_000;

/**
 * A snap package. It may write to few of the player's folders.
 *
 * @param {string} file
 */
export function isSnap(file) {
  if (file.startsWith('/snap/')) return true;
  return statSync(file).size < SCRIPT_BYTES && readFileSync(file, 'utf8').includes('/snap/bin/');
}

/**
 * `CORVEL_BROWSER` sets the browser; otherwise the first installed one is used. Null if there is none.
 *
 * @param {string} platform
 * @param {Environment} env
 */
export function findBrowser(platform = process.platform, env = process.env) {
  const named = env['CORVEL_BROWSER'];
  if (named) return isProgram(named) ? named : null;
  const installed = browserPlaces(platform, env).filter(isProgram);
  return installed.find((file) => !isSnap(file)) ?? installed[0] ?? null;
}
