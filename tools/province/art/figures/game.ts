/** Wild animals that flee from the player. */

import type { WildAnimal } from '../../../../src/core/codes/textures';
import { RAMP } from '../palette';
import type { Beast } from './beast';
import { BONE, fur, HOOF } from './materials';

/**
 * Describes each wild animal as plain data: measurements, head, tail and coat. The deer stands
 * apart because ibex and gazelle start from a copy of it and change what differs. None of the
 * heads names a material for its muzzle, so `beastHead` colours it with the animal's `points`.
 */
const DEER: Beast = {
  length: 0.78,
  shoulder: 1.08,
  hip: 1.1,
  chest: 0.19,
  belly: 0.17,
  width: 0.78,
  legs: 0.036,
  foot: { size: 0.044, material: HOOF },
  neck: [0.42, 1, 0.08],
  head: { size: 0.098, muzzle: [0.17, 0.046], ears: 'pointed', horns: [0.42, BONE] },
  tail: { length: 0.12, thick: 0.04, rise: 0.3, material: fur(RAMP.cream, 12) },
  coat: fur(RAMP.brick, 6.4),
  points: fur(RAMP.wood, 5.4),
};

/**
 * The record type demands an entry for every `WildAnimal`. Fields written after `...DEER` replace
 * the deer's, and nested ones are replaced whole: a new `head` without `horns` would have none.
 * The ibex keeps the deer's width, legs, feet and tail; the gazelle keeps all of these but the
 * legs.
 */
export const GAME: Readonly<Record<WildAnimal, Beast>> = {
  deer: DEER,
  hare: {
    length: 0.2,
    shoulder: 0.2,
    hip: 0.27,
    chest: 0.065,
    belly: 0.09,
    width: 0.9,
    legs: 0.02,
    foot: { size: 0.03 },
    neck: [0.07, 0.9, 0.045],
    head: { size: 0.055, muzzle: [0.04, 0.026], ears: 'pointed' },
    tail: { length: 0.05, thick: 0.035, rise: 0.9, material: fur(RAMP.cream, 12) },
    coat: fur(RAMP.tan, 7),
    points: fur(RAMP.wood, 6),
  },
  fox: {
    length: 0.42,
    shoulder: 0.42,
    hip: 0.42,
    chest: 0.1,
    belly: 0.085,
    width: 0.8,
    legs: 0.026,
    foot: { size: 0.034, material: fur(RAMP.dark, 5) },
    neck: [0.12, 0.6, 0.055],
    head: { size: 0.075, muzzle: [0.1, 0.026], ears: 'pointed' },
    tail: { length: 0.42, thick: 0.06, rise: -0.2, tip: 0.03 },
    coat: fur(RAMP.brick, 8),
    points: fur(RAMP.dark, 5.5),
  },
  ibex: {
    ...DEER,
    length: 0.66,
    shoulder: 0.86,
    hip: 0.86,
    chest: 0.2,
    belly: 0.19,
    neck: [0.28, 0.9, 0.085],
    head: { size: 0.092, muzzle: [0.13, 0.044], ears: 'hanging', horns: [0.5, { ramp: RAMP.wood, tone: 4 }] },
    coat: fur(RAMP.stone, 6.4),
    points: fur(RAMP.dark, 6),
  },
  gazelle: {
    ...DEER,
    length: 0.6,
    shoulder: 0.82,
    hip: 0.84,
    chest: 0.14,
    belly: 0.125,
    legs: 0.026,
    neck: [0.34, 1.05, 0.055],
    head: { size: 0.078, muzzle: [0.12, 0.034], ears: 'pointed', horns: [0.26, HOOF] },
    coat: fur(RAMP.tan, 9),
    points: fur(RAMP.cream, 10),
  },
};
