/** What an item is good for, where its figures do not show it. */

import { arrowsFrom } from '../../rules/crafts/fletching';
import { forageTool } from '../../rules/crafts/foraging';
import { takesHeartwood } from '../../rules/crafts/making';
import { type Act, RECIPES } from '../../rules/crafts/recipes';
import { TOOLS } from '../../rules/crafts/tools';
import type { ItemRecord } from '../../rules/items/item';
import { isUseOff } from '../../rules/items/itemUses';
import { givesLight } from '../../rules/items/lights';
import { templateNamed, templateOf } from '../../rules/items/templates';
import { isSettable } from '../../rules/loot/gems';
import { lootRarityOn } from '../../rules/loot/rarity';
import { drinkable } from '../../rules/magic/potions';
import { hasUse } from '../../rules/magic/useItem';
import { foodOf } from '../../rules/survival/food';
import { switches } from '../../rules/switches';
import { keyOf } from '../../systems/input/keyOf';
import { isActive } from '../../systems/settings/modSettings';
import { t } from '../words';

const PURPOSES: ReadonlyMap<number, string> = new Map([
  ...Object.entries({
    Arrow: 'arrow',
    Bandage: 'bandage',
    Bedroll: 'bedroll',
    Firewood: 'firewood',
    'Lamp Oil': 'lampOil',
    Oats: 'oats',
    Skillet: 'skillet',
    'Soul Trap': 'soulTrap',
    Tent: 'tent',
    Tinderbox: 'tinderbox',
    'Wagon Repair Kit': 'wagonKit',
    Waterskin: 'waterskin',
    Waystone: 'waystone',
  }).map(([name, text]) => [templateNamed(name).index, `gear.does.${text}`] as const),
  [templateNamed('Letter of Credit').index, 'bank.letterNote'] as const,
]);

/** How long food and drink last, while the player has to eat and drink. */
function foodLines(item: ItemRecord): string[] {
  const { fills = 0, quenches = 0 } = (switches.needs !== 'off' && foodOf(item)) || {};
  return [
    ...(fills > 0 ? [t('prof.fills', { hours: fills })] : []),
    ...(quenches > 0 ? [t('gear.does.drink', { hours: quenches })] : []),
  ];
}

/** Groups with items that are sold and found, but need not have a use. */
const ODDMENTS: readonly string[] = ['UselessItems1', 'UselessItems2', 'ReligiousItems', 'Paintings'];

const purposeOfAct = (act: Act): string => (act === 'brew' || act === 'cook' ? act : 'craft');

/** Template indices of all ingredients, by what is made of them. */
const ingredients = new Map<string, Set<number>>();
for (const recipe of RECIPES) {
  const { act, needs } = recipe;
  const purpose = purposeOfAct(act);
  const known = ingredients.get(purpose) ?? new Set();
  for (const { index } of needs) known.add(index);
  if (takesHeartwood(recipe)) known.add(templateNamed('Heartwood').index);
  ingredients.set(purpose, known);
}

/** Names the key that opens the saddle panel. */
export const saddleLine = (): string => t('saddle.hello.key', { key: keyOf('transport') });

/** One line for each purpose; none if the item's figures or its name say enough. */
export function purposeLines(item: ItemRecord): readonly string[] {
  const { templateIndex: index, group } = item;
  const own = isUseOff(item) ? undefined : PURPOSES.get(index);
  const tool = TOOLS.get(index);
  const arrows = arrowsFrom(item);
  const lines = [
    ...(own ? [t(own)] : []),
    ...(group === 'Transportation' ? [saddleLine()] : []),
    ...foodLines(item),
    ...(arrows > 0 ? [t('gear.does.fletch', { count: arrows })] : []),
    ...(forageTool(item) === 'Spade' && isActive('foraging') ? [t('gear.does.spade')] : []),
    ...(tool ? [t('gear.does.tool', { work: t(`prof.name.${tool}`) })] : []),
    ...(isSettable(item) && lootRarityOn() ? [t('gear.does.gem')] : []),
    ...[...ingredients].flatMap(([purpose, known]) => (known.has(index) ? [t(`gear.does.${purpose}`)] : [])),
  ];
  const mayBeUseless = ODDMENTS.includes(group) || templateOf(index)?.isIngredient;
  if (lines.length > 0 || !mayBeUseless || item.questItem || item.quest || item.letter) return lines;
  const isUsed = foodOf(item) || drinkable(item) || givesLight(item) || hasUse(item);
  return isUsed ? [] : [t('gear.does.sell')];
}
