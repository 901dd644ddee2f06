/** Random enchanted items: an ordinary item with a power or spell, and a name for it. */

import { pick, type RandomSource, rollBetween } from '../../core/random';
import { RANGE } from '../entity';
import { POWERS, powerType } from '../items/artifacts';
import { drawMaterial } from '../items/drawMaterial';
import type { Enchantment, ItemRecord } from '../items/item';
import { makeArmour, makeItem, makeWeapon } from '../items/makeItem';
import { foundKinds } from '../items/templates';
import { WEAPONS } from '../items/weapons';
import { EFFECTS, suitsBlows } from './effects';
import { type KnownSpell, SPELLS } from './spells';

/** Gold that each enchantment point adds to the value. */
export const FOUND_GOLD_PER_POINT = 2;

const isForSale = (spell: KnownSpell) => spell.price > 0;
const helps = (spell: KnownSpell) => spell.effects.some((effect) => EFFECTS[effect.type]?.helps);
/** More expensive spells are found at higher levels. */
const fits = (level: number) => (spell: KnownSpell) => spell.price <= 100 + level * 40;

/**
 * The spell must be for sale, within the price limit of the level and suited to the way the item
 * casts it. At level 5 the limit is 100 + 5 * 40 = 300 gold.
 */
function spellPower(level: number, key: 'CastWhenStrikes' | 'CastWhenUsed', random: RandomSource) {
  // A spell cast on use needs the range "self" and at least one helpful effect; its other effects
  // are not checked. A spell cast by a strike only has to pass suitsBlows.
  const suits = (spell: KnownSpell) =>
    key === 'CastWhenStrikes' ? suitsBlows(spell) : helps(spell) && spell.rangeType === RANGE.self;
  const spell = pick(random, SPELLS.filter(isForSale).filter(fits(level)).filter(suits));
  return { power: { type: powerType(key), param: spell.id }, name: spell.name, worth: spell.price };
}

function lastingPower(level: number, random: RandomSource) {
  const power = pick(
    random,
    POWERS.filter(({ kind }) => kind === 'attribute' || kind === 'skill'),
  );
  // The upper bound grows by one every two levels: at levels 4 and 5 the roll is between 2 and 6.
  const strength = rollBetween(random, 2, 4 + Math.floor(level / 2));
  return {
    power: { type: powerType(power.key), param: strength },
    name: power.key,
    worth: strength * power.points,
  };
}

/** Makes an enchanted item, unidentified. */
export function makeMagicItem(level: number, random: RandomSource): ItemRecord {
  // This one roll settles the sort of item: 40% weapons, 20% armour, 40% jewellery. Calls to the
  // random source follow in a fixed order, so reordering them changes what a seeded source
  // produces.
  const roll = random();
  let item: ItemRecord;
  let found: { readonly power: Enchantment; readonly name: string; readonly worth: number };
  if (roll < 0.4) {
    item = makeWeapon(pick(random, WEAPONS).index, drawMaterial('weapon', level, random));
    found = spellPower(level, 'CastWhenStrikes', random);
  } else if (roll < 0.6) {
    item = makeArmour(pick(random, foundKinds('Armor')).index, drawMaterial('armour', level, random));
    found = lastingPower(level, random);
  } else {
    item = makeItem(pick(random, foundKinds('Jewellery')).index);
    found = random() < 0.5 ? lastingPower(level, random) : spellPower(level, 'CastWhenUsed', random);
  }
  // The found enchantment replaces any that the plain item had. A strength of 6 at 5 points each
  // is worth 30 and adds 60 gold.
  return {
    ...item,
    name: `${item.name} of ${found.name}`,
    value: item.value + Math.round(found.worth * FOUND_GOLD_PER_POINT),
    enchantments: [found.power],
    unidentified: true,
  };
}
