/** Things that come from outside: strangers' offers are checked field by field, one's own saves are mended. */

import { isRecord } from '../../core/loose';
import { affixRow } from '../loot/affixes';
import { POWERS } from './artifacts';
import { initItemCondition } from './condition';
import { type Enchantment, ITEM_GROUPS, type ItemRecord, type Rarity } from './item';
import { isStackable } from './stacks';
import { templateOf } from './templates';

type Check = (value: unknown) => boolean;

const within =
  (min: number, max: number): Check =>
  (value) =>
    typeof value === 'number' && value >= min && value <= max;
const wholeWithin =
  (min: number, max: number): Check =>
  (value) =>
    Number.isSafeInteger(value) && within(min, max)(value);
const textUpTo =
  (length: number): Check =>
  (value) =>
    typeof value === 'string' && value.length <= length;
const flag: Check = (value) => typeof value === 'boolean';
const listOf =
  (length: number, entry: Check): Check =>
  (value) =>
    Array.isArray(value) && value.length <= length && value.every(entry);

const MOST_POWERS = 10;
const MOST_LINES = 8;
const MOST_STRENGTH = 1000;

const isPower: Check = (value) => {
  const power = value as Partial<Record<keyof Enchantment, unknown>> | null;
  return (
    isRecord(value) &&
    wholeWithin(0, POWERS.length - 1)(power?.type) &&
    within(0, MOST_STRENGTH)(power?.param)
  );
};
const isLine: Check = (value) => {
  const line = value as { id?: unknown; gem?: unknown } | null;
  const gem = line?.gem;
  return (
    isRecord(value) && affixRow(String(line?.id)) !== undefined && (gem == null || wholeWithin(0, 99)(gem))
  );
};
const isOrigin: Check = (value) => {
  const origin = value as { from?: unknown; place?: unknown } | null;
  return isRecord(value) && textUpTo(80)(origin?.from) && textUpTo(120)(origin?.place);
};
const isMade: Check = (value) => {
  const made = value as { by?: unknown; quality?: unknown } | null;
  return isRecord(value) && textUpTo(80)(made?.by) && wholeWithin(0, 3)(made?.quality);
};
const RARITIES: readonly Rarity[] = ['magic', 'rare', 'legendary', 'aetheric', 'gilded'];

/** Every field that may cross the door, with what it must be. What is not named here stays outside. */
const FIELDS: Readonly<Partial<Record<keyof ItemRecord, Check>>> = {
  group: (value) => ITEM_GROUPS.some((group) => group === value),
  templateIndex: wholeWithin(0, 100_000),
  name: textUpTo(80),
  material: wholeWithin(0, 12),
  nativeMaterialValue: wholeWithin(0, 12),
  dyeColor: within(0, 99),
  dye: within(0, 99),
  variant: wholeWithin(0, 99),
  artifact: flag,
  maxCondition: wholeWithin(0, 100_000),
  currentCondition: wholeWithin(0, 100_000),
  stackCount: wholeWithin(1, 1_000_000),
  value: within(0, 10_000_000),
  enchantments: listOf(MOST_POWERS, isPower),
  customEnchantments: listOf(MOST_POWERS, isPower),
  trappedSoulType: wholeWithin(0, 42),
  timeEffectsLastRerolled: within(0, Number.MAX_SAFE_INTEGER),
  worldTextureArchive: wholeWithin(0, 99_999),
  worldTextureRecord: wholeWithin(0, 511),
  rarity: (value) => RARITIES.some((rarity) => rarity === value),
  affixes: listOf(MOST_LINES, isLine),
  exalted: flag,
  sealed: flag,
  reforged: wholeWithin(0, 10_000),
  imprint: (value) => affixRow(String(value)) !== undefined,
  honed: wholeWithin(0, 3),
  legendary: textUpTo(60),
  foodStage: wholeWithin(0, 10),
  burnsFor: wholeWithin(1, 1000),
  message: (value) => textUpTo(200)(value) || wholeWithin(0, 1_000_000)(value),
  unidentified: flag,
  poison: wholeWithin(0, 20),
  provenance: isOrigin,
  made: isMade,
  potent: wholeWithin(0, 100),
};

/** A thing from a peer, a market or an imported file: a fresh record of known fields, or nothing. */
export function readItemRecord(raw: unknown): ItemRecord | null {
  // Quest things and lent gear never leave their owner.
  if (!isRecord<ItemRecord>(raw) || raw.questItem || raw.lent) return null;
  const item: Record<string, unknown> = {};
  for (const [field, check] of Object.entries(FIELDS) as [keyof ItemRecord, Check][]) {
    const value = raw[field];
    if (value === undefined || value === null) continue;
    if (!check(value)) return null;
    item[field] = typeof value === 'object' ? structuredCopy(value) : value;
  }
  const read = item as unknown as ItemRecord;
  const template = templateOf(read.templateIndex);
  if (!template || template.group !== read.group || read.name === undefined || read.value === undefined)
    return null;
  if (read.artifact !== (read.group === 'Artifacts' ? true : undefined)) return null;
  if ((read.stackCount ?? 1) > 1 && !isStackable(read)) return null;
  if ((read.currentCondition ?? 0) > (read.maxCondition ?? 0)) return null;
  return initItemCondition(read);
}

const structuredCopy = (value: unknown): unknown => JSON.parse(JSON.stringify(value));

/** The things of a save: damaged entries are mended or left out, kinds of mods that are switched off are kept. */
export function loadItems(raw: unknown): ItemRecord[] {
  if (!Array.isArray(raw)) return [];
  return raw.flatMap((entry: unknown) => {
    if (!isRecord<ItemRecord>(entry) || !Number.isSafeInteger(entry.templateIndex) || entry.lent) return [];
    const item = { ...entry } as unknown as ItemRecord;
    if (!Number.isFinite(item.value)) item.value = templateOf(item.templateIndex)?.value ?? 0;
    if (item.stackCount !== undefined && !(Number.isSafeInteger(item.stackCount) && item.stackCount > 0)) {
      item.stackCount = 1;
    }
    if (typeof item.name !== 'string') item.name = templateOf(item.templateIndex)?.name ?? '';
    return [item];
  });
}
