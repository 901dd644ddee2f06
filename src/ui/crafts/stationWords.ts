/** Texts of the stations, for each kind of work and each timing game. */

import type { Goal } from '../../rules/crafts/guildOffice';
import { leastMade, type Made } from '../../rules/crafts/making';
import {
  advancedCrafts,
  levelOfRank,
  MAX_ADVANCED_CRAFTS,
  oddsOf,
  PROFESSION_IDS,
  type Practice,
  QUALITIES,
  rankIn,
} from '../../rules/crafts/professions';
import type { Act, Recipe } from '../../rules/crafts/recipes';
import { sampleOf } from '../../rules/crafts/recipes';
import type { Control, StationId } from '../../rules/crafts/stations';
import { purseOf } from '../../rules/crafts/stores';
import type { WorkRecord } from '../../rules/crafts/workRecord';
import type { Paid, Writ } from '../../rules/crafts/writs';
import type { Entity } from '../../rules/entity';
import { templateOf } from '../../rules/items/templates';
import { POTIONS } from '../../rules/magic/potions';
import { nameOf, thingName } from '../../rules/tableNames';
import { isTogether } from '../../systems/settings/sharedRules';
import { sentences, withNote } from '../../text/compose';
import { listText } from '../../text/textManager';
import { t } from '../words';

/** Text keys below `prof.page`: the button's label, and the text while the work goes on. */
export const ACT_WORDS = {
  make: ['craft.go', 'craft.atBench'],
  smelt: ['forge.smelt', 'forge.smelting'],
  burn: ['forge.burn', 'forge.burning'],
  saw: ['bench.saw', 'bench.sawing'],
  cure: ['loom.cure', 'loom.curing'],
  weave: ['loom.weave', 'loom.weaving'],
  cut: ['mason.cut', 'craft.atBench'],
  mix: ['mason.mix', 'craft.atBench'],
  transmute: ['alchemy.transmute', 'alchemy.transmuting'],
  cook: ['fire.cook', 'fire.cooking'],
  brew: ['alchemy.go', 'alchemy.brewing'],
} as const satisfies Record<Act, readonly [button: string, busy: string]>;

interface ControlWords {
  readonly how: string;
  readonly busy: string;
  /** The label of the button for Space. The plane is pushed instead. */
  readonly press: string;
  readonly setDown: string;
  /** Shown after the player has stopped the work. */
  readonly down: string;
}

export const CONTROL_WORDS = {
  heat: {
    how: 'anvil.heat',
    busy: 'anvil.crafting',
    press: 'act.strike',
    setDown: 'anvil.cool',
    down: 'anvil.down',
  },
  plane: {
    how: 'plane.how',
    busy: 'bench.crafting',
    press: 'act.strike',
    setDown: 'plane.setDown',
    down: 'bench.down',
  },
  stitch: {
    how: 'loom.how',
    busy: 'loom.crafting',
    press: 'loom.stitch',
    setDown: 'loom.setDown',
    down: 'loom.down',
  },
  chisel: {
    how: 'chisel.how',
    busy: 'craft.atBench',
    press: 'act.strike',
    setDown: 'chisel.setDown',
    down: 'mason.down',
  },
  facet: {
    how: 'jewel.how',
    busy: 'craft.atBench',
    press: 'jewel.stop',
    setDown: 'jewel.setDown',
    down: 'jewel.down',
  },
  pans: {
    how: 'fire.how',
    busy: 'fire.cooking',
    press: 'fire.take',
    setDown: 'fire.setAside',
    down: 'fire.down',
  },
} as const satisfies Record<Control, ControlWords>;

/** The text key for quick work. Some stations have their own. */
export const quickWord = (station: StationId): string =>
  station === 'mason' || station === 'fire' ? `prof.page.${station}.quick` : 'prof.page.craft.quick';

export function recipeName(recipe: Recipe): string {
  const { kind, name } = recipe.makes;
  if (kind === 'piece') return t(`decor.piece.${name}`);
  if (kind === 'potion') return nameOf('potion', POTIONS.find(({ key }) => key === name)?.name ?? name);
  return thingName(sampleOf(recipe)?.name ?? name);
}

/** "Rank 2 (Apprentice 15)": a rank as recipes name it, and as players see their own. */
export const rankText = (rank: number): string =>
  withNote(
    t('prof.page.rankN', { rank }),
    t('prof.page.rankOf', { rankName: t(`prof.rank.${rank}`), rank: levelOfRank(rank) }),
  );

