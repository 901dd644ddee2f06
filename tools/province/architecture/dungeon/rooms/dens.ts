/** Purposes of the chambers in caves: what lies along their walls, and the loot. */

import type { Surface } from '../../../catalogue';
import type { MeshBuilder } from '../../kit/mesh';
import { drawBox, drawColumn, drawCone } from '../../kit/shapes';
import type { Decor, FlatName, Lamp } from '../../stage';

/**
 * Draws a piece around its own origin, with its back near z = 0 and its depth towards positive z,
 * because fillDen sets the origin at the wall and turns the piece to face the chamber. The model's
 * name contains only the piece and the rock, so the shape must not depend on anything else. Parts
 * that stand on the ground start at -0.2, which hides gaps where the cave floor is uneven.
 */
type Draw = (b: MeshBuilder, rock: Surface) => void;

/** Spikes of stone, glass or fire in a cluster, the tallest at the back. */
const spikes =
  (surface: Surface | null, tall: number, sides = 5): Draw =>
  (b, rock) => {
    // The share scales both height and thickness. For crystals, 1.7 tall, the first spike has a
    // radius of 0.34, and the last one, with a share of 0.34, is about 0.58 tall with a radius of
    // 0.21.
    for (const [x, z, share] of [
      [0, 0, 1],
      [-0.5, 0.2, 0.7],
      [0.46, 0.1, 0.8],
      [-0.15, 0.55, 0.45],
      [0.4, 0.6, 0.34],
    ] as const)
      drawCone(b, surface ?? rock, [x, z], -0.2, tall * share, 0.14 + 0.2 * share, sides);
  };

/** Eggs on a nest. */
const clutch =
  (bed: Surface, egg: Surface, size: number): Draw =>
  (b) => {
    drawColumn(b, bed, [0, 0.2], -0.2, 0.22, 1, { sides: 9, topRadius: 0.8, capped: true });
    for (const [x, z] of [
      [-0.4, 0.1],
      [0.3, 0.5],
      [0.2, -0.2],
      [-0.2, 0.6],
    ] as const) {
      // Each egg is two columns that meet at the same height and radius, so no step shows. At size
      // 0.3 the lower one widens from 0.15 to 0.186 up to height 0.5, and the upper one narrows to
      // 0.048 at 0.8. The foot at 0.15 is sunk into the nest, whose top is at 0.22.
      drawColumn(b, egg, [x, z], 0.15, 0.2 + size, size * 0.5, { sides: 7, topRadius: size * 0.62 });
      drawColumn(b, egg, [x, z], 0.2 + size, 0.2 + size * 2, size * 0.62, {
        sides: 7,
        topRadius: size * 0.16,
        capped: true,
      });
    }
  };

/** A large animal's ribs. */
const ribs: Draw = (b) => {
  drawBox(b, 'bones', [-1, 1.3, 0.3], [1, 1.5, 0.5]);
  // Gives five pairs of ribs, at -0.9, -0.48, -0.06, 0.36 and 0.78. The last ends at 0.88, still
  // under the spine, which reaches to 1.
  for (let x = -0.9; x < 1; x += 0.42) {
    for (const z of [-0.1, 0.8]) drawBox(b, 'bones', [x, -0.2, z], [x + 0.1, 1.26, z + 0.1]);
    drawBox(b, 'bones', [x, 1.26, -0.1], [x + 0.1, 1.34, 0.9]);
  }
};

/**
 * Fitting uses the finished mesh: fillDen takes the largest distance from x = 0 as half the width,
 * and the largest z as the depth. A piece that is off centre therefore claims the same room on its
 * empty side.
 */
