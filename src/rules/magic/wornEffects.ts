/** Effects of worn items. They are active effects like all others, for as long as the item is worn. */

import { oneOf } from '../../core/table';
import { refreshMaxima } from '../character/vitals';
import { enchantmentFactor } from '../combat/overhaul';
import { type ActiveEffect, ATTRIBUTES, type Entity, SKILLS } from '../entity';
import { POWERS, powerType } from '../items/artifacts';
import type { Enchantment, ItemRecord } from '../items/item';
import { wornItems } from '../items/worn';
import { affixPowers } from '../loot/affixes';
import { ITEM_SETS, type ItemSet, setPowers } from '../loot/itemSets';
import { marvelPowers } from '../loot/marvels';
import { endEffects } from './activeEffects';
import { WORN_KEYS } from './effectKeys';
import { chanceAt, EFFECTS, effectName, magnitudeAt, subjectOf } from './effects';
import { spellOf } from './spells';

const CAST_WHEN_HELD = powerType('CastWhenHeld');

/** All enchantments of an item, including its affixes. Empty while it is unidentified. */
export function powersOf(item: ItemRecord): readonly Enchantment[] {
  if (item.unidentified) return [];
  const { enchantments = [], customEnchantments = [] } = item;
  return [...enchantments, ...customEnchantments, ...affixPowers(item), ...marvelPowers(item)];
}

const pinnedTo = (item: ItemRecord) => `worn:${item.equipSlot ?? item.legendary ?? ''}`;

/** Adds the effects of a spell that lasts while the item is worn, at their strength for level 1. */
function castWhileHeld(entity: Entity, item: ItemRecord, spellId: number): void {
  const spell = spellOf(spellId);
  for (const effect of spell?.effects ?? []) {
    const row = EFFECTS[effect.type];
    if (!row) continue;
    const subject = subjectOf(effect);
    const stat = ATTRIBUTES.find((attribute) => attribute === subject);
    addPower(entity, {
      kind: row.key,
      source: pinnedTo(item),
      name: effectName(effect, spell?.element),
      magnitude: row.figures.includes('m') ? magnitudeAt(effect, 1).max : chanceAt(effect, 1),
      minutesLeft: null,
      ...(stat ? { stat } : { target: subject }),
    });
  }
}

function layPower(entity: Entity, item: ItemRecord, { type, param }: Enchantment): void {
  const power = POWERS[type];
  if (!power || power.kind === 'cast') return;
  const common: Omit<ActiveEffect, 'kind'> = {
    source: pinnedTo(item),
    name: item.name,
    magnitude: power.kind === 'flag' ? param : Math.ceil(param * enchantmentFactor(item)),
    minutesLeft: null,
  };
  if (power.kind === 'attribute') {
    const stat = oneOf(ATTRIBUTES)(power.key.toLowerCase());
    addPower(entity, { ...common, kind: 'fortify', stat });
  } else if (power.kind === 'attributes') {
    for (const stat of ATTRIBUTES) addPower(entity, { ...common, kind: 'fortify', stat });
  } else if (power.kind === 'skill') {
    addPower(entity, { ...common, kind: 'fortifySkill', target: oneOf(SKILLS)(power.key) });
  } else addPower(entity, { ...common, kind: oneOf(WORN_KEYS)(power.key) });
}

/** Equal powers of one item add up. */
function addPower(entity: Entity, effect: ActiveEffect): void {
  const same = entity.activeEffects.find(
    (other) =>
      other.source === effect.source &&
      other.kind === effect.kind &&
      other.stat === effect.stat &&
      other.target === effect.target,
  );
  if (same) same.magnitude += effect.magnitude;
  else entity.activeEffects.push(effect);
}

/** Sums of all worn powers, for display. */
function sumUp(entity: Entity): Record<string, number> {
  const totals: Record<string, number> = {};
  for (const { source, kind, stat, target, magnitude, ended } of entity.activeEffects) {
    if (ended || !source.startsWith('worn:')) continue;
    const key = stat ?? target ?? kind;
    totals[key] = (totals[key] ?? 0) + magnitude;
  }
  return totals;
}

/** An item in place of a set, as the source of its bonuses. */
const itemOfSet = ({ key, name }: ItemSet): ItemRecord => ({
  group: 'MagicItems',
  templateIndex: -1,
  name,
  value: 0,
  legendary: key,
});

/** Recalculates the effects of all worn items. Effects of items that were taken off end. */
export function reapplyHeldEnchantments(entity: Entity): void {
  const worn = wornItems(entity);
  if (worn.length === 0 && entity._enchantMods === undefined) return;
  endEffects(entity, ({ source }) => source.startsWith('worn:'));
  for (const item of worn) {
    for (const power of powersOf(item)) {
      // An unknown power ends the list: those after it may depend on it.
      if (!POWERS[power.type]) break;
      if (power.type === CAST_WHEN_HELD) castWhileHeld(entity, item, power.param);
      else layPower(entity, item, power);
    }
  }
  for (const set of ITEM_SETS)
    for (const power of setPowers(entity, set)) layPower(entity, itemOfSet(set), power);
  entity._enchantMods = sumUp(entity);
  refreshMaxima(entity);
}

/** Changes an item's condition, and updates its powers if they fade with it. */
export function changeCondition<Answer>(entity: Entity, item: ItemRecord, change: () => Answer): Answer {
  const before = enchantmentFactor(item);
  const answer = change();
  if (enchantmentFactor(item) !== before && powersOf(item).length > 0) reapplyHeldEnchantments(entity);
  return answer;
}
