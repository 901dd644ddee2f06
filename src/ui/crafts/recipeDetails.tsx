/** A recipe's materials, odds and experience, and notes on it. */

import { useMemo } from 'preact/hooks';
import { isHunted } from '../../rules/crafts/catches';
import { craftResultText, craftXpText } from '../../rules/crafts/craftXp';
import {
  type Bench,
  countMade,
  enchantmentIn,
  hasQuality,
  leastMade,
  makeRefusal,
  needsOf,
  type Plan,
  pieceFor,
  pieceOf,
  professionOf,
  stepsOf,
  xpOf,
} from '../../rules/crafts/making';
import { isPicked } from '../../rules/crafts/nodes';
import { hasPath } from '../../rules/crafts/paths';
import { gainOf, POTENT, potentChance, UNBRUISED } from '../../rules/crafts/potency';
import { isAtLimit, levelIn, marginOf, rankIn } from '../../rules/crafts/professions';
import { type Recipe, sampleOf } from '../../rules/crafts/recipes';
import { heldOn, inPack, MATERIALS_OF_WORK, reachable } from '../../rules/crafts/stores';
import type { WorkRecord } from '../../rules/crafts/workRecord';
import { templateNamed, templateOf } from '../../rules/items/templates';
import { makePotion } from '../../rules/magic/potions';
import { foodOf } from '../../rules/survival/food';
import { thingName } from '../../rules/tableNames';
import { labelled, sentences } from '../../text/compose';
import { listText } from '../../text/textManager';
import { ItemPicture } from '../inventory/itemRow';
import { buyersText } from '../inventory/itemWords';
import { t } from '../words';
import { limitText, oddsText, productText, recipeName } from './stationWords';

/**
 * Both names are resolved once, when the module loads, so the notes compare template numbers.
 */
const SKILLET = templateNamed('Skillet').index;
const SILK = templateNamed("Spider's Silk").index;

/**
 * Keyed by the result of `gainOf`; a potion for which that is null has no entry and is dealt with
 * before the lookup.
 */
const POTENCY = {
  strength: 'alchemy.potent',
  duration: 'alchemy.potentLasts',
  any: 'alchemy.potentAny',
} as const;

/**
 * An index without a template passes on an empty name instead of throwing.
 */
const nameAt = (index: number): string => thingName(templateOf(index)?.name ?? '');

/** "Iron Bar x2": what is missing for a recipe. */
export const missingText = (recipe: Recipe, bench: Bench): string =>
  listText(
    needsOf(recipe, bench.work)
      .map(({ index, count }) => ({ name: nameAt(index), n: count - reachable(bench, index) }))
      .flatMap(({ name, n }) => (n > 0 ? [t('prof.page.work.out', { name, n })] : [])),
  );

/** What a recipe takes, or what is missing for it. */
export function stateText(recipe: Recipe, bench: Bench, { refusal, before }: Plan): string {
  // Only the shortfall is listed: with 4 needed and 1 within reach it says 3, while 2 needed and 5
  // within reach gives -3 and is dropped.
  if (refusal === 'needs') return t('prof.page.craft.lacks', { stuff: missingText(recipe, bench) });
  // A missing fee still counts as able here, because the materials are there. The line then tells
  // what will be taken, not what is lacking.
  const isAble = refusal === null || refusal === 'fee';
  // Steps that come first mean that some inputs do not exist yet, so listing them as taken would
  // mislead.
  if (isAble && before.length > 0) return t('prof.page.craft.fromRaw');
  const inputs = listText(
    needsOf(recipe, bench.work).map(({ index, count }) => {
      const args = { n: count, name: nameAt(index), held: reachable(bench, index) };
      return t(isAble ? 'prof.page.work.out' : 'prof.page.work.input', args);
    }),
  );
  // Any other refusal shows the inputs together with the rank the recipe asks for.
  return isAble ? inputs : t('prof.page.work.insRank', { inputs, rank: recipe.rank });
}

/** What is made first out of raw materials, and its price; empty if nothing is. */
function beforeText({ work, fee }: Bench, plan: Plan): string {
  const { before } = plan;
  if (before.length === 0) return '';
  // `before` holds a recipe once for each time it is made, and the set reduces it to one entry per
  // recipe. If a recipe stands there twice and yields 2 each time, the text says 4.
  const stuff = [...new Set(before)].map((step) => {
    const times = before.filter((other) => other === step).length;
    return t('prof.page.work.out', { name: thingName(step.makes.name), n: countMade(step, work) * times });
  });
  // The plan's fee includes the bench's own. With 12 for the plan and 5 for the bench, the
  // preparation costs 7.
  return t('prof.page.craft.before', { stuff, fee: plan.fee - fee });
}

