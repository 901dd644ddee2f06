/** A quest host without a world, for tests and for the tool that plays quests. Records what quests do. */

import { FACTION } from '../../core/codes/factions';
import { BUILDING } from '../../core/codes/places';
import { type RandomSource, seededRandom } from '../../core/random';
import { drawName } from '../../rules/character/names';
import type { ItemRecord } from '../../rules/items/item';
import { testCharacter } from '../../rules/testCharacter';
import { individualOf } from '../individuals';
import type {
  FoeOrders,
  Outcome,
  QuestHost,
  QuestQuestion,
  QuestRef,
  QuestSite,
  QuestText,
  SiteQuery,
  Whereabouts,
} from '../questHost';
import { questPack } from './questPack';

/**
 * `findSite` counts up from this number for places outside the home town, and `findPermanentSite`
 * counts from 5000, so the two ranges stay apart for fewer than 4000 drawn sites. The play helper
 * `go` in testQuest.ts writes the same town as a literal 1000, so both must change together.
 */
const HOME_TOWN = 1000;

const NOWHERE: Whereabouts = {
  mapId: 0,
  buildingKey: 0,
  insideDungeon: false,
  locationType: -1,
  dungeonType: -1,
  climate: 0,
  regionName: '',
  townName: '',
};

const nothing = () => {};

/** Defaults for functions that a test does not provide. */
const QUIET: QuestHost = {
  now: () => 0,
  sharedMinutes: () => null,
  random: Math.random,
  player: () => ({ name: '', sex: 'male', race: '', level: 1, title: '', clan: '' }),
  whereabouts: () => NOWHERE,
  attribute: () => 0,
  skill: () => 0,
  knowsSpell: () => true,
  canAfford: () => true,
  findSite: () => null,
  findPermanentSite: () => null,
  findIndividual: () => null,
  drawName: () => '',
  residentsOf: () => [],
  factionOfType: () => 0,
  factionName: () => '',
  regionText: (name) => name,
  daysTo: () => 0,
  directionTo: () => 'n',
  word: () => '',
  tell: nothing,
  ask: nothing,
  note: nothing,
  questChanged: nothing,
  onQuestStarted: nothing,
  onQuestEnded: nothing,
  canBeReached: () => true,
  isHeld: () => false,
  gold: () => 0,
  // Without a purse of its own a host refuses payment, in line with `gold` being 0.
  pay: () => false,
  earn: nothing,
  countItems: () => 0,
  takeItems: nothing,
  addToPack: nothing,
  removeFromPack: nothing,
  carriesQuestItem: () => false,
  releaseItem: nothing,
  reputation: () => 0,
  changeReputation: nothing,
  changeLegalRep: nothing,
  joinGuild: nothing,
  makeIll: nothing,
  cure: nothing,
  reduceFatigue: nothing,
  raiseTime: nothing,
  moveTo: nothing,
  leaveShip: nothing,
  discoverLocation: nothing,
  discoverByNumber: nothing,
  mountCurrentSite: nothing,
  spawnFoes: () => false,
  removeFoes: nothing,
  killFoes: nothing,
  commandFoes: nothing,
  foeCarries: nothing,
  takeFromFoes: nothing,
  freeFoes: nothing,
  playSound: nothing,
  playSong: nothing,
  playVideo: nothing,
  updateWorld: nothing,
};

/**
 * The spread copies own properties, and a function in `game` replaces the quiet one of the same
 * name. Methods or getters on a class prototype would be lost here, which is why `TestGame`
 * defines its host functions as arrow fields. Plain fields such as `minutes` are copied as they
 * are now, but the arrow functions keep reading the live object through `this`.
 */
export const completeHost = (game: Partial<QuestHost>): QuestHost => ({ ...QUIET, ...game });

export const textOf = ({ lines }: QuestText): string => lines.map(({ text }) => text).join('\n');

/**
 * Tests steer a game by writing its plain fields, such as `purse`, `place` or `held`, and read the
 * recording arrays afterwards. The host functions look at those fields on each call, so a change
 * takes effect at once.
 */
