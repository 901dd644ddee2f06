/** Mod: sea plants, corals and shells in flooded dungeons. */

import { SEA_BED, type SeaGrowth } from '../core/codes/seaBed';
import { SEA_BED_ARCHIVE } from '../core/codes/textures';
import { lwRng, pickWeighted } from '../core/maths/seed';
import { runInSlices, type Steps } from '../core/steps';
import { DUNGEON_BLOCK_METRES, type Vec3 } from '../core/units';
import type { FlatPlacement, Standing } from '../render/types';
import type { InnerScene } from '../scenes/innerScene';
import { isActive, watchMod } from '../systems/settings/modSettings';
import type { WorldRuntime } from './worldRuntime';

const MOD = 'aquaticSprites';

/** Relative frequency, minimum water depth in metres, and size compared with those in the sea. */
const GROWTHS: readonly { what: SeaGrowth; share: number; needs: number; scale: number }[] = [
  { what: 'ribbons', share: 6, needs: 1.6, scale: 0.6 },
  { what: 'coralFan', share: 3, needs: 1.2, scale: 0.6 },
  { what: 'coralHorns', share: 3, needs: 0.9, scale: 0.5 },
  { what: 'sponge', share: 2, needs: 0.7, scale: 0.5 },
  { what: 'shells', share: 4, needs: 0.4, scale: 0.8 },
];
const SWAYING: readonly SeaGrowth[] = ['ribbons'];
/** Random points that are tested per block. Most of them are in rock or dry. */
const TRIES_PER_BLOCK = 400;
/**
 * Upper limit of growths in one block, however many points are suitable.
 */
const MAX_PER_BLOCK = 45;
/**
 * The generator pauses after this many rays, so 400 tries are spread over eight slices.
 */
const TRIES_PER_STEP = 50;
/**
 * Length of the ray. A floor further below the surface is not reached and stays bare.
 */
const MAX_DEPTH_M = 20;
const DOWN: Vec3 = [0, -1, 0];
/** Minimum vertical part of a floor's normal. */
const MIN_NORMAL_Y = 0.8;

/** The same at every visit. Positions are in dungeon coordinates. */
function* growthsOf(inner: InnerScene): Steps<FlatPlacement[]> {
  const grown: FlatPlacement[] = [];
  const { waterLevel, parts, location } = inner.plan;
  const { collider } = inner.stage;
  // A dungeon without a water level gets no growths.
  if (waterLevel === null) return grown;
  for (const [square, { place }] of parts.entries()) {
    // The seed consists of the map and the block's index, which makes the result repeatable.
    // Adding or reordering calls of `random` below would move the plants in each flooded dungeon.
    const random = lwRng('flooded', location.mapTableData.mapId, square);
    // The list runs through all blocks, so the limit is relative: with 30 growths already there,
    // this block may fill it up to 75.
    const most = grown.length + MAX_PER_BLOCK;
    for (let tries = 0; tries < TRIES_PER_BLOCK && grown.length < most; tries++) {
      if (tries % TRIES_PER_STEP === 0) yield;
      const x = place.position[0] + random() * DUNGEON_BLOCK_METRES;
      const z = place.position[2] + random() * DUNGEON_BLOCK_METRES;
      // The ray starts at the water surface and points straight down, so its length is also the
      // depth of the water.
      const { dist, normal, back } = collider.raycastHit(
        inner.toScene([x, waterLevel, z]),
        DOWN,
        MAX_DEPTH_M,
      );
      // At a depth of 1 m, `coralHorns`, `sponge` and `shells` fit, with shares of 3, 2 and 4 out
      // of 9. An infinite distance would let everything fit, hence the separate check below.
      const fitting = GROWTHS.filter(({ needs }) => needs <= dist);
      // A ray that starts inside rock hits the back of a ceiling.
      if (!Number.isFinite(dist) || back || normal[1] < MIN_NORMAL_Y || fitting.length === 0) continue;
      const { what, scale } = pickWeighted(random, fitting, ({ share }) => share);
      // Sizes vary by a factor from 0.7 to 1.3, so `ribbons` with a scale of 0.6 end up between
      // 0.42 and 0.78.
      grown.push({
        archive: SEA_BED_ARCHIVE,
        record: SEA_BED.indexOf(what),
        position: [x, waterLevel - dist, z],
        scale: scale * (0.7 + random() * 0.6),
        sways: SWAYING.includes(what),
      });
    }
  }
  return grown;
}

/**
 * Plants on entering a dungeon and after changes of the mod's settings, and clears on leaving. The
 * returned function stops this and removes what is standing.
 */
export function plantFloodedRooms({ controller, renderer }: WorldRuntime): () => void {
  let standing: Standing | null = null;
  // Can be called repeatedly: once released, the handle is null and a further call does nothing.
  const clear = () => {
    standing?.release();
    standing = null;
  };
  // Runs may overlap, because each waits for textures and slices. The old growths go first, so
  // they also disappear when the mod has just been switched off.
  const plant = async () => {
    clear();
    const { inner } = controller;
    if (!inner || inner.plan.waterLevel === null || !isActive(MOD)) return;
    await inner.stage.art.showArchives([SEA_BED_ARCHIVE]);
    if (!renderer.hasArchive(SEA_BED_ARCHIVE)) return;
    const grown = await runInSlices(growthsOf(inner));
    // The growths keep dungeon coordinates. The callback supplies where the dungeon's origin lies
    // in the scene.
    const planted = await runInSlices(renderer.createFlats(grown, () => inner.toScene([0, 0, 0])));
    // During the waits the player may have left, the mod may have been switched off, or another
    // run may have finished first. In those cases the new flats are released, otherwise they would
    // stay without an owner.
    if (controller.inner === inner && isActive(MOD) && !standing) standing = planted;
    else planted.release();
  };
  const begin = () => void plant();
  const undo = [controller.entered.on(begin), controller.left.on(clear), watchMod(MOD, begin)];
  return () => {
    clear();
    for (const stop of undo) stop();
  };
}
