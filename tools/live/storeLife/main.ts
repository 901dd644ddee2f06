/** Installs updates continuously, in all possible ways, until it is killed: node main.mjs FOLDER */

import path from 'node:path';
import { parseManifestFile } from '../../../app/updates/gameFormat';
import { openGameStore } from '../../../app/updates/gameStore';
import { installedSeed, nextOf, releaseOf } from './versions';

const folder = process.argv[2] ?? '';
const options = { root: path.join(folder, 'Game'), dist: path.join(folder, 'dist'), seed: installedSeed() };
const chance = (odds: number) => Math.random() < odds;

let store = openGameStore(options);
// A process has send only if its parent opened a message channel to it. Started by hand, the call
// is skipped.
process.send?.('running');
for (;;) {
  store.startup();
  store.bootStarting();
  // About 70% of the rounds confirm the start, 0.3 × 0.5 = 15% roll back, and the other 15% leave
  // the start unconfirmed.
  if (chance(0.7)) store.bootDone();
  else if (chance(0.5)) store.rollback();

  let version = nextOf(store.version());
  while (store.hasFailed(parseManifestFile(releaseOf(version).manifest).id)) version = nextOf(version);
  const { manifest, pack } = releaseOf(version);
  // The end of a range is exclusive, but Content-Range names the last byte: 0 to 100 becomes bytes
  // 0-99.
  await store.stage(parseManifestFile(manifest), {
    fetchRange: async (start, end) => ({
      status: 206,
      contentRange: `bytes ${start}-${end - 1}/${pack.length}`,
      bytes: pack.subarray(start, end),
    }),
  });
  if (chance(0.5)) store.activate(version);
  else store.markReady(version);
  // Simulates a restart.
  if (chance(0.5)) store = openGameStore(options);
}
