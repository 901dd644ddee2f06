/** Death scene: the view sinks to the ground and fades out. The death menu opens afterwards. */

import type { Uses } from '../uses';

/** Fade-out in milliseconds. */
const FADE_MS = 700;
/** Milliseconds after which the scene is cut short, for example on a slow machine. */
const TIMEOUT_MS = 5000;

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
    console.warn('[death] the death scene failed:', error instanceof Error ? error.message : error);
  }
  over = true;
  (undo as (() => void) | null)?.();
  after();
}

/** Lets the camera sink to the ground while the view fades out. */
export function fallDown(world: Uses<'control' | 'until'>, stage: HTMLElement): DeathOptions['play'] {
  return async (begin) => {
    begin();
    world.control.fall();
    await world.until(() => world.control.fallen === 1);
    const veil = document.createElement('div');
    veil.style.cssText = 'position:absolute;inset:0;background:#0a0202;pointer-events:none';
    stage.append(veil);
    await veil.animate([{ opacity: 0 }, { opacity: 1 }], { duration: FADE_MS }).finished;
    setTimeout(() => veil.remove(), FADE_MS);
  };
}
