/**
 * Death scene: the video of the data folder, or else the view sinks to the ground and fades out. The death menu opens
 * afterwards.
 */

import { DEATH_VIDEO } from '../../assets/classic/vidFile';
import { playVideo } from '../../ui/menu/video';
import type { Uses } from '../uses';

/** Fade-out in milliseconds. */
const FADE_MS = 700;
/** Milliseconds after which the scene is cut short. The fall ends earlier, for example on a slow machine. */
const TIMEOUT_MS = 20_000;
const FALL_TIMEOUT_MS = 5000;

export interface DeathOptions {
  /** Plays the scene. Must call `begin` once something is visible. */
  readonly play: (begin: () => void) => Promise<void>;
  /** Called when the scene is visible. Returns the function that undoes it. */
  readonly begin?: () => () => void;
  readonly after: () => void;
  readonly watchdogMs?: number;
  readonly setTimer?: (callback: () => void, ms: number) => unknown;
}

/** Resolves when the scene has ended, failed or timed out. Never rejects. */
export async function playDeath({
  play,
  begin,
  after,
  watchdogMs = TIMEOUT_MS,
  setTimer = setTimeout,
}: DeathOptions): Promise<void> {
  let over = false;
  let undo: (() => void) | null = null;
  const started = () => {
    if (!over) undo ??= begin?.() ?? null;
  };
  try {
    await Promise.race([
      Promise.resolve().then(() => play(started)),
      new Promise<void>((resolve) => setTimer(resolve, watchdogMs)),
    ]);
  } catch (error) {
    console.warn('[death] the death scene failed:', reasonOf(error));
  }
  over = true;
  (undo as (() => void) | null)?.();
  after();
}

const reasonOf = (error: unknown) => (error instanceof Error ? error.message : error);

/** Plays the death video. `fall` is the scene for data folders without it. */
export function deathVideo(
  world: Uses<'player'>,
  stage: HTMLElement,
  fall: DeathOptions['play'],
): DeathOptions['play'] {
  return async (begin) => {
    try {
      // A friend may help them up.
      await playVideo(stage, DEATH_VIDEO, { begin, isWanted: () => world.player.health <= 0 });
    } catch (error) {
      console.warn(`[death] ${DEATH_VIDEO} unavailable - skipping the death video:`, reasonOf(error));
      await Promise.race([fall(begin), new Promise((resolve) => setTimeout(resolve, FALL_TIMEOUT_MS))]);
    }
  };
}

/** The view fades out once the camera has sunk to the ground. */
export function fallDown(world: Uses<'control' | 'until'>, stage: HTMLElement): DeathOptions['play'] {
  return async (begin) => {
    begin();
    await world.until(() => world.control.fallen === 1);
    const veil = document.createElement('div');
    veil.style.cssText = 'position:absolute;inset:0;background:#0a0202;pointer-events:none';
    stage.append(veil);
    await veil.animate([{ opacity: 0 }, { opacity: 1 }], { duration: FADE_MS }).finished;
    setTimeout(() => veil.remove(), FADE_MS);
  };
}
