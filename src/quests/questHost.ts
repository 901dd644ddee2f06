/** All that the quest machine asks of the game. */

import type { PersonLook } from '../core/codes/people';
import type { RandomSource } from '../core/random';
import type { ItemRecord } from '../rules/items/item';

/** A building, a dungeon or a town as quests know it. */
export interface QuestSite {
  readonly siteType: 'Building' | 'Dungeon' | 'Town';
  readonly mapId: number;
  /** The building within its town; 0 for dungeons and towns. */
  readonly buildingKey: number;
  readonly buildingName: string;
  readonly locationName: string;
  readonly regionName: string;
  /** For one who has to get there: days of the cautious way from where the quest was given. */
  readonly daysAway: number;
}

/** What kind of place is wanted, in the numbers of the tables of places. */
export interface SiteQuery {
  readonly scope: 'local' | 'remote';
  readonly kind: 'building' | 'dungeon' | 'exterior';
  /** -1 for any. */
  readonly type: number;
  /** Buildings: a guild by its faction, or 1 for any house and 2 for any shop where the type is -1. */
  readonly detail: number;
  /** Where this region has none, the next one will do. */
  readonly farAfield: boolean;
  readonly random: RandomSource;
  /** Whether a running quest uses it already. */
  isTaken(mapId: number, buildingKey: number): boolean;
}

/** What somebody of a town looks like, also where a quest takes them. */
export interface TownLooks {
  readonly look: PersonLook;
  readonly coat: number;
}

/** Somebody of the world: who offers a quest, or an individual that quests name. */
export interface NpcFacts {
  /** The same for as long as that somebody lives. */
  readonly npc: string;
  readonly name: string;
  readonly sex: 'male' | 'female';
  readonly faction: number;
  readonly site: QuestSite | null;
  readonly looks?: TownLooks;
}

export interface PlayerFacts {
  readonly name: string;
  readonly sex: 'male' | 'female';
  readonly race: string;
  readonly level: number;
  readonly title: string;
  /** The vampires' clan they belong to, or an empty text. */
  readonly clan: string;
}

export interface Whereabouts {
  readonly mapId: number;
  /** 0 outside of buildings. */
  readonly buildingKey: number;
  readonly insideDungeon: boolean;
  /** The kind of location the player is in, or -1 in the wilds; the kind of its dungeon, or -1. */
  readonly locationType: number;
  readonly dungeonType: number;
  readonly climate: number;
  readonly regionName: string;
  readonly townName: string;
}

/** A resource of a running quest, for whoever has to find it again. */
export interface QuestRef {
  readonly uid: number;
  readonly symbol: string;
}

export interface QuestText {
  /** What stands above it. */
  readonly title?: string;
  /** Which message of which script it is; nothing where nobody needs to know. */
  readonly of?: { readonly quest: string; readonly message: number };
  readonly lines: readonly { readonly text: string; readonly centred: boolean }[];
}

export interface QuestQuestion extends QuestText {
  readonly choices: readonly string[];
  answer(choice: number): void;
}

export interface FoeOrders {
  readonly ref: QuestRef;
  /** The number in the table of foes. */
  readonly kind: number;
  readonly restrained: boolean;
  /** 0 for a foe's own team, 1 for the player's. */
  readonly team: number;
  readonly infighting: boolean;
  /** Standard spells that lie on them. */
  readonly spells: readonly number[];
}

/** `over`: the story went another way, and nobody would say that it was lost. */
export type Outcome = 'won' | 'lost' | 'over';

export interface QuestHost {
  /** Game minutes. */
  now(): number;
  readonly random: RandomSource;

  player(): PlayerFacts;
  whereabouts(): Whereabouts;
  attribute(name: string): number;
  skill(name: string): number;
  /** Whether the player could cast a spell of the table, by its number. */
  knowsSpell(spell: number): boolean;

  findSite(query: SiteQuery): QuestSite | null;
  /** A place of its own, by the name and numbers of the table of places. */
  findPermanentSite(name: string, numbers: readonly number[]): QuestSite | null;
  findIndividual(faction: number): NpcFacts | null;
  drawName(sex: 'male' | 'female'): string;
  /** One faction of a type, as the region has it; the people of the region for -1. */
  factionOfType(type: number): number;
  factionName(faction: number): string;
  /** Where a site lies as seen by the player: "north-west". */
  directionTo(site: QuestSite): string;
  /** Words for `god`, `ruler`, `rulerTitle`, `order`, `oath` and `joke`, and the present `date`. */
  word(kind: HostWord): string;

  tell(text: QuestText): void;
  ask(question: QuestQuestion): void;
  note(text: QuestText): void;
  /** The journal, topics or companions of a quest changed. */
  questChanged(uid: number): void;
  onQuestStarted(uid: number): void;
  /** `outcome` is null for a quest that was put aside. */
  onQuestEnded(uid: number, outcome: Outcome | null): void;

  /** Whether a courier finds the player now: under the sky, and not in a fight. */
  canBeReached(): boolean;
  /** Whether somebody holds the player where they are, so that nothing takes them elsewhere. */
  isHeld(): boolean;

  gold(): number;
  /** Takes gold, or for `credit` also letters of credit, gold first. Answers false and takes none when too little. */
  pay(amount: number, credit: boolean): boolean;
  earn(amount: number): void;
  countItems(group: number, place: number): number;
  takeItems(group: number, place: number, count: number): void;
  /** `drops`: the player may put it down again. A thing that they carry already is not doubled. */
  addToPack(item: ItemRecord, ref: QuestRef & { readonly drops?: true }): void;
  removeFromPack(ref: QuestRef): void;
  carriesQuestItem(ref: QuestRef): boolean;
  /** From now on it is an ordinary thing of the player's. */
  releaseItem(ref: QuestRef): void;

  reputation(faction: number): number;
  changeReputation(faction: number, by: number): void;
  changeLegalRep(amount: number): void;
  joinGuild(group: string): void;
  makeIll(disease: number): void;
  cure(illness: number | 'vampirism' | 'lycanthropy'): void;
  /** In hundredths of the full. */
  reduceFatigue(hundredths: number): void;
  raiseTime(minutes: number): void;
  moveTo(site: QuestSite, marker: number | null): void;
  leaveShip(): void;

  discoverLocation(site: QuestSite): void;
  /** By the number that a place has on the map. */
  discoverByNumber(mapId: number): void;
  /** People, things or foes of a site changed; matters when the player is there. */
  mountCurrentSite(): void;
  /** Foes near the player, hostile. False when there is no free spot now. */
  spawnFoes(foe: FoeOrders, count: number): boolean;
  removeFoes(ref: QuestRef): void;
  killFoes(ref: QuestRef): void;
  /** Restraint, team or spells of foes already in the world changed. */
  commandFoes(foe: FoeOrders): void;
  /** A foe of this kind carries the thing: the one last wounded, else the next one made. */
  foeCarries(foe: QuestRef, item: ItemRecord, ref: QuestRef): void;
  /** The quest is over: its creatures are ordinary foes. */
  freeFoes(uid: number): void;

  playSound(sound: number): void;
  playSong(name: string): void;
  playVideo(number: number): void;
  updateWorld(change: WorldChange): void;
}

export type HostWord =
  'date' | 'god' | 'ruler' | 'rulerTitle' | 'order' | 'oath' | 'joke' | 'region' | 'town';

export interface WorldChange {
  readonly block: string;
  /** A building of the block, or null for all of it. */
  readonly record: number | null;
  readonly location: number;
  readonly region: number;
  readonly variant: string;
}
