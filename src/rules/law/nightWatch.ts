/** The night watch at a locked town gate: whether it opens for the player. */

import { chanceOf } from '../../core/random';
import { skillOf } from '../character/attributes';
import type { Entity } from '../entity';

/** What one gate remembers of the player. */
export interface GateNight {
  /** The day on whose evening the gate was locked. The next night resets everything but `letIn`. */
  night: number;
  /** Number of nights on which the player was let in. */
  letIn: number;
  /** The watch did not believe the player's story. */
  refused: boolean;
  open: boolean;
  /** The guard has left his post to fight the player. */
  fights: boolean;
  /** The guards are dead and have not been replaced. */
  unmanned: boolean;
  /** The death of the guards was discovered. */
  barred: boolean;
}

export const newNight = (night: number, letIn = 0): GateNight => ({
  night,
  letIn,
  refused: false,
  open: false,
  fights: false,
  unmanned: false,
  barred: false,
});

export type Plea = 'ask' | 'bribe';
export type GateAnswer =
  | 'barred'
  | 'known'
  | 'waved'
  | 'refusedBefore'
  | 'shut'
  | 'letIn'
  | 'refused'
  | 'noGold'
  | 'honest'
  | 'bribed';

export interface Asker {
  readonly player: Pick<Entity, 'gold' | 'level' | 'skills' | 'attributes' | 'activeEffects'>;
  readonly wanted: boolean;
  readonly reputation: number;
  /** Owns a house in the town. */
  readonly atHome: boolean;
}

/** After this many nights the watch recognises the player. */
const FAMILIAR_AFTER_NIGHTS = 2;
/** Fraction of guards who cannot be bribed. */
const HONEST_FRACTION = 0.4;
const BRIBE = { least: 10, aLevel: 4 } as const;

export const bribeFor = ({ level }: Pick<Entity, 'level'>): number => BRIBE.least + level * BRIBE.aLevel;

/** Chance from 0 to 1 that the watch believes the player. */
export const believedAtGate = ({ player, reputation }: Asker): number =>
  Math.min(0.95, 0.4 + skillOf(player as Entity, 'Etiquette') / 150 + reputation / 200);

/** Updates the gate. The caller takes the `gold` of a bribe. */
export function answerAtGate(
  gate: GateNight,
  plea: Plea,
  asker: Asker,
  town: number,
  roll: number,
): GateAnswer {
  const opens = (answer: GateAnswer): GateAnswer => {
    gate.open = true;
    gate.letIn++;
    return answer;
  };
  if (gate.barred) return 'barred';
  if (asker.wanted) return 'known';
  const isHonest = chanceOf(town * 31 + gate.night) < HONEST_FRACTION;
  if (plea === 'bribe') {
    if (asker.player.gold < bribeFor(asker.player)) return 'noGold';
    return isHonest ? 'honest' : opens('bribed');
  }
  if (asker.atHome || gate.letIn >= FAMILIAR_AFTER_NIGHTS) return opens('waved');
  if (gate.refused) return 'refusedBefore';
  if (asker.reputation < 0) return 'shut';
  // A town with honest guards always lets well-meaning travellers in, so that nobody has to wait until
  // morning.
  if (isHonest || roll < believedAtGate(asker)) return opens('letIn');
  gate.refused = true;
  return 'refused';
}