export const limitText = (practice: Practice): string =>
  t('prof.page.limit', { n: advancedCrafts(practice), max: MAX_ADVANCED_CRAFTS });

/** The ranks gained between two states of the professions; empty if none. */
export const newRanksText = (before: Practice, now: Practice): string =>
  sentences(
    ...PROFESSION_IDS.map((id) => {
      const rank = rankIn(now, id);
      return (
        rank > rankIn(before, id) &&
        t('prof.risen', { profession: t(`prof.name.${id}`), rankName: t(`prof.rank.${rank}`) })
      );
    }),
  );

/** What one work makes: "Pine Plank x2". */
export function productText(recipe: Recipe, work: WorkRecord): string {
  const [name, n] = [recipeName(recipe), leastMade(recipe, work)];
  return n > 1 ? t('prof.page.work.out', { name, n }) : name;
}

export const guildName = (name: string): string => (name ? nameOf('guild', name) : t('prof.work.aGuild'));
export const materialName = (index: number): string => thingName(templateOf(index)?.name ?? '');
/** What work pays in. Outside the shared world silver and gold are one, and players read gold only. */
export const coinName = (): string => (isTogether() ? 'silver' : 'gold');
export const silverText = (n: number): string => t('prof.silver', { n, coin: coinName() });

export function writKind({ town, goal }: Writ): string {
  if (town !== undefined) return t('prof.request.kind');
  return t(goal === 'stores' ? 'prof.work.writ.kind' : 'prof.work.writ.seatKind');
}

/**
 * Who receives the materials of a writ: the guild, or the region's first town. `seat` is empty if there is
 * none.
 */
export function goalText(goal: Goal, seat: string, begins: boolean): string {
  if (goal === 'stores') return t('prof.work.writ.guildStores');
  if (!seat) return t(begins ? `prof.work.seat.${goal}NoneCap` : `prof.work.seat.${goal}None`);
  if (goal === 'camp') return t(begins ? 'prof.work.seat.campCap' : 'prof.work.seat.camp', { name: seat });
  return t('prof.work.seat.stockpile', { name: seat, endsInS: seat.endsWith('s') ? 'yes' : 'no' });
}

/** "Plain 80%, Fine 18%": the possible qualities, best last. */
export const oddsText = (margin: number, steps: number): string =>
  listText(
    oddsOf(margin, steps).flatMap((percent, place) =>
      percent > 0 ? [t('prof.odds', { quality: t(`prof.quality.${QUALITIES[place]}`), percent })] : [],
    ),
  );

export const qualityText = (quality: number): string => t(`prof.quality.${QUALITIES[quality] ?? 'plain'}`);

/** A piece with its article and quality, as in a commission. */
export function pieceText({
  recipe,
  quality,
}: {
  readonly recipe: Recipe;
  readonly quality: number;
}): string {
  const name = recipeName(recipe);
  // Plurals such as boots and trousers have no article.
  const article = /[^s]s$/i.test(name) ? 'none' : /^[aeiou]/i.test(name) ? 'an' : 'a';
  if (quality === 0) return t('prof.work.comm.piece', { article, name });
  return t('prof.work.comm.pieceQuality', { article, name, quality: qualityText(quality) });
}

/** The time left for posted work. */
export function leftText(hours: number): string {
  if (hours <= 0) return t('prof.work.left.ended');
  if (hours < 1) return t('prof.work.left.underHour');
  return hours < 24
    ? t('prof.work.left.hours', { n: Math.floor(hours) })
    : t('prof.work.left.days', { n: Math.floor(hours / 24) });
}

/** The player's means of payment for materials. */
export const purseText = ({ goods }: WorkRecord, player: Entity): string =>
  t('prof.page.buy.hold', {
    balance: isTogether()
      ? t('prof.silverGold', { n: goods.silver, gold: player.gold })
      : silverText(purseOf(goods, player)),
  });

/** The silver that was paid, and the tax. */
export const paidText = ({ silver, tax }: Paid): string =>
  tax > 0
    ? t('prof.work.paidTax', { pay: silverText(silver), tax: silverText(tax) })
    : t('prof.work.paid', { pay: silverText(silver) });

export function madeText(recipe: Recipe, { count, quality }: Made): string {
  const name = recipeName(recipe);
  if (quality !== null)
    return t('prof.madeQuality', { name, quality: t(`prof.quality.${QUALITIES[quality]}`) });
  return t('prof.made', { name, n: count });
}
