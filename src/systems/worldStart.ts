/** How the page's entry and the world meet: `src/world/enterWorld.ts` exports `enterWorld` of this form. */

import type { Save } from './saves/saveSlots';

export interface WorldStart {
  /** The save to go on from; without one a new character begins. */
  readonly save?: Save;
  /** Where to stand instead, for pictures and tests: `?place=NAME`. */
  readonly place?: string;
}

/** What the world asks of the page around it. */
export interface WorldPage {
  /** The player has died: the page shows the way back. */
  fallen(): void;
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
