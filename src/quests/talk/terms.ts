/** Reward, destination and danger of a quest, shown before the player accepts. */

import { foeRow, NEEDED_METALS } from '../../rules/foes/foeTable';
import { t } from '../../text/textManager';
import { beginningOf, namedIn, sitesAhead } from '../machine/journey';
import type { Quest } from '../machine/quest';
import type { QuestSite } from '../questHost';
import { townNameOf } from '../siteNames';
import { FOE_ARRIVALS } from '../statements/foes';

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

/** Gold that the offer promises, even if the giver is lying. */
function promised(quest: Quest): number {
  const offer = quest.getMessage(OFFER)?.flat() ?? [];
  const sums = [...quest.resources.values()].flatMap((item) =>
    item.kind === 'Item' && offer.some(({ text }) => text.includes(`${item.symbol}_`)) ? (item.gold ?? 0) : 0,
  );
  return Math.max(0, ...sums);
}

function rewardOf(quest: Quest): string {
  const given = [...quest.tasks.values()].flatMap(({ actions }) =>
    actions.flatMap(({ typeName, fields }) =>
      typeName === 'GivePc' ? (quest.getItem(String(fields['item'])) ?? []) : [],
    ),
  );
  const paid = given.length > 0 ? Math.max(...given.map((item) => item.gold ?? 0)) : paidInParts(quest);
  const gold = paid || promised(quest);
  if (gold > 0) return t('quest.terms.gold', { n: gold });
  return t(given.length > 0 ? 'quest.terms.thing' : 'quest.terms.name');
}

/** People and places that the giver names. Others may never be needed. */
function namedByGiver(quest: Quest): ReadonlySet<string> {
  const texts = [OFFER, ACCEPTED].flatMap((message) => quest.getMessage(message)?.flat() ?? []);
  const symbols = [...quest.resources.keys()];
  return new Set(symbols.filter((symbol) => texts.some(({ text }) => text.includes(`${symbol}_`))));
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

function dangerOf(quest: Quest, level: number): 'safe' | 'fair' | 'deadly' {
  // Some foes only lend a text their names.
  const coming = namedIn(quest.tasks.values(), FOE_ARRIVALS, 'foe');
  const foes = [...quest.resources.values()].flatMap((resource) =>
    resource.kind === 'Foe' && resource.team === 0 && coming.has(resource.symbol)
      ? [foeRow(resource.type).level]
      : [],
  );
  if (foes.length === 0) {
    const isUnderground = sitesAhead(quest).some(({ siteType }) => siteType === 'Dungeon');
    return isUnderground ? 'fair' : 'safe';
  }
  return Math.max(...foes) <= level + MAX_FAIR_LEVELS ? 'fair' : 'deadly';
}

/** The weakest metal that hurts all foes whom the player must fight. Empty if iron does. */
function metalFor(quest: Quest): string {
  const foes = [...quest.tasks.values()].flatMap(({ conditions }) =>
    conditions.flatMap(({ fields }) => quest.getFoe(String(fields['foe'] ?? '')) ?? []),
  );
  const metals = foes.map(({ type }) => foeRow(type).material);
  return NEEDED_METALS.findLast((metal) => metals.includes(metal)) ?? '';
}

/** Whether the quest may kill a player of this level. */
export const isDeadly = (quest: Quest, level: number): boolean => dangerOf(quest, level) === 'deadly';

/** Whether the player has enough magicka for the spells that the quest asks for. */
export const isCastable = ({ tasks, tables, host }: Quest): boolean =>
  [...namedIn(tasks.values(), ['CastSpellDo'], 'spell')].every((spell) =>
    host.canAfford(tables.id('spells', String(spell)) ?? -1),
  );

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