/** Leather and clothes have their own specialisations. */
function oddsKey({ station, family }: Recipe, { work }: Bench): string {
  // Path and family must fit each other: a leatherworker who makes clothing gets the loom's
  // ordinary text.
  if (station === 'loom' && family === 'armour' && hasPath(work, 'leatherworker')) return 'loom.oddsLeather';
  if (station === 'loom' && family === 'clothing' && hasPath(work, 'tailor')) return 'loom.oddsTailor';
  return `${station}.odds`;
}

/** Notes on this recipe for this crafter. */
function notesOf(recipe: Recipe, bench: Bench): readonly string[] {
  // The first match wins, so the order is part of the rule: the act is tested before the family,
  // and the family before the station. Most branches give one note or none; fire and brewing give
  // several.
  const { makes, act, station, family, needs } = recipe;
  const { work, pack, apothecary = 0 } = bench;
  // Asked with a fee of 0, so that the answer cannot turn on money and stands for materials alone.
  const lacks = makeRefusal(recipe, { ...bench, fee: 0 }) === 'needs';
  const say = (key: string, values = {}) => t(`prof.page.${key}`, values);
  // Returns even when nothing is missing, so a sawing recipe gets no note from further down.
  // Curing and cutting work the same way.
  if (act === 'saw') return lacks ? [say('bench.noLogs')] : [];
  if (act === 'cure') return lacks ? [say('loom.noHides')] : [];
  // Unlike the other acts, weaving goes on to the notes on its family when there is enough, or
  // when silk is not among the needs.
  if (act === 'weave' && lacks && needs.some(({ index }) => index === SILK))
    return [say('loom.silk', { name: nameAt(SILK) })];
  if (act === 'cut') return lacks ? [say('mason.noStone')] : [];
  if (makes.name === 'Arrow') return [say('bench.arrows')];
  if (family === 'furniture') return [say('bench.furniture')];
  if (family === 'furnishings') return [say('loom.furnishings')];
  if (family === 'sculptor')
    return [say(hasPath(work, 'sculptor') ? 'mason.decorGoes' : 'mason.decorSculptor')];
  if (family === 'clothing')
    return [say(sampleOf(recipe)?.group === 'MensClothing' ? 'loom.mens' : 'loom.womens')];
  if (station === 'fire') {
    // Food is looked up through the template with the product's name. If there is none, the hours
    // are 0, and as undefined is not null the ordinary effect text is used.
    const food = foodOf({ templateIndex: templateNamed(makes.name).index });
    const effect = t('prof.fills', { hours: food?.fills ?? 0 });
    return [
      say('fire.pans', {
        pans: recipe.strokes,
        steps: apothecary,
        xp: xpOf(recipe, bench, 'plain', false),
        clean: xpOf(recipe, bench, 'clean', false),
        profession: t('prof.name.provisioning'),
      }),
      say(food?.keeps === null ? 'fire.effectKept' : 'fire.effect', { effect }),
      say(hasPath(work, 'cook') ? 'fire.servesTwo' : 'fire.servesOne'),
      say(inPack(pack, SKILLET) > 0 ? 'fire.skillet' : 'fire.noSkillet'),
    ];
  }
  if (family === 'jewellery') return [pointsText(recipe, work)];
  // From here on only brewing is left.
  if (act !== 'brew') return [];
  // The counter does not sell these.
  const hunted = needs.filter(({ index, count }) => isHunted(index) && reachable(bench, index) < count);
  // Null stands for a potion that cannot become potent, and the notes then end without any odds.
  const gain = gainOf(makes.name);
  const made = [
    ...hunted.map(({ index }) => labelled(nameAt(index), say('how.hunting'))),
    say('alchemy.made', { n: countMade(recipe, work) }),
    say('alchemy.counterOne'),
  ];
  if (gain === null) return [...made, say('alchemy.neverPotent')];
  // Takes the level, not the rank, and includes the apothecary's steps, so it can be higher than
  // the chance on the profession's page, which leaves them out.
  const chance = potentChance(levelIn(work.practice, 'provisioning'), 0, apothecary);
  const potent = say(POTENCY[gain], { c: chance, pct: POTENT });
  // One picked ingredient is enough for 'yes', which selects a wording in the text.
  const gathered = recipe.needs.some(({ index }) => isPicked(index)) ? 'yes' : 'no';
  return [...made, say('alchemy.potentLine', { potent, gathered, unbruised: UNBRUISED })];
}

