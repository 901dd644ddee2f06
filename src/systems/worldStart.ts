/** Interface between the page's entry and the world: `src/world/enterWorld.ts` exports `enterWorld` with this type. */

import type { Weather } from '../land/weather/weather';
import type { Entity } from '../rules/entity';
import type { Save } from './saves/saveSlots';
import type { BirthPlace } from './startQuery';

export interface WorldStart {
  /** The save to continue; without one a new character starts. */
  readonly save?: Save;
  /** The new character. */
  readonly character?: Entity;
  /** Position for screenshots and tests: `?place=NAME`. */
  readonly place?: string;
  /** A test game; nothing of it is saved. */
  readonly test?: TestStart;
  /** For games in the shared world. */
  readonly online?: OnlineStart;
}

export const TEST_SEASONS = ['spring', 'summer', 'fall', 'winter'] as const;
export type TestSeason = (typeof TEST_SEASONS)[number];

/** Start of a test game: at the arena's ladder, in front of a foe, on a horse, at the helm. */
export type TestDoor = 'ladder' | 'spawn' | 'ride' | 'sail';

export interface TestStart {
  readonly door?: TestDoor;
  /** In a town with this season and weather; otherwise on the market of the largest town. */
  readonly outdoors?: { readonly season: TestSeason; readonly weather: Weather };
}

export interface OnlineStart {
  /** The character's id in the shared world. */
  readonly character: string;
  readonly name: string;
  /** Number of the save on the service. The next save gets the following one. */
  readonly seq: number;
  /** Traded goods that the save may lack, in the format of the service. */
  readonly deals: unknown;
}

/** A family member who can continue the game after the player's death. */
export interface Heir {
  readonly name: string;
  /** Returns false if there is no room for a new save. */
  rise(): boolean;
}

export interface Death {
  /** Cause of death in one sentence; null if unknown. */
  readonly cause: string | null;
  readonly heir: Heir | null;
  /** Gold that the death has cost. */
  readonly gold: number;
  /** Name of a friend who can help the player up. */
  helper(): string | null;
}

/** What the world needs from the page. */
export interface WorldPage {
  /** Shows the current loading stage. */
  loading(stage: string): void;
  /** The player has died: the page shows what to do next. Returns a function that takes this back. */
  fallen(death: Death): () => void;
  /** Continues as the heir whose save is in this slot. */
  inherit(slot: number, place: BirthPlace): void;
  /** Returns to the menu, for example if the character was opened elsewhere. */
  leave(): void;
}

export interface RunningWorld {
  /** Ends the world and releases all its resources. */
  end(): void;
}

/**
 * Builds the world in `stage` and runs it. Resolves when its first frame is drawn.
 *
 * The world creates its canvas, calls `input.attach(canvas)` and, once per frame, `input.update()`. It registers its
 * sections with `saveSections`, then calls `saveGame.begin(host)`, then `saveGame.restore(start.save)`. The page
 * handles the menu, quick save, quick load and leaving.
 */
export type EnterWorld = (stage: HTMLElement, start: WorldStart, page: WorldPage) => Promise<RunningWorld>;

/**
 * Preloads the land around the newest save, or at the start of a new game. Errors are reported only when the world is
 * entered. Further calls preload another place.
 */
export type PrepareWorld = (begins: boolean) => Promise<void>;
