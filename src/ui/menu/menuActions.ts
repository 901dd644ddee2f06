/** What the menu reports to its host, and what the player picked on the way. */

/** `begin` is the classic start; `load` comes with a picked save; `resume` and `leave` belong to a running game. */
export type MenuAction = 'new' | 'load' | 'begin' | 'resume' | 'leave';

export interface MenuHost {
  onAction(action: MenuAction): void;
}

let pickedSlot: number | undefined;

export function pickSave(slot: number): void {
  pickedSlot = slot;
}

/** The slot that the player picked; handed over once. */
export function takePickedSave(): number | undefined {
  const slot = pickedSlot;
  pickedSlot = undefined;
  return slot;
}