export class TestGame implements Partial<QuestHost> {
  readonly random: RandomSource;
  minutes: number;
  purse = 1000;
  level = 12;
  readonly said: string[] = [];
  readonly notes: string[] = [];
  readonly questions: QuestQuestion[] = [];
  /** Carries the quests' items as in the game. */
  readonly hero = testCharacter();
  readonly reputations = new Map<number, number>();
  /** Reputation with factions that have no value yet. */
  standing = 0;
  readonly spawns: { foe: string; count: number; at: number }[] = [];
  readonly outcomes: (Outcome | null)[] = [];
  readonly deeds: string[] = [];
  place: Whereabouts = townOf(HOME_TOWN);
  attributes = 50;
  goods = 0;
  isMage = true;

  /**
   * The same seed repeats the same random sequence. Time starts on day 400, so the default hour
   * gives 400 * 1440 + 720 = 576720 minutes.
   */
  constructor(seed = 1, hour = 12) {
    this.random = seededRandom(seed);
    this.minutes = 400 * 1440 + hour * 60;
  }

  now = () => this.minutes;
  player = () => ({
    name: 'Alia Merrow',
    sex: 'female' as const,
    race: 'Breton',
    level: this.level,
    title: 'good lady',
    clan: 'The Lyrezi',
  });
  whereabouts = () => this.place;
  attribute = () => this.attributes;
  skill = () => this.attributes;
  knowsSpell = () => this.isMage;

  /** Days to places in other towns; random if null. */
  journey: number | null = null;
  private sites = 0;
  /**
   * Each call makes a new site from the running count, so two places of a quest do not share a
   * number. If the first call asks for a local building, it gets key 1 in the home town, 0 days
   * away. A remote dungeon drawn second gets map 1002, key 0 and, without a `journey`, 1 + 2 % 5 =
   * 3 days.
   */
  findSite = ({ scope, kind, type }: SiteQuery): QuestSite => {
    const number = ++this.sites;
    const mapId = scope === 'local' && kind === 'building' ? HOME_TOWN : HOME_TOWN + number;
    return {
      siteType: kind === 'building' ? 'Building' : kind === 'dungeon' ? 'Dungeon' : 'Town',
      mapId,
      buildingKey: kind === 'building' ? number : 0,
      buildingName: kind === 'building' ? `House ${number}` : '',
      ...(kind === 'building' ? { buildingType: type } : {}),
      ...(kind === 'building' && type === BUILDING.Temple ? { owner: FACTION.HouseOfDibella } : {}),
      locationName: mapId === HOME_TOWN ? 'Ashford' : `Place ${number} of kind ${type}`,
      regionName: 'Vidadadi',
      daysAway: mapId === HOME_TOWN ? 0 : (this.journey ?? 1 + (number % 5)),
    };
  };
  /**
   * A positive `guild` wins over `within`, so a guild hall is a building even if `within` is above
   * 2. The shift drops the lowest bit: ids 10 and 11 both give map 5005.
   */
  findPermanentSite = (name: string, [id = 0, within = 1, guild = -1]: readonly number[]): QuestSite => {
    const isHall = guild > 0;
    return {
      siteType: isHall ? 'Building' : within > 2 ? 'Dungeon' : 'Town',
      // The dungeon of a place has the place's number + 1.
      mapId: 5000 + (id >> 1),
      buildingKey: isHall ? 1 : 0,
      buildingName: isHall ? 'Guild Hall' : '',
      locationName: name.replaceAll('_', ' '),
      regionName: 'Vidadadi',
      daysAway: this.journey ?? 3,
    };
  };
  /**
   * Sex follows from the number: even is female, odd is male. The faction is doubled because
   * `findPermanentSite` halves it again, so faction 41 with a home lives on map 5041.
   */
  findIndividual = (faction: number) => ({
    npc: `individual:${faction}`,
    name: `Somebody ${faction}`,
    sex: faction % 2 === 0 ? ('female' as const) : ('male' as const),
    faction,
    site: individualOf(faction)?.home ? this.findPermanentSite(`Palace ${faction}`, [faction * 2, 1]) : null,
  });
  /**
   * Draws from the seeded source, so each name also moves on the sequence that later random
   * choices use.
   */
  drawName = (sex: 'male' | 'female') => drawName('Breton', sex, this.random);
  factionOfType = (type: number) => (type < 0 ? 523 : 40 + type);
  factionName = (faction: number) => `faction ${faction}`;
  regionText = (name: string) => name;
  /**
   * Measured from where the player is now, whereas `daysAway` of a drawn site is measured from the
   * home town.
   */
  daysTo = ({ mapId }: QuestSite) => (mapId === this.place.mapId ? 0 : (this.journey ?? 3));
  directionTo = () => 'nw' as const;
  word = (kind: string) => `(${kind})`;

