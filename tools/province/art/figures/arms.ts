/** Weapons, shields and tools. Each lies along y, with its grip at the frame's origin. */

import { RAMP } from '../palette';
import type { Frame } from '../solids/frame';
import { ball, blend, box, limb, type Material, type Part, plate, ring, turned } from '../solids/solid';
import type { LimbBones } from './body';
import { BLADE, DARK_WOOD, GOLD, glowing, LEATHER, LINEN, STEEL, WOOD } from './materials';

/**
 * `weapon` has one case for each kind and no default, so a kind added here without a case there is
 * a type error under strict checks.
 */
export type Weapon =
  | 'dagger'
  | 'sword'
  | 'curvedSword'
  | 'greatsword'
  | 'axe'
  | 'greatAxe'
  | 'mace'
  | 'hammer'
  | 'club'
  | 'spear'
  | 'staff'
  | 'orbStaff'
  | 'crook'
  | 'bow'
  | 'torch'
  | 'mug'
  | 'book'
  | 'lute'
  | 'basket'
  | 'broom'
  | 'ladle'
  | 'smithHammer'
  | 'scroll'
  | 'flask'
  | 'sceptre'
  | 'purse';

/** Frame of an object held in a fist, at a right angle to the forearm. `wrist` tilts it down. */
export function grip({ end }: LimbBones, wrist: number): Frame {
  // The move comes first, so that it runs along the forearm and carries the origin just past its
  // end into the fist. The quarter turn then points the object's y forwards and its z away from
  // the arm, which is why axe heads and blade edges are built towards z.
  return end.move(0, -0.05, 0.012).pitch(Math.PI / 2 + wrist);
}

/**
 * The guard extends along z, in the plane of the blade's edge. It is centred at 0.055, and the
 * blades that follow a hilt start at 0.06, so the joint is covered.
 */
export const hilt = (at: Frame, guard: number, metal: Material): Part[] => [
  limb(at.point(0, -0.06, 0), at.point(0, 0.05, 0), 0.013, 0.013, LEATHER),
  box(at.move(0, 0.055, 0), [0.014, 0.012, guard], metal, 0.006),
  ball(at.move(0, -0.075, 0), 0.02, metal),
];

/** Width of a blade relative to its thickness. */
export const BLADE_FLAT = 2.1;

/** A blade whose edge lies in the plane of the swing. `bend` curves it back. */
export function blade(
  at: Frame,
  from: number,
  length: number,
  width: number,
  metal: Material,
  bend = 0,
): Part[] {
  // Shares of the length at which the pieces meet. A curved blade needs more of them to look
  // smooth. The last piece is short in both lists, which makes a distinct point.
  const ends = bend ? [0, 0.25, 0.5, 0.72, 0.88, 1] : [0, 0.5, 0.87, 1];
  // The offset along z first bows slightly forwards and then sweeps back. With a bend of 0.12 it
  // is about +0.013 at a quarter of the length, -0.003 at half and -0.12 at the tip. A bend of 0
  // leaves the blade straight.
  const spine = (share: number) =>
    at.point(0, from + length * share, bend * (0.9 * share * (1 - share) - share * share));
  // The cubic keeps the blade nearly full for most of its length: 96% at half and 80% at 0.87.
  // Just the tip itself drops to 12%, so the last piece does the tapering.
  const wide = (share: number): number => (share === 1 ? width * 0.12 : width * (1 - 0.3 * share ** 3));
  // Dropping the first share makes `piece` the index of the start that belongs to `end`.
  // Neighbouring pieces share a point and a width there, so the outline has no steps.
  return ends.slice(1).map((end, piece) => {
    const start = ends[piece]!;
    return limb(spine(start), spine(end), wide(start), wide(end), metal, { flat: BLADE_FLAT, front: at.z });
  });
}

/**
 * Narrows by a tenth from `from` to `to`.
 */
export const shaft = (at: Frame, from: number, to: number, radius: number, material = WOOD): Part =>
  limb(at.point(0, from, 0), at.point(0, to, 0), radius, radius * 0.9, material);

