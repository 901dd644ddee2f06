/** Builds a copy of the application, and the packs that update others to it. */

import { createHash, createPublicKey, type KeyObject } from 'node:crypto';
import { cpSync, mkdirSync, readFileSync, realpathSync, rmSync, writeFileSync } from 'node:fs';
import path from 'node:path';
import { APP_PACK, GAME_PACK, type PackNames } from '../../app/updates/gameFormat';
import { filesIn, type Packed, packFiles, type ReleaseFacts, seedOf } from './pack';
import { RUNTIMES } from './runtimes';

export interface ReleaseOptions {
  readonly version: string;
  readonly update?: string;
  /** URL of the release service. Without one the copies never check for updates. */
  readonly service?: string;
  /** Signs the release. Its copies then only accept updates signed with this key. */
  readonly key?: KeyObject;
  /** A data folder to include, for players who have none. */
  readonly province?: string;
  /** Output folder. */
  readonly out: string;
}

/** Source maps are not shipped. */
const isShipped = (name: string) => !name.endsWith('.map');
/** These files describe the release, and do not affect how the shell works. */
const RELEASE_FILES = ['package.json', 'news.json'];

/**
 * Hash of all that the game channel cannot bring: the shell's files, the province and the version of Node.js. The same
 * for the same sources.
 */
export function digestOfShell(folder: string, province?: string): string {
  const hash = createHash('sha256').update(JSON.stringify(RUNTIMES));
  const add = (name: string, bytes: Uint8Array) => hash.update(`${name}\n${bytes.length}\n`).update(bytes);
  for (const [name, bytes] of filesIn(folder)) {
    if (isShipped(name) && !RELEASE_FILES.includes(name)) add(name, bytes);
  }
  for (const [name, bytes] of province ? filesIn(province) : []) add(`province/${name}`, bytes);
  return hash.digest('hex');
}

/** Where an uploaded release has its files. */
export function versionFolder(out: string, version: string): string {
  return path.join(out, 'upload', 'releases', 'download', `app-v${version}`);
}

export function writePack(folder: string, names: PackNames, { manifest, pack }: Packed): void {
  mkdirSync(folder, { recursive: true });
  writeFileSync(path.join(folder, names.manifest), manifest);
  writeFileSync(path.join(folder, names.pack), pack);
}

/** Writes `app`, which runs with `node app/main.mjs`, and the packs for updates. */
export function buildRelease(built: string, wishes: ReleaseOptions): ReleaseFacts {
  const { version, update, service, key, province, out } = wishes;
  // Both are links to the newest build.
  const [shell, dist] = ['shell', 'dist'].map((name) => realpathSync(path.join(built, name))) as [
    string,
    string,
  ];
  const app = path.join(out, 'app');
  rmSync(out, { recursive: true, force: true });
  mkdirSync(out, { recursive: true });
  const filter = isShipped;
  cpSync(shell, app, { recursive: true, filter });
  cpSync(dist, path.join(app, 'dist'), { recursive: true, filter });
  if (province) cpSync(province, path.join(app, 'province'), { recursive: true });

  const facts = JSON.parse(readFileSync(path.join(shell, 'package.json'), 'utf8')) as Record<string, unknown>;
  const { name, productName, type } = facts;
  const manifest = {
    name,
    productName,
    type,
    version,
    ...(service ? { releaseService: service } : {}),
    ...(key ? { releaseKey: publicPart(key) } : {}),
  };
  writeFileSync(path.join(app, 'package.json'), JSON.stringify(manifest, null, 2));

  const pages = filesIn(path.join(app, 'dist'));
  const release = { version, shell: digestOfShell(shell, province), ...(update ? { update } : {}) };
  writeFileSync(path.join(app, 'game-seed.json'), JSON.stringify(seedOf(pages, release)));
  const uploads = versionFolder(out, version);
  writePack(uploads, GAME_PACK, packFiles(pages, release, GAME_PACK));
  writePack(uploads, APP_PACK, packFiles(filesIn(app), release, APP_PACK));
  return release;
}

/** As copies have it in their `package.json`. */
export function publicPart(key: KeyObject): string {
  return createPublicKey(key).export({ format: 'der', type: 'spki' }).toString('base64');
}
