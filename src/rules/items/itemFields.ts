/**
 * What each field of an item means. This table decides what is saved, what is traded, when the service treats
 * items as different, and which items keep a price of their own.
 */

import * as v from 'valibot';
import { amount, count, list, moment, type Schema, text, whole, within } from '../../core/schema';
import { FOES } from '../foes/foeTable';
import { affixRow } from '../loot/affixes';
import { POWERS } from './artifacts';
import { ITEM_GROUPS, type ItemRecord, RARITIES } from './item';

/**
 * - `kind`: follows from its template and material.
 * - `look`: how it looks, and its history.
 * - `piece`: sets it apart from others of its kind; such an item keeps its own name and price.
 * - `state`: changes with use or time.
 * - `owner`: only means something to its owner, and never changes hands.
 */
type Belongs = 'kind' | 'look' | 'piece' | 'state' | 'owner';

const affix = v.pipe(
  v.string(),
  v.check((id) => affixRow(id) !== undefined),
);
const powers = list(v.object({ type: whole(0, POWERS.length - 1), param: within(0, 1000) }), 10);
const flag = v.boolean();

export const ITEM_FIELDS: {
  readonly [Field in keyof ItemRecord]-?: readonly [
    Belongs,
    Schema<Exclude<ItemRecord[Field], undefined | null>>,
  ];
} = {
  group: ['kind', v.picklist(ITEM_GROUPS)],
  templateIndex: ['kind', whole(0, 100_000)],
  name: ['kind', text(80)],
  value: ['kind', amount(10_000_000)],
  maxCondition: ['kind', count(100_000)],

  dyeColor: ['look', within(0, 99)],
  dye: ['look', within(0, 99)],
  variant: ['look', whole(0, 99)],
  worldTextureArchive: ['look', whole(0, 99_999)],
  worldTextureRecord: ['look', whole(0, 511)],
  provenance: ['look', v.object({ from: text(80), place: text(120) })],

  material: ['piece', whole(0, 12)],
  nativeMaterialValue: ['piece', whole(0, 12)],
  artifact: ['piece', flag],
  enchantmentPoints: ['piece', count(100_000)],
  enchantments: ['piece', powers],
  customEnchantments: ['piece', powers],
  trappedSoulType: ['piece', v.picklist(FOES.map(({ id }) => id))],
  rarity: ['piece', v.picklist(RARITIES)],
  affixes: ['piece', list(v.object({ id: affix, gem: v.exactOptional(whole(0, 99)) }), 8)],
  exalted: ['piece', flag],
  sealed: ['piece', flag],
  reforged: ['piece', count(10_000)],
  imprint: ['piece', affix],
  honed: ['piece', whole(0, 3)],
  legendary: ['piece', text(60)],
  potent: ['piece', count(100)],
  made: ['piece', v.object({ by: text(80), quality: whole(0, 3) })],
  message: ['piece', v.union([text(200), count(1_000_000)])],

  stackCount: ['state', v.pipe(count(1_000_000), v.minValue(1))],
  currentCondition: ['state', count(100_000)],
  burnsFor: ['state', v.pipe(count(1000), v.minValue(1))],
  foodStage: ['state', whole(0, 10)],
  unidentified: ['state', flag],
  poison: ['state', whole(0, 20)],

  questItem: ['owner', flag],
  letter: ['owner', text(5000)],
  quest: [
    'owner',
    v.object({ uid: v.number(), symbol: v.string(), drops: v.exactOptional(v.literal(true)) }),
  ],
  equipSlot: ['owner', whole(0, 26)],
  lent: ['owner', v.union([v.literal(true), v.literal('arms')])],
  alight: ['owner', flag],
  repair: ['owner', v.object({ at: text(80), name: text(200), until: moment('minutes') })],
};

export const fieldsThat = (...belong: readonly Belongs[]): readonly (keyof ItemRecord)[] =>
  (Object.keys(ITEM_FIELDS) as (keyof ItemRecord)[]).filter((field) =>
    belong.includes(ITEM_FIELDS[field][0]),
  );