/**
 * The two materials mean different things by kind. `second` is the guard of a sword, the orb of a
 * staff, the whole crook, the contents of a basket and the body of a flask; `metal` is also the
 * wood of a bow, the cover of a book and the weave of a basket. Kinds such as the torch, mug, lute
 * and purse ignore both.
 */
export function weapon(kind: Weapon, at: Frame, metal: Material = BLADE, second: Material = GOLD): Part[] {
  switch (kind) {
    case 'dagger':
      return [...hilt(at, 0.05, second), ...blade(at, 0.06, 0.26, 0.012, metal)];
    case 'sword':
      return [...hilt(at, 0.085, second), ...blade(at, 0.06, 0.68, 0.013, metal)];
    case 'curvedSword':
      return [...hilt(at, 0.06, second), ...blade(at, 0.06, 0.66, 0.015, metal, 0.12)];
    // Has its own hilt, because `hilt` has a fixed grip of 0.11. This one is 0.25 long and reaches
    // mostly behind the origin, with room for a second hand.
    case 'greatsword':
      return [
        limb(at.point(0, -0.2, 0), at.point(0, 0.05, 0), 0.015, 0.015, LEATHER),
        ball(at.move(0, -0.22, 0), 0.025, second),
        box(at.move(0, 0.06, 0), [0.015, 0.014, 0.13], second, 0.006),
        ...blade(at, 0.07, 0.98, 0.017, metal),
      ];
    // The first two plates share the diagonal from the shaft to the lower corner and so form a
    // four-sided head. The third adds the bulge of the cutting edge, and the two limbs round that
    // edge off. The whole head lies on the side of positive z.
    case 'axe':
      return [
        shaft(at, -0.1, 0.5, 0.015),
        plate(at.point(0, 0.48, 0), at.point(0, 0.55, 0.13), at.point(0, 0.3, 0.13), 0.012, metal),
        plate(at.point(0, 0.48, 0), at.point(0, 0.38, 0), at.point(0, 0.3, 0.13), 0.012, metal),
        plate(at.point(0, 0.56, 0.125), at.point(0, 0.43, 0.165), at.point(0, 0.29, 0.125), 0.012, metal),
        limb(at.point(0, 0.57, 0.12), at.point(0, 0.43, 0.165), 0.009, 0.013, metal),
        limb(at.point(0, 0.43, 0.165), at.point(0, 0.28, 0.12), 0.013, 0.009, metal),
      ];
    // The same head as a pair, mirrored across the shaft by the sign of z, with a spike on top.
    case 'greatAxe':
      return [
        shaft(at, -0.35, 0.72, 0.018),
        ...[1, -1].flatMap((side) => [
          // Two plates make a blade that is wide at its edge and thick at the shaft.
          plate(
            at.point(0, 0.7, 0),
            at.point(0, 0.8, side * 0.15),
            at.point(0, 0.42, side * 0.16),
            0.014,
            metal,
          ),
          plate(at.point(0, 0.7, 0), at.point(0, 0.52, 0), at.point(0, 0.42, side * 0.16), 0.014, metal),
          plate(
            at.point(0, 0.81, side * 0.145),
            at.point(0, 0.61, side * 0.2),
            at.point(0, 0.41, side * 0.155),
            0.014,
            metal,
          ),
          limb(at.point(0, 0.82, side * 0.14), at.point(0, 0.61, side * 0.2), 0.011, 0.016, metal),
          limb(at.point(0, 0.61, side * 0.2), at.point(0, 0.39, side * 0.15), 0.016, 0.011, metal),
        ]),
        limb(at.point(0, 0.7, 0), at.point(0, 0.84, 0), 0.02, 0.006, metal),
      ];
    case 'mace':
      return [
        shaft(at, -0.1, 0.42, 0.015, DARK_WOOD),
        ball(at.move(0, 0.47, 0), 0.056, metal),
        ...[0, 1, 2, 3].map((turn) => {
          const around = at.move(0, 0.47, 0).yaw((turn * Math.PI) / 4);
          return plate(
            around.point(0, 0.07, 0),
            around.point(0, -0.06, 0.03),
            around.point(0, 0, 0.085),
            0.009,
            metal,
          );
        }),
      ];
    case 'hammer':
      return [shaft(at, -0.32, 0.6, 0.018), box(at.move(0, 0.62, 0), [0.055, 0.06, 0.125], metal, 0.012)];
    case 'smithHammer':
      return [shaft(at, -0.08, 0.3, 0.013), box(at.move(0, 0.31, 0), [0.03, 0.032, 0.07], metal, 0.008)];
    case 'club':
      return [
        limb(at.point(0, -0.1, 0), at.point(0, 0.62, 0), 0.022, 0.062, DARK_WOOD, { swell: 0.014, at: 0.8 }),
      ];
    // The head starts at 0.93, slightly below the shaft's end at 0.95, so that no gap shows
    // between them.
    case 'spear':
      return [
        shaft(at, -0.7, 0.95, 0.014),
        limb(at.point(0, 0.93, 0), at.point(0, 1.15, 0), 0.024, 0.005, metal, { swell: 0.012, at: 0.2 }),
      ];
    case 'staff':
      return [shaft(at, -0.75, 0.85, 0.016, DARK_WOOD)];
    // The two prongs spread from 0.02 to 0.055 on either side and end above the centre of the orb,
    // so they hold it like a claw.
    case 'orbStaff':
      return [
        shaft(at, -0.75, 0.78, 0.016, DARK_WOOD),
        ball(at.move(0, 0.86, 0), 0.05, second),
        limb(at.point(0, 0.76, 0.02), at.point(0, 0.9, 0.055), 0.012, 0.007, DARK_WOOD),
        limb(at.point(0, 0.76, -0.02), at.point(0, 0.9, -0.055), 0.012, 0.007, DARK_WOOD),
      ];
    // The roll by a quarter turn stands the ring upright in the plane of y and z. Unturned, it
    // would lie flat across the shaft.
    case 'crook':
      return [
        shaft(at, -0.75, 0.72, 0.016, second),
        ring(at.move(0, 0.82, 0.02).roll(Math.PI / 2), 0.075, 0.015, second),
      ];
    // Each half bends forwards to 0.05 and back to -0.06, where the string joins the two tips.
    // Positive z is therefore the side that faces the target.
    case 'bow':
      return [
        limb(at.point(0, 0, 0), at.point(0, 0.36, 0.05), 0.016, 0.012, metal),
        limb(at.point(0, 0.36, 0.05), at.point(0, 0.6, -0.06), 0.012, 0.007, metal),
        limb(at.point(0, 0, 0), at.point(0, -0.36, 0.05), 0.016, 0.012, metal),
        limb(at.point(0, -0.36, 0.05), at.point(0, -0.6, -0.06), 0.012, 0.007, metal),
        limb(at.point(0, 0.6, -0.06), at.point(0, -0.6, -0.06), 0.005, 0.005, LINEN),
      ];
    case 'torch':
      return [
        shaft(at, -0.12, 0.32, 0.017),
        ball(at.move(0, 0.36, 0), 0.04, glowing(RAMP.red, 8)),
        limb(at.point(0, 0.38, 0), at.point(0, 0.52, 0), 0.046, 0.008, glowing(RAMP.gold, 11)),
      ];
    // A turned profile is a list of pairs, each a position along y and the radius there. The
    // flattened ball at the rim is the froth.
    case 'mug':
      return [
        turned(
          at,
          [
            [-0.05, 0.038],
            [0.06, 0.043],
          ],
          WOOD,
        ),
        ring(at.move(0, 0, 0.055).roll(Math.PI / 2), 0.03, 0.008, WOOD),
        ball(at.move(0, 0.062, 0), [0.042, 0.02, 0.042], LINEN),
      ];
    // The pages are slightly narrower than the cover but shifted by 0.008 along x, so they stick
    // out on one side and stay hidden at the spine.
    case 'book':
      return [
        box(at.pitch(-0.9), [0.085, 0.11, 0.024], metal, 0.006),
        box(at.pitch(-0.9).move(0.008, 0, 0.002), [0.082, 0.103, 0.019], LINEN, 0.003),
      ];
    // The sound hole is a thin dark ball set almost at the front of the body, whose depth there is
    // 0.05.
    case 'lute':
      return [
        ball(at.move(0, -0.06, 0), [0.12, 0.15, 0.05], WOOD),
        limb(at.point(0, 0.08, 0.02), at.point(0, 0.42, 0.02), 0.018, 0.014, DARK_WOOD),
        box(at.move(0, 0.45, -0.01), [0.03, 0.05, 0.014], DARK_WOOD),
        ball(at.move(0, -0.03, 0.046), [0.032, 0.032, 0.008], { ...DARK_WOOD, tone: 2 }),
      ];
    // The outer two of the three pieces inside are set back by their distance from the middle,
    // which avoids a straight row.
    case 'basket':
      return [
        turned(
          at.move(0, -0.12, 0),
          [
            [-0.07, 0.1],
            [0.05, 0.135],
          ],
          metal,
        ),
        ring(at.move(0, -0.08, 0).roll(Math.PI / 2), 0.125, 0.01, metal),
        ...[-0.06, 0, 0.06].map((x) => ball(at.move(x, -0.06, 0.02 - Math.abs(x)), 0.045, second)),
      ];
    // The bristles are at the negative end of y, opposite to the head of the other long tools, and
    // flare from 0.03 to 0.08.
    case 'broom':
      return [
        shaft(at, -0.5, 0.7, 0.013),
        limb(
          at.point(0, -0.5, 0),
          at.point(0, -0.8, 0),
          0.03,
          0.08,
          { ramp: RAMP.straw, tone: 8, grain: 'hair' },
          { flat: 0.5 },
        ),
      ];
    case 'ladle':
      return [shaft(at, -0.05, 0.25, 0.009, STEEL), ball(at.move(0, 0.28, 0.02), 0.036, STEEL)];
    case 'scroll':
      return [
        limb(at.point(-0.09, 0, 0), at.point(0.09, 0, 0), 0.022, 0.022, LINEN),
        plate(at.point(-0.07, 0, 0), at.point(0.07, 0, 0), at.point(0, -0.16, 0.03), 0.006, LINEN),
      ];
    case 'flask':
      return [
        turned(
          at,
          [
            [-0.06, 0.03],
            [-0.03, 0.05],
            [0.01, 0.045],
            [0.04, 0.015],
            [0.08, 0.015],
            [0.09, 0.021],
          ],
          second,
        ),
      ];
    case 'sceptre':
      return [
        shaft(at, -0.12, 0.36, 0.013, metal),
        ball(at.move(0, 0.4, 0), 0.034, second),
        ball(at.move(0, 0.45, 0), 0.015, metal),
      ];
    // The blend joins bag and neck into one soft shape with a pinched top.
    case 'purse':
      return [
        blend(
          0.02,
          ball(at.move(0, -0.09, 0), [0.055, 0.06, 0.05], LEATHER),
          ball(at.move(0, -0.02, 0), 0.022, LEATHER),
        ),
      ];
  }
}

