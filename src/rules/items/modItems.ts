/** Items of the mods. Each is worn, used and drawn like one of the game's own. */

import modItemsSource from '../../../data/tables/modItems.csv?raw';
import { type Cell, number, oneOf, optional, readTable, span, text, whole } from '../../core/table';
import { type ModPotion, registerModPotion } from '../magic/potions';
import type { ItemTemplate } from './item';
import { NEVER_FOUND, registerCustomTemplates, templateNamed } from './templates';
import { registerWeapon, WEAPONS } from './weapons';

const like: Cell<ItemTemplate> = (cell) => templateNamed(cell);

export const MOD_ITEMS = readTable('modItems', modItemsSource, {
  index: whole,
  mod: oneOf(['comeSailAway', 'roleplayRealismItems']),
  setting: oneOf(['newWeapons', 'newArmor', 'boatParts']),
  name: text,
  like,
  rarity: optional(whole),
  weight: number,
  value: number,
  armour: whole,
  damage: optional(span),
  tempo: number,
});

type ItemMod = 'comeSailAway' | 'roleplayRealism' | 'roleplayRealismItems';

const PARALYSIS = '2,2';
/** Cures several ailments at once. The ids are an effect type and its subtype. */
export const PURIFICATION: ModPotion = {
  id: 'purification',
  displayName: 'Potion of Purification',
  level: 3,
  price: 160,
  effect: '2,0',
  secondary: ['2,1', PARALYSIS],
};
const ALCHEMISTS = { mod: 'roleplayRealismItems', setting: 'alchemistPotions' } as const;
const REALISM = { mod: 'roleplayRealism', setting: 'purificationPotion' } as const;

/** Registers the items of all mods. Those of inactive mods are never found or sold, but the player's own still work. */
export function registerModItems(isOn: (mod: ItemMod, setting: string) => boolean): void {
  const curesPoison = !isOn(REALISM.mod, 'Enabled') || isOn(REALISM.mod, REALISM.setting);
  const potion = curesPoison ? PURIFICATION : { ...PURIFICATION, secondary: [PARALYSIS] };
  registerModPotion(isOn(ALCHEMISTS.mod, ALCHEMISTS.setting) ? potion : { ...potion, level: Infinity });
  for (const row of MOD_ITEMS) {
    const { index, name, weight, value, armour, damage, tempo, rarity } = row;
    registerCustomTemplates([
      {
        ...row.like,
        index,
        name,
        baseWeight: weight,
        value,
        rarity: isOn(row.mod, row.setting) ? (rarity ?? row.like.rarity) : NEVER_FOUND,
        armour,
        like: row.like.index,
        place: -1,
        custom: true,
      },
    ]);
    const weapon = damage && WEAPONS.find((kind) => kind.index === row.like.index);
    if (weapon) registerWeapon({ ...weapon, index, name, damage, tempo });
  }
}
