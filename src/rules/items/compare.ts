/** Compares an item with what the character wears, figure by figure. */

import { attributeOf, skillOf } from '../character/attributes';
import { meanArmourValue } from '../combat/body';
import { entityMaxEncumbrance } from '../combat/characterValues';
import { damageSpan } from '../combat/damageRules';
import { secondsBetweenBlows } from '../combat/tempo';
import { ATTRIBUTES, type Attribute, type Entity, SKILLS, type Skill } from '../entity';
import { displacedBy, equipItem, slotsFor, type WearRefusal, wearRefusal } from './equip';
import { SLOT } from './equipSlots';
import type { ItemRecord } from './item';
import { isShield, weaponKind } from './weapons';

export type Figure =
  'damage' | 'blows' | 'armour' | 'maxHealth' | 'maxMagicka' | 'maxFatigue' | 'carries' | Attribute | Skill;

export interface Change {
  readonly figure: Figure;
  readonly now: number;
  readonly then: number;
}

interface Comparison {
  /** Why it cannot be worn. */
  readonly refusal: WearRefusal | null;
  /** What else it takes off: a shield takes a staff out of the hands. */
  readonly displaced: readonly ItemRecord[];
  readonly changes: readonly Change[];
}

/** The weapon in hand; null for bare fists. */
function weaponOf({ equip }: Entity): ItemRecord | null {
  const hands = [equip.slots[SLOT.RightHand], equip.slots[SLOT.LeftHand]];
  return hands.find((item) => item && !isShield(item)) ?? null;
}

/** In display order. Figures are rounded for display. */
function figuresOf(entity: Entity, fights: boolean): Map<Figure, number> {
  const weapon = weaponOf(entity);
  const { min, max } = damageSpan(entity, { weapon });
  const blows: [Figure, number][] = [
    ['damage', (Math.max(1, min) + Math.max(1, max)) / 2],
    ['blows', Math.round(60 / secondsBetweenBlows(entity, weapon))],
  ];
  return new Map<Figure, number>([
    ...(fights ? blows : []),
    ['armour', Math.round(meanArmourValue(entity) * 10) / 10],
    ['maxHealth', entity.maxHealth],
    ['maxMagicka', entity.maxMagicka],
    ['maxFatigue', entity.maxFatigue],
    ['carries', entityMaxEncumbrance(entity)],
    ...ATTRIBUTES.map((name) => [name, attributeOf(entity, name)] as const),
    ...SKILLS.map((name) => [name, skillOf(entity, name)] as const),
  ]);
}

/**
 * How the character's figures would change if it wore the item, tried on a copy. Null if it is worn already, or
 * is nothing to wear.
 */
export function compareWorn(wearer: Entity, item: ItemRecord): Comparison | null {
  if (typeof item.equipSlot === 'number' || slotsFor(item).length === 0) return null;
  const refusal = wearRefusal(wearer, item);
  if (refusal) return { refusal, displaced: [], changes: [] };
  const displaced = displacedBy(wearer, item);
  const fights = [item, ...displaced].some(weaponKind);
  const before = figuresOf(wearer, fights);
  const [copy, worn] = structuredClone([wearer, item] as const);
  copy.items.push(worn);
  equipItem(copy, worn);
  const after = figuresOf(copy, fights);
  const changes = [...before].flatMap(([figure, now]) => {
    const then = after.get(figure) ?? now;
    return then === now ? [] : [{ figure, now, then }];
  });
  return { refusal, displaced, changes };
}
