/** The item record: a plain record that lies in one list at a time and is saved with it. */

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
/** The group's place in the list is its number in quests and data files. */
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
  /** Weapons: a weapon material. Armor: an armour material. */
  material?: number;
  nativeMaterialValue?: number;
  dyeColor?: number;
  dye?: number;
  variant?: number;
  artifact?: boolean;
  questItem?: boolean;
  /** The running quest that it belongs to, and what the quest calls it. */
  quest?: {
    readonly uid: number;
    readonly symbol: string /** It is to be put down somewhere. */;
    readonly drops?: true;
  };
  /** Set while worn. */
  equipSlot?: number | null;
  maxCondition?: number | null;
  currentCondition?: number;
  /** Absent means one. */
  stackCount?: number;
  /** Gold for one of them. */
  value: number;
  lent?: true | 'arms';
  /** Who had it, and where. */
  provenance?: { readonly from: string; readonly place: string };
  /** Capacity of its own, in place of its kind's. */
  enchantmentPoints?: number;
  enchantments?: readonly Enchantment[];
  customEnchantments?: readonly Enchantment[];
  trappedSoulType?: number | null;
  timeEffectsLastRerolled?: number;
  worldTextureArchive?: number;
  worldTextureRecord?: number;
  rarity?: Rarity;
  /** Nobody has told yet what it can do. */
  unidentified?: boolean;
  /** The poison on a blade, by number; the next wound takes it. */
  poison?: number;
  affixes?: readonly { readonly id: string; readonly gem?: number }[];
  exalted?: boolean;
  /** A weapon with a seal, which grows with its bearer's name in the shared world. */
  sealed?: boolean;
  /** How often a line was changed, the line that was pressed in, and how often it was honed. */
  reforged?: number;
  imprint?: string;
  honed?: number;
  legendary?: string;
  foodStage?: number;
  /** A light that was used before: game minutes for which it still burns. */
  burnsFor?: number;
  /** It lies somewhere and burns. */
  alight?: boolean;
  /** Potion: percent by which it is stronger than its recipe. */
  potent?: number;
  /** Made by hand: by whom, and how well, as a place in the qualities of crafts. */
  made?: { readonly by: string; readonly quality: number };
  /** Potion: the key of its recipe. Book: its number. Recipe, letter, map: what it tells of. */
  message?: string | number;
}

/** A kind of thing: what all its items share. */
export interface ItemTemplate {
  readonly index: number;
  readonly group: ItemGroup;
  /** Number within the group, as quests name it. */
  readonly place: number;
  readonly name: string;
  /** Kilograms; `weight` holds the same. */
  readonly baseWeight: number;
  readonly weight: number;
  /** Gold for a plain new one. */
  readonly value: number;
  /** Condition when new, before its material counts. */
  readonly hitPoints: number;
  /** Enchantment it can carry, before its material counts. */
  readonly enchantmentPoints: number;
  /** Where it is worn or held; null for what is only carried. */
  readonly worn: WornAt | null;
  /** 1 found everywhere to 20 never found by chance. */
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
  /** Set on kinds that mods add. */
  readonly custom?: boolean;
  /** The game's own kind as which one of a mod is drawn. */
  readonly like?: number;
  /** Points of armour more or less than its metal gives. */
  readonly armour?: number;
  /** A mod kind's own rule for how much enchantment its items carry. */
  readonly enchantmentPower?: (item: ItemRecord, rule: EnchantmentRule) => number;
}

export interface EnchantmentRule {
  readonly enchantmentPoints: number;
  readonly armorEnchantmentMultiplier: number;
}
