/** Everything that quests need from the game. */

import type { PersonLook } from '../core/codes/people';
import type { RandomSource } from '../core/random';
import type { Direction } from '../core/units';
import type { ItemRecord } from '../rules/items/item';

/** A building, dungeon or town for a quest. */
export interface QuestSite {
  readonly siteType: 'Building' | 'Dungeon' | 'Town';
  readonly mapId: number;
  /** Key of the building in its town; 0 for dungeons and towns. */
  readonly buildingKey: number;
  readonly buildingName: string;
  /** The surname after which a house is named, or a first name where people have no surname. */
  readonly family?: string;
  /** Older saves do not have it. */
  readonly buildingType?: number;
  /** Faction of the building, such as a temple's. None for most. */
  readonly owner?: number;
  /** Stored names, as in the data folder. The player reads those of `siteNames` and `regionText`. */
  readonly locationName: string;
  readonly regionName: string;
  /** Travel days from where the quest was given, by the cautious way. */
  readonly daysAway: number;
}

/** The kind of place to search for, in numbers of the table of places. */
export interface SiteQuery {
  /** In the town of the quest's giver, or elsewhere. */
  readonly scope: 'local' | 'remote';
  /** Map id of the giver's town. Undefined without a giver: the quest begins where the player is. */
  readonly town?: number | undefined;
  readonly kind: 'building' | 'dungeon' | 'exterior';
  /** -1 for any. */
  readonly type: number;
  /** For buildings: a guild by its faction, or with type -1: 1 for any house, 2 for any shop. */
  readonly detail: number;
  /** Prefer a dungeon that is not on the player's map: the quest only shows the way there, as a reward. */
  readonly isReward?: boolean;
  /** Search other regions if this one has none. */
  readonly farAfield: boolean;
  readonly random: RandomSource;
  /** Whether a running quest already uses it. */
  isTaken(mapId: number, buildingKey: number): boolean;
}

/** Look of a resident, kept when a quest moves them. */
export interface TownLooks {
  readonly look: PersonLook;
  readonly coat: number;
}

/** An NPC of the world: a questor, or a named person. */
export interface NpcFacts {
  /** Unique id, constant during the NPC's life. */
  readonly npc: string;
  readonly name: string;
  readonly sex: 'male' | 'female';
  readonly faction: number;
  readonly site: QuestSite | null;
  readonly looks?: TownLooks;
}

export interface ResidentFacts extends Required<Pick<NpcFacts, 'npc' | 'name' | 'sex' | 'looks'>> {
  /** Runs a shop or inn, and is available for a quest. */
  readonly isKeeper: boolean;
}

export interface PlayerFacts {
  readonly name: string;
  readonly sex: 'male' | 'female';
  readonly race: string;
  readonly level: number;
  readonly title: string;
  /** Vampire clan of the player, or empty. */
  readonly clan: string;
}

export interface Whereabouts {
  readonly mapId: number;
  /** 0 outside of buildings. */
  readonly buildingKey: number;
  readonly insideDungeon: boolean;
  /** Type of the location, or -1 in the wild; type of its dungeon, or -1. */
  readonly locationType: number;
  readonly dungeonType: number;
  readonly climate: number;
  /** Stored names, as in the data folder. */
  readonly regionName: string;
  readonly townName: string;
}

/** Reference to a resource of a running quest. */
export interface QuestRef {
  readonly uid: number;
  readonly symbol: string;
}

export interface QuestText {
  /** Heading. */
  readonly title?: string;
  /** Number of the message and key of its script, if known. */
  readonly of?: { readonly quest: string; readonly message: number };
  readonly lines: readonly { readonly text: string }[];
  /** Shown on the HUD instead of in a window, which would interrupt a fight. */
  readonly isAside?: true;
}

export interface QuestQuestion extends QuestText {
  readonly choices: readonly string[];
  /** Every answer has a result, so that leaving the question is none. */
  readonly mustChoose?: boolean;
  answer(choice: number): void;
}

export interface FoeOrders {
  readonly ref: QuestRef;
  /** Number in the table of foes. */
  readonly kind: number;
  readonly restrained: boolean;
  /** 0 for the foe's own team, 1 for the player's. */
  readonly team: number;
  readonly infighting: boolean;
  /** Numbers of spells that affect them. */
  readonly spells: readonly number[];
}

/** `over`: ended without being won or lost. */
export type Outcome = 'won' | 'lost' | 'over';

export interface QuestHost {
  /** Game minutes of the player's own clock. */
  now(): number;
  /** Game minutes of a world that the player shares with others. Sleep and journeys do not change them. Null alone. */
  sharedMinutes(): number | null;
  readonly random: RandomSource;

