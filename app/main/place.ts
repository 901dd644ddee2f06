/** Where a window stood the last time, as the settings file has it; null for anything else. */

import type { WindowPlace } from '../runtime/runtime';

const STATES: readonly unknown[] = ['normal', 'maximized', 'fullscreen'];
/** A window smaller than this was no choice of the player's. */
const LEAST = 200;

export function readPlace(value: unknown): WindowPlace | null {
  const place = (value ?? {}) as Readonly<Record<keyof WindowPlace, unknown>>;
  const { left, top, width, height, state } = place;
  const isWhole = [left, top, width, height].every(Number.isSafeInteger) && STATES.includes(state);
  return isWhole && Number(width) >= LEAST && Number(height) >= LEAST ? (value as WindowPlace) : null;
}
