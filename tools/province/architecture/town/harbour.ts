/** Harbour blocks: a basin, quays, piers and ships. Drawn with the water in the south, then rotated. */

import type { TownBlock } from '../../../../src/assets/records';
import { FACTION } from '../../../../src/core/codes/factions';
import { GROUND } from '../../../../src/core/codes/ground';
import { QUAY_METRES } from '../../../../src/land/ground/harbour';
import type { Land } from '../houses/designs';
import { drawBox } from '../kit/shapes';
import { BlockBuilder, type Turns } from './blockBuilder';
import { HOMES, NORTH_SIDE, SOUTH_SIDE } from './districts';
import { COG, drawBoat, drawCog } from './ships';

/**
 * The length of a block's side: 16 tiles of 6.4 m. The water takes the first six rows, which gives
 * 6 x 6.4 = 38.4 for the quay's edge.
 */
const END = 102.4;
/** The quay's edge, where the water tiles end. */
const EDGE = 38.4;
/**
 * Height 0 is the quay, so whatever floats is placed at this negative height.
 */
const SEA = -QUAY_METRES;

function quay(block: BlockBuilder): void {
  block.at([0, 0, EDGE], 0, (stage) => {
    const model = stage.store.named('quay wall', (b) => {
      // Spans z 35.4 to 41.2 around the edge. The top is 0.05 above the paving so that the two do
      // not share a plane, and the ends are hidden because they lie on the block's borders.
      drawBox(b, 'ashlar', [0, -7, -3], [END, 0.05, 2.8], {
        hidden: ['bottom', 'north', 'east', 'west'],
        top: 'flagstones',
      });
      // Mooring posts along the water side, from x 6 to 102 in steps of 8.
      for (let x = 6; x < END; x += 8)
        drawBox(b, 'woodDark', [x - 0.18, 0, -2.6], [x + 0.18, 0.75, -2.24], { hidden: ['bottom'] });
    });
    stage.model(model, [0, 0, 0]);
  });
}

/** A wooden pier into the basin. */
function pier(block: BlockBuilder, x: number, length: number): void {
  block.at([x, 0, EDGE - 3], 0, (stage) => {
    // The length is the only argument that changes the shape, so it is part of the name. The
    // position is left to the stage, which lets both piers use one name.
    const model = stage.store.named(`pier ${length}`, (b) => {
      // The pier starts at the quay's outer face, 38.4 - 3 = 35.4, and reaches 0.1 into it. Its
      // top at 0.04 stays just under the quay's 0.05.
      drawBox(b, 'floorBoards', [-1.6, -0.14, -length], [1.6, 0.04, 0.1], { hidden: ['north'] });
      // Pairs of piles from the far end back to the quay. For a length of 26 they stand at -25.6,
      // -21.2 and so on to -3.6, six pairs in all.
      for (let z = -length + 0.4; z < -1; z += 4.4) {
        for (const side of [-1.5, 1.5])
          drawBox(b, 'woodBark', [side - 0.15, -8, z], [side + 0.15, 0.7, z + 0.3], { hidden: ['bottom'] });
      }
    });
    stage.model(model, [0, 0, 0]);
  });
}

function plank(block: BlockBuilder, x: number, z: number, length: number, rise: number, yaw: number): void {
  block.at([x, 0, z], yaw, (stage) => {
    const model = stage.store.named(`gangway ${length} ${rise}`, (b) => {
      // A thin sheet that must be seen from above and below, so it is drawn twice with opposite
      // corner orders. The copy is needed because reverse changes its array and this one is
      // readonly.
      for (const flip of [false, true]) {
        const face = [
          [0, 0.05, -0.5],
          [length, rise, -0.5],
          [length, rise, 0.5],
          [0, 0.05, 0.5],
        ] as const;
        b.face('woodLight', flip ? [...face].reverse() : face);
      }
    });
    stage.model(model, [0, 0, 0]);
  });
}

