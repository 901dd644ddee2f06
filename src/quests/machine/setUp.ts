/** Creates a running quest from its script: chooses places, people, items and the length of clocks. */

import { MINUTES_PER_DAY } from '../../core/clock';
import { FACTION } from '../../core/codes/factions';
import { FOE, isWomanFoe } from '../../core/codes/foes';
import { BUILDING } from '../../core/codes/places';
import { pick, rollBetween } from '../../core/random';
import { drawName } from '../../rules/character/names';
import { foeRow } from '../../rules/foes/foeTable';
import { factionOf } from '../../rules/guilds/factions';
import { hasText } from '../../text/textManager';
import type { NpcFacts, QuestSite, ResidentFacts, SiteQuery } from '../questHost';
import {
  type ClockDeclaration,
  type Declaration,
  type FoeDeclaration,
  isStory,
  type PersonDeclaration,
  type PlaceDeclaration,
  type QuestDefinition,
} from '../script/definition';
import type { QuestTables } from '../script/tables';
import { createStatement } from '../statements/registry';
import type { QuestAction } from '../statements/statement';
import { beginningOf, journeyDays, namedIn, placesUsed } from './journey';
import { nameLetter } from './letters';
import { firstName } from './macros';
import { lookOfPerson } from './personLook';
import { Quest, type QuestCommons } from './quest';
import { makeQuestItem, type QuestThing } from './questItems';
import type { ClockResource, FoeResource, PersonResource, PlaceResource } from './resources';
import { Task } from './task';

export interface SetUp {
  readonly uid: number;
  readonly definition: QuestDefinition;
  readonly commons: QuestCommons;
  readonly tables: QuestTables;
  /** The person who offers it; null for a quest without an offer. */
  readonly questor: NpcFacts | null;
  /** Where the questor and the givers of running quests wait for the player. */
  readonly giversAt: readonly QuestSite[];
  /** Where other quests lead that the player has, or was offered today. */
  readonly othersAt: readonly QuestSite[];
  isTaken(mapId: number, buildingKey: number): boolean;
}

/** Throws an error if the quest needs something that cannot be found. */
export function setUpQuest(wanted: SetUp): Quest {
  const { definition, commons, tables } = wanted;
  const quest = new Quest(wanted.uid, definition, commons, tables);
  quest.questor = wanted.questor?.npc ?? '';
  quest.regionName = commons.here.regionName;
  makeTasks(quest);
  const places = new SiteFinder(wanted, quest);
  const later = appearLater(quest);
  const standing = new Set(
    [...namedIn(quest.tasks.values(), MEETINGS, 'person')].filter((person) => !later.has(person)),
  );
  const add = (resource: Declaration | undefined) => {
    if (!resource || resource.kind === 'Clock' || quest.resources.has(resource.symbol)) return;
    // Their home comes first.
    if (resource.kind === 'Person') add(quest.declarations.get(resource.lives));
    quest.resources.set(resource.symbol, make(resource, quest, places, standing));
  };
  definition.resources.forEach(add);
  for (const resource of definition.resources) if (resource.kind === 'Item') nameLetter(quest, resource);
  // Clocks come last, as their length depends on the distances.
  const journey = journeyDays(quest);
  for (const resource of definition.resources) {
    if (resource.kind !== 'Clock') continue;
    const way = resource.to.length > 0 ? journeyDays(quest, new Set(resource.to)) : journey;
    quest.resources.set(resource.symbol, makeClock(resource, quest, way));
  }
  return quest;
}

/** Statements that need a person to be in the world. */
const MEETINGS = ['ClickedNpc', 'TotingItemAndClickedNpc', 'ClickedWithGold', 'PlaceNpc', 'CreateNpc'];

/** Statements that place a person. */
const APPEARANCES = ['CreateNpc', 'PlaceNpc'];

/** Statements that take a person away from home. */
const DEPARTURES = ['PlaceNpc', 'HideNpc', 'DestroyNpc', 'AddFace'];

/**
 * Whether the town's own shopkeeper can be this person. Not if the quest moves or removes them, or if they ask something at
 * each visit: players could not use the shop during the quest.
 */
