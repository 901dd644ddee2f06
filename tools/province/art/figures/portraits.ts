/** Head pictures, for choosing a face and for talking. */

import type { TextureRecord } from '../../../../src/assets/records';
import type { Gender, RaceKey } from '../../../../src/core/codes/races';
import { RAMP } from '../palette';
import { scaled } from '../solids/placing';
import { shoot } from '../solids/shoot';
import type { Part } from '../solids/solid';
import { strikePose } from './body';
import { flesh } from './flesh';
import { headOf, PEOPLES } from './peoples';
import { cloth } from './stuff';

const LARGER = 5;
const PER_METRE = 49;
const STILL = { swing: 0, out: 0.1, bend: 0.1 };
const COLLARS = [RAMP.red, RAMP.blue, RAMP.olive, RAMP.wood, RAMP.plum];

export function paintFace(race: RaceKey, gender: Gender, number: number): TextureRecord {
  const female = gender === 'female';
  const upright = strikePose(
    { height: 1.8, shoulders: female ? 0.86 : 1, hips: 1, girth: female ? 0.9 : 1, head: 1 },
    { leftArm: STILL, rightArm: STILL, leftLeg: STILL, rightLeg: STILL },
  );
  // Near by, the neck of the small figures would look like a swan's.
  const body = { ...upright, head: upright.head.move(0, -0.058, 0.012) };
  const people = PEOPLES[race];
  const { parts, marks } = headOf(people, body, gender, number);
  const stuff = cloth(COLLARS[number % COLLARS.length]!, 5);
  const { skin } = people;
  const trunk = flesh(
    body,
    {
      chest: stuff,
      belly: stuff,
      hips: stuff,
      upperArms: stuff,
      forearms: stuff,
      hands: skin,
      thighs: stuff,
      shins: stuff,
      feet: stuff,
    },
    { female, legless: true },
  );
  // Only the shoulders come into the picture.
  const seen: Part[] = [...trunk.slice(0, 3), ...parts];
  const middle = body.head.origin[1] * LARGER * PER_METRE;
  return shoot(
    [
      {
        parts: seen.map((part) => scaled(part, LARGER)),
        marks: marks.map((mark) => ({
          ...mark,
          at: [mark.at[0] * LARGER, mark.at[1] * LARGER, mark.at[2] * LARGER],
          width: (mark.width ?? 1) * 3,
          height: (mark.height ?? 1) * 3,
        })),
      },
    ],
    {
      yaw: people.head === 'lizard' ? 0.62 : 0.32,
      pitch: 0.02,
      perMetre: PER_METRE,
      window: { left: -34, bottom: Math.round(middle) - 50, width: 68, height: 84 },
    },
  );
}
