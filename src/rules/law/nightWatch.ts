/** What somebody of the night watch says to whoever stands before a locked gate. */

import { chanceOf } from '../../core/random';
import { skillOf } from '../character/attributes';
import type { Entity } from '../entity';

/** What one gate has seen of the player. */
export interface GateNight {
  /** The day on whose evening it was locked: everything but `letIn` is forgotten with the next. */
  night: number;
  /** Nights on which the player was let in. */
  letIn: number;
  /** Their story was heard, and not believed. */
  refused: boolean;
  open: boolean;
  /** The watch is dead, and nobody has taken their place. */
  unmanned: boolean;
  /** Somebody has seen what became of the watch. */
  barred: boolean;
}

export const newNight = (night: number, letIn = 0): GateNight => ({
  night,
  letIn,
  refused: false,
  open: false,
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
  /** Has a house in the town. */
  readonly atHome: boolean;
}

/** Nights after which one is a familiar face. */
const FAMILIAR = 2;
/** Share of the watch that cannot be bought. */
const HONEST = 0.4;
const BRIBE = { least: 10, aLevel: 4 } as const;

export const bribeFor = ({ level }: Pick<Entity, 'level'>): number => BRIBE.least + level * BRIBE.aLevel;

/** Chance that a story is believed: a gift for words helps, and so does a good name. */
export const believedAtGate = ({ player, reputation }: Asker): number =>
  Math.min(0.95, 0.4 + skillOf(player as Entity, 'Etiquette') / 150 + reputation / 200);

/** Changes what the gate knows; `gold` of a bribe is the caller's to take. */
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
  const isHonest = chanceOf(town * 31 + gate.night) < HONEST;
  if (plea === 'bribe') {
    if (asker.player.gold < bribeFor(asker.player)) return 'noGold';
    return isHonest ? 'honest' : opens('bribed');
  }
  if (asker.atHome || gate.letIn >= FAMILIAR) return opens('waved');
  if (gate.refused) return 'refusedBefore';
  if (asker.reputation < 0) return 'shut';
  // Whoever cannot be bought has a heart for travellers: nobody who means well has to wait for the morning.
  if (isHonest || roll < believedAtGate(asker)) return opens('letIn');
  gate.refused = true;
  return 'refused';
}
