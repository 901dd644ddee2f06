/** What only play with other players answers. */

import type { LocationRecord } from '../../assets/records';
import type { UnknownRecord } from '../../core/loose';
import type { Vec3 } from '../../core/units';
import type { TableGame } from '../../rules/cards/online/game';
import type { SpellRecord } from '../../rules/entity';
import type { HallCard } from '../../ui/arena/arenaWindow';
import type { CommissionDesk } from '../../ui/crafts/commissionDesk';
import type { MapPlace } from '../../ui/map/mapPlaces';
import type { CheckpointGate } from '../character/deathCheckpoint';

export interface Others {
  /** Where players of a region ask each other for pieces; null if the region's own crafters do it. */
  commissions(region: number): CommissionDesk | null;
  /** Sits down with other players at a card table; null if there are none. */
  readonly playCards: ((table: Vec3, game: TableGame) => void) | null;
  /** Names of those who sit at a card table for a game with each other. */
  playersAt(table: Vec3, game: TableGame): readonly string[];
  /** A choice before a dungeon is entered: false if the player stays outside. */
  mayEnterDungeon(location: LocationRecord): Promise<boolean>;
  /** What tells the party of a quest, and returns what the player reads of it; null without a party. */
  shareQuest(key: string, name: string): (() => string) | null;
  /** The player is ready to set out on a journey: true once it is time, false if they stay after all. */
  setsOut(to: MapPlace): Promise<boolean>;
  /** A spell with no foe in its way: true if a player got it. `pays` returns whether it could be cast. */
  castOnOther(spell: SpellRecord, pays: () => boolean): boolean;
  /** Others who have beaten the arena's champions; null if the service does not answer. */
  arenaHall(): Promise<readonly UnknownRecord[] | null>;
  /** What the arena's window tells of others. */
  arenaBoards(): Promise<readonly HallCard[]>;
  /** The highest rank to which a guild's own review raises a member. */
  readonly highestReview: number;
  /** Whether a character is saved where it falls. */
  checkpointGate(): CheckpointGate;
}

/** A game without other players. */
export const ALONE: Others = {
  commissions: () => null,
  playCards: null,
  playersAt: () => [],
  mayEnterDungeon: async () => true,
  shareQuest: () => null,
  setsOut: async () => true,
  castOnOther: () => false,
  arenaHall: async () => [],
  arenaBoards: async () => [],
  highestReview: Number.POSITIVE_INFINITY,
  checkpointGate: () => ({
    rarezi: false,
    spawned: true,
    seatOut: false,
    duel: false,
    walkWaiting: false,
  }),
};
