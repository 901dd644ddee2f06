/** Reward, destination and danger of a quest, shown before the player accepts. */

import { foeRow, NEEDED_METALS } from '../../rules/foes/foeTable';
import { t } from '../../text/textManager';
import { beginningOf, namedIn, sitesAhead } from '../machine/journey';
import { isRewarding, type Quest, type QuestTask } from '../machine/quest';
import type { FoeResource, ItemResource } from '../machine/resources';
import type { QuestSite } from '../questHost';
import { townNameOf } from '../siteNames';
import { FOE_ARRIVALS } from '../statements/foes';
import { awaitedBy } from '../statements/operands';

/** Messages of the giver: the offer, and the answer to those who accept it. */
const [OFFER, ACCEPTED] = [1000, 1002];
/** Foes up to this many levels above the player's count as fair. */
const MAX_FAIR_LEVELS = 2;

/** Gold for individual deliveries, for quests without a reward at the end. */
function paidInParts(quest: Quest): number {
  const parts = [...quest.tasks.values()].flatMap(({ actions }) => {
    const isWithGiver = actions.some(({ fields }) => quest.getPerson(String(fields['person']))?.isQuestor);
    return isWithGiver ? actions.filter(({ typeName }) => typeName === 'GetItem') : [];
  });
  return parts.reduce((sum, { fields }) => sum + (quest.getItem(String(fields['item']))?.gold ?? 0), 0);
}

/** Items and gold that the offer names. Some givers lie: no line of the script uses what they promise. */
function namedInOffer(quest: Quest): readonly ItemResource[] {
  const offer = quest.getMessage(OFFER)?.flat() ?? [];
  return [...quest.resources.values()].flatMap((item) =>
    item.kind === 'Item' && offer.some(({ text }) => text.includes(`${item.symbol}_`)) ? item : [],
  );
}

const isUsed = (quest: Quest, { symbol }: ItemResource): boolean =>
  [...quest.tasks.values()].some(({ actions }) => actions.some(({ fields }) => fields['item'] === symbol));

function rewardOf(quest: Quest): string {
  const given = [...quest.tasks.values()].flatMap(({ actions }) =>
    actions.flatMap(({ typeName, fields }) =>
      typeName === 'GivePc' ? (quest.getItem(String(fields['item'])) ?? []) : [],
    ),
  );
  const paid = given.length > 0 ? Math.max(...given.map((item) => item.gold ?? 0)) : paidInParts(quest);
  const named = namedInOffer(quest);
  const gold = paid || Math.max(0, ...named.map((item) => item.gold ?? 0));
  if (gold > 0) return t('quest.terms.gold', { n: gold });
  const isThing = given.length > 0 || named.some((item) => !isUsed(quest, item));
  return t(isThing ? 'quest.terms.thing' : 'quest.terms.name');
}

/** The tasks with a reward, and those that they wait for. */
const deedsFor = ({ tasks }: Quest): readonly QuestTask[] =>
  [...tasks.values()]
    .filter(isRewarding)
    .flatMap((reward) => [reward, ...awaitedBy(reward).flatMap((symbol) => tasks.get(symbol) ?? [])]);

/** Places that the giver names, and people if their house is named or the reward depends on them: not their rivals. */
function namedByGiver(quest: Quest): ReadonlySet<string> {
  const texts = [OFFER, ACCEPTED].flatMap((message) => quest.getMessage(message)?.flat() ?? []);
  const partners = namedIn(deedsFor(quest), ['ClickedNpc', 'TotingItemAndClickedNpc'], 'person');
  const symbols = [...quest.resources.keys()].filter((symbol) => {
    // `__friend_` is a person's house.
    const code = !quest.getPerson(symbol) || partners.has(symbol) ? `${symbol}_` : `_${symbol}_`;
    return texts.some(({ text }) => text.includes(code));
  });
  return new Set(symbols);
}

/** The farthest destination. Only its distance if the giver does not name it: it may be what the player has to find out. */
function placeOf(quest: Quest): string {
  const farthest = (sites: readonly QuestSite[]) => sites.toSorted((a, b) => b.daysAway - a.daysAway)[0];
  const named = namedByGiver(quest);
  // After a theft in this town, the player travels only if something goes wrong.
  const isTheft = [...namedIn(beginningOf(quest), ['PlaceItem'], 'place')].some((at) =>
    named.has(String(at)),
  );
  const goal = farthest(sitesAhead(quest, named));
  if (goal) return t('quest.terms.far', { town: townNameOf(goal), days: Math.ceil(goal.daysAway) });
  const unnamed = isTheft ? undefined : farthest(sitesAhead(quest));
  return unnamed ? t('quest.terms.away', { days: Math.ceil(unnamed.daysAway) }) : t('quest.terms.here');
}

/** Foes whose death is a condition of the reward. */
const victimsIn = (quest: Quest): ReadonlySet<unknown> => namedIn(deedsFor(quest), ['KilledFoe'], 'foe');

/** Foes that the player has to fight. Some only lend a text their names, others are restrained and may live. */
function opponentsIn(quest: Quest): readonly FoeResource[] {
  const victims = victimsIn(quest);
  const coming = new Set(
    [...quest.tasks.values()].flatMap((task) => {
      const restrained = namedIn([task], ['RestrainFoe'], 'foe');
      const arrivals = [...namedIn([task], FOE_ARRIVALS, 'foe')];
      return arrivals.filter((foe) => victims.has(foe) || !restrained.has(foe));
    }),
  );
  return [...quest.resources.values()].flatMap((foe) =>
    foe.kind === 'Foe' && foe.team === 0 && coming.has(foe.symbol) ? foe : [],
  );
}

function dangerOf(quest: Quest, level: number): 'safe' | 'fair' | 'deadly' {
  const foes = opponentsIn(quest).map(({ type }) => foeRow(type).level);
  if (foes.length === 0) {
    const isUnderground = sitesAhead(quest).some(({ siteType }) => siteType === 'Dungeon');
    return isUnderground ? 'fair' : 'safe';
  }
  return Math.max(...foes) <= level + MAX_FAIR_LEVELS ? 'fair' : 'deadly';
}

/** The weakest metal that hurts all foes whom the player must fight. Empty if iron does. */
function metalFor(quest: Quest): string {
  const awaited = [...quest.tasks.values()].flatMap(({ conditions }) =>
    conditions.map(({ fields }) => fields['foe']),
  );
  const foes = opponentsIn(quest).filter(({ symbol }) => awaited.includes(symbol));
  const metals = foes.map(({ type }) => foeRow(type).material);
  return NEEDED_METALS.findLast((metal) => metals.includes(metal)) ?? '';
}

/** Whether the quest may kill a player of this level. */
export const isDeadly = (quest: Quest, level: number): boolean => dangerOf(quest, level) === 'deadly';

/** The text for a player of this level. */
export function termsOf(quest: Quest, level: number): string {
  const metal = metalFor(quest);
  return [
    rewardOf(quest),
    placeOf(quest),
    t(`quest.terms.${dangerOf(quest, level)}`),
    ...(metal ? [t('quest.terms.metal', { metal })] : []),
  ].join(' · ');
}