function suitsKeeper({ tasks }: Quest, symbol: string): boolean {
  const asks = ({ conditions, work }: Task<Quest>) =>
    conditions.some(({ fields }) => fields['person'] === symbol) &&
    work.some(({ typeName }) => typeName === 'Prompt');
  return !namedIn(tasks.values(), DEPARTURES, 'person').has(symbol) && ![...tasks.values()].some(asks);
}

/** People who appear in a later task are nowhere before that, as a click on them would skip part of the story. */
function appearLater(quest: Quest): ReadonlySet<unknown> {
  const atOnce = namedIn(beginningOf(quest), APPEARANCES, 'person');
  const everywhere = namedIn(quest.tasks.values(), APPEARANCES, 'person');
  return new Set([...everywhere].filter((person) => !atOnce.has(person)));
}

/** Tasks in the order of the file, and an empty task for every clock without one of its own. */
export function makeTasks(quest: Quest): void {
  for (const task of quest.definition.tasks) {
    const actions: QuestAction[] = [];
    const pending: string[] = [];
    for (const { text } of task.lines) {
      const action = createStatement(text);
      if (action) actions.push(action);
      else pending.push(text);
    }
    const flag = task.flag ? (quest.tables.id('globalVars', task.flag) ?? -1) : -1;
    // A `variable` may have the symbol of an existing task.
    if (task.head === 'variable' && quest.tasks.has(task.symbol)) continue;
    quest.tasks.set(task.symbol, new Task(task, flag, actions, pending));
  }
  for (const { kind, symbol, line } of quest.definition.resources) {
    if (kind !== 'Clock' || quest.tasks.has(symbol)) continue;
    quest.tasks.set(symbol, new Task({ symbol, head: 'variable', line, lines: [] }, -1, [], []));
  }
}

function make(
  resource: Exclude<Declaration, ClockDeclaration>,
  quest: Quest,
  sites: SiteFinder,
  standing: ReadonlySet<unknown>,
) {
  const { symbol } = resource;
  const { host, tables } = quest;
  switch (resource.kind) {
    case 'Place':
      return { kind: 'Place', symbol, siteDetails: sites.place(resource) } satisfies PlaceResource;
    case 'Person':
      return makePerson(resource, quest, sites, standing.has(symbol));
    case 'Foe':
      return makeFoe(resource, quest, sites.questor);
    case 'Item': {
      const thing = anotherThing(quest, () =>
        makeQuestItem(resource.item, tables, host.player().level, host.random),
      );
      if (resource.title) thing.record.name = resource.title;
      return { kind: 'Item' as const, symbol, ...thing, at: null, marker: -1, permanent: false };
    }
  }
}

/** Draws before two things of a quest may be the same: some scripts want two of a kind. */
const MAX_THING_DRAWS = 8;

/** Texts list what the player finds, and name the load beside the reward: not "Jade and Jade". */
function anotherThing({ resources }: Quest, draw: () => QuestThing): QuestThing {
  const known = new Set([...resources.values()].map((one) => (one.kind === 'Item' ? one.record.name : '')));
  const isKnown = ({ gold, record }: QuestThing) => gold === null && known.has(record.name);
  let thing = draw();
  for (let draws = 1; draws < MAX_THING_DRAWS && isKnown(thing); draws++) thing = draw();
  return thing;
}

const ANY_HOUSE = { kind: 'building', type: -1, detail: 1 } as const;

class SiteFinder {
  private readonly chosen: QuestSite[] = [];
  /** Where the quest's people live. */
  private readonly homes: QuestSite[] = [];

  constructor(
    private readonly wanted: SetUp,
    private readonly quest: Quest,
  ) {}

