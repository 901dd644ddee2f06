/** Makes a release of what was built: a copy of the application to hand on, and what the game channel downloads. */

import { createHash, createPublicKey, type KeyObject, sign } from 'node:crypto';
import { cpSync, mkdirSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
import path from 'node:path';
import { GAME_FILES } from '../../app/updates/gameFormat';
import { filesIn, packPages, type ReleaseFacts, seedOf } from './pack';

export interface ReleaseWishes {
  readonly version: string;
  readonly update?: string;
  /** Where the copies ask for releases; without one they never ask. */
  readonly service?: string;
  /** Signs the release; its copies then take no other's. */
  readonly key?: KeyObject;
  /** A data folder for players who have none. */
  readonly province?: string;
  /** The folder that the release is written to. */
  readonly out: string;
}

/** Maps of the sources are for those who build the game. */
const isShipped = (name: string) => !name.endsWith('.map');
/** What a shell says of its release is no part of what it does. */
const OF_THE_RELEASE = ['package.json', 'news.json'];

/** Names the shell: the same for the same sources, another for changed ones. */
export function digestOfShell(folder: string): string {
  const hash = createHash('sha256');
  for (const [name, bytes] of filesIn(folder)) {
    if (isShipped(name) && !OF_THE_RELEASE.includes(name))
      hash.update(`${name}\n${bytes.length}\n`).update(bytes);
  }
  return hash.digest('hex');
}

/** Writes `app`, which runs with `node app/main.mjs`, and the game channel's files beside it. */
export function buildRelease(built: string, wishes: ReleaseWishes): void {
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
