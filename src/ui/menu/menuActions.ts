/** What the menu reports to its host, and what the player picked on the way. */

import type { WorldStart } from '../../systems/worldStart';

/**
 * `load` comes with a picked save and `online` and `test` with a picked start; `newOnline` makes a
 * character for the shared world; `resume` and `leave` belong to a running game.
 */
export type MenuAction = 'new' | 'load' | 'online' | 'test' | 'newOnline' | 'resume' | 'leave';

export interface MenuHost {
  onAction(action: MenuAction): void;
}

let pickedSlot: number | undefined;

export function pickSave(slot: number): void {
  pickedSlot = slot;
}

let pickedStart: WorldStart | undefined;

export function pickStart(start: WorldStart): void {
  pickedStart = start;
}

/** Where and as whom the player enters the shared world or the test room; handed over once. */
export function takePickedStart(): WorldStart | undefined {
  const start = pickedStart;
  pickedStart = undefined;
  return start;
}

/** The slot that the player picked; handed over once. */
export function takePickedSave(): number | undefined {
  const slot = pickedSlot;
  pickedSlot = undefined;
  return slot;
}