  place({ symbol, scope, names }: PlaceDeclaration): QuestSite {
    const { host, tables } = this.quest;
    const name = scope === 'randompermanent' ? pick(host.random, names) : (names[0] ?? '');
    const numbers = tables.row('places', name);
    if (!numbers) throw new Error(`no table knows the place "${name}" of ${symbol}`);
    const [domain = 0, type = -1, detail = 0] = numbers;
    let site: QuestSite | null;
    if (scope === 'local' || scope === 'remote') {
      const kind = domain === 1 ? 'dungeon' : domain === 2 ? 'exterior' : 'building';
      const isReward = !placesUsed(this.quest).has(symbol);
      site = this.find(scope, { kind, type, detail, isReward }, this.goesFar);
      // Small towns do not have every type of house.
      if (kind === 'building' && type >= BUILDING.House1) site ??= this.find(scope, ANY_HOUSE, this.goesFar);
    } else site = host.findPermanentSite(name, numbers);
    if (!site) throw new Error(`there is no ${scope} ${name} for ${symbol}`);
    this.chosen.push(site);
    return site;
  }

  /** Main quests may use places in other regions, as they must always be possible. */
  private get goesFar(): boolean {
    return isStory(this.quest.definition.key);
  }

  private find(
    scope: 'local' | 'remote',
    place: Pick<SiteQuery, 'kind' | 'type' | 'detail' | 'isReward'>,
    farAfield: boolean,
  ): QuestSite | null {
    const { host } = this.quest;
    const { giversAt, othersAt } = this.wanted;
    const isHouse = place.kind === 'building' && (place.type < 0 || place.type >= BUILDING.House1);
    const known = [...this.chosen, ...this.homes, ...giversAt, ...othersAt];
    const search = (chosen: readonly QuestSite[], isShared = false, draws = 5): QuestSite | null => {
      const site = host.findSite({
        ...place,
        scope,
        town: this.questor?.site?.mapId,
        farAfield,
        random: host.random,
        isTaken: (mapId, buildingKey) =>
          (!isShared && this.wanted.isTaken(mapId, buildingKey)) ||
          chosen.some((site) => site.mapId === mapId && site.buildingKey === buildingKey),
      });
      // Most towns have houses of the same names. The player would confuse them, and take strangers for relatives.
      const hasNamesake =
        isHouse &&
        site !== null &&
        known.some(
          ({ mapId, buildingKey, buildingName }) =>
            buildingName === site.buildingName && (mapId !== site.mapId || buildingKey !== site.buildingKey),
        );
      const other = site && hasNamesake && draws > 1 ? search([...chosen, site], isShared, draws - 1) : null;
      return other ?? site;
    };
    // Villages have few houses. Two people share one, with its name, only if there is no other, and an errand leads to
    // a giver's own only then.
    for (const spared of isHouse ? [[...giversAt, ...this.homes], giversAt] : []) {
      const site = spared.length > 0 ? search([...this.chosen, ...spared]) : null;
      if (site) return site;
    }
    // A region has only two palaces, so several quests may use the same one.
    const isPalace = place.kind === 'building' && place.type === BUILDING.Palace;
    return search(this.chosen) ?? (isPalace ? search(this.chosen, true) : null);
  }

  /** A home that suits a trade or faction. */
  home(scope: 'local' | 'remote', occupation: number, faction: number): QuestSite | null {
    const kind = factionOf(faction)?.kind;
    const houses = [ANY_HOUSE, { kind: 'building', type: BUILDING.Tavern, detail: 0 } as const];
    const own =
      occupation >= 0
        ? { type: occupation, detail: 0 }
        : kind === 'temple'
          ? { type: BUILDING.Temple, detail: faction }
          : kind === 'guild' || kind === 'order' || kind === 'service'
            ? { type: BUILDING.GuildHall, detail: faction }
            : kind === 'court' || faction === FACTION.RandomNoble
              ? { type: BUILDING.Palace, detail: 0 }
              : null;
    for (const farAfield of new Set([false, this.goesFar])) {
      for (const place of own ? [{ kind: 'building', ...own } as const, ...houses] : houses) {
        const site = this.find(scope, place, farAfield);
        if (!site) continue;
        this.homes.push(site);
        return site;
      }
    }
    return null;
  }

  get questor(): NpcFacts | null {
    return this.wanted.questor;
  }
}

/** Draws before a name may occur twice. */
const MAX_NAME_DRAWS = 30;
/** Draws before a name may begin like another: a large quest can use all beginnings that a people has. */
const MAX_DISTINCT_DRAWS = 15;

/** Letters that tell the beginnings of names apart, in each row of `names.csv`. */
const beginningOfName = (name: string): string => name.slice(0, 2);

