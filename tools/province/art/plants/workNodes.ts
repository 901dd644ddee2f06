/** Resource nodes: marked trees, ore veins and herbs, and what remains of them after gathering. */

import type { TextureRecord } from '../../../../src/assets/records';
import type { TreeKind } from '../../../../src/core/codes/trees';
import {
  NODE_TREES,
  NODE_VEINS,
  type NodeTree,
  type NodeVein,
  type WorkNode,
} from '../../../../src/core/codes/workNodes';
import { seededRandom } from '../../../../src/core/random';
import { STONE } from '../figures/materials';
import { colour, RAMP, type Ramp } from '../palette';
import { Frame } from '../solids/frame';
import { noise3 } from '../solids/grains';
import { shoot } from '../solids/shoot';
import { ball, blend, limb, type Material, type Part, turned } from '../solids/solid';
import { blooms, greenery } from '../things/hanging';
import type { Paint } from './canvas';
import { paintRock } from './rocks';
import { paintTree } from './trees';

/**
 * Turns the name of a resource node into its texture. paintWorkNode first separates trees and
 * veins, which are looked up in tables and seeded by their place in the code lists, and then
 * handles the remaining names one by one. Trees come from paintTree and get a blaze on the trunk,
 * veins and loose stone come from paintRock, and the rest are solid parts built here and
 * photographed by shoot with one common view. FOOT is the shared origin from which those parts are
 * placed.
 */
const FOOT = new Frame([0, 0, 0]);

/**
 * Several nodes borrow the shape of another tree and differ only in size and leaf colour: mahogany
 * is a taller oak with brick-coloured leaves. The Record type makes the compiler demand an entry
 * for each NodeTree.
 */
const TREES: Readonly<Record<NodeTree, readonly [kind: TreeKind, metres: number, leaf: Paint]>> = {
  pine: ['pine', 8.5, { ramp: RAMP.grass, tone: 5.6 }],
  oak: ['oak', 8.5, { ramp: RAMP.olive, tone: 7 }],
  cherry: ['blossom', 5.6, { ramp: RAMP.grass, tone: 7.4 }],
  teak: ['beech', 9, { ramp: RAMP.olive, tone: 8.6 }],
  mahogany: ['oak', 10, { ramp: RAMP.brick, tone: 5 }],
  ironwood: ['acacia', 8, { ramp: RAMP.steel, tone: 5 }],
  ghostwood: ['birch', 9, { ramp: RAMP.steel, tone: 11.5 }],
};
/**
 * Base for the fixed seeds. Trees and veins add their index in NODE_TREES or NODE_VEINS, so
 * reordering those lists gives existing nodes a different seed.
 */
const SEED = 4711;
/** Position and size of the mark cut into the bark, in metres. */
const BLAZE = { from: 1, high: 0.6, wide: 0.22 };

/** Cuts away a piece of bark, which marks a tree that can be felled. */
function blazed(record: TextureRecord): TextureRecord {
  // Only the first frame is marked, and the returned record contains just that one. Without pixel
  // data the record goes back unchanged.
  const [frame] = record.frames;
  if (!frame?.data) return record;
  const { width, height, data } = frame;
  const perMetre = height / record.worldHeight;
  // Works on a copy, so the pixels of the record passed in stay as they were.
  const marked = Uint8Array.from(data);
  const [low, high] = [BLAZE.from * perMetre, (BLAZE.from + BLAZE.high) * perMetre];
  // Counts rows from the bottom of the picture. At 40 pixels per metre the mark covers rows 40 to
  // 63.
  for (let up = Math.round(low); up < high; up++) {
    // The small exponent makes the mark widen quickly and gives it blunt, rounded ends. If
    // rounding puts the first row just below low, the sine is negative and the power is NaN, so
    // the inner loop skips that row.
    const rounded = Math.sin(((up - low) / (high - low)) * Math.PI) ** 0.4;
    const half = (BLAZE.wide / 2) * perMetre * rounded;
    for (let across = Math.ceil(-half); across <= half; across++) {
      // Rows are stored top first, hence the flip. The mark is centred on the picture and replaces
      // whatever is there, so the trunk has to stand in the middle.
      const at = (height - 1 - up) * width + Math.round(width / 2 + across);
      // The outermost pixel on each side becomes a dark rim; rows with half below 1 consist of rim
      // only.
      const edge = Math.abs(across) > half - 1;
      marked[at] = colour(edge ? RAMP.wood : RAMP.straw, edge ? 4 : 12 - ((up * 7) % 3));
    }
  }
  return { ...record, frames: [{ ...frame, data: marked }] };
}

/** Colour of the ore in the rock. */
const GLINTS: Readonly<Record<NodeVein, readonly [Ramp, number]>> = {
  iron: [RAMP.brick, 7],
  copper: [RAMP.grass, 9],
  tin: [RAMP.steel, 11],
  lead: [RAMP.steel, 5],
  sulphur: [RAMP.gold, 12],
  lodestone: [RAMP.dark, 6],
  quicksilver: [RAMP.cream, 13],
  silver: [RAMP.steel, 14],
  gold: [RAMP.gold, 9],
  moonstone: [RAMP.teal, 12],
  dwarvenScrap: [RAMP.tan, 9],
  platinum: [RAMP.cream, 10],
  mithril: [RAMP.blue, 12],
  adamantium: [RAMP.teal, 7],
  ebony: [RAMP.plum, 4],
  orichalcum: [RAMP.olive, 9],
};

