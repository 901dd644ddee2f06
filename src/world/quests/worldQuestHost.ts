/** Answers what quests ask of the world. */

import { FACTION } from '../../core/codes/factions';
import { CLIMATE } from '../../core/codes/places';
import { pick, seededRandom } from '../../core/random';
import { individualOf, npcOfIndividual } from '../../quests/individuals';
import type { QuestHost, QuestQuestion, QuestRef, QuestSite, QuestText } from '../../quests/questHost';
import { paragraphsOf } from '../../quests/talk/paragraphs';
import { attributeOf, skillOf } from '../../rules/character/attributes';
import { drawName } from '../../rules/character/names';
import { raceOf } from '../../rules/character/races';
import { ATTRIBUTES, SKILLS } from '../../rules/entity';
import { changeReputation, FACTIONS, factionOf, reputationWith } from '../../rules/guilds/factions';
import { membershipIn } from '../../rules/guilds/guilds';
import { unequipItem } from '../../rules/items/equip';
import { ITEM_GROUPS, type ItemRecord } from '../../rules/items/item';
import { countOf, takeFromList } from '../../rules/items/stacks';
import { templateNamed, templateOf } from '../../rules/items/templates';
import { endEffects } from '../../rules/magic/activeEffects';
import { cureInfections } from '../../rules/magic/afflictions';
import { contractDisease } from '../../rules/magic/diseases';
import { clanOf } from '../../rules/magic/vampirism';
import { payWithLetters } from '../../rules/property/accounts';
import { pay } from '../../rules/shops/services';
import { ACTIONS, type Action } from '../../systems/input/actions';
import { readBindings } from '../../systems/input/bindings';
import { buttonText } from '../../systems/input/controlsConfig';
import { input } from '../../systems/input/input';
import { hasText, t } from '../../text/textManager';
import { dateText } from '../../ui/journal/dates';
import { showToldScene } from '../../ui/journal/toldScene';
import { messageBox } from '../../ui/notify';
import type { WorldRuntime } from '../worldRuntime';
import { lookOf } from './questPeople';
import type { QuestSites } from './questSites';

/** Guilds that send for one, by their groups in the lists. */
const JOINED_BY_LETTER: Readonly<Record<string, string>> = {
  GeneralPopulace: 'ThievesGuild',
  DarkBrotherHood: 'DarkBrotherhood',
};
/** What errands call a bundle of wood is firewood here. */
const WOOD_BUNDLE = 1604;
const FIREWOOD = templateNamed('Firewood').index;
const OATHS = 6;
const JOKES = 6;
const SOUTHERN: readonly number[] = [CLIMATE.Desert, CLIMATE.Badlands, CLIMATE.Jungle, CLIMATE.Steppe];
/** Whose moment a film shows. */
const FILMED: Readonly<Record<number, number>> = {
  3: 303,
  5: 353,
  6: 305,
  7: 390,
  8: 357,
  9: 380,
  10: 352,
  13: 366,
  14: 364,
  15: 353,
};
const DIRECTIONS = ['north', 'north-east', 'east', 'south-east', 'south', 'south-west', 'west', 'north-west'];
/** The kinds of factions, by their numbers in the table of quests. */
const KINDS = [
  'daedra',
  'god',
  'group',
  'service',
  'person',
  'court',
  'clan',
  'region',
  'coven',
  'temple',
  'order',
];

const isAction = (name: string): name is Action => ACTIONS.some((action) => action === name);

/** `{inventory}` in a text is the key that the player has for it. */
function withKeys(row: string): string {
  return row.replace(/\{(\w+)\}/g, (whole, name: string) => {
    if (!isAction(name)) return whole;
    const { primary, secondary, pad } = readBindings()[name];
    return buttonText(input.device === 'pad' ? pad : (primary ?? secondary));
  });
}

/** Boxes follow one another: what a quest says later waits until the player has read what came before. */
class Telling {
  #last: Promise<unknown> = Promise.resolve();

  show(text: QuestText, buttons?: readonly string[]): Promise<number> {
    const rows = paragraphsOf(text).map(withKeys);
    const shown = this.#last.then(() => messageBox(rows, buttons ? { buttons } : {}));
    this.#last = shown;
    return shown;
  }

  /** Runs something once all has been read. */
  afterwards(work: () => unknown): void {
    this.#last = this.#last.then(work);
  }
}

type Answered = Omit<
  QuestHost,
  | 'questChanged'
  | 'onQuestStarted'
  | 'onQuestEnded'
  | 'mountCurrentSite'
  | 'spawnFoes'
  | 'removeFoes'
  | 'killFoes'
  | 'commandFoes'
  | 'foeCarries'
  | 'freeFoes'
  | 'whereabouts'
  | 'discoverLocation'
  | 'discoverByNumber'
  | 'note'
  | 'moveTo'
  | 'leaveShip'
  | 'playSong'
  | 'updateWorld'
  | 'changeLegalRep'
>;

