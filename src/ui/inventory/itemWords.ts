/** Texts about items. */

import { playMinutes } from '../../core/clock';
import { baseDamageMax, baseDamageMin } from '../../rules/combat/damageRules';
import { QUALITIES } from '../../rules/crafts/professions';
import type { Entity, SpellEffect } from '../../rules/entity';
import { armourValueOf, isArmour } from '../../rules/items/armourValue';
import { WAGON_CAPACITY } from '../../rules/items/carry';
import { conditionWord } from '../../rules/items/condition';
import type { WearRefusal } from '../../rules/items/equip';
import type { ItemRecord, Rarity } from '../../rules/items/item';
import { isMap } from '../../rules/items/maps';
import { materialOf } from '../../rules/items/materials';
import { isProvenanceIntact } from '../../rules/items/provenance';
import { countOf } from '../../rules/items/stacks';
import { templateNamed, templateOf } from '../../rules/items/templates';
import { weaponKind } from '../../rules/items/weapons';
import { itemWeight } from '../../rules/items/weight';
import { setBonusLines } from '../../rules/loot/itemSets';
import { EFFECTS, subjectOf } from '../../rules/magic/effects';
import { powerWords } from '../../rules/magic/enchanting';
import { drinkable } from '../../rules/magic/potions';
import { soulIn } from '../../rules/magic/soulVessels';
import { powersOf } from '../../rules/magic/wornEffects';
import { fullWorth } from '../../rules/shops/prices';
import { buyersOf } from '../../rules/shops/stock';
import { nameOf, thingName } from '../../rules/tableNames';
import { capitalised, numberText, uncapitalised } from '../../text/textManager';
import { skillName } from '../character/characterWords';
import { effectLine } from '../character/spellWords';
import { t } from '../words';
import { purposeLines } from './itemPurpose';

/** The name of a quest by its number; null if it has none. */
type QuestName = (uid: number) => string | null;
const unnamed: QuestName = () => null;
/**
 * Shared by the whole module. Until a game registers its quests, no quest has a name and questLine
 * uses its general text.
 */
let questName = unnamed;

/** Registers the running game's quests. Returns the unsubscribe function. */
export function nameQuests(find: QuestName): () => void {
  questName = find;
  return () => {
    // Only the registration that is still in force is removed. If a second game registers before
    // the first one unsubscribes, the late call must not wipe out the names of the second.
    if (questName === find) questName = unnamed;
  };
}

/** Says that a quest needs the item, and which one. */
export function questLine({ quest: ref }: Pick<ItemRecord, 'quest'>): string {
  // Three cases lead to the general text: no quest reference, no quest found by that number, and a
  // quest without a name.
  const quest = ref && questName(ref.uid);
  return quest ? t('gear.ofQuestNamed', { quest }) : t('gear.ofQuest');
}

/** The name for display. An unidentified item shows only its kind. */
export function itemName(item: ItemRecord): string {
  // The soul comes before the check for unidentified items, so a filled vessel always tells whose
  // soul it holds.
  const soul = soulIn(item);
  if (soul) return t('gear.soul', { name: thingName(item.name), soul: nameOf('foe', soul.name) });
  if (!item.unidentified) return thingName(item.name);
  // The template's name hides the item's own name, which could give away what it is. The own name
  // serves only if there is no template.
  const kind = templateOf(item.templateIndex)?.name ?? item.name;
  const material = materialOf(item);
  // The name goes into the middle of a phrase and so loses its capital; the finished phrase gets
  // one again below.
  const name = uncapitalised(thingName(material ? `${material.name} ${kind}` : kind));
  return capitalised(t('gear.strange', { name }));
}

/** The rarity whose colour an item has. Enchanted and unidentified ones count as magic at least. */
export function rarityShown(item: ItemRecord): Rarity | undefined {
  // The item's own rarity wins, even for an artifact. Empty lists of enchantments have length 0
  // and do not count as magic.
  if (item.rarity) return item.rarity;
  if (item.artifact) return 'legendary';
  const isMagic = item.unidentified || item.enchantments?.length || item.customEnchantments?.length;
  return isMagic ? 'magic' : undefined;
}

/** Why an item cannot be worn. */
export const refusalText = (refusal: WearRefusal, item: ItemRecord): string =>
  refusal === 'tooSmall'
    ? t('giant.weapon.tooSmall', { item: itemName(item) })
    : t(`gear.refuse.${refusal}`, { name: itemName(item) });

/** Tells that wearing something else has taken these out of the hands; null if there are none. */
export const displacedText = (items: readonly ItemRecord[]): string | null =>
  items.length > 0 ? t('gear.displaced', { name: items.map(itemName) }) : null;

export const itemLabel = (item: ItemRecord): string =>
  countOf(item) > 1 ? `${itemName(item)} (${countOf(item)})` : itemName(item);

/**
 * Rounds to two decimals: 1.237 becomes 123.7, then 124, then 1.24.
 */
