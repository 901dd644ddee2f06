/** Whether it is the player who leaves a page: only they are asked about their progress. */

import type { ShellWindow } from '../runtime/runtime';

export const LEAVE_ASK_MS = 2000;

const marks = new WeakMap<ShellWindow, number>();

export function markLeaving(window: ShellWindow): void {
  marks.set(window, Date.now());
}

/** A mark answers one question only. */
export function isLeaving(window: ShellWindow): boolean {
  const since = marks.get(window);
  marks.delete(window);
  return since !== undefined && Date.now() - since <= LEAVE_ASK_MS;
}
