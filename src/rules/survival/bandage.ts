/** Bandages heal some health, by the Medical skill. */

import { skillOf } from '../character/attributes';
import { practise } from '../character/practise';
import { heal } from '../character/vitals';
import type { Entity } from '../entity';
import type { ItemRecord } from '../items/item';
import { takeFromList } from '../items/stacks';
import { switches } from '../switches';

const BASE_HEAL = 4;
const HEAL_PER_SKILL = 0.1;
const MAX_HEALED_FRACTION = 0.25;

export interface Bandaged {
  readonly kind: 'bandaged';
  /** Health points by the bandage's calculation; 0 if none was used. */
  readonly healed: number;
}

/** Uses a bandage from a list; null if the rule is off. */
export function bandage(
  item: ItemRecord,
  items: ItemRecord[] | null | undefined,
  entity: Entity | null | undefined,
  enabled = switches.bandaging,
): Bandaged | null {
  if (!enabled) return null;
  // Does nothing if the bandage is no longer in the list.
  if (!items || !entity || !takeFromList(items, item, 1)) return { kind: 'bandaged', healed: 0 };
  const own = BASE_HEAL + skillOf(entity, 'Medical') * HEAL_PER_SKILL;
  const healed = Math.round(Math.min(own, Math.max(BASE_HEAL, entity.maxHealth * MAX_HEALED_FRACTION)));
  heal(entity, healed);
  practise(entity, 'Medical');
  return { kind: 'bandaged', healed };
}