  player(): PlayerFacts;
  whereabouts(): Whereabouts;
  attribute(name: string): number;
  skill(name: string): number;
  /** Whether the player knows a spell of the table, by its number. */
  knowsSpell(spell: number): boolean;
  /** Whether the player's whole magicka is enough to cast it. */
  canAfford(spell: number): boolean;

  findSite(query: SiteQuery): QuestSite | null;
  /** A specific place, by name and numbers of the table of places. */
  findPermanentSite(name: string, numbers: readonly number[]): QuestSite | null;
  findIndividual(faction: number): NpcFacts | null;
  /** Of the people around `home`, or around the player. */
  drawName(sex: 'male' | 'female', home?: QuestSite): string;
  /** The residents of a building, without people of quests. */
  residentsOf(site: QuestSite): readonly ResidentFacts[];
  /** A faction of a type in the region; -1 for the region's people. */
  factionOfType(type: number): number;
  factionName(faction: number): string;
  /** A region's name as the player reads it. Quests and their saves have only the stored name. */
  regionText(storedName: string): string;
  /** Travel days from the player to a site, by the cautious way. */
  daysTo(site: QuestSite): number;
  /** Direction from the player to a site. */
  directionTo(site: QuestSite): Direction;
  /** Texts for `god`, `ruler`, `rulerTitle`, `order`, `oath` and `joke`, and the current `date`. */
  word(kind: HostWord): string;

  /** Both return false if the player does not see the text. */
  tell(text: QuestText): unknown;
  ask(question: QuestQuestion): unknown;
  note(text: QuestText): void;
  /** The journal, topics or companions of a quest have changed. */
  questChanged(uid: number): void;
  onQuestStarted(uid: number): void;
  /** `outcome` is null if the quest was put aside. */
  onQuestEnded(uid: number, outcome: Outcome | null): void;

  /** Whether a courier can reach the player now: outdoors, on land and not in a fight. */
  canBeReached(): boolean;
  /** Whether the player is imprisoned and cannot be moved. */
  isHeld(): boolean;

  /** The player's gold, with letters of credit if `credit`. */
  gold(credit: boolean): number;
  /** Takes gold, then letters of credit if `credit`. Returns false and takes nothing if there is too little. */
  pay(amount: number, credit: boolean): boolean;
  earn(amount: number): void;
  countItems(group: number, place: number): number;
  takeItems(group: number, place: number, count: number): void;
  /** `drops`: the player may drop it again. Does nothing if they already have it. */
  addToPack(item: ItemRecord, ref: QuestRef & { readonly drops?: true }): void;
  removeFromPack(ref: QuestRef): void;
  carriesQuestItem(ref: QuestRef): boolean;
  /** The item becomes an ordinary item of the player. `letter`: what it says, if it is one. */
  releaseItem(ref: QuestRef, letter?: string): void;

  reputation(faction: number): number;
  changeReputation(faction: number, by: number): void;
  changeLegalRep(amount: number): void;
  joinGuild(group: string): void;
  makeIll(disease: number): void;
  cure(illness: number | 'vampirism' | 'lycanthropy'): void;
  /** In hundredths of the maximum. */
  reduceFatigue(hundredths: number): void;
  raiseTime(minutes: number): void;
  moveTo(site: QuestSite, marker: number | null): void;
  leaveShip(): void;

  discoverLocation(site: QuestSite): void;
  /** By the place's map number. */
  discoverByNumber(mapId: number): void;
  /** People, items or foes of a site have changed. Updates the scene if the player is there. */
  mountCurrentSite(): void;
  /** Places hostile foes near the player. Returns false if there is no room now. */
  spawnFoes(foe: FoeOrders, count: number): boolean;
  removeFoes(ref: QuestRef): void;
  /** `most`: no more than this number of them. */
  killFoes(ref: QuestRef, most?: number): void;
  /** Restraint, team or spells of existing foes have changed. */
  commandFoes(foe: FoeOrders): void;
  /** A foe of this kind gets the item: the one last wounded, or the next one created. */
  foeCarries(foe: QuestRef, item: ItemRecord, ref: QuestRef): void;
  /** Removes an item that is elsewhere now from all foes and bodies. */
  takeFromFoes(ref: QuestRef): void;
  /** The quest is over: its creatures become ordinary foes. */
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
  /** Index of the building in the block, or null for the whole block. */
  readonly record: number | null;
  readonly location: number;
  readonly region: number;
  readonly variant: string;
}
