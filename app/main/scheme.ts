/** Handles all URLs of the shell's own scheme: the launcher's files, the data folder and the game's pages. */

import { statSync } from 'node:fs';
import path from 'node:path';
import type { SchemeAnswer } from '../runtime/runtime';
import { GAME_ENTRY } from '../updates/gameFormat';
import type { Shell } from './shell';

export const LAUNCHER_ORIGIN = 'corvel://launcher/';
export const LAUNCHER_URL = `${LAUNCHER_ORIGIN}index.html`;

export const GAME_ORIGIN = 'corvel://game/';
export const GAME_URL = `${GAME_ORIGIN}${GAME_ENTRY}`;

const BYTES = 'application/octet-stream';

export const MIME: Readonly<Record<string, string>> = {
  '.html': 'text/html',
  '.js': 'text/javascript',
  '.mjs': 'text/javascript',
  '.css': 'text/css',
  '.json': 'application/json',
  '.svg': 'image/svg+xml',
  '.png': 'image/png',
  '.jpg': 'image/jpeg',
  '.ico': 'image/x-icon',
  '.woff2': 'font/woff2',
  '.wasm': 'application/wasm',
};

function refusal(status: number, text: string): SchemeAnswer {
  return { status, type: 'text/plain', text };
}

const NOT_FOUND = refusal(404, 'not found');

function fileAnswer(file: string): SchemeAnswer {
  return { file, type: MIME[path.extname(file).toLowerCase()] ?? BYTES };
}

function isFile(file: string): boolean {
  return statSync(file, { throwIfNoEntry: false })?.isFile() ?? false;
}

/** Serves a file below `root`. Paths that lead outside are refused. */
function fileBelow(root: string, segments: readonly string[], foldersHaveIndex: boolean): SchemeAnswer {
  const file = path.join(root, ...segments);
  if (!file.startsWith(root + path.sep)) return refusal(403, 'forbidden');
  try {
    if (isFile(file)) return fileAnswer(file);
    const index = path.join(file, 'index.html');
    return foldersHaveIndex && isFile(index) ? fileAnswer(index) : NOT_FOUND;
  } catch {
    // An invalid file name, for example with a zero byte.
    return NOT_FOUND;
  }
}

/** The file name in a URL of the data folder, which has two forms; null for other URLs. */
function dataFolderName(segments: readonly string[]): string | null {
  const [first, second, third] = segments;
  if (segments.length === 2 && first === 'kelth2') return second ?? null;
  return segments.length === 3 && first === 'play' && second === 'kelth2' ? (third ?? null) : null;
}

export function handleCorvel(shell: Shell, address: string): SchemeAnswer {
  let url: URL;
  let segments: string[];
  try {
    url = new URL(address);
    segments = url.pathname.split('/').filter(Boolean).map(decodeURIComponent);
  } catch {
    return refusal(400, 'bad request');
  }
  if (url.host === 'launcher') {
    const wanted = segments.length > 0 ? segments : ['index.html'];
    return fileBelow(path.join(shell.runtime.facts.appFolder, 'launcher'), wanted, false);
  }

  const name = dataFolderName(segments);
  if (name !== null) {
    if (!/^[A-Za-z0-9._-]+$/.test(name)) return refusal(400, 'bad name');
    const file = shell.served.file(name);
    return file === null ? NOT_FOUND : { file, type: BYTES };
  }

  // Images that the player's folder may lack come from the included province.
  if (segments.length === 2 && segments[0] === 'own') {
    return shell.province === null ? NOT_FOUND : fileBelow(shell.province, segments.slice(1), false);
  }

  const devUrl = shell.env['CORVEL_DEV_URL'];
  if (devUrl) return { forward: new URL(url.pathname + url.search, devUrl).href };

  const wanted = segments.length > 0 ? segments : GAME_ENTRY.split('/');
  const site = wanted.join('/');
  const active = shell.updates.siteFile(site);
  if (active === undefined) return fileBelow(shell.dist, wanted, true);
  const file = active ?? shell.updates.siteFile(`${site}/index.html`);
  return file == null ? NOT_FOUND : fileAnswer(file);
}
