/** Measures the cost of updates: time at each start, and bytes downloaded. */

import { mkdirSync, mkdtempSync, rmSync, statSync, writeFileSync } from 'node:fs';
import os from 'node:os';
import path from 'node:path';
import { GAME_ENTRY, parseManifestFile } from '../../../app/updates/gameFormat';
import { loadSeed, openGameStore } from '../../../app/updates/gameStore';
import { packFiles, type ReleaseFacts, seedOf } from '../../release/pack';
import { type Figure, type Figures, medianMs } from '../figure';

const FILES = 5000;
const CHANGED = 5;
/**
 * The same for all releases here, so that versions differ in their pages alone.
 */
const SHELL = 'a'.repeat(64);

/** Pseudo-random bytes: like images, they hardly compress. */
function pagesOf(version: number): Map<string, Uint8Array> {
  // The entry page consists of the version number and therefore changes with each version. It is
  // one of the `CHANGED` files.
  const pages = new Map([[GAME_ENTRY, new Uint8Array([version])]]);
  for (let file = 1; file < FILES; file++) {
    // 5000 / 4 = 1250, so files 1, 1251, 2501 and 3751 get a start that depends on the version:
    // file 1 starts from 5001 in version 1 and from 10,001 in version 2. The other files come out
    // the same in both.
    let state = file % (FILES / (CHANGED - 1)) === 1 ? file + version * FILES : file;
    const bytes = Uint8Array.from({ length: 4000 }, () => {
      // The state stays below 2 ** 31, so the product stays below 2 ** 53 and is exact as a
      // number. The same file and version thus give the same bytes on each run.
      state = (state * 1_103_515 + 12_345) % 2 ** 31;
      // Drops the low bits, which repeat soonest in such a generator; the `Uint8Array` then keeps
      // the lowest eight of what is left.
      return state >> 16;
    });
    pages.set(`assets/${file % 20}/${file}.png`, bytes);
  }
  return pages;
}

/** Updates an installed copy to new versions of its pages. */
async function updated(): Promise<{ opened: Figure; fetched: Figure }> {
  const folder = mkdtempSync(path.join(os.tmpdir(), 'corvel-bench-'));
  const facts = (version: string): ReleaseFacts => ({ version, shell: SHELL });
  const seedFile = path.join(folder, 'game-seed.json');
  const dist = path.join(folder, 'dist');
  writeFileSync(seedFile, JSON.stringify(seedOf(pagesOf(1), facts('1.0.0'))));
  // Reads the seed again on each call, so the time measured for opening includes loading it.
  const open = () => {
    const seed = loadSeed(seedFile, '1.0.0');
    if (!seed) throw new Error('no seed');
    return openGameStore({ root: path.join(folder, 'Game'), dist, seed });
  };
  const bring = async (pages: Map<string, Uint8Array>, version: string) => {
    const { manifest, pack } = packFiles(pages, facts(version));
    const read = parseManifestFile(manifest);
    const store = open();
    const { bytes } = await store.stage(read, {
      // `end` is exclusive, as in `subarray`, but the header counts inclusively: 0 to 100 is
      // answered as "bytes 0-99".
      fetchRange: async (start, end) => ({
        status: 206,
        contentRange: `bytes ${start}-${end - 1}/${pack.length}`,
        bytes: pack.subarray(start, end),
      }),
    });
    const least = store.planFor(read).bytes;
    store.activate(version);
    store.bootDone();
    return { bytes, least };
  };
  try {
    mkdirSync(dist);
    // Every file differs from the installed ones: the worst case for opening the store.
    const other = new Map(Array.from(pagesOf(1), ([name, bytes]) => [name, bytes.map((one) => one ^ 1)]));
    await bring(other, '1.0.1');
    // These files exist only after `bring` has installed 1.0.1, so the yardstick must be measured
    // after it.
    const names = [...other.keys()].map((name) => path.join(folder, 'Game', 'v1.0.1', 'files', name));
    const opened: Figure = {
      value: medianMs(9, open),
      unit: 'ms',
      yardstick: medianMs(9, () => names.map((name) => statSync(name).size)),
      yardstickIs: `a look at the size of ${FILES} files`,
    };
    // Flips the same bit as for 1.0.1, which leaves just the five changed files different between
    // the two. Without it, every file would differ from the installed copy.
    const next = new Map(Array.from(pagesOf(2), ([name, bytes]) => [name, bytes.map((one) => one ^ 1)]));
    const { bytes, least } = await bring(next, '1.0.2');
    const fetched: Figure = {
      value: bytes / 1000,
      unit: 'kB',
      yardstick: least / 1000,
      yardstickIs: `the ${CHANGED} changed files of ${FILES} alone`,
    };
    return { opened, fetched };
  } finally {
    rmSync(folder, { recursive: true, force: true });
  }
}

/**
 * Each figure runs the whole update in a temporary folder of its own, so neither depends on the
 * other having run.
 */
export const figures: Figures = {
  'updates: store opened': async () => (await updated()).opened,
  'updates: bytes fetched': async () => (await updated()).fetched,
};