export const DEN_PIECES = {
  toadstools: (b) => {
    for (const [x, z, tall, wide] of [
      [0, 0, 1.9, 0.8],
      [0.8, 0.4, 1.1, 0.5],
      [-0.7, 0.5, 0.8, 0.42],
    ] as const) {
      drawColumn(b, 'clothWhite', [x, z], -0.2, tall, wide * 0.28, { sides: 7, topRadius: wide * 0.18 });
      // The cap starts 0.06 below the top of the stalk, so the two overlap without a gap.
      drawCone(b, 'clothRed', [x, z], tall - 0.06, tall + wide * 0.55, wide, 9);
    }
  },
  crystals: spikes('ice', 1.7, 6),
  pillars: spikes(null, 1.9, 6),
  obsidian: spikes('basaltWall', 2.1, 4),
  embers: (b, rock) => {
    drawCone(b, rock, [0, 0.1], -0.2, 0.9, 1, 8);
    // The lava starts inside the cone and comes out as the rock narrows. At height 0.5 the rock's
    // radius is about 0.36 against 0.34 for the lava; at 0.6 it is 0.27 against 0.32.
    drawColumn(b, 'lava', [0, 0.1], 0.5, 0.94, 0.34, { sides: 7, topRadius: 0.2, capped: true });
  },
  ore: (b, rock) => {
    drawCone(b, rock, [0, 0], -0.2, 1.5, 1.1, 7);
    // The nuggets start 0.15 below their given height, where the cone is still wide enough to hold
    // their centres, so they look embedded and do not float.
    for (const [x, y, z] of [
      [0.4, 0.6, 0.5],
      [-0.35, 0.8, 0.35],
      [0.1, 0.35, 0.8],
    ] as const)
      drawCone(b, 'gold', [x, z], y - 0.15, y + 0.22, 0.16, 5);
  },
  timber: (b) => {
    for (const [x, y, z] of [
      [-0.2, 0, 0],
      [0.2, 0, 0.02],
      [0, 0.34, 0],
    ] as const)
      drawBox(b, 'beam', [x * 2 - 0.18, y, z - 0.1], [x * 2 + 0.18, y + 0.34, z + 1.3]);
  },
  bunk: (b) => {
    drawBox(b, 'boards', [-0.9, 0.2, 0], [0.9, 0.32, 0.9]);
    for (const x of [-0.85, 0.75]) drawBox(b, 'beam', [x, -0.2, 0.1], [x + 0.1, 0.2, 0.8]);
    // The blanket lies directly on the boards at 0.32, so its underside can't be seen and is not
    // drawn.
    drawBox(b, 'clothGreen', [-0.6, 0.32, 0.05], [0.88, 0.42, 0.85], { hidden: ['bottom'] });
  },
  nest: clutch('straw', 'marble', 0.3),
  brood: clutch('hive', 'clothGreen', 0.26),
  eggSacs: clutch('web', 'clothWhite', 0.36),
  cocoon: (b) => {
    drawColumn(b, 'clothWhite', [0, 0.2], -0.2, 0.7, 0.24, { sides: 8, topRadius: 0.42 });
    drawColumn(b, 'clothWhite', [0, 0.2], 0.7, 1.8, 0.42, { sides: 8, topRadius: 0.1, capped: true });
  },
  ribs,
  gold: (b) => {
    drawCone(b, 'gold', [0, 0.2], -0.2, 0.7, 1.3, 10);
    // This side heap reaches to about x = 1.5, beyond the main heap's 1.3, and so decides how much
    // wall the piece needs.
    drawCone(b, 'gold', [0.8, 0.5], -0.2, 0.36, 0.7, 8);
    drawBox(b, 'bronze', [-0.3, 0.4, 0.3], [0.1, 0.8, 0.6]);
  },
  giantBed: (b) => {
    drawBox(b, 'woodBark', [-1.2, -0.2, 0], [-0.9, 0.7, 1.9]);
    drawBox(b, 'woodBark', [0.9, -0.2, 0], [1.2, 0.7, 1.9]);
    drawBox(b, 'straw', [-0.9, -0.2, 0], [0.9, 0.45, 1.8]);
    drawBox(b, 'leather', [-0.8, 0.45, 0.5], [0.8, 0.56, 1.7], { hidden: ['bottom'] });
  },
  meatRack: (b) => {
    for (const x of [-1.2, 1.06]) drawBox(b, 'woodBark', [x, -0.2, 0.3], [x + 0.14, 2.6, 0.44]);
    drawBox(b, 'woodBark', [-1.3, 2.5, 0.3], [1.3, 2.64, 0.44]);
    for (const x of [-0.7, 0, 0.7]) {
      drawColumn(b, 'leather', [x, 0.37], 1.1, 2.2, 0.2, {
        sides: 6,
        topRadius: 0.12,
        capped: true,
        footed: true,
      });
      // The rope fills the gap between the top of the meat at 2.2 and the underside of the beam at
      // 2.5. Change all three heights together.
      drawBox(b, 'rope', [x - 0.02, 2.2, 0.35], [x + 0.02, 2.5, 0.39]);
    }
  },
  combs: (b) => {
    for (const [x, z, tall] of [
      [-0.5, 0, 1.5],
      [0.3, 0, 1.1],
      [-0.1, 0.68, 0.7],
    ] as const) {
      drawColumn(b, 'hive', [x, z], -0.2, tall, 0.42, { sides: 6, capped: true });
      // Raised by 0.01, because a surface level with the comb's top would flicker against it.
      drawColumn(b, 'darkness', [x, z], tall, tall + 0.01, 0.28, { sides: 6, capped: true });
    }
  },
} as const satisfies Record<string, Draw>;

