/** Weapons and shields, relative to the bone that carries them, with their scabbards and quivers. */

import type { SkinMesh } from '../../../src/assets/tarnwick/body';
import type { PartName } from '../../../src/assets/tarnwick/tarnItemMap';
import type { PlayerLayer } from '../../../src/core/codes/players';
import type { Vec3 } from '../../../src/core/units';
import { type Shield, shield } from '../art/figures/arms';
import { cloth, DARK_STEEL, LEATHER, STEEL, WOOD } from '../art/figures/materials';
import { RAMP } from '../art/palette';
import { Frame } from '../art/solids/frame';
import { ball, box, limb, type Part, turned } from '../art/solids/solid';
import type { Pieces } from '../formats/bodies';
import { singleBone } from './boneWeights';
import { toSkinMesh } from './skinMesh';
import type { Hull } from './surfaces/hull';
import { meshParts } from './surfaces/meshParts';
import { type ForgedWeapon, scabbardHull, weaponHull } from './weapons';

/**
 * The surface is a function, so building the table of kinds makes no hulls. Its identity also
 * matters: `armed` uses it as the key for sharing meshes.
 */
type Place = readonly [part: PartName, surface: () => Hull];

const WITHIN = 0.0012;
/**
 * Everything in these pieces is measured from this one frame, so it has to stay at the origin.
 */
const HERE = new Frame([0, 0, 0]);
const IRON = DARK_STEEL;

/** Worn across the back, with the arrows over the right shoulder. */
function quiver(): readonly Part[] {
  // Negative y is outside the mouth of the quiver, which runs from 0 to 0.48. The arrows begin
  // inside at 0.1 and end at -0.1, -0.082 and -0.064, fanning out by a factor of 1.3. Feathers sit
  // just below each tip and follow `top`.
  const arrows = [-0.02, 0.004, 0.022].flatMap((x, at) => {
    const top = -0.1 + at * 0.018;
    return [
      limb([x, 0.1, 0], [x * 1.3, top, 0.01 * at - 0.01], 0.004, 0.004, WOOD),
      limb([x * 1.2, top + 0.075, 0], [x * 1.3, top + 0.01, 0], 0.012, 0.007, cloth(RAMP.red, 7), {
        flat: 0.4,
      }),
    ];
  });
  return [
    turned(
      HERE,
      [
        [0, 0.043],
        [0.03, 0.046],
        [0.48, 0.034],
      ],
      LEATHER,
    ),
    ...arrows,
  ];
}

/** One surface for both positions: in the hand and at the hip. */
const atHip = (name: ForgedWeapon): readonly Place[] => {
  // Both places must hold this same function object. Two separate functions with equal results
  // would be meshed twice.
  const own = () => weaponHull(name, HERE);
  return [
    ['weapon', own],
    ['atHip', own],
  ];
};
const inScabbard = (name: ForgedWeapon): readonly Place[] => [
  ...atHip(name),
  ['scabbard', () => scabbardHull(name, HERE)],
];
/**
 * On the back a weapon lies flat. The bone starts above the shoulder, so long weapons are moved down along it by some
 * metres.
 */
const onBack = (name: ForgedWeapon, by = 0, part: 'weapon' | 'held' = 'weapon'): readonly Place[] => [
  [part, () => weaponHull(name, HERE)],
  ['onBack', () => weaponHull(name, HERE.move(0, by, 0).yaw(part === 'weapon' ? Math.PI / 2 : 0))],
];
/**
 * Passing 'held' does two things in `onBack`: it names the part for the hand, and it leaves out
 * the quarter turn that other weapons get on the back.
 */
const withQuiver = (name: ForgedWeapon, by: number): readonly Place[] => [
  ...onBack(name, by, 'held'),
  ['quiver', () => meshParts(quiver(), { within: WITHIN })],
];
/** Half the width of a shield's back, and its lowest and highest point `x` metres beside its middle. */
const BACKS: Readonly<
  Record<Shield, { readonly half: number; readonly at: (x: number) => readonly number[] }>
> = {
  buckler: { half: 0.137, at: (x) => [-Math.sqrt(0.137 ** 2 - x * x), Math.sqrt(0.137 ** 2 - x * x)] },
  round: { half: 0.232, at: (x) => [-Math.sqrt(0.232 ** 2 - x * x), Math.sqrt(0.232 ** 2 - x * x)] },
  kite: {
    half: 0.165,
    // The lower edge is a straight slope, -0.37 in the middle and about 0.09 at the side; the
    // upper edge is an arc of radius 0.182 around y 0.13. It expects x as a distance, not a signed
    // position.
    at: (x) => [((x - 0.022) / 0.16) * 0.45 - 0.31, 0.13 + Math.sqrt(0.182 ** 2 - x * x)],
  },
  tower: { half: 0.19, at: () => [-0.52, 0.26] },
};
const BOARD_WIDTH = 0.056;

