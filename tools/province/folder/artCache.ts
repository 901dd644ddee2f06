/**
 * Cache for images, sounds and bodies, which take most of the time but rarely change. It is stored beside the data
 * folder, under a hash of the program that made them, so that changes to houses or roads take only seconds.
 */

import { createHash } from 'node:crypto';
import {
  existsSync,
  mkdirSync,
  readdirSync,
  readFileSync,
  renameSync,
  rmSync,
  statSync,
  writeFileSync,
} from 'node:fs';
import path from 'node:path';
import { writePictures } from '../../../src/assets/classic/baseImageFile';
import { SOUNDS_FILE, SoundFile } from '../../../src/assets/classic/soundFile';
import { TARNWICK_MASTER } from '../../../src/assets/tarnwick/masterFile';
import { TARNWICK_ARCHIVE } from '../../../src/assets/tarnwick/tarnQbaFile';
import { CUTS, filesOfBodies } from '../bodies';
import { art, sound } from '../painters';
import type { Job } from './jobs';
import { runJobs, WORKER_PROGRAM } from './workerPool';

/** Enough to switch between two versions of the code. */
const MAX_SETS = 2;

/**
 * Returns the folder with all images, sounds and bodies, from the cache or newly made. `progress` gets the finished
 * fraction.
 */
export async function cachedArt(store: string, progress: (share: number) => void): Promise<string> {
  const kept = path.join(store, programName(WORKER_PROGRAM));
  if (existsSync(kept)) return kept;
  const unfinished = `${kept}.${process.pid}`;
  mkdirSync(unfinished, { recursive: true });
  await paint((name, bytes) => writeFileSync(path.join(unfinished, name), bytes), progress);
  // Another process may have finished the same set first.
  if (existsSync(kept)) rmSync(unfinished, { recursive: true });
  else renameSync(unfinished, kept);
  deleteOldSets(store);
  return kept;
}

async function paint(
  write: (name: string, bytes: Uint8Array) => void,
  progress: (share: number) => void,
): Promise<void> {
  const pictures = art.listPictures();
  const sounds = sound.listSounds();
  const jobs: Job[] = CUTS.map((cut): Job => ({ kind: 'cut', cut }));
  for (const { name, records } of pictures)
    for (let record = 0; record < records; record++) jobs.push({ kind: 'picture', file: name, record });
  jobs.push(...sounds.map(({ id }): Job => ({ kind: 'sound', id })));
  let done = 0;
  const made = await runJobs(jobs, () => progress(++done / jobs.length));

  let next = CUTS.length;
  const { archive, master } = filesOfBodies(made.slice(0, next));
  write(TARNWICK_ARCHIVE, archive);
  write(TARNWICK_MASTER, master);
  for (const { name, records } of pictures) {
    write(name, writePictures(made.slice(next, next + records)));
    next += records;
  }
  write(SOUNDS_FILE, SoundFile.write(new Map(sounds.map(({ id }, index) => [id, made[next + index]!]))));
}

/** A hash of the workers' module and everything that it imports. */
function programName(entry: URL): string {
  const hash = createHash('sha1');
  const seen = new Set<string>();
  const read = (module: URL) => {
    if (seen.has(module.href)) return;
    seen.add(module.href);
    const text = readFileSync(module, 'utf8').replace(/^\/\/# sourceMappingURL.*$/gm, '');
    hash.update(text);
    for (const [, imported] of text.matchAll(/from\s*"(\.\/[^"]+)"/g)) read(new URL(imported!, module));
  };
  read(entry);
  return hash.digest('hex').slice(0, 16);
}

function deleteOldSets(store: string): void {
  const sets = readdirSync(store)
    .map((name) => path.join(store, name))
    .sort((a, b) => statSync(b).mtimeMs - statSync(a).mtimeMs);
  for (const old of sets.slice(MAX_SETS)) rmSync(old, { recursive: true, force: true });
}