export const kilograms = (weight: number): string => numberText(Math.round(weight * 100) / 100);

/** Items whose use cannot be seen from their figures. */
const TEAM: ReadonlyMap<number, string> = new Map([
  [templateNamed('Cart').index, 'gear.does.cart'],
  [templateNamed('Horse').index, 'gear.does.horse'],
]);

/** What a drink does: "+20–30 health". */
function drinkText(drinker: Entity, effect: SpellEffect): string {
  const { magnitudeMin: min = 0, magnitudeMax: max = 0 } = effect;
  // Only healing effects get the short form with points; the others are worded as in the spell
  // texts.
  if (EFFECTS[effect.type]?.key !== 'heal') return effectLine(drinker, effect);
  // A fixed strength shows one number: 25 and 25 give 25, while 20 and 30 give 20–30.
  return t(`gear.gives.${subjectOf(effect)}`, { points: min === max ? max : `${min}–${max}` });
}

/** The shops that buy an item; empty if none does. */
export function buyersText(item: ItemRecord): string {
  const shops = buyersOf(item).map((building) => t(`world.building.${building}`));
  return shops.length > 0 ? t('gear.buyers', { shops }) : '';
}

function damageOf(item: ItemRecord): { readonly min: number; readonly max: number } {
  // The material's bonus applies to both ends, and each end is kept at 1 or more. A base of 1 to 6
  // with a material of -2 gives 1 to 4, not -1 to 4.
  const more = materialOf(item)?.damage ?? 0;
  return { min: Math.max(1, baseDamageMin(item) + more), max: Math.max(1, baseDamageMax(item) + more) };
}

/** A weapon's damage, or the armour of a piece; empty for everything else. */
export function strengthText(item: ItemRecord): string {
  // Armour is asked first, so a piece that counted as both would show its armour value.
  if (isArmour(item)) return String(armourValueOf(item));
  if (!weaponKind(item)) return '';
  const { min, max } = damageOf(item);
  return `${min}–${max}`;
}

/** An item's figures and powers, one per line. */
export function itemLines(item: ItemRecord, wearer: Entity): string[] {
  // The order of the pushes is the order on the card: figures first, then uses and powers, then
  // notes on quest, seal, poison, maker and origin. The wearer matters only for drinks and set
  // bonuses.
  const lines: string[] = [];
  const weapon = weaponKind(item);
  if (weapon) {
    lines.push(t('gear.damage', damageOf(item)), skillName(weapon.skill));
    if (weapon.hands === 'Both') lines.push(t('gear.bothHands'));
  }
  if (isArmour(item)) lines.push(t('gear.armour', { value: armourValueOf(item) }));
  const condition = conditionWord(item);
  if (condition) lines.push(t(`gear.condition.${condition}`));
  const team = TEAM.get(item.templateIndex);
  const count = countOf(item);
  // itemWeight covers the whole stack, so it is divided to get the weight of one piece: 2 kg for 4
  // pieces gives 0.5. fullWorth is already the worth of one piece, as the inventory list
  // multiplies it by the count.
  const kg = kilograms(itemWeight(item) / count);
  // A stack gets one line with weight and worth of each piece. A single item gets two, and for a
  // cart or horse the first one tells its use instead of its weight.
  if (count > 1) lines.push(t('gear.each', { kg, gold: fullWorth(item) }));
  else
    lines.push(
      team ? t(team, { kg: WAGON_CAPACITY }) : t('gear.weight', { kg }),
      t('gear.worth', { gold: fullWorth(item) }),
    );
  // A missing value and 0 both give no line.
  if (item.burnsFor) lines.push(t('gear.burnsFor', { n: playMinutes(item.burnsFor) }));
  if (isMap(item)) lines.push(t('gear.does.map'));
  const spell = drinkable(item);
  if (spell) lines.push(...spell.effects.map((effect) => drinkText(wearer, effect)));
  lines.push(...purposeLines(item));
  if (item.unidentified) lines.push(t('gear.unknownPower'));
  lines.push(...powersOf(item).map(powerWords), ...setBonusLines(item, wearer));
  if (item.questItem) lines.push(questLine(item));
  // An unidentified item keeps quiet about its seal.
  if (item.sealed && !item.unidentified) lines.push(t('gear.sealed'));
  // Compared with undefined because 0 would be a poison too, and a plain truth test would miss it.
  if (item.poison !== undefined) lines.push(t('gear.poisoned'));
  if (item.made?.by)
    lines.push(
      t('gear.made', { quality: t(`prof.quality.${QUALITIES[item.made.quality]}`), by: item.made.by }),
    );
  // The origin is told only while the provenance still holds.
  if (item.provenance && isProvenanceIntact(item)) lines.push(t('gear.provenance', item.provenance));
  // Parts that had nothing to say may have given an empty text, which would appear as a blank
  // entry in the list.
  return lines.filter((line) => line !== '');
}