/** Names that a new person or foe of the quest should not share. */
class NamesInUse {
  private readonly firstNames: ReadonlySet<string>;
  private readonly beginnings: ReadonlySet<string>;

  /** `others` are people outside the quest whom the player finds beside the new person. */
  constructor(
    private readonly quest: Quest,
    questor: NpcFacts | null,
    others: readonly ResidentFacts[] = [],
  ) {
    const inQuest = [...quest.resources.values()].flatMap((one) => ('name' in one ? one.name : []));
    if (questor) inQuest.push(questor.name);
    this.firstNames = new Set([...inQuest, ...others.map(({ name }) => name)].map(firstName));
    this.beginnings = new Set(inQuest.map(beginningOfName));
  }

  /** The first name in this quest or by others, the full name in any running one. People of the south have no surname. */
  has(name: string): boolean {
    return this.firstNames.has(firstName(name)) || this.quest.commons.isNamed(name);
  }

  /** A name that is not in use. Players would confuse Yazir with Yazira, so it has its own beginning, too. */
  another(draw: () => string): string {
    let name = draw();
    for (let draws = 1; draws < MAX_NAME_DRAWS; draws++) {
      const isAlike = draws < MAX_DISTINCT_DRAWS && this.beginnings.has(beginningOfName(name));
      if (!isAlike && !this.has(name)) break;
      name = draw();
    }
    return name;
  }
}

const QUESTOR = 21;
/** Number of the temples among the types of factions. */
const TEMPLE = 9;

/** A trade or group of people that has a word. */
const tradeOf = (name: string): string => (hasText(`quest.trade.${name}`) ? name : 'resident');

function makePerson(
  { symbol, identity, name, called, sex: wantedSex, looks, scope, lives }: PersonDeclaration,
  quest: Quest,
  sites: SiteFinder,
  stands: boolean,
): PersonResource {
  const { host, tables } = quest;
  const row = tables.row('factions', name);
  if (!row) throw new Error(`no table knows "${name}", who is ${symbol}`);
  const [, kind = 0, number = 0] = row;
  const base = {
    kind: 'Person',
    symbol,
    hidden: false,
    destroyed: false,
    muted: false,
    companion: false,
    marker: -1,
  } as const;
  if (kind === QUESTOR) {
    const { questor } = sites;
    return {
      ...base,
      npc: questor?.npc ?? '',
      name: questor?.name ?? host.drawName(wantedSex ?? 'male'),
      sex: questor?.sex ?? wantedSex ?? 'male',
      faction: questor?.faction ?? 0,
      occupation: '',
      isIndividualNPC: false,
      isQuestor: true,
      home: questor?.site ?? null,
      at: null,
      ...(questor?.looks ? { looks: questor.looks } : {}),
    };
  }
  if (identity === 'named' || (kind === -1 && factionOf(number)?.kind === 'person')) {
    const facts = host.findIndividual(number);
    if (!facts) throw new Error(`the land has no ${name}`);
    const { npc, sex, site } = facts;
    return {
      ...base,
      npc,
      name: facts.name,
      sex,
      faction: number,
      occupation: '',
      isIndividualNPC: true,
      isQuestor: false,
      home: site,
      at: null,
    };
  }
  // A priest lives in any temple, and belongs to it.
  const isPriest = kind === -2 && number === TEMPLE;
  const relative = quest.getPerson(lives);
  const house =
    quest.getPlace(lives)?.siteDetails ??
    relative?.home ??
    (isPriest ? sites.home(scope, BUILDING.Temple, 0) : null);
  const owner = isPriest ? house?.owner : undefined;
  const faction = kind === -1 ? number : (owner ?? host.factionOfType(kind === -2 ? number : -1));
  const home = house ?? sites.home(scope, kind >= 0 ? kind : -1, kind === -1 || kind === -2 ? faction : 0);
  if (!home) throw new Error(`nobody can live as ${name} here: ${symbol}`);
  const occupation = kind === -1 ? '' : tradeOf(name);
  const residents = host.residentsOf(home);
  const names = new NamesInUse(quest, sites.questor);
  const lookAs = (sex: 'male' | 'female') => lookOfPerson(kind, kind < 0 ? faction : 0, sex);
  // Two keepers in one shop would confuse the player.
  const keeper = residents.find(
    (one) => one.isKeeper && one.looks.look === lookAs(wantedSex ?? one.sex) && !names.has(one.name),
  );
  if (keeper && stands && !called && !looks && suitsKeeper(quest, symbol)) {
    const { isKeeper: _, ...person } = keeper;
    const role = { faction, occupation, isIndividualNPC: true, isQuestor: false, home, at: 'home' };
    return { ...base, ...person, ...role };
  }
  const sex = wantedSex ?? (host.random() < 0.5 ? 'male' : 'female');
  const family = relative ? relative.name.split(' ')[1] : home.family;
  const draw = () => {
    const name = host.drawName(sex, home);
    // Where people have no surname, houses are called after a first name.
    return relative || name.includes(' ') ? ofFamily(name, family) : name;
  };
  const look = looks ?? lookAs(sex);
  return {
    ...base,
    npc: `${quest.uid}:${symbol}`,
    name: called || new NamesInUse(quest, sites.questor, residents).another(draw),
    sex,
    faction,
    occupation,
    isIndividualNPC: false,
    isQuestor: false,
    home,
    at: stands ? 'home' : null,
    ...(look ? { looks: { look, coat: 0 } } : {}),
  };
}

