/**
 * Layers of the paper doll in the inventory. Everyone of a sex has the same pose, so that all clothes fit all races.
 */

import type { Bitmap, TextureRecord } from '../../../../src/assets/records';
import { type Gender, RACE_KEYS } from '../../../../src/core/codes/races';
import { FACES_PER_KIND } from '../../../../src/core/codes/textures';
import { type Body, type Build, strikePose } from '../figures/body';
import { bareBody, inUnderwear } from '../figures/flesh';
import { headOf, PEOPLES } from '../figures/peoples';
import { type Model, shoot } from '../solids/shoot';

const PER_METRE = 104;
const PITCH = 0.03;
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
  return shoot(frames, { perMetre: PER_METRE, pitch: PITCH, window: WINDOW });
}

/** The part of the image in which faces differ, down to the end of long hair. */
const HEAD = { left: -36, width: 72, height: 92 };

/** The body of a race in underwear, with one frame per face. `record` is the race's index in `RACE_KEYS`. */
export function paintDollBody(record: number, gender: Gender): TextureRecord {
  const people = PEOPLES[RACE_KEYS[record]!];
  const female = gender === 'female';
  const body = dollBody(gender);
  const { skin } = people;
  const covering = inUnderwear(skin, female);
  const flesh = bareBody(body, covering, { female, muscle: 0.7 });
  const models = Array.from({ length: FACES_PER_KIND }, (_, face): Model => {
    const { parts, marks } = headOf(people, body, gender, face);
    return { parts: [...flesh, ...parts], marks };
  });
  const whole = shootDoll(models.slice(0, 1));
  const heads = shoot(models, {
    perMetre: PER_METRE,
    pitch: PITCH,
    window: { ...HEAD, bottom: WINDOW.bottom + WINDOW.height - HEAD.height },
  });
  const [first] = whole.frames;
  return { ...whole, frames: heads.frames.map((head) => withHead(first!, head)) };
}

function withHead(whole: Bitmap, head: Bitmap): Bitmap {
  const data = whole.data!.slice();
  for (let row = 0; row < HEAD.height; row++) {
    const pixels = head.data!.subarray(row * HEAD.width, (row + 1) * HEAD.width);
    data.set(pixels, row * WINDOW.width + HEAD.left - WINDOW.left);
  }
  return { ...whole, data };
}