export interface Den {
  /**
   * Placed in this order after the chest, the loot and the lamp. A piece too wide for the
   * remaining wall is skipped and the next one is still tried, so the important ones belong at the
   * front.
   */
  readonly along: readonly (keyof typeof DEN_PIECES)[];
  /**
   * Placed last, in whatever wall space the larger pieces have left.
   */
  readonly things: readonly Decor[];
  readonly holds: FlatName<'loot'>;
  /**
   * If this is left out, fillDen still places a light, but passes undefined as its kind.
   */
  readonly lamp?: Lamp;
}

/**
 * Some keys, such as crystals, embers and combs, are also names of pieces. The key selects the
 * whole chamber, the entry in its list a single model.
 */
export const DENS = {
  diggings: {
    along: ['ore', 'ore', 'timber', 'ore'],
    things: ['wheelbarrow', 'bucket', 'woodpile'],
    holds: 'crateLoot',
  },
  minersCamp: {
    along: ['bunk', 'bunk', 'timber'],
    things: ['barrel', 'crate', 'jug', 'hangingMeat'],
    holds: 'satchel',
    lamp: 'campfire',
  },
  grove: {
    along: ['toadstools', 'pillars', 'toadstools'],
    things: ['mushroomsCave', 'mushroomsCave', 'bonesHeap'],
    holds: 'bonesLoot',
    lamp: 'magicOrb',
  },
  crystals: {
    along: ['crystals', 'crystals', 'crystals', 'pillars'],
    things: ['stalagmite', 'skull'],
    holds: 'corpseHeap',
    lamp: 'magicOrb',
  },
  roost: {
    along: ['nest', 'nest', 'pillars'],
    things: ['bonesHeap', 'skull', 'hayBale'],
    holds: 'bonesLoot',
  },
  larder: {
    along: ['cocoon', 'cocoon', 'cocoon', 'cocoon'],
    things: ['cobweb', 'skeletonChained', 'cobweb'],
    holds: 'corpseHeap',
  },
  eggSacs: {
    along: ['eggSacs', 'eggSacs', 'cocoon'],
    things: ['cobweb', 'cobweb', 'bonesHeap'],
    holds: 'corpseHeap',
  },
  bedOfGiants: {
    along: ['giantBed', 'ribs'],
    things: ['barrel', 'bonesHeap', 'cauldron'],
    holds: 'sackLoot',
  },
  butchery: {
    along: ['meatRack', 'ribs', 'meatRack'],
    things: ['hangingMeat', 'bonesHeap', 'bucket'],
    holds: 'sackLoot',
  },
  spoils: {
    along: ['gold', 'ribs', 'obsidian'],
    things: ['armourStand', 'bonesHeap', 'skull'],
    holds: 'goldPile',
  },
  boneyard: {
    along: ['ribs', 'ribs', 'obsidian'],
    things: ['bonesHeap', 'bonesHeap', 'skull'],
    holds: 'bonesLoot',
  },
  embers: {
    along: ['embers', 'obsidian', 'embers'],
    things: ['skull', 'stalagmite'],
    holds: 'corpseHeap',
    lamp: 'lavaGlow',
  },
  columns: {
    along: ['obsidian', 'obsidian', 'obsidian', 'embers'],
    things: ['urn', 'skull'],
    holds: 'bonesLoot',
    lamp: 'lavaGlow',
  },
  brood: {
    along: ['brood', 'combs', 'brood'],
    things: ['bonesHeap', 'mushroomsCave'],
    holds: 'corpseHeap',
  },
  combs: {
    along: ['combs', 'combs', 'combs', 'brood'],
    things: ['bonesHeap', 'skull', 'stalagmite'],
    holds: 'bonesLoot',
  },
} as const satisfies Record<string, Den>;

export type DenPurpose = keyof typeof DENS;
