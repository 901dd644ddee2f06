/** Item templates: the game's own table, and kinds that mods add after its end. */

import itemsSource from '../../../data/tables/items.csv?raw';
import { ITEM_ARCHIVE, ITEM_WORLD_ARCHIVE } from '../../core/codes/textures';
import { number, oneOf, optional, readTable, text, whole } from '../../core/table';
import { WORN_AT } from './equipSlots';
import { ITEM_GROUPS, type ItemGroup, type ItemRecord, type ItemTemplate } from './item';

const rows = readTable('items', itemsSource, {
  index: whole,
  group: oneOf(ITEM_GROUPS),
  place: whole,
  name: text,
  weight: number,
  value: number,
  hitPoints: whole,
  enchantment: whole,
  worn: optional(oneOf(WORN_AT)),
  rarity: whole,
  variants: whole,
  flags: text,
});

/** The game's own kinds. A kind's `index` is its index here. */
export const ITEM_TEMPLATES: readonly ItemTemplate[] = rows.map((row, place) => {
  if (row.index !== place) throw new Error(`[tables] items: row ${place} has index ${row.index}`);
  return Object.freeze({
    index: row.index,
    group: row.group,
    place: row.place,
    name: row.name,
    baseWeight: row.weight,
    weight: row.weight,
    value: row.value,
    hitPoints: row.hitPoints,
    enchantmentPoints: row.enchantment,
    worn: row.worn,
    rarity: row.rarity,
    variants: row.variants,
    isIngredient: row.flags.includes('i'),
    stackable: row.flags.includes('s'),
    playerTextureArchive: ITEM_ARCHIVE,
    playerTextureRecord: row.index,
    worldTextureArchive: ITEM_WORLD_ARCHIVE,
    worldTextureRecord: row.index,
    worldTexArchive: ITEM_WORLD_ARCHIVE,
    worldTexRecord: row.index,
  });
});

/** Rarity of kinds that are never found by chance. */
export const NEVER_FOUND = 20;

const byGroup = new Map<ItemGroup, ItemTemplate[]>(ITEM_GROUPS.map((group) => [group, []]));
for (const template of ITEM_TEMPLATES) byGroup.get(template.group)?.push(template);
for (const kinds of byGroup.values()) kinds.sort((a, b) => a.place - b.place);

const custom = new Map<number, ItemTemplate>();

export function templateOf(index: number): ItemTemplate | undefined {
  return ITEM_TEMPLATES[index] ?? custom.get(index);
}

/** The template whose pictures show an item in the hand or on the body. */
export const drawnAs = ({ templateIndex }: Pick<ItemRecord, 'templateIndex'>): number =>
  custom.get(templateIndex)?.like ?? templateIndex;

/** All kinds of a group, ordered by their number in it. */
export function templatesOf(group: ItemGroup): readonly ItemTemplate[] {
  return byGroup.get(group) ?? [];
}

/** Kinds of a group that can be random loot. Others, such as bars and planks, can only be made. */
export const foundKinds = (group: ItemGroup): readonly ItemTemplate[] =>
  templatesOf(group).filter(({ rarity }) => rarity < NEVER_FOUND);

/** The kind with a group and a number in it, as quests refer to items. */
export function templateAt(group: ItemGroup, place: number): ItemTemplate | undefined {
  return byGroup.get(group)?.find((template) => template.place === place);
}

/** The kind with this English name. Throws if there is none. */
export function templateNamed(name: string): ItemTemplate {
  const isNamed = (candidate: ItemTemplate) => candidate.name === name;
  const template = ITEM_TEMPLATES.find(isNamed) ?? [...custom.values()].find(isNamed);
  if (!template) throw new Error(`[tables] there is no item "${name}"`);
  return template;
}

/** A mod's kind; missing fields get defaults. */
export type CustomTemplate = Partial<ItemTemplate> & { readonly index: number };

/** Adds kinds after the end of the table. Returns the number of all kinds. */
export function registerCustomTemplates(list?: readonly CustomTemplate[] | null): number {
  for (const entry of list ?? []) {
    if (!Number.isFinite(entry.index) || entry.index < ITEM_TEMPLATES.length) continue;
    const template: Record<string, unknown> = {
      custom: true,
      group: 'UselessItems2',
      place: -1,
      worn: null,
      name: '',
      value: 0,
      hitPoints: 0,
      stackable: false,
      variants: 0,
      rarity: 1,
      enchantmentPoints: 0,
      playerTextureArchive: 0,
      playerTextureRecord: 0,
      isIngredient: false,
      ...entry,
      weight: entry.baseWeight,
      worldTexArchive: entry.worldTextureArchive,
      worldTexRecord: entry.worldTextureRecord,
    };
    const kind = Object.freeze(template) as unknown as ItemTemplate;
    custom.set(entry.index, kind);
    const group = byGroup.get(kind.group);
    const known = group?.findIndex(({ index }) => index === kind.index) ?? -1;
    if (known < 0) group?.push(kind);
    else group![known] = kind;
  }
  return custom.size;
}

const isPicture = (archive: unknown, record: unknown): archive is number =>
  Number.isSafeInteger(archive) && Number.isSafeInteger(record);

/** Archive and record of the sprite of an item in the world. */
export function itemWorldTexture(item: ItemRecord): [archive: number, record: number] | null {
  const template = templateOf(item.templateIndex);
  if (!template) return null;
  const own = isPicture(item.worldTextureArchive, item.worldTextureRecord) && item.worldTextureArchive > 0;
  const archive = own ? item.worldTextureArchive : template.worldTextureArchive;
  const record = own ? item.worldTextureRecord : template.worldTextureRecord;
  if (archive === undefined || record === undefined || !isPicture(archive, record)) return null;
  return archive >= 1 && archive <= 99999 && record >= 0 && record <= 511 ? [archive, record] : null;
}
