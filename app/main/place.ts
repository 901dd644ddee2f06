/** Reads a window's saved position; null if it is invalid. */

import type { WindowPlace } from '../runtime/runtime';

const STATES: readonly unknown[] = ['normal', 'maximized', 'fullscreen'];
/** Smaller sizes are ignored, because no player would choose them. */
const MIN_SIZE_PX = 200;

export function readPlace(value: unknown): WindowPlace | null {
  const place = (value ?? {}) as Readonly<Record<keyof WindowPlace, unknown>>;
  const { left, top, width, height, state } = place;
  const isWhole = [left, top, width, height].every(Number.isSafeInteger) && STATES.includes(state);
  return isWhole && Number(width) >= MIN_SIZE_PX && Number(height) >= MIN_SIZE_PX
    ? (value as WindowPlace)
    : null;
}
