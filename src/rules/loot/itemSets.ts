/** Sets of legendary items, and the bonuses for wearing several pieces. */

import setsSource from '../../../data/tables/sets.json';
import { SOUND, type SoundName } from '../../core/codes/sounds';
import { type Cell, list, oneOf, whole } from '../../core/table';
import { withMore, withNote } from '../../text/compose';
import { t, translate } from '../../text/textManager';
import type { Entity } from '../entity';
import { powerType } from '../items/artifacts';
import { isBroken } from '../items/condition';
import type { Enchantment, ItemRecord } from '../items/item';
import { wornItems } from '../items/worn';
import { switches } from '../switches';

/**
 * Reads one power written as key:strength. The part before the first colon picks the type, the
 * part after it must be a whole number.
 */
const power: Cell<Enchantment> = (cell) => {
  const [key = '', strength = ''] = cell.split(':');
  return { type: powerType(key), param: whole(strength) };
};
/**
 * Several powers stand in one text, so each tier's list is joined with spaces before it is read.
 */
const powers = list(power);
const soundName = oneOf(Object.keys(SOUND) as SoundName[]);

export interface SetTier {
  /** Number of worn pieces that activates the tier. */
  readonly at: number;
  readonly key: string;
  readonly name: string;
  readonly values: readonly Enchantment[];
  readonly text: string;
  readonly brief: string;
  /** Cooldown of a recurring effect in seconds. */
  readonly recover: number | null;
  /** Played when the tier becomes active. */
  readonly sound: SoundName;
}

/** A piece by its index in the set. */
export interface SetPiece {
  readonly set: string;
  readonly place: number;
}

export interface ItemSet {
  readonly key: string;
  readonly name: string;
  /** Each piece with its material, as Silver:Helm. */
  readonly pieces: readonly string[];
  readonly tiers: readonly SetTier[];
}

/**
 * Built once, when the module loads. setOf hands out these same objects, so wornPieces can compare
 * sets by identity.
 */
export const ITEM_SETS: readonly ItemSet[] = setsSource.sets.map((set) =>
  Object.freeze({
    key: set.key,
    name: set.name,
    pieces: set.pieces,
    tiers: set.tiers.map(
      (
        tier: { at: number; powers: string[]; recover?: number } & Record<
          'key' | 'name' | 'text' | 'brief' | 'sound',
          string
        >,
      ) =>
        Object.freeze({
          at: tier.at,
          key: tier.key,
          name: tier.name,
          values: Object.freeze([...powers(tier.powers.join(' '))]),
          text: tier.text,
          brief: tier.brief,
          recover: tier.recover ?? null,
          sound: soundName(tier.sound),
        }),
    ),
  }),
);

type TierWord = 'name' | 'text' | 'brief';
/**
 * setWords builds its keys from these words, and they must have the same form as those in
 * tierWord, or a translation would not be found.
 */
const TIER_WORDS: readonly TierWord[] = ['name', 'text', 'brief'];

/** All texts of the sets with their translation keys. */
export const setWords: readonly (readonly [key: string, english: string])[] = ITEM_SETS.flatMap((set) => [
  [`set.${set.key}.name`, set.name] as const,
  ...set.tiers.flatMap((tier) =>
    TIER_WORDS.map((word) => [`set.${set.key}.${tier.key}.${word}`, tier[word]] as const),
  ),
]);

export const setName = ({ key, name }: ItemSet): string => translate(`set.${key}.name`, name);

/**
 * The English word from the table goes along with the key, as in setName.
 */
export const tierWord = (set: ItemSet, tier: SetTier, word: TierWord): string =>
  translate(`set.${set.key}.${tier.key}.${word}`, tier[word]);

/** A set piece has the set's key and its index in `legendary`: northwatch/2. */
export function setOf(item: ItemRecord): ItemSet | undefined {
  // For northwatch/2 the key is northwatch. Without a string in `legendary` the key is undefined,
  // and no set matches.
  const key = typeof item.legendary === 'string' ? item.legendary.split('/')[0] : undefined;
  return ITEM_SETS.find((set) => set.key === key);
}

