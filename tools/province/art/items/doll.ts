/** The figure in the inventory: everyone of a sex stands in the same pose, so that all clothes fit all peoples. */

import type { TextureRecord } from '../../../../src/assets/records';
import { type Gender, RACE_KEYS } from '../../../../src/core/codes/races';
import { type Body, type Build, strikePose } from '../figures/body';
import { bare } from '../figures/flesh';
import { headOf, PEOPLES } from '../figures/peoples';
import { LINEN } from '../figures/stuff';
import { type Model, shoot } from '../solids/shoot';

/**
 * Poses one body per gender and renders it through one fixed camera. `paintDollBody` adds a
 * people's skin and head to that body, while clothes and held items are drawn elsewhere on the
 * same `dollBody` and through the same `shootDoll`. The layers match only while both stay shared.
 */
const PER_METRE = 104;
/**
 * In pixels: at 104 per metre the window reaches from about 5 cm below the origin to 1.99 m above
 * it, which leaves room over the 1.8 m male body. A left edge of -84 centres the width of 168.
 */
const WINDOW = { left: -84, bottom: -5, width: 168, height: 212 };

const BUILDS: Record<Gender, Build> = {
  male: { height: 1.8, shoulders: 1.06, hips: 1, girth: 1, head: 1.06 },
  female: { height: 1.74, shoulders: 0.92, hips: 1.06, girth: 0.92, head: 1.08 },
};

export function dollBody(gender: Gender): Body {
  return strikePose(BUILDS[gender], {
    leftArm: { swing: 0.06, out: 0.26, bend: 0.24 },
    rightArm: { swing: 0.06, out: 0.26, bend: 0.24 },
    leftLeg: { swing: 0.03, out: 0.08, bend: 0.02 },
    rightLeg: { swing: 0, out: 0.08, bend: 0.02 },
  });
}

export function shootDoll(frames: readonly Model[]): TextureRecord {
  return shoot(frames, { perMetre: PER_METRE, pitch: 0.03, window: WINDOW });
}

/** A people's body in its linen; the record is the people's place in `RACE_KEYS`. */
export function paintDollBody(record: number, gender: Gender): TextureRecord {
  const people = PEOPLES[RACE_KEYS[record]!];
  const female = gender === 'female';
  const body = dollBody(gender);
  const { skin } = people;
  const face = headOf(people, body, gender, 0);
  // Linen covers the hips of everyone and the chest of women; everything else takes the people's
  // skin.
  const covering = {
    chest: female ? LINEN : skin,
    belly: skin,
    hips: LINEN,
    upperArms: skin,
    forearms: skin,
    hands: skin,
    thighs: skin,
    shins: skin,
    feet: skin,
  };
  return shootDoll([
    { parts: [...bare(body, covering, { female, muscle: 0.7 }), ...face.parts], marks: face.marks },
  ]);
}
