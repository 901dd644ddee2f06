/** Builds the scene of a dungeon from its blocks. */

import type { DungeonBlock, LocationRecord } from '../../assets/records';
import { DUNGEON } from '../../core/codes/places';
import { DUNGEON_BLOCK_METRES, type Vec3 } from '../../core/units';
import type { InnerPlan } from '../innerScene';
import type { PlacedPart } from '../stagedGroup';

/** Ambient light: just enough to see walls. */
const DARK: Vec3 = [0.13, 0.13, 0.16];
const CAVE: Vec3 = [0.11, 0.14, 0.15];
const CAVES: readonly (number | null)[] = [
  DUNGEON.NaturalCave,
  DUNGEON.SpiderNest,
  DUNGEON.ScorpionNest,
  DUNGEON.Mine,
];

export function dungeonPlan(
  location: LocationRecord,
  getBlock: (name: string) => DungeonBlock | null,
): InnerPlan {
  const { dungeon, mapTableData, storedName } = location;
  if (!dungeon) throw new Error(`[world] ${storedName} has no dungeon`);
  const parts: PlacedPart[] = [];
  // The entrance block comes first, so that the entrance is portal 0.
  const blocks = [...dungeon.blocks].sort((a, b) => Number(b.start) - Number(a.start));
  for (const { name: blockName, x, z, start } of blocks) {
    const block = getBlock(blockName);
    if (!block) {
      console.warn(`[world] ${storedName} lacks its block ${blockName}; its rooms are missing`);
      continue;
    }
    // Every block may have an exit; only that of the first block is used.
    const part = start ? block.scene : { ...block.scene, portals: [] };
    const position: Vec3 = [x * DUNGEON_BLOCK_METRES, 0, z * DUNGEON_BLOCK_METRES];
    parts.push({ name: `${blockName}@${x},${z}`, part, place: { position, yaw: 0 } });
  }
  return {
    mode: 'dungeon',
    key: `dungeon:${mapTableData.mapId}`,
    location,
    site: null,
    savedAs: 0,
    parts,
    surroundings: {
      kind: 'indoors',
      ambient: CAVES.includes(mapTableData.dungeonType) ? CAVE : DARK,
      visibility: 70,
    },
    waterLevel: dungeon.waterLevel,
    exitName: 'world.look.wayOut',
  };
}
