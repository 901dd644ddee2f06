/** What worn and held things do to their bearer: their powers stand in the one list of effects while they are worn. */

import { oneOf } from '../../core/table';
import { refreshMaxima } from '../character/vitals';
import { powerLeft } from '../combat/overhaul';
import { type ActiveEffect, ATTRIBUTES, type Entity, SKILLS } from '../entity';
import { POWERS, powerType } from '../items/artifacts';
import type { Enchantment, ItemRecord } from '../items/item';
import { wornItems } from '../items/worn';
import { affixPowers } from '../loot/affixes';
import { setPowers } from '../loot/itemSets';
import { marvelPowers } from '../loot/marvels';
import { addEffect, endEffects } from './activeEffects';
import { WORN_KEYS } from './effectKeys';
import { chanceAt, EFFECTS, effectName, magnitudeAt, subjectOf } from './effects';
import { spellOf } from './spells';

const CAST_WHEN_HELD = powerType('CastWhenHeld');

export interface EnchantmentContext {
  /** The present game minute. */
  readonly now?: () => number;
}

/** Everything a thing can do: its enchantments and the lines of its rarity. Nothing while nobody has told what it is. */
export function powersOf(item: ItemRecord): readonly Enchantment[] {
  if (item.unidentified) return [];
  const { enchantments = [], customEnchantments = [] } = item;
  return [...enchantments, ...customEnchantments, ...affixPowers(item), ...marvelPowers(item)];
}

const pinnedTo = (item: ItemRecord) => `worn:${item.equipSlot ?? ''}`;

/** A spell that lasts as long as the thing is worn, as strong as its first caster made it. */
function castWhileHeld(entity: Entity, item: ItemRecord, spellId: number, since: number): void {
  for (const effect of spellOf(spellId)?.effects ?? []) {
    const row = EFFECTS[effect.type];
    if (!row) continue;
    const subject = subjectOf(effect);
    const stat = ATTRIBUTES.find((attribute) => attribute === subject);
    addEffect(entity, {
      kind: row.key,
      source: pinnedTo(item),
      name: effectName(effect),
      magnitude: row.figures.includes('m') ? magnitudeAt(effect, 1).max : chanceAt(effect, 1),
      minutesLeft: null,
      since,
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
    magnitude: power.kind === 'flag' ? param : Math.ceil(param * powerLeft(item)),
    minutesLeft: null,
  };
  if (power.kind === 'attribute') {
    const stat = oneOf(ATTRIBUTES)(power.key.toLowerCase());
    addPower(entity, { ...common, kind: 'fortify', stat });
  } else if (power.kind === 'skill') {
    addPower(entity, { ...common, kind: 'fortifySkill', target: oneOf(SKILLS)(power.key) });
  } else addPower(entity, { ...common, kind: oneOf(WORN_KEYS)(power.key) });
}

/** Two lines of one thing that do the same add up. */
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

/** Totals of worn powers, for whoever shows them. */
function sumUp(entity: Entity): Record<string, number> {
  const totals: Record<string, number> = {};
  for (const { source, kind, stat, target, magnitude, ended } of entity.activeEffects) {
    if (ended || !source.startsWith('worn:')) continue;
    const key = stat ?? target ?? kind;
    totals[key] = (totals[key] ?? 0) + magnitude;
  }
  return totals;
}

/** What the powers of a whole set are pinned to. */
const SET_MAGIC: ItemRecord = { group: 'MagicItems', templateIndex: -1, name: 'Set', value: 0 };

/** Casts the spells of all held things anew and lays their powers; what was worn before and no longer is, ends. */
export function reapplyHeldEnchantments(entity: Entity, context: EnchantmentContext = {}): void {
  const now = context.now?.() ?? 0;
  const worn = wornItems(entity);
  if (worn.length === 0 && entity._enchantMods === undefined) return;
  endEffects(entity, ({ source }) => source.startsWith('worn:'));
  for (const item of worn) {
    const since = item.timeEffectsLastRerolled ?? now;
    for (const power of powersOf(item)) {
      // A power that nobody knows any more closes the list: what follows it was made for it.
      if (!POWERS[power.type]) break;
      if (power.type === CAST_WHEN_HELD) castWhileHeld(entity, item, power.param, since);
      else layPower(entity, item, power);
    }
  }
  for (const power of setPowers(entity)) layPower(entity, SET_MAGIC, power);
  entity._enchantMods = sumUp(entity);
  refreshMaxima(entity);
}

/** Changes the condition of a thing, and lets its powers fade or come back with it. */
export function changeCondition<Answer>(entity: Entity, item: ItemRecord, change: () => Answer): Answer {
  const before = powerLeft(item);
  const answer = change();
  if (powerLeft(item) !== before && powersOf(item).length > 0) reapplyHeldEnchantments(entity);
  return answer;
}
