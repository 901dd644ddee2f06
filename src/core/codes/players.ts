/**
 * How players look to each other: a body, with a layer for each thing worn or held. All layers have the same size, so
 * they are drawn on top of each other without offsets.
 */

import { type Gender, RACE_KEYS, type RaceKey } from './races';

/**
 * Drawing order, from the skin outwards. A layer's place is its number in picture files and in the shared world, so new
 * ones are added at the end.
 */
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
  'buckler',
  'kiteShield',
  'towerShield',
  'stiletto',
  'shortsword',
  'falchion',
  'sabre',
  'longsword',
  'cutlass',
  'flamberge',
  'battleAxe',
  'flail',
  'warhammer',
  'longBow',
] as const;
export type PlayerLayer = (typeof PLAYER_LAYERS)[number];

/** Weapons that are held and swung like another one. Only 3D bodies show them; sprites show that other one. */
const SIMILAR_WEAPONS: Readonly<Partial<Record<PlayerLayer, PlayerLayer>>> = {
  stiletto: 'dagger',
  shortsword: 'sword',
  falchion: 'sword',
  sabre: 'sword',
  longsword: 'sword',
  cutlass: 'sword',
  flamberge: 'greatsword',
  battleAxe: 'axe',
  flail: 'mace',
  warhammer: 'mace',
  longBow: 'bow',
};
/** The layer whose animations and sprites a weapon uses. */
export const heldLike = (layer: PlayerLayer): PlayerLayer => SIMILAR_WEAPONS[layer] ?? layer;

/** `shield` is the round one. Data folders of earlier versions have only that, so it replaces the others there. */
export const SHIELD_LAYERS: readonly PlayerLayer[] = ['shield', 'buckler', 'kiteShield', 'towerShield'];
/** The layer to draw if a data folder lacks this one. */
export const substituteFor = (layer: PlayerLayer): PlayerLayer | null =>
  SIMILAR_WEAPONS[layer] ?? (layer !== 'shield' && SHIELD_LAYERS.includes(layer) ? 'shield' : null);

const FIRST = 2300;
const ofGender = (gender: Gender): number => (gender === 'female' ? 1 : 0);

export const playerBodyArchive = (race: RaceKey, gender: Gender): number =>
  FIRST + RACE_KEYS.indexOf(race) * 2 + ofGender(gender);
export const playerLayerArchive = (layer: PlayerLayer, gender: Gender): number =>
  FIRST + 50 + PLAYER_LAYERS.indexOf(layer) * 2 + ofGender(gender);

/** Outfits that players can choose for their own sprite. */
export const FIGURE_SETS = [
  'lightFighter',
  'mediumFighter',
  'heavyFighter',
  'mage',
  'fighterMage',
  'thief',
  'fighterThief',
  'thiefMage',
] as const;
export type FigureSet = (typeof FIGURE_SETS)[number];

/** What supports the body. */
export type Footing = 'ground' | 'air' | 'water' | 'wall' | 'seat' | 'saddle' | 'down';
/** Arm animations; each except `rest` has frames of that name. */
export type ArmWork = 'rest' | 'ready' | 'attack' | 'cast' | 'block' | 'hurt';
