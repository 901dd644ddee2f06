/** Tree kinds and heights: eight in each climate, smallest first, as in the last records of its plant archive. */

import { CLIMATE, type Climate } from './places';

/**
 * Lists which trees grow in each climate and how tall they are, and where each group of plants
 * begins in a plant archive. A tree's place in its climate's list, added to the first tree record,
 * gives its record, so table and textures must keep the same order. Leaf loss depends on the kind
 * alone, not on the climate.
 */
export type TreeKind =
  | 'acacia'
  | 'apple'
  | 'baobab'
  | 'beech'
  | 'birch'
  | 'blossom'
  | 'cactus'
  | 'cypress'
  | 'fernTree'
  | 'fir'
  | 'giant'
  | 'oak'
  | 'palm'
  | 'pine'
  | 'spruce'
  | 'swampTree'
  | 'thorn'
  | 'willow';

/** They keep their leaves in winter. */
export const EVERGREENS: readonly TreeKind[] = [
  'spruce',
  'fir',
  'pine',
  'cypress',
  'palm',
  'fernTree',
  'cactus',
];

/** First records of bushes, rocks and trees in a plant archive; low plants are before them. */
export const FIRST_BUSH = 8;
/**
 * Bushes therefore end at record 15, and rocks fill 16 to 23.
 */
export const FIRST_ROCK = 16;
/**
 * Eight trees from here fill records 24 to 31.
 */
export const FIRST_TREE = 24;

/**
 * The place in a list counts, not the height: in the desert the 5.4 m cactus comes after the 6 m
 * acacia, so sorting by metres would pair heights with the wrong records. In the woodlands the
 * beech has index 4, hence record 24 + 4 = 28. The type demands a list for every climate but does
 * not check that it has eight entries.
 */
export const TREES: Readonly<Record<Climate, readonly (readonly [kind: TreeKind, metres: number])[]>> = {
  [CLIMATE.Sea]: [
    ['thorn', 3.6],
    ['apple', 4.2],
    ['pine', 6],
    ['willow', 6.5],
    ['pine', 7.5],
    ['birch', 7.5],
    ['oak', 8],
    ['pine', 9.5],
  ],
  [CLIMATE.Desert]: [
    ['cactus', 2.6],
    ['thorn', 3.4],
    ['cactus', 4],
    ['palm', 6],
    ['acacia', 6],
    ['cactus', 5.4],
    ['palm', 8],
    ['palm', 9.5],
  ],
  [CLIMATE.Badlands]: [
    ['thorn', 3.2],
    ['cactus', 3.4],
    ['thorn', 4.4],
    ['acacia', 5.4],
    ['pine', 6],
    ['acacia', 7],
    ['baobab', 7.5],
    ['baobab', 9],
  ],
  [CLIMATE.Mountains]: [
    ['thorn', 3],
    ['spruce', 5],
    ['pine', 6.5],
    ['fir', 8],
    ['spruce', 9],
    ['pine', 10],
    ['fir', 11],
    ['spruce', 13],
  ],
  [CLIMATE.Jungle]: [
    ['fernTree', 4],
    ['palm', 6.5],
    ['fernTree', 5.5],
    ['palm', 9],
    ['swampTree', 9],
    ['giant', 12],
    ['giant', 14],
    ['giant', 16],
  ],
  [CLIMATE.Marsh]: [
    ['thorn', 3.4],
    ['willow', 5.5],
    ['swampTree', 7],
    ['willow', 7],
    ['birch', 7],
    ['swampTree', 8.5],
    ['willow', 8.5],
    ['swampTree', 10.5],
  ],
  [CLIMATE.Steppe]: [
    ['thorn', 3],
    ['thorn', 3.8],
    ['apple', 4.4],
    ['birch', 6],
    ['acacia', 6],
    ['pine', 7],
    ['oak', 7.5],
    ['birch', 8],
  ],
  [CLIMATE.Highlands]: [
    ['thorn', 3.6],
    ['birch', 6],
    ['pine', 7],
    ['spruce', 8],
    ['birch', 8.5],
    ['oak', 8.6],
    ['pine', 10],
    ['spruce', 11],
  ],
  [CLIMATE.Woodlands]: [
    ['apple', 4.6],
    ['blossom', 5.4],
    ['birch', 7.5],
    ['spruce', 8],
    ['beech', 8.6],
    ['oak', 9],
    ['birch', 9.5],
    ['oak', 11],
  ],
  [CLIMATE.Moor]: [
    ['thorn', 2.8],
    ['thorn', 3.6],
    ['birch', 5],
    ['thorn', 4.6],
    ['pine', 6.5],
    ['birch', 7],
    ['swampTree', 7.5],
    ['oak', 8],
  ],
};
