/**
 * Reforging magic, rare and legendary items. Salvaging gives essence; essence and gold pay for everything
 * else: replacing an affix, setting and removing gems, honing, extracting an affix as a pattern and adding it
 * to another item, and scrying for missing pieces of a set.
 */

import { pick, type RandomSource } from '../../core/random';
import type { Entity, Forge } from '../entity';
import { type ItemRecord, mayPartWith } from '../items/item';
import { makeItem } from '../items/makeItem';
import { takeOut } from '../items/pack';
import { isReworked } from '../items/provenance';
import { addItemToList, takeFromList } from '../items/stacks';
import { reapplyHeldEnchantments } from '../magic/wornEffects';
import { LOOT_RARITIES, type LootRarity, TECHNIQUE } from './affixes';
import { isSettable } from './gems';
import { ITEM_SETS, type ItemSet, type SetPiece, setOf } from './itemSets';
import { openLines, plainName, rarityName } from './rarity';

export interface Price {
  readonly gold: number;
  readonly essence: number;
}

export type ReforgeRefusal =
  | 'unidentified'
  | 'fixed'
  | 'gold'
  | 'essence'
  | 'noGem'
  | 'hasGem'
  | 'sharp'
  | 'once'
  | 'same'
  | 'whole'
  | 'seen';

/** How often an item can be honed. */
export const MAX_HONED = 3;
const ESSENCE = { magic: 1, rare: 3, aetheric: 5, gilded: 5, legendary: 10 } as const;
const FREE: Price = { gold: 0, essence: 0 };

export const forgeOf = (entity: Entity): Forge => {
  entity.forge ??= { essence: 0, patterns: [] };
  return entity.forge;
};

/** Items with affixes that can be changed. */
export const hasLines = (item: ItemRecord): item is ItemRecord & { rarity: LootRarity } =>
  LOOT_RARITIES.some((rarity) => rarity === item.rarity) && (item.affixes?.length ?? 0) > 0;

const share = (item: ItemRecord, part: number): number => Math.max(10, Math.round(item.value * part));

/** The price of each kind of work. It rises with the work already done on the item. */
export const PRICES = {
  reforge: (item) => ({ gold: share(item, 0.1), essence: 1 + (item.reforged ?? 0) }),
  setGem: (item) => ({ gold: share(item, 0.05), essence: 0 }),
  liftGem: (item) => ({ gold: share(item, 0.1), essence: 1 }),
  breakGem: () => FREE,
  hone: (item) => ({ gold: share(item, 0.15), essence: 2 * ((item.honed ?? 0) + 1) }),
  lift: (item) => ({ gold: share(item, 0.1), essence: 1 }),
  imprint: (item) => ({ gold: share(item, 0.2), essence: 3 }),
  scry: () => ({ gold: 500, essence: 8 }),
} satisfies Record<string, (item: ItemRecord) => Price>;
export type ReforgeWork = keyof typeof PRICES;

function cannotPay({ gold, forge }: Entity, price: Price): ReforgeRefusal | null {
  if (gold < price.gold) return 'gold';
  return (forge?.essence ?? 0) < price.essence ? 'essence' : null;
}

/** Items whose affixes cannot be replaced. */
const isFixed = (item: ItemRecord) =>
  item.rarity === 'legendary' || item.rarity === 'aetheric' || item.artifact === true;

/** Why a work cannot be done on an item or one of its affixes; null if it can. */
export function reforgeRefusal(
  entity: Entity,
  work: ReforgeWork,
  item: ItemRecord,
  line = 0,
): ReforgeRefusal | null {
  if (item.unidentified) return 'unidentified';
  const at = item.affixes?.[line];
  const holds = typeof at?.gem === 'number';
  const own = {
    reforge: () => (isFixed(item) || !at ? 'fixed' : holds ? 'hasGem' : null),
    setGem: () => (!at || at.id === TECHNIQUE ? 'fixed' : holds ? 'hasGem' : null),
    liftGem: () => (holds ? null : 'noGem'),
    breakGem: () => (holds ? null : 'noGem'),
    hone: () => ((item.honed ?? 0) >= MAX_HONED ? 'sharp' : null),
    lift: () => {
      if (isFixed(item) || !at || !mayPartWith(item)) return 'fixed';
      return holds ? 'hasGem' : forgeOf(entity).patterns.includes(at.id) ? 'same' : null;
    },
    imprint: () => (isFixed(item) ? 'fixed' : item.imprint ? 'once' : null),
    scry: () => {
      const set = setOf(item);
      if (!set) return 'fixed';
      if (missingPieces(entity, set).length === 0) return 'whole';
      return entity.forge?.kin === set.key ? 'seen' : null;
    },
  } satisfies Record<ReforgeWork, () => ReforgeRefusal | null>;
  return own[work]() ?? cannotPay(entity, PRICES[work](item));
}

/** Does the work if it is possible and affordable. Effects of a worn item change at once. */
function work(
  entity: Entity,
  what: ReforgeWork,
  item: ItemRecord,
  line: number,
  deed: () => ReforgeRefusal | null | undefined,
): ReforgeRefusal | null {
  const price = PRICES[what](item);
  const refusal = reforgeRefusal(entity, what, item, line) ?? deed() ?? null;
  if (refusal) return refusal;
  entity.gold -= price.gold;
  forgeOf(entity).essence -= price.essence;
  reapplyHeldEnchantments(entity);
  return null;
}

type Line = NonNullable<ItemRecord['affixes']>[number];

