/** What hands hold, each as seen from the bone that it hangs on; and what it is carried in. */

import type { PartName } from '../../../src/assets/tarnwick/tarnItemMap';
import type { PlayerLayer } from '../../../src/core/codes/players';
import { shield, type Weapon, weapon } from '../art/figures/arms';
import { BLADE, GOLD, STEEL } from '../art/figures/stuff';
import { Frame } from '../art/solids/frame';
import type { Part } from '../art/solids/solid';
import type { Pieces } from '../formats/bodies';
import { finished } from './finish';
import { modelled } from './model';
import { stiff } from './shares';

const WITHIN = 0.0012;
const HERE = new Frame([0, 0, 0]);

interface Arm {
  readonly kind: Weapon;
  /** In the hand, and where it is carried. */
  readonly parts: readonly PartName[];
}

const KINDS = {
  dagger: { kind: 'dagger', parts: ['weapon', 'atHip'] },
  sword: { kind: 'sword', parts: ['weapon', 'atHip'] },
  greatsword: { kind: 'greatsword', parts: ['weapon', 'onBack'] },
  axe: { kind: 'axe', parts: ['weapon', 'atHip'] },
  mace: { kind: 'mace', parts: ['weapon', 'atHip'] },
  staff: { kind: 'staff', parts: ['weapon', 'onBack'] },
  bow: { kind: 'bow', parts: ['held', 'onBack'] },
} as const satisfies Partial<Record<PlayerLayer, Arm>>;

export type Held = 'shield' | keyof typeof KINDS;
export const ARMS: readonly Held[] = ['shield', ...(Object.keys(KINDS) as (keyof typeof KINDS)[])];

export function armed(layer: Held): Pieces {
  if (layer === 'shield') return { shield: piece(shield('round', HERE, STEEL, STEEL)) };
  const arm: Arm = KINDS[layer];
  const own = piece(weapon(arm.kind, HERE, BLADE, GOLD));
  return Object.fromEntries(arm.parts.map((part) => [part, own]));
}

const piece = (parts: readonly Part[]) => ({
  mesh: finished(modelled(parts, { within: WITHIN }), stiff('hips')),
});
