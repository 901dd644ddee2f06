/** The keys as they are being changed: a copy that is settled question by question. */

import { ACTIONS, type Action, DEFAULT_KEYS, type KeyCode } from './actions';
import { type Bindings, mayShare, readBindings, type Slot, storeBindings } from './bindings';
import type { BindingHolder } from './controlsConfig';

export interface UnsavedKeybinds {
  bindings: Bindings;
  /** Which of an action's two keys is being changed; survives a reset. */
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

/** Who has a key already; the pad's buttons are apart. */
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

/** The action gets the key and everyone else keeps theirs. */
export function stageShare(unsaved: UnsavedKeybinds, action: Action, code: KeyCode): void {
  setUnsavedBinding(unsaved, action, slotFor(unsaved, code), code);
}

/** Its holders lose the key. */
export function stageRelease(
  unsaved: UnsavedKeybinds,
  code: KeyCode,
  holders: readonly BindingHolder[],
): void {
  for (const { action, primary } of holders) {
    setUnsavedBinding(unsaved, action, isPad(code) ? 'pad' : primary ? 'primary' : 'secondary', null);
  }
}

/** The action gets the key and its holders lose it. */
export function stageReplace(
  unsaved: UnsavedKeybinds,
  action: Action,
  code: KeyCode,
  holders: readonly BindingHolder[],
): void {
  stageRelease(unsaved, code, holders);
  stageShare(unsaved, action, code);
}

/** The first keys again, with the old copy's choice between the two columns. */
export function stagedDefaults({ usingPrimary }: UnsavedKeybinds): UnsavedKeybinds {
  return { bindings: DEFAULT_KEYS, usingPrimary };
}

export const applyUnsavedKeybinds = ({ bindings }: UnsavedKeybinds): void => storeBindings(bindings);