export type Shield = 'buckler' | 'round' | 'kite' | 'tower';

/** Frame of a shield on the outside of a forearm. */
export function strapped({ middle, side, lower }: LimbBones): Frame {
  // `middle` is the elbow, and the shield sits 62% of the way from there along the forearm. `side`
  // mirrors both the offset and the outward turn, so one formula serves either arm.
  return middle.move(side * 0.055, -lower * 0.62, 0.045).yaw(side * 0.6);
}

const RIVETS = 8;
const rivets = (at: Frame, radius: number, metal: Material): Part[] =>
  Array.from({ length: RIVETS }, (_, n) => {
    // The half step puts the first rivet at 22.5 degrees, which leaves the shield's vertical and
    // horizontal axes free.
    const way = ((n + 0.5) / RIVETS) * Math.PI * 2;
    return ball(at.move(Math.cos(way) * radius, Math.sin(way) * radius, 0.019), 0.013, metal);
  });

/** The back of a shield. */
const BOARDS: Material = { ...WOOD, tone: WOOD.tone - 0.6 };

/** Straps for the forearm, which lies across a raised shield, on the side that the bearer sees. */
const strapsOf = (at: Frame, radius: number, behind = 0.016): Part[] =>
  [-0.45, 0.35].map((x) =>
    box(at.move(x * radius, 0, -behind), [radius * 0.1, radius * 0.5, 0.012], LEATHER, 0.004),
  );

