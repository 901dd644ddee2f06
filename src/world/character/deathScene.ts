/** The last thing that one sees: the view sinks to the ground and goes dark, and only then one may choose what is next. */

import type { Uses } from '../uses';

/** Milliseconds in which it grows dark. */
const DARKENS = 700;
/** However slow the machine is, nobody waits longer. */
const WATCHDOG = 5000;

export interface DeathOptions {
  /** Shows the end; `begin` is to be called when there is something to see. */
  readonly play: (begin: () => void) => Promise<void>;
  /** What is done while it is seen; answers how to undo it. */
  readonly begin?: () => () => void;
  readonly after: () => void;
  readonly watchdogMs?: number;
  readonly setTimer?: (callback: () => void, ms: number) => unknown;
}

/** Settles when the end has been seen, has failed or takes too long; it never fails itself. */
export async function playDeath({
  play,
  begin,
  after,
  watchdogMs = WATCHDOG,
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
    console.warn('[death] the end cannot be shown:', error instanceof Error ? error.message : error);
  }
  over = true;
  (undo as (() => void) | null)?.();
  after();
}

/** Lets the player sink to the ground while it grows dark. */
export function fallDown(world: Uses<'control' | 'until'>, stage: HTMLElement): DeathOptions['play'] {
  return async (begin) => {
    begin();
    world.control.fall();
    await world.until(() => world.control.fallen === 1);
    const veil = document.createElement('div');
    veil.style.cssText = 'position:absolute;inset:0;background:#0a0202;pointer-events:none';
    stage.append(veil);
    await veil.animate([{ opacity: 0 }, { opacity: 1 }], { duration: DARKENS }).finished;
    setTimeout(() => veil.remove(), DARKENS);
  };
}
