/** The things, people, places, clocks and foes of one running quest: plain records, saved as they are. */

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
  /** Who they are in the world; people made for the quest have a name of the quest's own. */
  readonly npc: string;
  readonly name: string;
  readonly sex: 'male' | 'female';
  /** Whoever asks is somebody of a town; people of the quest's own have none. */
  readonly looks?: TownLooks;
  readonly face: number | null;
  /** Whose opinion counts when the script speaks of their repute. */
  readonly faction: number;
  readonly occupation: string;
  readonly isIndividualNPC: boolean;
  isQuestor: boolean;
  readonly home: QuestSite | null;
  /** `home`, the symbol of a place, or null while they stand nowhere. */
  at: string | null;
  marker: number;
  hidden: boolean;
  destroyed: boolean;
  muted: boolean;
  /** Their portrait is among the player's companions. */
  companion: boolean;
}

export interface ItemResource {
  readonly kind: 'Item';
  readonly symbol: string;
  record: ItemRecord;
  /** Pieces of gold, paid once; null for a thing. */
  gold: number | null;
  /** `pack`, `place SYMBOL`, `person SYMBOL`, `foe SYMBOL`, `ground` where the player put it, `spent`, or null. */
  at: string | null;
  marker: number;
  permanent: boolean;
}

export interface FoeResource {
  readonly kind: 'Foe';
  readonly symbol: string;
  /** The number in the table of foes. */
  readonly type: number;
  readonly typeName: string;
  readonly name: string;
  readonly sex: 'male' | 'female';
  readonly count: number;
  /** Symbol of the place that a group waits at, and how many of it live; null before it is placed. */
  at: string | null;
  marker: number;
  waiting: number | null;
  /** What share of their health those have left who wait, in their order. */
  wounds?: readonly number[];
  /** Creatures near the player that a spawner made and that still live. */
  spawned: number;
  killCount: number;
  /** The player has hurt one of them. */
  injuredTrigger?: boolean;
  restrained: boolean;
  team: number;
  infighting: boolean;
  readonly spells: number[];
  companion: boolean;
}

export interface ClockResource {
  readonly kind: 'Clock';
  readonly symbol: string;
  /** Game minutes, fixed when the quest was set up. */
  readonly length: number;
  /** When it runs out; null while it stands. */
  endsAt: number | null;
}

export type QuestResource = PlaceResource | PersonResource | ItemResource | FoeResource | ClockResource;
export type ResourceKind = QuestResource['kind'];