/** The enchantment capacity of a piece of jewellery, and the bonus of the crafter's path. */
function pointsText(recipe: Recipe, work: WorkRecord): string {
  const item = sampleOf(recipe)!;
  const usual = templateOf(item.templateIndex)?.enchantmentPoints ?? 0;
  const pts = enchantmentIn(recipe, item, work);
  // Without usual points there is nothing to compare with, so the plain number is shown.
  const isMore = pts > usual && usual > 0;
  // With 200 usual and 250 here, 250 / 200 - 1 = 0.25, so 25. The least divisor of 1 avoids a
  // division by zero when the usual is 0; the result is not used then.
  const pct = Math.round((pts / Math.max(1, usual) - 1) * 100);
  // When there are more points than usual, the path is the reason: goldsmith if the crafter has
  // it, otherwise gemcutter by elimination.
  return t('prof.page.jewel.pointsNote', {
    points: isMore ? t('prof.page.jewel.pointsPct', { pts, pct }) : t('prof.page.jewel.points', { pts }),
    hand: isMore ? (hasPath(work, 'goldsmith') ? 'goldsmith' : 'gemcutter') : 'other',
    wand: recipe.makes.name === 'Wand' ? 'yes' : 'other',
  });
}

function brewXpText(recipe: Recipe, bench: Bench): string {
  // The last argument of `xpOf` adds the bonus for a first piece. With 30 without it and 45 with
  // it, the text gives 30 and 15 more.
  const xp = xpOf(recipe, bench, 'quick', false);
  const more = xpOf(recipe, bench, 'quick', true) - xp;
  return t('prof.page.alchemy.xpFirst', { xp, more, profession: t('prof.name.provisioning') });
}

/**
 * Nothing here changes the bench or the plan; each render works the texts out anew from them.
 * `heartwood` affects the odds alone.
 */
export function RecipeDetails(props: {
  readonly recipe: Recipe;
  readonly bench: Bench;
  readonly plan: Plan;
  readonly heartwood: boolean;
}) {
  const { recipe, bench, plan, heartwood } = props;
  const before = beforeText(bench, plan);
  // A sample piece at quality 0, or null for a recipe without quality, from which the worth and
  // the buyers are read. The worth is multiplied by the least number made, so it is a lower bound.
  const plain = pieceOf(recipe, hasQuality(recipe) ? 0 : null, '', undefined);
  const { work } = bench;
  // Kept per recipe, so a redraw does not make a new item for the picture.
  const item = useMemo(
    () => (recipe.makes.kind === 'potion' ? makePotion(recipe.makes.name) : sampleOf(recipe)),
    [recipe],
  );
  const profession = professionOf(recipe);
  // Below 0 the odds are not shown at all.
  const margin = marginOf(work.practice, profession, recipe.rank);
  // The limit is checked first, because it holds whether or not the recipe was made before. The
  // two cases at the end are thus about a first piece, and that is why the brewing text may
  // promise the bonus.
  const lesson = () => {
    if (isAtLimit(work.practice, profession)) return limitText(work.practice);
    // The bonus for the first piece is paid only once.
    if (work.made.has(recipe.key))
      return craftResultText(null, { xp: xpOf(recipe, bench, 'quick', false) }, t(`prof.name.${profession}`));
    if (recipe.act === 'brew') return brewXpText(recipe, bench);
    const rank = rankIn(work.practice, profession);
    return craftXpText(pieceFor(recipe, bench), rank, t(`prof.name.${profession}`));
  };
  // What is at hand is capped at the need: with 5 needed and 8 within reach it says 5 of 5. The
  // count in the stores is given only for materials of work and is 0 for the rest.
  return (
    <>
      <h3 class="made">
        {item && <ItemPicture item={item} />}
        {recipe.family === 'sculptor'
          ? t('prof.page.mason.carvingHead', { name: recipeName(recipe) })
          : t('prof.page.craft.head', { name: productText(recipe, work), rank: recipe.rank })}
      </h3>
      {needsOf(recipe, work).map(({ index, count }) => (
        <p key={index} class="plain">
          {t('prof.page.craft.input', {
            name: nameAt(index),
            have: Math.min(count, reachable(bench, index)),
            need: count,
            held: MATERIALS_OF_WORK.has(index) ? heldOn(bench.goods.stores, index) : 0,
          })}
        </p>
      ))}
      {before && <p class="plain">{before}</p>}
      {plain && (
        <p class="plain">
          {sentences(t('gear.worth', { gold: plain.value * leastMade(recipe, work) }), buyersText(plain))}
        </p>
      )}
      {hasQuality(recipe) && margin >= 0 && (
        <p class="plain">
          {t(`prof.page.${oddsKey(recipe, bench)}`, {
            rank: levelIn(work.practice, profession),
            margin,
            odds: oddsText(margin, stepsOf(recipe, bench, 'plain', heartwood)),
            steps: bench.apothecary ?? 0,
          })}
        </p>
      )}
      <p class="plain">{lesson()}</p>
      {notesOf(recipe, bench).map((note) => (
        <p key={note} class="note">
          {note}
        </p>
      ))}
    </>
  );
}