/** Boards, two bands of iron, and straps around the forearm: what the bearer sees all day. */
function backOf(kind: Shield): Part[] {
  const { half, at } = BACKS[kind];
  // Rounding to whole boards, then dividing again, fills the width exactly. A buckler is 0.274
  // wide, which gives 4.89, so 5 boards of 0.0548.
  const count = Math.round((half * 2) / BOARD_WIDTH);
  const wide = (half * 2) / count;
  const deep = { buckler: 0.026, round: 0.026, kite: 0.036, tower: 0.036 }[kind];
  const boards = Array.from({ length: count }, (_, board) => {
    // Centres run from one edge to the other. The height is then taken 0.44 of a board further
    // out, which stays inside `half` and keeps the square roots real. The buckler's first board
    // has x -0.1096, is measured at 0.1337 and gets half a height of about 0.03.
    const x = (board + 0.5) * wide - half;
    // The outer corner of the board must fit.
    const [low = 0, high = 0] = at(Math.abs(x) + wide * 0.44);
    const middle = HERE.move(x, (low + high) / 2, -deep);
    return box(
      middle,
      [wide / 2 - 0.0022, (high - low) / 2, 0.004],
      { ...WOOD, tone: 5.6 + ((board * 5) % 3) * 0.9 },
      0.001,
    );
  });
  const bands = [-0.1, 0.1].flatMap((y) => {
    // Half the width of a circle at this height, shortened a little to stay inside the rim. The
    // kite needs its own numbers because it narrows downwards: at y -0.1 its edge is near 0.097,
    // so the lower band stops at 0.092.
    const round = Math.sqrt(Math.max(0, half * half - y * y)) * 0.96;
    const reach = { buckler: round, round, kite: y < 0 ? 0.092 : 0.152, tower: half * 0.94 }[kind];
    return [
      box(HERE.move(0, y, -deep - 0.005), [reach, 0.011, 0.0025], IRON, 0.001),
      ...[-0.8, -0.3, 0.3, 0.8].map((share) =>
        ball(HERE.move(reach * share, y, -deep - 0.008), 0.0075, IRON),
      ),
    ];
  });
  const loops = [-0.42, 0.4].flatMap((share) => {
    // The lower limit of 0.16 keeps the straps of a buckler far enough apart for a forearm: at
    // -0.067 and 0.064, instead of closer together.
    const x = share * Math.max(half, 0.16);
    const points = [
      [0.078, -deep],
      [0.066, -0.075],
      [0.03, -0.108],
      [-0.03, -0.108],
      [-0.066, -0.075],
      [-0.078, -deep],
    ].map(([y, z]): Vec3 => [x, y!, z!]);
    // After slice(1), `piece` is the index of the previous point, so six points give five joined
    // limbs. The first and last points lie at the depth of the boards, where the strap is
    // fastened.
    return points
      .slice(1)
      .map((to, piece) => limb(points[piece]!, to, 0.004, 0.004, LEATHER, { flat: 5, front: [1, 0, 0] }));
  });
  return [...boards, ...bands, ...loops];
}

const strapped = (kind: Shield): readonly Place[] => [
  [
    'shield',
    () => meshParts([...shield(kind, HERE, STEEL, STEEL, false), ...backOf(kind)], { within: WITHIN }),
  ],
];

/**
 * `satisfies` checks the keys against the known layers but keeps their exact names, so a new entry
 * here also extends `Held` and `ARMS`.
 */
const KINDS = {
  dagger: inScabbard('dagger'),
  stiletto: inScabbard('stiletto'),
  shortsword: inScabbard('shortsword'),
  falchion: inScabbard('falchion'),
  sword: inScabbard('sword'),
  sabre: inScabbard('sabre'),
  longsword: inScabbard('longsword'),
  cutlass: inScabbard('cutlass'),
  greatsword: onBack('greatsword'),
  flamberge: onBack('flamberge'),
  axe: atHip('axe'),
  battleAxe: onBack('battleAxe'),
  mace: atHip('mace'),
  flail: onBack('flail'),
  warhammer: onBack('warhammer'),
  staff: onBack('staff', 0.24),
  bow: withQuiver('bow', 0.34),
  longBow: withQuiver('longBow', 0.4),
  shield: strapped('round'),
  buckler: strapped('buckler'),
  kiteShield: strapped('kite'),
  towerShield: strapped('tower'),
} as const satisfies Partial<Record<PlayerLayer, readonly Place[]>>;

export type Held = keyof typeof KINDS;
export const ARMS = Object.keys(KINDS) as readonly Held[];

/**
 * Meshes are shared within one call, by surface function. A sword fills three places with two
 * meshes: hand and hip get the same object, the scabbard its own. A change to one of them
 * therefore shows in both.
 */
export function armed(layer: Held): Pieces {
  const meshes = new Map<() => Hull, SkinMesh>();
  const meshOf = (surface: () => Hull): SkinMesh => {
    const mesh = meshes.get(surface) ?? toSkinMesh(surface(), singleBone('hips'));
    meshes.set(surface, mesh);
    return mesh;
  };
  return Object.fromEntries(KINDS[layer].map(([part, surface]) => [part, { mesh: meshOf(surface) }]));
}