/** The part of the host that needs only the character, the land and the player's eye. */
export function questHost(world: WorldRuntime, sites: QuestSites): Answered {
  const telling = new Telling();
  const random = seededRandom(Math.floor(Math.random() * 0xffffffff));
  const player = () => world.player;
  const people = () => (SOUTHERN.includes(world.climateHere()) ? 'alikri' : 'breton');
  const isIt =
    ({ uid, symbol }: QuestRef) =>
    ({ quest }: ItemRecord) =>
      quest?.uid === uid && quest.symbol === symbol;
  const itemOf = (ref: QuestRef) => player().items.find(isIt(ref));
  const isKind = (item: ItemRecord, group: number, place: number) =>
    place === WOOD_BUNDLE
      ? item.templateIndex === FIREWOOD
      : item.group === ITEM_GROUPS[group] &&
        (item.templateIndex === place || templateOf(item.templateIndex)?.place === place);
  const regionFaction = () => {
    const { x, y } = world.streamer.current;
    const region = world.data.maps.getRegionIndex(x, y);
    return region === null ? 0 : (world.data.maps.getRegion(region)?.factionId ?? 0);
  };

  return {
    now: () => world.clock.minutes,
    random,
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
    findSite: (query) => sites.find(query),
    findPermanentSite: (_, numbers) => sites.permanent(numbers),
    findIndividual: (faction) => {
      const name = factionOf(faction)?.name;
      const individual = individualOf(faction);
      if (!name || !individual) return null;
      const site = sites.homeOf(individual);
      return { npc: npcOfIndividual(faction), name, sex: individual.sex, faction, site };
    },
    drawName: (sex) => drawName(people(), sex, random),
    factionOfType: (type) => {
      const kind = KINDS[type];
      const clan = kind === 'clan' && clanOf(player());
      if (clan) return clan.id;
      const own = regionFaction();
      const here = FACTIONS.filter((row) =>
        kind ? row.kind === kind : row.kind === 'people' && row.parent === own,
      );
      return here.length > 0 ? pick(random, here).id : own;
    },
    factionName: (faction) => factionOf(faction)?.name ?? '',
    directionTo: (site) => direction(world, site),
    word(kind) {
      switch (kind) {
        case 'date':
          return dateText(world.clock.minutes);
        case 'god':
          return pick(
            random,
            FACTIONS.filter((row) => row.kind === 'god'),
          ).name;
        case 'order':
          return factionOf(FACTION.KnightlyOrder)?.name ?? '';
        case 'oath':
          return t(`quest.oath.${Math.floor(random() * OATHS)}`);
        case 'joke':
          return t(`quest.joke.${Math.floor(random() * JOKES)}`);
        case 'rulerTitle':
          return t('quest.ruler.title');
        case 'ruler':
          return drawName(people(), 'male', seededRandom(regionFaction()));
        default:
          return world.placeName();
      }
    },

    tell: (text) => void telling.show(text),
    ask: (question: QuestQuestion) => {
      const labels = question.choices.map((choice) =>
        hasText(`quest.answer.${choice}`) ? t(`quest.answer.${choice}`) : choice,
      );
      // The last answer is the one that commits to nothing.
      void telling
        .show(question, labels)
        .then((choice) => question.answer(choice < 0 ? labels.length - 1 : choice));
    },

    gold: () => player().gold,
    pay: (amount, credit) => (credit ? payWithLetters(player(), amount) : pay(player(), amount)),
    earn: (amount) => {
      player().gold += amount;
    },
    countItems: (group, place) =>
      player().items.reduce((sum, item) => sum + (isKind(item, group, place) ? countOf(item) : 0), 0),
    takeItems: (group, place, count) => {
      let left = count;
      for (const item of [...player().items]) {
        if (left <= 0 || !isKind(item, group, place)) continue;
        const taken = takeFromList(player().items, item, Math.min(left, countOf(item)));
        left -= taken ? countOf(taken) : 0;
      }
    },
    addToPack: (item, ref) => {
      if (!itemOf(ref)) player().items.push({ ...item, questItem: true, quest: ref });
    },
    removeFromPack: (ref) => {
      for (const list of [player().items, player().wagonItems ?? []]) {
        const item = list.find(isIt(ref));
        if (!item) continue;
        unequipItem(player(), item);
        takeFromList(list, item, countOf(item));
      }
    },
    carriesQuestItem: (ref) => itemOf(ref) !== undefined || (player().wagonItems ?? []).some(isIt(ref)),
    releaseItem: (ref) => {
      const item = itemOf(ref);
      if (!item) return;
      delete item.questItem;
      delete item.quest;
    },

    reputation: (faction) => reputationWith(player(), faction),
    changeReputation: (faction, by) => changeReputation(player(), faction, by),
    // Whoever passed the guild's own test is in, whatever its rules say of skills.
    joinGuild: (group) => {
      const guild = JOINED_BY_LETTER[group];
      if (!guild || membershipIn(player(), guild)) return;
      const membership = { guild, rank: 0, joinedAt: world.clock.minutes };
      player().guilds = [...(player().guilds ?? []), membership];
    },
    makeIll: (disease) => void contractDisease(player(), disease, world.clock.minutes, random),
    cure: (illness) => {
      if (illness === 'vampirism' || illness === 'lycanthropy') cureInfections(player());
      else endEffects(player(), ({ kind, source }) => kind === 'disease' && source === `disease:${illness}`);
    },
    reduceFatigue: (hundredths) => {
      const { fatigue, maxFatigue } = player();
      player().fatigue = Math.max(1, fatigue - (maxFatigue * hundredths) / 100);
    },
    raiseTime: (minutes) => telling.afterwards(() => world.clock.advance(minutes)),
    playVideo: (number) => {
      const title = `quest.film.${number}.title`;
      if (!hasText(title)) return;
      const rows = t(`quest.film.${number}`).split(/(?<=[.!?"]) (?=[A-Z"])/);
      const picture = lookOf({ faction: FILMED[number] ?? FACTION.RandomRuler, sex: 'male' });
      telling.afterwards(() => showToldScene({ title: t(title), rows, picture }));
    },
    playSound: (sound) => world.playAt(sound, world.body.eye),
  };
}

function direction(world: WorldRuntime, { mapId }: QuestSite): string {
  const { x, y } = world.streamer.current;
  const eighth = Math.round((Math.atan2((mapId % 1000) - x, y - Math.floor(mapId / 1000)) / Math.PI) * 4);
  return DIRECTIONS[(eighth + 8) % 8] ?? '';
}
