/** Weapons and shields, relative to the bone that carries them, with their scabbards and quivers. */

import type { SkinMesh } from '../../../src/assets/tarnwick/body';
import type { PartName } from '../../../src/assets/tarnwick/tarnItemMap';
import type { PlayerLayer } from '../../../src/core/codes/players';
import { shield, type Weapon, weapon } from '../art/figures/arms';
import { BLADE, cloth, DARK_LEATHER, GOLD, LEATHER, STEEL, WOOD } from '../art/figures/materials';
import { RAMP } from '../art/palette';
import { Frame } from '../art/solids/frame';
import { limb, type Material, type Part, turned } from '../art/solids/solid';
import type { Pieces } from '../formats/bodies';
import { singleBone } from './boneWeights';
import { toSkinMesh } from './skinMesh';
import { meshParts } from './surfaces/meshParts';

type Place = readonly [part: PartName, parts: readonly Part[]];

const WITHIN = 0.0012;
const HERE = new Frame([0, 0, 0]);
const arm = (kind: Weapon, at = HERE): readonly Part[] => weapon(kind, at, BLADE, GOLD);

/** A scabbard with its mouth and tip. */
function scabbard(from: number, to: number, wide: number): readonly Part[] {
  const bar = (low: number, high: number, more: number, stuff: Material) =>
    limb([0, low, 0], [0, high, 0], wide + more, wide * 0.75 + more, stuff, { flat: 1.9 });
  return [
    bar(from, to, 0, DARK_LEATHER),
    bar(from, from + 0.03, 0.002, GOLD),
    bar(to - 0.05, to + 0.01, 0.0015, GOLD),
  ];
}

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

/** One mesh for both positions: in the hand, and where the weapon is carried. */
const carried = (kind: Weapon, at: 'atHip' | 'onBack'): readonly Place[] => {
  const own = arm(kind);
  return [
    ['weapon', own],
    [at, own],
  ];
};
/** The back bone starts above the shoulder, so long weapons are moved down along it. */
const lowered = (by: number) => HERE.move(0, by, 0);

const KINDS = {
  dagger: [...carried('dagger', 'atHip'), ['scabbard', scabbard(0.07, 0.33, 0.015)]],
  sword: [...carried('sword', 'atHip'), ['scabbard', scabbard(0.07, 0.75, 0.0165)]],
  greatsword: carried('greatsword', 'onBack'),
  axe: carried('axe', 'atHip'),
  mace: carried('mace', 'atHip'),
  staff: [
    ['weapon', arm('staff')],
    ['onBack', arm('staff', lowered(0.24))],
  ],
  bow: [
    ['held', arm('bow')],
    ['onBack', arm('bow', lowered(0.34))],
    ['quiver', quiver()],
  ],
  shield: [['shield', shield('round', HERE, STEEL, STEEL)]],
  buckler: [['shield', shield('buckler', HERE, STEEL, STEEL)]],
  kiteShield: [['shield', shield('kite', HERE, STEEL, STEEL)]],
  towerShield: [['shield', shield('tower', HERE, STEEL, STEEL)]],
} as const satisfies Partial<Record<PlayerLayer, readonly Place[]>>;

export type Held = keyof typeof KINDS;
export const ARMS = Object.keys(KINDS) as readonly Held[];

export function armed(layer: Held): Pieces {
  const meshes = new Map<readonly Part[], SkinMesh>();
  const meshOf = (parts: readonly Part[]): SkinMesh => {
    const mesh = meshes.get(parts) ?? toSkinMesh(meshParts(parts, { within: WITHIN }), singleBone('hips'));
    meshes.set(parts, mesh);
    return mesh;
  };
  return Object.fromEntries(KINDS[layer].map(([part, parts]: Place) => [part, { mesh: meshOf(parts) }]));
}
