/** What only the online game can answer. */

import type { LocationRecord } from '../../assets/records';
import type { UnknownRecord } from '../../core/loose';
import type { MapPixel, Vec3 } from '../../core/units';
import type { TableGame } from '../../rules/cards/online/game';
import type { SpellRecord } from '../../rules/entity';
import type { ItemRecord } from '../../rules/items/item';
import type { HallCard } from '../../ui/arena/arenaWindow';
import type { CommissionDesk } from '../../ui/crafts/commissionDesk';
import type { MapPlace } from '../../ui/map/mapPlaces';
import type { CheckpointGate } from '../character/deathCheckpoint';
import type { StandingLimit } from '../quests/standingNews';

/** The items are the player's own records, not copies. */
export interface Pledge {
  readonly items: ItemRecord[];
  readonly gold: number;
  readonly silver: number;
}

/** Whether party members come along. */
export type Departure = 'alone' | 'together';

export interface Others {
  /** The players' commissions of a region. Null if its townspeople do the work. */
  commissions(region: number): CommissionDesk | null;
  /** Sits down with other players at a card table; null if there are none. */
  readonly playCards: ((table: Vec3, game: TableGame) => void) | null;
  /** Names of players at a card table for this game. */
  playersAt(table: Vec3, game: TableGame): readonly string[];
  /** Names of players in the same house. */
  playersHere(): readonly string[];
  /** Asks before a dungeon is entered. False if the player stays outside. */
  mayEnterDungeon(location: LocationRecord): Promise<boolean>;
  /** Returns a function that shares a quest with the party and returns the message. Null without a party. */
  shareQuest(uid: number): (() => string) | null;
  /** Name of a friend who is near enough to help the fallen player up. Null if there is none. */
  helperNear(): string | null;
  /** Waits until the party is ready for a journey. Null if the player stays. */
  setsOut(to: MapPlace, aboard: boolean): Promise<Departure | null>;
  /**
   * The player's spell has no foe as its target: true if another player was hit, up to `within` metres away. `pays`
   * takes the cost and returns whether the spell could be cast.
   */
  castOnOther(spell: SpellRecord, pays: () => boolean, within: number): boolean;
  /** Players who have beaten the arena's champions. Null if the service does not answer. */
  arenaHall(): Promise<readonly UnknownRecord[] | null>;
  /** Leaderboards for the arena's window. */
  arenaBoards(): Promise<readonly HallCard[]>;
  /** Whether precious ore can be found on a map pixel. */
  isProven(pixel: MapPixel): boolean;
  /** The daily limit of what quests earn with the guilds. Null without one. */
  readonly standing: StandingLimit | null;
  /** Highest guild rank that the usual review can give. */
  readonly highestReview: number;
  /** What an unfinished trade holds back. It is saved with the character, as it may come back. */
  pledged(): Pledge;
  /** Facts that decide whether a character is saved at the moment of death. */
  checkpointGate(): CheckpointGate;
}

const NOTHING: Pledge = { items: [], gold: 0, silver: 0 };

/** A game without other players. */
export const ALONE: Others = {
  commissions: () => null,
  playCards: null,
  playersAt: () => [],
  playersHere: () => [],
  mayEnterDungeon: async () => true,
  shareQuest: () => null,
  helperNear: () => null,
  setsOut: async () => 'alone',
  castOnOther: () => false,
  arenaHall: async () => [],
  arenaBoards: async () => [],
  isProven: () => true,
  standing: null,
  highestReview: Number.POSITIVE_INFINITY,
  pledged: () => NOTHING,
  checkpointGate: () => ({
    rarezi: false,
    spawned: true,
    seatOut: false,
    duel: false,
    walkWaiting: false,
  }),
};
