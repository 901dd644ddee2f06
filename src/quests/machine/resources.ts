/** Items, people, places, clocks and foes of a running quest: plain records, saved as they are. */

import type { ItemRecord } from '../../rules/items/item';
import type { QuestSite, TownLooks } from '../questHost';

export interface PlaceResource {
  readonly kind: 'Place';
  readonly symbol: string;
  readonly siteDetails: QuestSite;
}

export interface PersonResource {
  readonly kind: 'Person';
  readonly symbol: string;
  /** NPC id in the world; people created by the quest have one of their own. */
  readonly npc: string;
  /** In a quest that a friend has shared: their id in the friend's game, which decides their looks. */
  readonly likeness?: string;
  readonly name: string;
  readonly sex: 'male' | 'female';
  /** Questors are residents of a town and keep their look. Others have one if their script names it. */
  readonly looks?: TownLooks;
  /** The faction whose reputation counts for this person. */
  readonly faction: number;
  /** For `tradeText`; empty for named people and members of a faction. */
  readonly occupation: string;
  /** A named character, or the keeper of a town's shop or inn. The world shows them at home, not the quest. */
  readonly isIndividualNPC: boolean;
  isQuestor: boolean;
  home: QuestSite | null;
  /** `home`, the symbol of a place, or null if they are not in the world. */
  at: string | null;
  marker: number;
  hidden: boolean;
  destroyed: boolean;
  muted: boolean;
  /** Shown among the player's companions. */
  companion: boolean;
}

export interface ItemResource {
  readonly kind: 'Item';
  readonly symbol: string;
  record: ItemRecord;
  /** Amount of gold, paid once; null for an item. */
  gold: number | null;
  /** `pack`, `place SYMBOL`, `person SYMBOL`, `foe SYMBOL`, `ground` (dropped by the player), `spent`, or null. */
  at: string | null;
  marker: number;
  permanent: boolean;
}

export interface FoeResource {
  readonly kind: 'Foe';
  readonly symbol: string;
  /** Number in the table of foes. */
  readonly type: number;
  readonly typeName: string;
  readonly name: string;
  readonly sex: 'male' | 'female';
  readonly count: number;
  /** Symbol of the place where the group waits, and how many of it are alive; null before it is placed. */
  at: string | null;
  marker: number;
  waiting: number | null;
  /** Remaining health of the waiting foes as fractions, in their order. */
  wounds?: readonly number[];
  /** Living creatures near the player that a spawner created. */
  spawned: number;
  /** Spawned creatures that are still alive where the player left them. */
  leftBehind?: number;
  /** In a save: spawned creatures that it does not contain, as they had not appeared yet. */
  coming?: number;
  killCount: number;
  /** The player has wounded one of them. */
  injuredTrigger?: boolean;
  restrained: boolean;
  team: number;
  infighting: boolean;
  readonly spells: number[];
  /** How many of these were cast before the group came to its present place. They end when it moves on. */
  spellsOfPlace?: number;
  companion: boolean;
}

export interface ClockResource {
  readonly kind: 'Clock';
  readonly symbol: string;
  /** Game minutes, fixed when the quest was set up. */
  readonly length: number;
  /** Game minute at which it runs out; null while it is stopped. */
  endsAt: number | null;
}

export type QuestResource = PlaceResource | PersonResource | ItemResource | FoeResource | ClockResource;
export type ResourceKind = QuestResource['kind'];