function vein(name: NodeVein): TextureRecord {
  const [ramp, tone] = GLINTS[name];
  const rock: Material = {
    ...STONE,
    tone: 6.6,
    // Bands of ore through the rock, with gaps.
    paint: (x, y, z) => {
      // Values near 0 are the middle of a band; the noise bends the bands so that they don't run
      // straight.
      const band = Math.abs(Math.sin((y * 1.6 + x * 0.9) * 5 + noise3(x * 3, y * 3, z * 3) * 2.2));
      return band < 0.26 && noise3(x * 9, y * 9, z * 9) > -0.3 ? { ramp, tone: tone + band * 6 } : undefined;
    },
  };
  return paintRock('boulder', 1.5, rock, 0, seededRandom(SEED + NODE_VEINS.indexOf(name)));
}

const stump = (): Part[] => [
  turned(
    FOOT,
    [
      [-0.05, 0.42],
      [0.08, 0.31],
      [0.42, 0.27],
    ],
    {
      ramp: RAMP.wood,
      tone: 5,
      grain: 'wood',
      // Above 0.4 lies only the cut top, as the profile ends at 0.42. The sine of the distance
      // from the axis draws about three growth rings there.
      paint: (x, y, z) =>
        y > 0.4 ? { ramp: RAMP.straw, tone: 9 + Math.sin(Math.hypot(x, z) * 70) * 1.4 } : undefined,
    },
  ),
  limb([0.3, 0.02, 0.2], [0.7, 0.05, 0.3], 0.06, 0.04, { ramp: RAMP.wood, tone: 5 }),
];

/**
 * Three plants, growing from 80% to 100% of metres from left to right, with the middle one shifted
 * in depth. Their blooms all sit at 70% of metres, slightly offset in z from the leaves.
 */
const herbs = (flowers: readonly Ramp[], metres: number): Part[] =>
  [-0.3, 0.02, 0.31].flatMap((x, n) => [
    ...greenery(FOOT.move(x, 0, (n & 1) * 0.12), metres * (0.8 + n * 0.1), 9),
    ...blooms(FOOT.move(x, metres * 0.7, (n & 1) * 0.12 + 0.04), metres * 0.6, flowers),
  ]);

/** Two leaping fish, and splashes. */
const school = (): Part[] => [
  ...[-0.34, 0.22].map((x, n) =>
    blend(
      0.03,
      ball(FOOT.move(x, 0.2 + n * 0.09, n * 0.12).roll(0.9 - n * 1.5), [0.2, 0.06, 0.04], {
        ramp: RAMP.steel,
        tone: 10,
        shine: 0.9,
      }),
      ball(FOOT.move(x - 0.12 + n * 0.26, 0.05 + n * 0.07, n * 0.12), [0.06, 0.08, 0.02], {
        ramp: RAMP.steel,
        tone: 8,
      }),
    ),
  ),
  ...Array.from({ length: 16 }, (_, n) =>
    ball(
      FOOT.move(
        Math.sin(n * 2.4) * (0.15 + n * 0.028),
        0.03 + ((n * 7) % 5) * 0.045,
        Math.cos(n * 2.4) * 0.2,
      ),
      0.026,
      { ramp: RAMP.steel, tone: 14, shading: 0.4 },
    ),
  ),
];

const STANDING = { perMetre: 40, pitch: 0.16 } as const;
/**
 * The cast widens the list's element type, since includes would otherwise not accept a WorkNode
 * that may not be a tree.
 */
const isTree = (name: WorkNode): name is NodeTree => (NODE_TREES as readonly WorkNode[]).includes(name);
const isVein = (name: WorkNode): name is NodeVein => (NODE_VEINS as readonly WorkNode[]).includes(name);

export function paintWorkNode(name: WorkNode): TextureRecord {
  if (isTree(name)) {
    const [kind, metres, leaf] = TREES[name];
    return blazed(paintTree({ kind, metres, leaf }, 0, seededRandom(SEED + NODE_TREES.indexOf(name))));
  }
  if (isVein(name)) return vein(name);
  switch (name) {
    case 'boulder':
      return paintRock('boulder', 1.3, { ...STONE, tone: 9.5 }, 0, seededRandom(SEED));
    case 'rubble':
      return paintRock('heap', 0.7, { ...STONE, tone: 7 }, 0, seededRandom(SEED));
    case 'stump':
      return shoot([{ parts: stump() }], STANDING);
    case 'herbsCommon':
      return shoot([{ parts: herbs([RAMP.cream, RAMP.gold, RAMP.cream], 0.4) }], STANDING);
    case 'herbsUncommon':
      return shoot([{ parts: herbs([RAMP.blue, RAMP.plum, RAMP.blue], 0.5) }], STANDING);
    case 'herbsRare':
      return shoot([{ parts: herbs([RAMP.red, RAMP.teal, RAMP.red], 0.55) }], STANDING);
    // Any name without a case above ends up as the fish, so a newly added WorkNode gets them
    // without a compiler error.
    default:
      return shoot([{ parts: school() }], STANDING);
  }
}
