/** Builds a release: a copy of the application, and the files for its automatic updates. */

import { createHash, createPublicKey, type KeyObject, sign } from 'node:crypto';
import { cpSync, mkdirSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
import path from 'node:path';
import { GAME_FILES } from '../../app/updates/gameFormat';
import { filesIn, packPages, type ReleaseFacts, seedOf } from './pack';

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

/** Hash of the shell's files: the same for the same sources. */
export function digestOfShell(folder: string): string {
  const hash = createHash('sha256');
  for (const [name, bytes] of filesIn(folder)) {
    if (isShipped(name) && !RELEASE_FILES.includes(name))
      hash.update(`${name}\n${bytes.length}\n`).update(bytes);
  }
  return hash.digest('hex');
}

/** Writes `app`, which runs with `node app/main.mjs`, and the update files beside it. */
export function buildRelease(built: string, wishes: ReleaseOptions): void {
  const { version, update, service, key, province, out } = wishes;
  const shell = path.join(built, 'shell');
  const app = path.join(out, 'app');
  rmSync(out, { recursive: true, force: true });
  mkdirSync(out, { recursive: true });
  const filter = isShipped;
  cpSync(shell, app, { recursive: true, filter });
  cpSync(path.join(built, 'dist'), path.join(app, 'dist'), { recursive: true, filter });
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
  const release: ReleaseFacts = { version, shell: digestOfShell(shell), ...(update ? { update } : {}) };
  writeFileSync(path.join(app, 'game-seed.json'), JSON.stringify(seedOf(pages, release)));
  const channel = packPages(pages, release);
  writeFileSync(path.join(out, GAME_FILES.manifest), channel.manifest);
  writeFileSync(path.join(out, GAME_FILES.pack), channel.pack);
  if (key) writeFileSync(path.join(out, GAME_FILES.signature), sign(null, channel.manifest, key));
}

function publicPart(key: KeyObject): string {
  return createPublicKey(key).export({ format: 'der', type: 'spki' }).toString('base64');
}