/** The front faces along z. */
export function shield(
  kind: Shield,
  at: Frame,
  face: Material,
  rim: Material = STEEL,
  hasStraps = true,
): Part[] {
  // Without straps this gives an empty list, so each shape can spread the result without a check.
  const straps = (radius: number, behind?: number) => (hasStraps ? strapsOf(at, radius, behind) : []);
  const boss = ball(at.move(0, 0, 0.03), [0.042, 0.042, 0.03], rim);
  // Shared by the buckler and the round shield, which differ just in radius. The rivets at 0.83 of
  // the radius sit at a depth of 0.019, close to the domed surface there at about 0.02, so they
  // are half sunk at either size.
  const disc = (radius: number): Part[] => {
    // Turned shapes and rings go around their y axis. This pitch lays that axis along the shield's
    // z, so positions in the profiles become depth, with positive values at the front.
    const lying = at.pitch(Math.PI / 2);
    return [
      turned(
        lying,
        [
          [-0.012, radius],
          [0.012, radius * 0.98],
          [0.035, radius * 0.55],
        ],
        face,
      ),
      turned(
        lying,
        [
          [-0.02, radius * 0.94],
          [0, radius * 0.94],
        ],
        BOARDS,
      ),
      ring(lying, radius, 0.014, rim),
      boss,
      ...rivets(at, radius * 0.83, rim),
      ...straps(radius, 0.024),
    ];
  };
  switch (kind) {
    case 'buckler':
      return disc(0.15);
    case 'round':
      return disc(0.25);
    case 'kite': {
      // Hides the imported `plate` within this case. `flat` scales the thickness along z, so a
      // radius of 0.19 with 0.14 gives about 0.027 of depth. `wider` grows the outline evenly at
      // both ends.
      const plate = (wider: number, flat: number, z: number, stuff: Material) =>
        limb(at.point(0, 0.13, z), at.point(0, -0.32, z), 0.19 + wider, 0.03 + wider, stuff, {
          flat,
          front: at.z,
          swell: 0.03,
        });
      // Three nested layers. The rim is wider than the face but thinner, so it shows just around
      // the edge. The boards are narrower and lie furthest back, so they cover the rear inside the
      // rim. The rivets move inwards by 0.012 per row as the shield narrows.
      return [
        plate(0, 0.14, 0, face),
        plate(0.014, 0.09, -0.008, rim),
        plate(-0.012, 0.09, -0.016, BOARDS),
        boss,
        ...[0.24, 0.05, -0.14].flatMap((y, row) =>
          [-1, 1].map((side) => ball(at.move(side * (0.12 - row * 0.012), y, 0.02), 0.012, rim)),
        ),
        ...straps(0.2, 0.04),
      ];
    }
    // Box measures are half extents: with its centre at -0.13 the face runs from 0.27 down to
    // -0.53, which leaves the lower rivets at -0.49 inside it. The layers follow the same order as
    // in the kite shield.
    case 'tower':
      return [
        box(at.move(0, -0.13, 0), [0.2, 0.4, 0.02], face, 0.015),
        box(at.move(0, -0.13, -0.008), [0.215, 0.415, 0.016], rim, 0.012),
        box(at.move(0, -0.13, -0.02), [0.195, 0.395, 0.01], BOARDS, 0.004),
        boss,
        ...[0.23, -0.49].flatMap((y) =>
          [-1, 1].map((side) => ball(at.move(side * 0.16, y, 0.02), 0.014, rim)),
        ),
        ...straps(0.25, 0.036),
      ];
  }
}
