/** Actions that the menu reports to its host, and the player's choice for them. */

import type { WorldStart } from '../../systems/worldStart';

/**
 * `load` uses the picked save, `online` and `test` the picked start. `newOnline` creates a character for the
 * shared world, and `begin` one for a game in the classic look. `resume` and `leave` belong to a running game.
 */
export type MenuAction = 'new' | 'begin' | 'load' | 'online' | 'test' | 'newOnline' | 'resume' | 'leave';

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

/** Where and as whom to enter the shared world or the test room. Returned only once. */
export function takePickedStart(): WorldStart | undefined {
  const start = pickedStart;
  pickedStart = undefined;
  return start;
}

/** The slot that the player picked. Returned only once. */
export function takePickedSave(): number | undefined {
  const slot = pickedSlot;
  pickedSlot = undefined;
  return slot;
}
