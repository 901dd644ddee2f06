/** Portraits for choosing a face and for conversations. */

import type { TextureRecord } from '../../../../src/assets/records';
import type { Gender, RaceKey } from '../../../../src/core/codes/races';
import { RAMP } from '../palette';
import { scaled } from '../solids/placing';
import { type Model, shoot } from '../solids/shoot';
import type { Material, Part } from '../solids/solid';
import { type Body, strikePose } from './body';
import { flesh } from './flesh';
import { beard, type Hair, hair } from './hair';
import { cloth, hairOf } from './materials';
import { headOf, PEOPLES } from './peoples';
import { FAIR, type Look } from './person';
import { visage } from './visage';
import { type Headgear, headgear, mantle } from './wear';

/**
 * Size factor applied to the model itself before shooting. With `PER_METRE` it gives 5 * 49 = 245
 * pixels for a metre of body, so the 68 by 84 window shows about 0.28 by 0.34 metres.
 */
const LARGER = 5;
const PER_METRE = 49;
const STILL = { swing: 0, out: 0.1, bend: 0.1 };
const COLLARS = [RAMP.red, RAMP.blue, RAMP.olive, RAMP.wood, RAMP.plum];

function upright(female: boolean, height = 1.8): Body {
  const body = strikePose(
    { height, shoulders: female ? 0.86 : 1, hips: 1, girth: female ? 0.9 : 1, head: 1 },
    { leftArm: STILL, rightArm: STILL, leftLeg: STILL, rightLeg: STILL },
  );
  // The neck of the sprites would look too long in a portrait.
  return { ...body, head: body.head.move(0, -0.058, 0.012) };
}

/** Only the shoulders are visible. */
function shoulders(body: Body, stuff: Material, sleeves: Material, skin: Material, female: boolean): Part[] {
  // The whole body needs a material here although most of it is cut away below.
  const trunk = flesh(
    body,
    {
      chest: stuff,
      belly: stuff,
      hips: stuff,
      upperArms: sleeves,
      forearms: sleeves,
      hands: skin,
      thighs: stuff,
      shins: stuff,
      feet: stuff,
    },
    { female, legless: true },
  );
  // Relies on the order in which `flesh` returns its parts: the first three are kept. If that
  // order changes, other pieces of the body appear under the head.
  return trunk.slice(0, 3);
}

/** `near` of 1 fills the portrait with the face. Hats need more room. */
function photograph(body: Body, { parts, marks = [] }: Model, yaw: number, near = 1): TextureRecord {
  const larger = LARGER * near;
  // Height of the head's origin in pixels after enlarging. The window starts 50 pixels below it,
  // so the head stays framed at any `near`: an origin at 1.6 metres gives 1.6 * 5 * 49 = 392 and a
  // lower edge of 342.
  const middle = body.head.origin[1] * larger * PER_METRE;
  return shoot(
    [
      {
        parts: parts.map((part) => scaled(part, larger)),
        marks: marks.map((mark) => ({
          ...mark,
          at: [mark.at[0] * larger, mark.at[1] * larger, mark.at[2] * larger],
          width: (mark.width ?? 1) * 3,
          height: (mark.height ?? 1) * 3,
        })),
      },
    ],
    {
      yaw,
      pitch: 0.02,
      perMetre: PER_METRE,
      window: { left: -34, bottom: Math.round(middle) - 50, width: 68, height: 84 },
    },
  );
}

/**
 * `number` picks both the face and the collar, whose colours repeat after five: face 7 gets
 * `COLLARS[2]`, olive. It must be a whole number from 0, as a negative one finds no collar.
 */
export function paintFace(race: RaceKey, gender: Gender, number: number): TextureRecord {
  const female = gender === 'female';
  const body = upright(female);
  const people = PEOPLES[race];
  const { parts, marks } = headOf(people, body, gender, number);
  const stuff = cloth(COLLARS[number % COLLARS.length]!, 5);
  const trunk = shoulders(body, stuff, stuff, people.skin, female);
  return photograph(body, { parts: [...trunk, ...parts], marks }, people.head === 'lizard' ? 0.62 : 0.32);
}

/**
 * Tone on the cream ramp above which hair counts as white and the face gets wrinkles. A tone of 12
 * passes, while steel hair doesn't count at any tone.
 */
const WHITE_HAIR = 11.5;
/** Hair that a hat hides. In close-up it would stick out through the hat. */
const UNDER_HATS: readonly Hair[] = ['short', 'bun', 'fringe'];
const CLOSED_HATS: readonly Headgear[] = ['headscarf', 'hood', 'cowl', 'coif'];

/** Hats were made for the sprites, whose foreheads are lower. */
const hatted = (body: Body): Body => ({
  ...body,
  head: body.head.move(0, 0.012, -0.002),
  build: { ...body.build, head: 1.05 },
});

/** Portrait that matches a person's sprite: skin, hair, hat, clothes and age. */
export function paintPortrait(look: Look): TextureRecord {
  const female = look.female ?? false;
  // Height serves just to recognise a child. The body below is still built at the default 1.8
  // metres, so a child's face fills the portrait like an adult's.
  const child = (look.build?.height ?? 1.8) < 1.5;
  const body = upright(female || child);
  const { clothes, skin = FAIR } = look;
  const [ramp, tone] = look.hairColour ?? [RAMP.wood, 5];
  const hairs = hairOf(ramp, tone);
  const style = look.hair ?? 'short';
  const old = ramp === RAMP.cream && tone > WHITE_HAIR;
  const soft = female || child;
  const face = visage(body, {
    skin,
    hair: hairs,
    // Colours that are never dyed. Otherwise eyes would change colour with a person's clothes.
    eyes: skin.ramp === RAMP.skin && tone > 5.5 ? [RAMP.steel, 8] : [RAMP.wood, 6],
    jaw: child ? 0.9 : soft ? 0.84 : 1 + (look.paunch ?? 0) * 0.16,
    long: child ? 0.9 : 1 + (1 - (look.build?.girth ?? 1)) * 0.5,
    nose: (look.face?.nose ?? 1) * (soft ? 0.84 : 1),
    brow: child ? 0.5 : soft ? 0.62 : 1,
    lips: soft && !child ? [RAMP.skin, 6.4] : [skin.ramp, skin.tone - 2.6],
    slant: 0,
    ears: 'round',
    soft,
    ...(old ? { mark: 'wrinkles' } : {}),
  });
  // Hair is left out under a closed hat, whatever the style, and under any hat if the style is in
  // `UNDER_HATS`. A cap over short hair hides it, while a feather hat over long hair leaves it
  // visible. Beards are added in either case.
  const parts = [
    ...shoulders(body, clothes.top, clothes.sleeves ?? clothes.top, skin, female),
    ...(clothes.mantle ? [mantle(body, clothes.mantle)] : []),
    ...face,
    ...(clothes.hat && (CLOSED_HATS.includes(clothes.hat[0]) || UNDER_HATS.includes(style))
      ? []
      : hair(body, style, hairs, soft)),
    ...(look.face?.beard ? beard(body, look.face.beard, hairs) : []),
    ...(clothes.hat ? headgear(hatted(body), ...clothes.hat) : []),
  ];
  return photograph(body, { parts }, 0.32, clothes.hat ? 0.86 : 1);
}
