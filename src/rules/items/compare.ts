/** Compares an item with what the character wears, figure by figure. */

import { attributeOf, skillOf } from '../character/attributes';
import { meanArmourValue } from '../combat/body';
import { entityMaxEncumbrance } from '../combat/characterValues';
import { damageSpan } from '../combat/damageRules';
import { secondsBetweenBlows } from '../combat/tempo';
import { ATTRIBUTES, type Attribute, type Entity, SKILLS, type Skill } from '../entity';
import { equipItem, wearRefusal } from './equip';
import type { ItemRecord } from './item';
import { weaponKind } from './weapons';

export type Figure =
  'damage' | 'blows' | 'armour' | 'maxHealth' | 'maxMagicka' | 'maxFatigue' | 'carries' | Attribute | Skill;

export interface Change {
  readonly figure: Figure;
  readonly now: number;
  readonly then: number;
}

/** In display order. Figures are rounded for display. */
function figuresOf(entity: Entity, weapon: ItemRecord | null, fights: boolean): Map<Figure, number> {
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
 * How the character's figures would change if it wore the item, tried on a copy. Null if it is worn already
 * or cannot be worn. `weapon` is the weapon in use.
 */
export function compareWorn(
  wearer: Entity,
  item: ItemRecord,
  weapon: ItemRecord | null,
): readonly Change[] | null {
  if (typeof item.equipSlot === 'number' || wearRefusal(wearer, item)) return null;
  const fights = weaponKind(item) !== undefined;
  const before = figuresOf(wearer, weapon, fights);
  const [copy, worn] = structuredClone([wearer, item] as const);
  copy.items.push(worn);
  equipItem(copy, worn);
  const after = figuresOf(copy, fights ? worn : weapon, fights);
  return [...before].flatMap(([figure, now]) => {
    const then = after.get(figure) ?? now;
    return then === now ? [] : [{ figure, now, then }];
  });
}
