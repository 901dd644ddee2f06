/** Answers the quest engine's questions about the player: character, items and reputation. */

import type { RandomSource } from '../../../core/random';
import { questPack } from '../../../quests/machine/questPack';
import type { QuestHost } from '../../../quests/questHost';
import { attributeOf, skillOf } from '../../../rules/character/attributes';
import { raceOf } from '../../../rules/character/races';
import { ATTRIBUTES, SKILLS } from '../../../rules/entity';
import { reputationWith } from '../../../rules/guilds/factions';
import { GUILDS, membershipIn } from '../../../rules/guilds/guilds';
import { ITEM_GROUPS, type ItemRecord, mayPartWith } from '../../../rules/items/item';
import { takeOut } from '../../../rules/items/pack';
import { countOf } from '../../../rules/items/stacks';
import { templateNamed, templateOf } from '../../../rules/items/templates';
import { endEffects } from '../../../rules/magic/activeEffects';
import { cureInfections } from '../../../rules/magic/afflictions';
import { contractDisease } from '../../../rules/magic/diseases';
import { spellPointCost } from '../../../rules/magic/spellCost';
import { spellOf } from '../../../rules/magic/spells';
import { clanOf } from '../../../rules/magic/vampirism';
import { goldWithLetters, payReward, payWithLetters } from '../../../rules/property/accounts';
import { pay } from '../../../rules/shops/services';
import { keyOf } from '../../../systems/input/keyOf';
import { t } from '../../../text/textManager';
import { itemLabel } from '../../../ui/inventory/itemWords';
import { hudText } from '../../../ui/notify';
import { applyReputationChange } from '../../towns/underworld';
import type { Uses } from '../../uses';
import { watchStanding } from '../standingNews';

/** Guilds that invite the player by letter, by their groups in the quest lists. */
const JOINED_BY_LETTER: Readonly<Record<string, string>> = {
  GeneralPopulace: 'ThievesGuild',
  DarkBrotherHood: 'DarkBrotherhood',
};
/** The quests' bundle of wood is the item Firewood. */
const WOOD_BUNDLE = 1604;
const FIREWOOD = templateNamed('Firewood').index;

/** Many texts of quests do not say what the player is given, or how much. */
const showReceived = (thing: string) => hudText(t('quest.received', { thing }));

export function playerAnswers(world: Uses<'clock' | 'others' | 'player'>, random: RandomSource) {
  const player = () => world.player;
  const pack = questPack(player);
  const aboutToMove = watchStanding(player, () => world.others.standing);
  const isKind = (item: ItemRecord, group: number, place: number) =>
    mayPartWith(item) &&
    (place === WOOD_BUNDLE
      ? item.templateIndex === FIREWOOD
      : item.group === ITEM_GROUPS[group] &&
        (item.templateIndex === place || templateOf(item.templateIndex)?.place === place));

  return {
    player: () => {
      const { name, gender, race, level } = player();
      return {
        name,
        sex: gender,
        race: raceOf(player())?.name ?? race,
        level,
        title: t(`quest.you.${gender}`),
        clan: clanOf(player())?.name ?? '',
      };
    },
    attribute: (name) => {
      const attribute = ATTRIBUTES.find((candidate) => candidate === name);
      return attribute ? attributeOf(player(), attribute) : 0;
    },
    skill: (name) => {
      const skill = SKILLS.find((candidate) => candidate === name);
      return skill ? skillOf(player(), skill) : 0;
    },
    knowsSpell: (spell) => player().spells.some(({ name }) => name === spellOf(spell)?.name),
    canAfford: (spell) => {
      const known = spellOf(spell);
      return known !== undefined && spellPointCost(player(), known) <= player().maxMagicka;
    },
    gold: (credit) => (credit ? goldWithLetters(player()) : player().gold),
    pay: (amount, credit) => (credit ? payWithLetters(player(), amount) : pay(player(), amount)),
    earn: (amount) => {
      const letter = payReward(player(), amount);
      showReceived(letter ? itemLabel(letter) : t('gear.gold', { gold: amount }));
    },
    countItems: (group, place) =>
      player().items.reduce((sum, item) => sum + (isKind(item, group, place) ? countOf(item) : 0), 0),
    takeItems: (group, place, count) => {
      let left = count;
      for (const item of [...player().items]) {
        if (left <= 0 || !isKind(item, group, place)) continue;
        const taken = takeOut(player(), item, Math.min(left, countOf(item)));
        left -= taken ? countOf(taken) : 0;
      }
    },
    ...pack,
    addToPack: (item, ref) => {
      if (!pack.carriesQuestItem(ref)) showReceived(itemLabel(item));
      pack.addToPack(item, ref);
    },
    reputation: (faction) => reputationWith(player(), faction),
    changeReputation: (faction, by) => {
      aboutToMove();
      const told = applyReputationChange(player(), faction, by);
      if (told) hudText(told);
    },
    // Passing the guild's own test is enough, whatever its rules require.
    joinGuild: (group) => {
      const row = GUILDS.find(({ key }) => key === JOINED_BY_LETTER[group]);
      if (!row || membershipIn(player(), row.key)) return;
      const membership = { guild: row.key, rank: 0, joinedAt: world.clock.ownMinutes };
      player().guilds = [...(player().guilds ?? []), membership];
      // Reporting too early costs much reputation. The guild's reviews would expel the player, and it invites only once.
      const standing = Math.max(0, reputationWith(player(), row.faction));
      player().factionReputation = { ...player().factionReputation, [row.faction]: standing };
      hudText(t('guild.housesKnown', { key: keyOf('automap') }));
    },
    makeIll: (disease) => void contractDisease(player(), disease, world.clock.ownMinutes, random),
    cure: (illness) => {
      if (illness === 'vampirism' || illness === 'lycanthropy') cureInfections(player());
      else endEffects(player(), ({ kind, source }) => kind === 'disease' && source === `disease:${illness}`);
    },
    reduceFatigue: (hundredths) => {
      const { fatigue, maxFatigue } = player();
      player().fatigue = Math.max(1, fatigue - (maxFatigue * hundredths) / 100);
    },
  } satisfies Partial<QuestHost>;
}
