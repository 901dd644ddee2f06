/**
 * How players look to each other: a body of their people, and over it what they wear and hold. Each is a figure of its
 * own in one common size, so that any of them lie over each other.
 */

import { type Gender, RACE_KEYS, type RaceKey } from './races';

/** From the skin outwards. */
export const PLAYER_LAYERS = [
  'trousers',
  'shirt',
  'tunic',
  'skirt',
  'dress',
  'robe',
  'shoes',
  'boots',
  'greaves',
  'cuirass',
  'plateBoots',
  'gauntlets',
  'pauldrons',
  'cloak',
  'hood',
  'helm',
  'shield',
  'dagger',
  'sword',
  'greatsword',
  'axe',
  'mace',
  'staff',
  'bow',
] as const;
export type PlayerLayer = (typeof PLAYER_LAYERS)[number];

const FIRST = 2300;
const ofGender = (gender: Gender): number => (gender === 'female' ? 1 : 0);

export const playerBodyArchive = (race: RaceKey, gender: Gender): number =>
  FIRST + RACE_KEYS.indexOf(race) * 2 + ofGender(gender);
export const playerLayerArchive = (layer: PlayerLayer, gender: Gender): number =>
  FIRST + 50 + PLAYER_LAYERS.indexOf(layer) * 2 + ofGender(gender);

/** What carries a body. */
export type Footing = 'ground' | 'air' | 'water' | 'wall' | 'seat' | 'saddle' | 'down';
/** What its arms do; each but `rest` has movements of that name. */
export type ArmWork = 'rest' | 'ready' | 'attack' | 'cast' | 'block' | 'hurt';