/** People have the name of the house in which they live, or of a relative. */
const ofFamily = (name: string, family?: string): string =>
  family === undefined ? name : `${firstName(name)} ${family}`;

/** State of a group of foes before the quest places it. */
export const unplacedFoes = () => ({
  at: null,
  marker: -1,
  waiting: null,
  spawned: 0,
  killCount: 0,
  restrained: false,
  team: 0,
  infighting: false,
  spells: [],
  companion: false,
});

/** Foes with names of their own race. */
const PEOPLES: readonly { readonly race: string; readonly foes: readonly number[] }[] = [
  { race: 'orc', foes: [FOE.Orc, FOE.OrcSergeant, FOE.OrcShaman, FOE.OrcWarlord] },
  { race: 'giant', foes: [FOE.Giant] },
  {
    race: 'daedra',
    foes: [FOE.FrostDaedra, FOE.FireDaedra, FOE.Daedroth, FOE.DaedraSeducer, FOE.DaedraLord],
  },
];

function makeFoe(
  { symbol, count, name, title }: FoeDeclaration,
  quest: Quest,
  questor: NpcFacts | null,
): FoeResource {
  const { tables, host } = quest;
  const type = tables.id('foes', name);
  if (type === undefined) throw new Error(`no table knows the foe "${name}"`);
  const sex = isWomanFoe(type) ? 'female' : 'male';
  const people = PEOPLES.find(({ foes }) => foes.includes(type))?.race;
  const own = new NamesInUse(quest, questor).another(() =>
    people ? drawName(people, sex, host.random) : host.drawName(sex),
  );
  const row = foeRow(type);
  return {
    kind: 'Foe',
    symbol,
    type,
    typeName: row.name.toLowerCase(),
    // Animals have no family name.
    name: title || (row.kind === 'animal' && firstName(own)) || own,
    sex,
    count,
    ...unplacedFoes(),
  };
}

/** With these flags a clock is never shorter than the journey. */
const COVERS_JOURNEY = [17, 18];
/** Added to a journey: houses are locked at night, at its end and at home. */
const DAYS_AT_DOORS = 1;

function makeClock(
  { symbol, least, most, flag, range }: ClockDeclaration,
  { host: { random } }: Quest,
  journey: number,
): ClockResource {
  let length = rollBetween(random, least, most);
  if (flag !== null) {
    const way = journey === 0 ? 0 : Math.ceil(journey) + DAYS_AT_DOORS;
    const days = way + rollBetween(random, Math.min(...range), Math.max(...range));
    if (most === 0) length = Math.max(days, 1) * MINUTES_PER_DAY;
    else if (COVERS_JOURNEY.includes(flag)) length = Math.max(length, days * MINUTES_PER_DAY);
  }
  return { kind: 'Clock', symbol, length, endsAt: null };
}