/** The name by the item's affixes. One that was imprinted does not count, as imprinting keeps the name. */
const nameByLines = (item: ItemRecord): string =>
  rarityName(
    plainName(item),
    (item.affixes ?? []).filter(({ id }) => id !== item.imprint),
  );

function changeLine(item: ItemRecord, place: number, line: Line): void {
  const named = item.name === nameByLines(item);
  item.affixes = (item.affixes ?? []).map((old, at) => (at === place ? line : old));
  if (named) item.name = nameByLines(item);
}

/** Replaces an affix by a random one that the item can have. */
export const reforgeLine = (
  entity: Entity,
  item: ItemRecord,
  line: number,
  random: RandomSource,
): ReforgeRefusal | null =>
  work(entity, 'reforge', item, line, () => {
    const open = openLines(item).filter(({ id }) => !item.affixes?.some((taken) => taken.id === id));
    if (open.length === 0) return 'fixed';
    changeLine(item, line, { id: pick(random, open).id });
    item.reforged = (item.reforged ?? 0) + 1;
    return null;
  });

export const setGem = (
  entity: Entity,
  item: ItemRecord,
  line: number,
  gem: ItemRecord,
): ReforgeRefusal | null =>
  work(entity, 'setGem', item, line, () => {
    if (!isSettable(gem) || !takeFromList(entity.items, gem, 1)) return 'noGem';
    changeLine(item, line, { id: item.affixes![line]!.id, gem: gem.templateIndex });
    return null;
  });

/** Removes a gem: for a price it is returned, for free it breaks. The affix works again. */
export const takeGem = (
  entity: Entity,
  item: ItemRecord,
  line: number,
  way: 'liftGem' | 'breakGem',
): ReforgeRefusal | null =>
  work(entity, way, item, line, () => {
    const { id, gem } = item.affixes![line]!;
    changeLine(item, line, { id });
    if (way === 'liftGem') addItemToList(entity.items, makeItem(gem!));
    return null;
  });

export const hone = (entity: Entity, item: ItemRecord): ReforgeRefusal | null =>
  work(entity, 'hone', item, 0, () => {
    item.honed = (item.honed ?? 0) + 1;
    return null;
  });

/** Extracts an affix as a pattern and destroys the item. */
export const liftLine = (entity: Entity, item: ItemRecord, line: number): ReforgeRefusal | null =>
  work(entity, 'lift', item, line, () => {
    forgeOf(entity).patterns.push(item.affixes![line]!.id);
    consume(entity, item);
    return null;
  });

/** The player's patterns that an item can take. */
export const patternsFor = (entity: Entity, item: ItemRecord): readonly string[] =>
  forgeOf(entity).patterns.filter(
    (id) => openLines(item).some((row) => row.id === id) && !item.affixes?.some((line) => line.id === id),
  );

/** Adds a pattern to an item as an extra affix. The pattern is used up. */
export const imprint = (entity: Entity, item: ItemRecord, id: string): ReforgeRefusal | null =>
  work(entity, 'imprint', item, 0, () => {
    if (!patternsFor(entity, item).includes(id)) return 'same';
    const forge = forgeOf(entity);
    forge.patterns.splice(forge.patterns.indexOf(id), 1);
    item.affixes = [...(item.affixes ?? []), { id }];
    item.imprint = id;
    return null;
  });

/** Destroys an item; its gems are returned. */
function consume(entity: Entity, item: ItemRecord): void {
  for (const { gem } of item.affixes ?? [])
    if (typeof gem === 'number') addItemToList(entity.items, makeItem(gem));
  takeOut(entity, item);
}

export const salvageWorth = (item: ItemRecord): number =>
  item.rarity && mayPartWith(item) ? ESSENCE[item.rarity] : 0;

/** Salvages items. Returns the essence gained. */
export function salvage(entity: Entity, items: readonly ItemRecord[]): number {
  let gained = 0;
  for (const item of items) {
    const worth = salvageWorth(item);
    if (worth === 0 || !entity.items.includes(item)) continue;
    gained += worth;
    consume(entity, item);
  }
  forgeOf(entity).essence += gained;
  return gained;
}

/** The items of the button that salvages all magic ones: not worn, not rarer, and without any work or gem. */
export const everyMagic = ({ items }: Entity): readonly ItemRecord[] =>
  items.filter(
    (item) =>
      item.rarity === 'magic' &&
      typeof item.equipSlot !== 'number' &&
      !isReworked(item) &&
      salvageWorth(item) > 0,
  );

/** Scries for the set of an item: the next legendary item of a foe is a missing piece of it. */
export const scry = (entity: Entity, item: ItemRecord): ReforgeRefusal | null =>
  work(entity, 'scry', item, 0, () => {
    forgeOf(entity).kin = setOf(item)!.key;
    return null;
  });

/** Indexes of the set's pieces that the character does not have: in the pack, in the wagon or at a smith's. */
const missingPieces = (
  { items, wagonItems = [], atSmiths = [] }: Entity,
  { key, pieces }: ItemSet,
): readonly number[] =>
  pieces.flatMap((_, place) =>
    [...items, ...wagonItems, ...atSmiths].some(({ legendary }) => legendary === `${key}/${place}`)
      ? []
      : [place],
  );

/** The missing piece that the character will find next, if it has scried for a set. */
export function seenPiece(entity: Entity, random: RandomSource): SetPiece | undefined {
  const set = ITEM_SETS.find(({ key }) => key === entity.forge?.kin);
  const missing = set ? missingPieces(entity, set) : [];
  return set && missing.length > 0 ? { set: set.key, place: pick(random, missing) } : undefined;
}
