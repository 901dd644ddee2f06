/** Weapons and shields, relative to the bone that carries them, with their scabbards and quivers. */

import type { SkinMesh } from '../../../src/assets/tarnwick/body';
import type { PartName } from '../../../src/assets/tarnwick/tarnItemMap';
import type { PlayerLayer } from '../../../src/core/codes/players';
import { type Shield, shield } from '../art/figures/arms';
import { cloth, LEATHER, STEEL, WOOD } from '../art/figures/materials';
import { RAMP } from '../art/palette';
import { Frame } from '../art/solids/frame';
import { limb, type Part, turned } from '../art/solids/solid';
import type { Pieces } from '../formats/bodies';
import { singleBone } from './boneWeights';
import { toSkinMesh } from './skinMesh';
import type { Hull } from './surfaces/hull';
import { meshParts } from './surfaces/meshParts';
import { type ForgedWeapon, scabbardHull, weaponHull } from './weapons';

type Place = readonly [part: PartName, surface: () => Hull];

const WITHIN = 0.0012;
const HERE = new Frame([0, 0, 0]);

/** Worn across the back, with the arrows over the right shoulder. */
function quiver(): readonly Part[] {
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

/** One surface for both positions: in the hand, and where the weapon is carried. */
const carried = (name: ForgedWeapon, at: 'atHip' | 'onBack'): readonly Place[] => {
  const own = () => weaponHull(name, HERE);
  return [
    ['weapon', own],
    [at, own],
  ];
};
const inScabbard = (name: ForgedWeapon): readonly Place[] => [
  ...carried(name, 'atHip'),
  ['scabbard', () => scabbardHull(name, HERE)],
];
/** The back bone starts above the shoulder, so long weapons are moved down along it. */
const lowered = (name: ForgedWeapon, part: 'weapon' | 'held', by: number): readonly Place[] => [
  [part, () => weaponHull(name, HERE)],
  ['onBack', () => weaponHull(name, HERE.move(0, by, 0))],
];
const withQuiver = (name: ForgedWeapon, by: number): readonly Place[] => [
  ...lowered(name, 'held', by),
  ['quiver', () => meshParts(quiver(), { within: WITHIN })],
];
const strapped = (kind: Shield): readonly Place[] => [
  ['shield', () => meshParts(shield(kind, HERE, STEEL, STEEL), { within: WITHIN })],
];

const KINDS = {
  dagger: inScabbard('dagger'),
  stiletto: inScabbard('stiletto'),
  shortsword: inScabbard('shortsword'),
  falchion: inScabbard('falchion'),
  sword: inScabbard('sword'),
  sabre: inScabbard('sabre'),
  longsword: inScabbard('longsword'),
  cutlass: inScabbard('cutlass'),
  greatsword: carried('greatsword', 'onBack'),
  flamberge: carried('flamberge', 'onBack'),
  axe: carried('axe', 'atHip'),
  battleAxe: carried('battleAxe', 'onBack'),
  mace: carried('mace', 'atHip'),
  flail: carried('flail', 'onBack'),
  warhammer: carried('warhammer', 'onBack'),
  staff: lowered('staff', 'weapon', 0.24),
  bow: withQuiver('bow', 0.34),
  longBow: withQuiver('longBow', 0.4),
  shield: strapped('round'),
  buckler: strapped('buckler'),
  kiteShield: strapped('kite'),
  towerShield: strapped('tower'),
} as const satisfies Partial<Record<PlayerLayer, readonly Place[]>>;

export type Held = keyof typeof KINDS;
export const ARMS = Object.keys(KINDS) as readonly Held[];

export function armed(layer: Held): Pieces {
  const meshes = new Map<() => Hull, SkinMesh>();
  const meshOf = (surface: () => Hull): SkinMesh => {
    const mesh = meshes.get(surface) ?? toSkinMesh(surface(), singleBone('hips'));
    meshes.set(surface, mesh);
    return mesh;
  };
  return Object.fromEntries(KINDS[layer].map(([part, surface]) => [part, { mesh: meshOf(surface) }]));
}
