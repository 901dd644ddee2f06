/** Key bindings while they are being edited: a copy that is saved at the end. */

import { ACTIONS, type Action, DEFAULT_KEYS, type KeyCode } from './actions';
import { type Bindings, mayShare, readBindings, type Slot, storeBindings } from './bindings';
import type { BindingHolder } from './controlsConfig';

export interface UnsavedKeybinds {
  bindings: Bindings;
  /** Whether the first or the second key is edited. A reset keeps it. */
  usingPrimary: boolean;
}

export const createUnsavedKeybinds = (bindings: Bindings = readBindings()): UnsavedKeybinds => ({
  bindings,
  usingPrimary: true,
});

export function setUnsavedBinding(
  unsaved: UnsavedKeybinds,
  action: Action,
  slot: Slot,
  code: KeyCode | null,
): void {
  unsaved.bindings = { ...unsaved.bindings, [action]: { ...unsaved.bindings[action], [slot]: code } };
}

const isPad = (code: KeyCode) => code.startsWith('Pad');

/** The actions that use a key. Pad buttons are separate from keys. */
export function bindingHolders({ bindings }: UnsavedKeybinds, code: KeyCode): readonly BindingHolder[] {
  const slots: readonly Slot[] = isPad(code) ? ['pad'] : ['primary', 'secondary'];
  return ACTIONS.flatMap((action) =>
    slots
      .filter((slot) => bindings[action][slot] === code)
      .map((slot) => ({ action, primary: slot !== 'secondary' })),
  );
}

export const canShareKey = (action: Action, holders: readonly BindingHolder[]): boolean =>
  holders.every((holder) => mayShare(action, holder.action));

function slotFor(unsaved: UnsavedKeybinds, code: KeyCode): Slot {
  if (isPad(code)) return 'pad';
  return unsaved.usingPrimary ? 'primary' : 'secondary';
}

/** Assigns the key without removing it from others. */
export function stageShare(unsaved: UnsavedKeybinds, action: Action, code: KeyCode): void {
  setUnsavedBinding(unsaved, action, slotFor(unsaved, code), code);
}

/** Removes the key from its actions. */
export function stageRelease(
  unsaved: UnsavedKeybinds,
  code: KeyCode,
  holders: readonly BindingHolder[],
): void {
  for (const { action, primary } of holders) {
    setUnsavedBinding(unsaved, action, isPad(code) ? 'pad' : primary ? 'primary' : 'secondary', null);
  }
}

/** Assigns the key and removes it from the others. */
export function stageReplace(
  unsaved: UnsavedKeybinds,
  action: Action,
  code: KeyCode,
  holders: readonly BindingHolder[],
): void {
  stageRelease(unsaved, code, holders);
  stageShare(unsaved, action, code);
}

/** The default keys, keeping the choice between first and second key. */
export function stagedDefaults({ usingPrimary }: UnsavedKeybinds): UnsavedKeybinds {
  return { bindings: DEFAULT_KEYS, usingPrimary };
}

export const applyUnsavedKeybinds = ({ bindings }: UnsavedKeybinds): void => storeBindings(bindings);