  tell = (text: QuestText) => this.said.push(textOf(text));
  ask = (question: QuestQuestion) => this.questions.push(question);
  note = (text: QuestText) => this.notes.push(textOf(text));
  onQuestEnded = (_: number, outcome: Outcome | null) => this.outcomes.push(outcome);

  gold = () => this.purse;
  /**
   * All or nothing: with 1000 gold, 1000 can be paid, but 1001 returns false and leaves the purse
   * as it was.
   */
  pay = (amount: number) => {
    if (amount > this.purse) return false;
    this.purse -= amount;
    return true;
  };
  /** Total gold and reputation given by quests. */
  earned = 0;
  liked = 0;
  earn = (amount: number) => {
    this.purse += amount;
    this.earned += amount;
  };
  countItems = () => this.goods;
  takeItems = (_group: number, _place: number, count: number) => {
    this.goods -= count;
  };
  /**
   * Must stand before the three fields that copy its functions, since fields are initialised in
   * order.
   */
  readonly #carried = questPack(() => this.hero);
  addToPack = this.#carried.addToPack;
  removeFromPack = this.#carried.removeFromPack;
  carriesQuestItem = this.#carried.carriesQuestItem;
  /** Symbols of items that belong to the player now. */
  readonly #owned = new WeakMap<ItemRecord, string>();
  /**
   * The symbol is noted before the release, so that `pack` can still name the item if it then has
   * no quest.
   */
  releaseItem = (ref: QuestRef, letter?: string) => {
    const item = this.hero.items.find(({ quest }) => quest?.uid === ref.uid && quest.symbol === ref.symbol);
    if (item) this.#owned.set(item, ref.symbol);
    this.#carried.releaseItem(ref, letter);
  };
  /** Symbols of the items that the player has from quests. */
  get pack(): readonly string[] {
    // The empty array makes `flatMap` drop items that have neither a quest nor a noted symbol.
    return this.hero.items.flatMap((item) => item.quest?.symbol ?? this.#owned.get(item) ?? []);
  }

  reputation = (faction: number) => this.reputations.get(faction) ?? this.standing;
  /**
   * The first change fixes the faction's own value: with `standing` 10, a change of 5 stores 15,
   * and later edits of `standing` no longer affect it. Losses add nothing to `liked`.
   */
  changeReputation = (faction: number, by: number) => {
    this.reputations.set(faction, this.reputation(faction) + by);
    this.liked += Math.max(by, 0);
  };
  changeLegalRep = (by: number) => this.deeds.push(`legal ${by}`);
  joinGuild = (group: string) => this.deeds.push(`joined ${group}`);
  cure = (illness: unknown) => this.deeds.push(`cured ${illness}`);
  /**
   * Moves the clock without telling the engine; deadlines are seen when it next looks at the time.
   */
  raiseTime = (minutes: number) => {
    this.minutes += minutes;
  };
  held = false;
  isHeld = () => this.held;
  moveTo = (site: QuestSite) => {
    this.place = insideOf(site);
  };
  /**
   * Overrides the default refusal and reports success, with the minute noted so that tests can
   * check intervals.
   */
  spawnFoes = ({ ref }: FoeOrders, count: number) => {
    this.spawns.push({ foe: ref.symbol, count, at: this.minutes });
    return true;
  };
}

export function townOf(mapId: number): Whereabouts {
  return {
    mapId,
    buildingKey: 0,
    insideDungeon: false,
    locationType: 0,
    dungeonType: -1,
    climate: 231,
    regionName: 'Vidadadi',
    townName: 'Ashford',
  };
}

/** Position of a player inside a site. */
export function insideOf(site: QuestSite): Whereabouts {
  const { mapId, buildingKey, siteType } = site;
  const insideDungeon = siteType === 'Dungeon';
  // The later properties replace those of the town. A building keeps its key with `dungeonType`
  // -1, while a dungeon gets 0.
  return { ...townOf(mapId), buildingKey, insideDungeon, dungeonType: insideDungeon ? 0 : -1 };
}
