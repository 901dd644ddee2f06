/** Measures collision queries: rays in the largest dungeon, and building its navigation mesh. */

import { readFileSync } from 'node:fs';
import { Arch3dFile, MODELS_FILE } from '../../../src/assets/classic/arch3dFile';
import { BLOCKS_FILE, BlocksFile } from '../../../src/assets/classic/blocksFile';
import { MAPS_FILE, MapsFile } from '../../../src/assets/classic/mapsFile';
import type { LocationRecord } from '../../../src/assets/records';
import { seededRandom } from '../../../src/core/random';
import { DUNGEON_BLOCK_METRES, type Vec3 } from '../../../src/core/units';
import { navmeshBuild } from '../../../src/physics/navmeshBuild';
import { SolidWorld } from '../../../src/physics/solidWorld';
import { TriangleList } from '../../../src/physics/triangles';
import { type Figures, processorMs } from '../figure';

const read = (name: string) => readFileSync(`build/province/${name}`);

interface Dungeon {
  readonly solid: SolidWorld;
  readonly markers: readonly Vec3[];
}

/**
 * Kept for both figures, so that the files are read and the solids built once, outside the
 * measured times.
 */
let largest: Dungeon | undefined;

function largestDungeon(): Dungeon {
  if (largest) return largest;
  const maps = new MapsFile(read(MAPS_FILE));
  const blocks = new BlocksFile(read(BLOCKS_FILE));
  const models = new Arch3dFile(read(MODELS_FILE));
  // Null and locations without a dungeon count as 0, which lets the search start from null.
  const size = (location: LocationRecord | null) => location?.dungeon?.blocks.length ?? 0;
  let found: LocationRecord | null = null;
  for (const region of maps.regions) {
    for (const [index, row] of region.mapTable.entries()) {
      // Skips rows without a dungeon before their location is read.
      if (row.dungeonType === null) continue;
      const location = maps.getLocation(region.index, index);
      // A strict comparison: among dungeons of equal size the first one stays, so the choice is
      // the same on each run.
      if (size(location) > size(found)) found = location;
    }
  }
  const solid = new SolidWorld();
  const markers: Vec3[] = [];
  for (const { name, x, z } of found?.dungeon?.blocks ?? []) {
    const scene = blocks.getDungeonBlock(name)?.scene;
    // Blocks lie on a flat grid: their x and z count blocks, and the height is 0.
    const at: Vec3 = [x * DUNGEON_BLOCK_METRES, 0, z * DUNGEON_BLOCK_METRES];
    for (const { modelId, position, yaw } of scene?.models ?? []) {
      const mesh = models.getMesh(modelId);
      if (!mesh) continue;
      const [sin, cos] = [Math.sin(yaw), Math.cos(yaw)];
      // Four numbers per axis, then the position. This is a turn about the upright axis: with a
      // yaw of 0 the axes stay as they are, and with a quarter turn x points to -z. The position
      // is relative to the block, whose own offset goes to `addMesh` separately.
      const matrix = [cos, 0, -sin, 0, 0, 1, 0, 0, sin, 0, cos, 0, ...position, 1];
      solid.addMesh('dungeon', mesh.positions, mesh.indices, matrix, at);
    }
    for (const { position } of scene?.markers ?? []) {
      // Markers do not pass through `addMesh`, so the block's offset is added here to bring them
      // into the same space as the solids.
      markers.push([position[0] + at[0], position[1] + at[1], position[2] + at[2]]);
    }
  }
  largest = { solid, markers };
  return largest;
}

export const figures: Figures = {
  'world: rays in the largest dungeon'() {
    const { solid, markers } = largestDungeon();
    // The fixed seed gives the same rays on each run, so that results can be compared.
    const random = seededRandom(1);
    const rays = Array.from({ length: 20_000 }, () => {
      // Markers serve as starting points inside the dungeon; at least one is needed, or this line
      // throws.
      const [x, y, z] = markers[Math.floor(random() * markers.length)]!;
      const turn = random() * Math.PI * 2;
      const up = (random() - 0.5) * 0.8;
      // Keeps the direction at length 1: `up` lies between -0.4 and 0.4, and at 0.4 the level part
      // is about 0.917.
      const level = Math.sqrt(1 - up * up);
      return [[x, y + 1.4, z] as Vec3, [Math.sin(turn) * level, up, Math.cos(turn) * level] as Vec3] as const;
    });
    // The rays were made beforehand, so the time covers the queries alone.
    const ms = processorMs(15, () => {
      for (const [from, along] of rays) solid.raycast(from, along, 60);
    });
    const plain = processorMs(15, () => {
      let sum = 0;
      for (const [from, along] of rays)
        for (let i = 0; i < 100; i++) sum += Math.hypot(from[0] - i, along[2]);
      // Uses the sum, so that the engine cannot drop the loop as work without a result.
      if (sum < 0) throw new Error('no sum is below 0 here');
    });
    return {
      value: rays.length / ms,
      unit: 'rays/ms',
      yardstick: rays.length / plain,
      yardstickIs: 'a hundred square roots a ray',
    };
  },
  'world: navigation mesh of the largest dungeon'() {
    const { solid, markers } = largestDungeon();
    const all = new TriangleList();
    // Half the side of a box around the origin, in metres, meant to take in the whole dungeon when
    // its triangles are gathered.
    const far = 1e4;
    all.begin(-far, -far, -far, far, far, far);
    solid.gather(all);
    // Nine numbers per triangle: three corners with three coordinates. The view ends at `count`,
    // so whatever room the list holds beyond it is left out.
    const corners = all.corners.subarray(0, all.count * 9);
    // Corners are not shared between triangles, so the indices simply count up: 0, 1, 2 for the
    // first and 3, 4, 5 for the second.
    const indices = Uint32Array.from({ length: all.count * 3 }, (_, i) => i);
    const { stats } = navmeshBuild(corners, indices, { floor: -far, anchor: markers[0]!, anchors: markers });
    return { value: stats.ms, unit: 'ms', yardstick: stats.tris, yardstickIs: 'triangles' };
  },
};