export interface SetState {
  readonly name: string;
  /**
   * Different identified pieces worn, broken ones included.
   */
  readonly count: number;
  readonly of: number;
  /**
   * Name of the last active tier, undefined if none is active.
   */
  readonly stageName?: string | undefined;
  /** Why the set is inactive; empty if it is active. */
  readonly sleep: string;
  readonly tiers: readonly (Pick<SetTier, 'at' | 'name' | 'brief' | 'recover'> & {
    /**
     * True only with enough pieces worn and none of them broken.
     */
    readonly awake: boolean;
  })[];
}

/** Worn pieces of a set, each once, without unidentified ones. */
export function wornPieces(entity: Entity, set: ItemSet): readonly ItemRecord[] {
  // Keyed by `legendary`, so two worn copies of northwatch/2 count as one piece, and the later
  // copy is the one kept.
  const places = new Map(
    wornItems(entity).flatMap((item) =>
      setOf(item) === set && !item.unidentified ? [[item.legendary, item]] : [],
    ),
  );
  return [...places.values()];
}

/**
 * The item only names the set and need not be worn itself. Without a wearer the count is 0. Null
 * means there is nothing to tell: no set, an unidentified item, or the rule for rarities is off.
 */
export function setState(item: ItemRecord, wearer: Entity | null): SetState | null {
  const set = setOf(item);
  if (!set || item.unidentified || !switches.lootRarity) return null;
  const worn = wearer ? wornPieces(wearer, set) : [];
  // One broken piece puts the whole set to sleep, though it still counts as worn.
  const asleep = worn.some(isBroken);
  const tiers = set.tiers.map((tier) => ({
    at: tier.at,
    name: tierWord(set, tier, 'name'),
    brief: tierWord(set, tier, 'brief'),
    recover: tier.recover,
    awake: worn.length >= tier.at && !asleep,
  }));
  // Takes the last active tier in table order, so tiers must be listed by rising `at`. With tiers
  // at 2 and 4 and three pieces worn, this is the first.
  const stage = tiers.filter(({ awake }) => awake).at(-1);
  return {
    name: setName(set),
    count: worn.length,
    of: set.pieces.length,
    stageName: stage?.name,
    sleep: asleep ? t('gear.set.asleep') : '',
    tiers,
  };
}

/**
 * Adds the cooldown only if the tier has one, and a reason only if the tier is inactive.
 */
function tierText({ at, awake, name, brief, recover }: SetState['tiers'][number], count: number): string {
  const tier = t('gear.set.tier', { n: at, name, brief });
  const text = recover ? withMore(tier, t('gear.set.every', { seconds: recover })) : tier;
  if (awake) return text;
  // Missing pieces are named before a broken one: a tier at 4 with three worn says 1 more, even
  // while the set sleeps.
  return withNote(text, count < at ? t('gear.set.more', { n: at - count }) : t('gear.set.sleeps'));
}

/** Description of an item's set for the inventory, tier by tier. */
export function setBonusLines(item: ItemRecord, wearer: Entity | null): string[] {
  const state = setState(item, wearer);
  if (!state) return [];
  const { name, count, of, stageName, sleep, tiers } = state;
  const worn = t('gear.set.worn', { name, count, of });
  const stage = stageName ? withMore(worn, stageName) : worn;
  // A summary comes first, then one line for each tier. While the set sleeps no tier is active, so
  // the summary has no stage name.
  return [sleep ? withNote(stage, sleep) : stage, ...tiers.map((tier) => tierText(tier, count))];
}

/**
 * Decides what takes effect, while setState decides what is shown. Both must keep the same
 * conditions, or the description would differ from the effect.
 */
function tiersOf(entity: Entity, set: ItemSet): readonly SetTier[] {
  const worn = switches.lootRarity ? wornPieces(entity, set) : [];
  return worn.some(isBroken) ? [] : set.tiers.filter(({ at }) => worn.length >= at);
}

/** The active tiers of all sets that an entity wears. */
export const activeTiers = (entity: Entity): readonly SetTier[] =>
  ITEM_SETS.flatMap((set) => tiersOf(entity, set));

/**
 * Tiers add up: a wearer who reaches the tier at 4 also keeps the values of the tier at 2.
 */
export const setPowers = (entity: Entity, set: ItemSet): readonly Enchantment[] =>
  tiersOf(entity, set).flatMap(({ values }) => values);
