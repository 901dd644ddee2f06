/** Repairs take time. Until a piece is finished and fetched, it stays with the smith, in the character's `atSmiths`. */

import { MINUTES_PER_DAY } from '../../core/clock';
import type { Entity } from '../entity';
import { canCarry } from '../items/carry';
import { repairFully } from '../items/condition';
import { type ItemRecord, mayPartWith } from '../items/item';
import { pickUp, putAway } from '../items/pack';
import { pay, repairPrice } from './services';

export interface Smith {
  /** Identifies the house. */
  readonly key: string;
  readonly name: string;
  /** 1 to 20. */
  readonly quality: number;
}

/** Minutes for a broken piece; others take a fraction of it. */
const LONGEST_REPAIR = 12 * 60;
const SHORTEST_REPAIR = 60;
/**
 * Finished pieces are sent on after these minutes: then every smith has them. So nothing is lost if the player never
 * returns to the house, or if it is gone.
 */
const SENT_ON_AFTER = 7 * MINUTES_PER_DAY;

export const repairDone = ({ repair }: ItemRecord, now: number): boolean => !repair || now >= repair.until;

export function repairMinutes({ currentCondition, maxCondition }: ItemRecord): number {
  const worn = 1 - (currentCondition ?? 0) / (maxCondition || 1);
  return Math.max(SHORTEST_REPAIR, Math.round(LONGEST_REPAIR * worn));
}

/** What a smith can take: worn pieces that the player may part with. */
export const repairable = (customer: Entity, quality: number): readonly ItemRecord[] =>
  customer.items.filter((item) => mayPartWith(item) && repairPrice(customer, item, quality) > 0);

/** The player's pieces that this smith has. */
export const piecesWith = ({ atSmiths = [] }: Entity, { key }: Smith, now: number): readonly ItemRecord[] =>
  atSmiths.filter(({ repair }) => !repair || repair.at === key || now >= repair.until + SENT_ON_AFTER);

/** Pays for all pieces and leaves them. False if there is not enough gold: then nothing changes. */
export function leaveForRepair(
  customer: Entity,
  items: readonly ItemRecord[],
  { key, name, quality }: Smith,
  now: number,
): boolean {
  const taken = repairable(customer, quality).filter((item) => items.includes(item));
  const price = taken.reduce((sum, item) => sum + repairPrice(customer, item, quality), 0);
  if (!pay(customer, price)) return false;
  customer.atSmiths ??= [];
  for (const item of taken) {
    const until = now + repairMinutes(item);
    const left = putAway(customer, item, customer.atSmiths);
    if (left) left.repair = { at: key, name, until };
  }
  return true;
}

/** Mends what is done by now, so that it is seen as it will be fetched. */
export function finishRepairs({ atSmiths = [] }: Entity, now: number): void {
  for (const item of atSmiths) if (repairDone(item, now)) repairFully(item);
}

/** Takes back a finished piece. Returns the reason if it stays with the smith. */
export function fetchRepaired(customer: Entity, item: ItemRecord, now: number): 'inWork' | 'tooHeavy' | null {
  if (!repairDone(item, now)) return 'inWork';
  if (!canCarry(customer, [item], [])) return 'tooHeavy';
  finishRepairs(customer, now);
  delete item.repair;
  pickUp(customer, item, customer.atSmiths ?? []);
  return null;
}