function harbour(land: Land, turns: Turns): TownBlock {
  const block = new BlockBuilder(land, `HARBO00${turns}.RMB`, turns);
  // Tile ranges include both ends, columns first and then rows. Columns 7 and 8 form the street
  // from the quay to the far side of the block.
  block.pave(GROUND.Water, [0, 15], [0, 5]);
  block.pave(GROUND.Cobbles, [0, 15], [6, 8]);
  block.pave(GROUND.Cobbles, [7, 8], [9, 15]);
  block.pave(GROUND.Cobbles, [0, 15], [15, 15]);
  quay(block);
  pier(block, 30, 26);
  pier(block, 72, 26);
  // The deck of a moored ship is slightly above the pier.
  for (const [x, z, yaw, sails] of [
    [36.6, 22, Math.PI, false],
    [65.4, 20, 0, false],
    [52, -34, 0.4, true],
  ] as const) {
    // The yaw turns the same side of both moored ships to their piers. The third ship, at z -34,
    // is outside the block, out at sea under sail.
    block.at([x, SEA, z], yaw, (stage) => {
      stage.model(
        stage.store.named(`cog ${sails}`, (b) => drawCog(b, sails)),
        [0, 0, 0],
      );
      // A ship with sails set gets neither a boarding marker nor a sailor.
      if (sails) return;
      // Owners of a moored ship board it here, beside the mast.
      stage.marker('start', [1.6, COG.deck, 1]);
      stage.person(x < 50 ? 'sailorMan' : 'sailorWoman', [1.4, COG.deck, -2.6], 0.4, FACTION.Seafarers);
    });
  }
  // The gangways start 0.1 inside the pier's edge, at 30 + 1.6 = 31.6 and 72 - 1.6 = 70.4, and
  // share the z of their ship. Half a turn makes the second lead towards -x. Move pier, gangway
  // and ship together.
  plank(block, 31.5, 22, 1.7, 0.34, 0);
  plank(block, 70.5, 20, 1.7, 0.34, Math.PI);
  for (const [x, z, yaw] of [
    [26.6, 26, 0.1],
    [76, 24, 3],
    [12, 33, 1.7],
  ] as const) {
    block.at([x, SEA, z], yaw, (stage) => stage.model(stage.store.named('rowing boat', drawBoat), [0, 0, 0]));
  }
  for (const [thing, x, z] of [
    ['barrel', 22, 41],
    ['barrel', 23, 41.4],
    ['crate', 21, 42],
    ['sack', 34, 40],
    ['crate', 46, 41],
    ['crate', 47.4, 41.6],
    ['barrel', 48.4, 40.2],
    ['basket', 45, 40.3],
    ['sack', 42.6, 41.8],
    ['barrel', 41.6, 41.2],
    ['barrel', 66, 40.4],
    ['basket', 60, 41.2],
    ['basket', 61, 40.8],
    ['sack', 84, 41],
    ['barrel', 90, 42],
  ] as const) {
    block.flat('decor', thing, x, z);
  }
  // Four of the gulls sit on the quay wall and the last one on the first pier.
  for (const [x, z] of [
    [40, 37.4],
    [58, 36.6],
    [47.6, 38.6],
    [45.4, 37.6],
    [29, 14],
  ] as const) {
    block.flat('animal', 'seagull', x, z);
  }
  // The harbour master, who sells and hires out boats.
  block.at([50, 0, 43.4], Math.PI, (stage) => stage.person('sailorMan', [0, 0, 0], 0, FACTION.Seafarers));
  block.piece('stallBlue', 88, 44, Math.PI);
  // Same origin and turn as the stall, so the -0.4 puts the seller at z 44.4, on the side away
  // from the water.
  block.at([88, 0, 44], Math.PI, (stage) => stage.person('sailorMan', [0, 0, -0.4], 0, FACTION.Merchants));
  block.piece('cart', 15, 44, 0.6);
  block.piece('fishRack', 43.4, 39.6, 0.5);
  block.piece('harbourCrane', 54, 38, Math.PI);
  for (const x of [6, 26, 44, 62, 82, 98]) block.lamp(x, 46.5);
  // In the water: the streets beside the basin are narrow.
  for (const x of [5, END - 5]) block.piece('harbourTower', x, 10);

  // This row and the next leave the stretch from SOUTH_SIDE to NORTH_SIDE free between them.
  block.row('south', NORTH_SIDE, 0.5, SOUTH_SIDE, ['alehouse', 'warehouse', 'townHouse']);
  block.row('south', NORTH_SIDE, NORTH_SIDE, END - 0.5, ['warehouse', 'tavern', 'generalStore']);
  // Overlapping slices vary the order of houses from row to row, and slice leaves the shared list
  // unchanged.
  block.row('east', SOUTH_SIDE, 67, END - 13, HOMES.slice(0, 2));
  block.row('west', NORTH_SIDE, 67, END - 13, HOMES.slice(1, 3));
  block.row('north', END - 3.2, 4, SOUTH_SIDE, HOMES.slice(0, 3));
  block.row('north', END - 3.2, NORTH_SIDE, END - 4, HOMES.slice(1, 4));
  return block.finish();
}

/**
 * One block for each quarter turn. The const assertion keeps the numbers as the literals that
 * Turns accepts.
 */
export function buildHarbours(land: Land): TownBlock[] {
  return ([0, 1, 2, 3] as const).map((turns) => harbour(land, turns));
}
