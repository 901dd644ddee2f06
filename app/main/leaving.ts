/** Marks when the player leaves a page: only then are they asked about unsaved progress. */

import type { ShellWindow } from '../runtime/runtime';

export const LEAVE_ASK_MS = 2000;

const marks = new WeakMap<ShellWindow, number>();

export function markLeaving(window: ShellWindow): void {
  marks.set(window, Date.now());
}

/** Each mark is used once. */
export function isLeaving(window: ShellWindow): boolean {
  const since = marks.get(window);
  marks.delete(window);
  return since !== undefined && Date.now() - since <= LEAVE_ASK_MS;
}
