/** How the page's entry and the world meet: `src/world/enterWorld.ts` exports `enterWorld` of this form. */

import type { Weather } from '../land/weather/weather';
import type { Entity } from '../rules/entity';
import type { Save } from './saves/saveSlots';
import type { BirthPlace } from './startQuery';

export interface WorldStart {
  /** The save to go on from; without one a new character begins. */
  readonly save?: Save;
  /** The new character. */
  readonly character?: Entity;
  /** Where to stand instead, for pictures and tests: `?place=NAME`. */
  readonly place?: string;
  /** To try things: nothing of it is stored. */
  readonly test?: TestStart;
  /** Played with others, as this character of the shared world. */
  readonly online?: OnlineStart;
}

export const TEST_SEASONS = ['spring', 'summer', 'fall', 'winter'] as const;
export type TestSeason = (typeof TEST_SEASONS)[number];

/** Before the arena's ladder, before a foe, on a horse, at the helm. */
export type TestDoor = 'ladder' | 'spawn' | 'ride' | 'sail';

export interface TestStart {
  readonly door?: TestDoor;
  /** In some town, in this season and weather; otherwise on the market of the largest one. */
  readonly outdoors?: { readonly season: TestSeason; readonly weather: Weather };
}

export interface OnlineStart {
  /** The character's id in the shared world. */
  readonly character: string;
  readonly name: string;
  /** Number of the save that the service has; the next one follows it. */
  readonly seq: number;
  /** Goods that changed hands and may not be in the save yet, as the service tells of them. */
  readonly deals: unknown;
}

/** Whoever can take up the player's tale where it ends. */
export interface Heir {
  readonly name: string;
  /** False when there is no room for the save of a new life. */
  rise(): boolean;
}

export interface Death {
  /** What the player has died of, in a sentence; null when nobody knows. */
  readonly cause: string | null;
  readonly heir: Heir | null;
  /** What it has taken out of the player's purse. */
  readonly gold: number;
}

/** What the world asks of the page around it. */
export interface WorldPage {
  /** What is being done until the player stands in the world. */
  loading(stage: string): void;
  /** The player has died: the page shows the way back. */
  fallen(death: Death): void;
  /** The player's life ends, and goes on as the heir whose save lies in this slot. */
  inherit(slot: number, place: BirthPlace): void;
  /** Back to the menu, as when somebody else plays the character now. */
  leave(): void;
}

export interface RunningWorld {
  /** Takes the world down and gives back all it holds. */
  end(): void;
}

/**
 * Builds the world in `stage` and runs it; settles when its first frame is drawn.
 *
 * The world creates its canvas, calls `input.attach(canvas)` and, once a frame, `input.update()`; it registers its
 * sections with `saveSections`, calls `saveGame.begin(host)`, and after that `saveGame.restore(start.save)`.
 * Menu, quicksave, quickload and leaving are the page's own: the world does nothing for them.
 */
export type EnterWorld = (stage: HTMLElement, start: WorldStart, page: WorldPage) => Promise<RunningWorld>;

/**
 * Raises ahead the land around the newest save, or where all begin; whatever is missing is told to whoever enters.
 * Called again it goes on elsewhere.
 */
export type PrepareWorld = (begins: boolean) => Promise<void>;
