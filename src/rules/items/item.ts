/** The item record: plain data in exactly one list, which is saved with it. */

import type { WornAt } from './equipSlots';

export const ITEM_GROUPS = [
  'Drugs',
  'UselessItems1',
  'Armor',
  'Weapons',
  'MagicItems',
  'Artifacts',
  'MensClothing',
  'Books',
  'Herbs',
  'UselessItems2',
  'ReligiousItems',
  'Maps',
  'WomensClothing',
  'Paintings',
  'Gems',
  'SmallPlants',
  'LargePlants',
  'Organs',
  'Skins',
  'MythicParts',
  'HolyThings',
  'Metals',
  'Minerals',
  'Transportation',
  'Deeds',
  'Jewellery',
  'QuestItems',
  'MiscItems',
  'Currency',
] as const;
/** The index of a group in ITEM_GROUPS is its number in quests and data files. */
export type ItemGroup = (typeof ITEM_GROUPS)[number];

export interface Enchantment {
  readonly type: number;
  readonly param: number;
}

export const RARITIES = ['magic', 'rare', 'legendary', 'aetheric', 'gilded'] as const;
export type Rarity = (typeof RARITIES)[number];

export interface ItemRecord {
  group: ItemGroup;
  templateIndex: number;
  name: string;
  /** Code of a weapon material for weapons, and of an armour material for armour. */
  material?: number;
  nativeMaterialValue?: number;
  dyeColor?: number;
  dye?: number;
  variant?: number;
  artifact?: boolean;
  questItem?: boolean;
  /** Text of a letter that the player keeps after its quest has ended. */
  letter?: string;
  /** The active quest that it belongs to, and its symbol there. */
  quest?: {
    readonly uid: number;
    readonly symbol: string;
    /** The quest wants it to be dropped somewhere. */
    readonly drops?: true;
  };
  /** Slot number while worn. */
  equipSlot?: number | null;
  maxCondition?: number | null;
  currentCondition?: number;
  /** Absent means 1. */
  stackCount?: number;
  /** Gold for a single one. */
  value: number;
  lent?: true | 'arms';
  /** Previous owner and place of origin. */
  provenance?: { readonly from: string; readonly place: string };
  /** Overrides the enchantment capacity of its kind. */
  enchantmentPoints?: number;
  enchantments?: readonly Enchantment[];
  /** A Masterwork's own enchantment, in addition to those of an enchanter. */
  customEnchantments?: readonly Enchantment[];
  trappedSoulType?: number | null;
  worldTextureArchive?: number;
  worldTextureRecord?: number;
  rarity?: Rarity;
  /** Its powers are not known yet. */
  unidentified?: boolean;
  /** Number of the poison on a weapon. The next wound uses it up. */
  poison?: number;
  affixes?: readonly { readonly id: string; readonly gem?: number }[];
  exalted?: boolean;
  /** A sealed weapon: its damage grows with the owner's renown in the shared world. */
  sealed?: boolean;
  /** How often an affix was replaced, the id of an added one, and how often the item was honed. */
  reforged?: number;
  imprint?: string;
  honed?: number;
  legendary?: string;
  foodStage?: number;
  /** Game minutes left of a light source that was used before. */
  burnsFor?: number;
  /** A light source that was placed and is burning. */
  alight?: boolean;
  /** A smith has it: the house and its name, and the game minute at which the work is done. */
  repair?: { readonly at: string; readonly name: string; readonly until: number } | null;
  /** Potion: percent of extra strength. */
  potent?: number;
  /** Crafted items: the maker, and the index of the quality. */
  made?: { readonly by: string; readonly quality: number };
  /** Potion: key of its recipe. Book: its number. Recipe, letter or map: its subject. */
  message?: string | number;
}

/** Whether its owner may sell it, use it up or work on it. Quest items and lent gear are not theirs. */
export const mayPartWith = ({ questItem, lent }: Pick<ItemRecord, 'questItem' | 'lent'>): boolean =>
  !questItem && !lent;

/** A kind of item: the data that all its items share. */
export interface ItemTemplate {
  readonly index: number;
  readonly group: ItemGroup;
  /** Number within the group, for quests. */
  readonly place: number;
  readonly name: string;
  /** Kilograms. `weight` has the same value. */
  readonly baseWeight: number;
  readonly weight: number;
  /** Gold for a new one without material or enchantment. */
  readonly value: number;
  /** Condition when new, before the material counts. */
  readonly hitPoints: number;
  /** Enchantment capacity, before the material counts. */
  readonly enchantmentPoints: number;
  /** Where it is worn or held; null if it cannot be. */
  readonly worn: WornAt | null;
  /** From 1, common, to 20, never found as random loot. */
  readonly rarity: number;
  readonly variants: number;
  readonly isIngredient: boolean;
  readonly stackable: boolean;
  readonly playerTextureArchive: number;
  readonly playerTextureRecord: number;
  readonly worldTextureArchive?: number | undefined;
  readonly worldTextureRecord?: number | undefined;
  readonly worldTexArchive?: number | undefined;
  readonly worldTexRecord?: number | undefined;
  /** Added by a mod. */
  readonly custom?: boolean;
  /** For a mod's kind: template of the original kind with the same pictures. */
  readonly like?: number;
  /** Added to the armour value of its material. */
  readonly armour?: number;
  /** For a mod's kind: overrides the calculation of enchantment capacity. */
  readonly enchantmentPower?: (item: ItemRecord, rule: EnchantmentRule) => number;
}

export interface EnchantmentRule {
  readonly enchantmentPoints: number;
  readonly armorEnchantmentMultiplier: number;
}
