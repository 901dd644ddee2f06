/** Which keys are whose: the player's own choice over the first ones, kept in the page's storage. */

import { Emitter } from '../../core/emitter';
import { type PageStorage, pageStorage } from '../pageStorage';
import { ACTIONS, type Action, DEFAULT_KEYS, type KeyCode } from './actions';

export type Slot = 'primary' | 'secondary' | 'pad';
export const SLOTS: readonly Slot[] = ['primary', 'secondary', 'pad'];
export type ActionBinding = Readonly<Record<Slot, KeyCode | null>>;
export type Bindings = Readonly<Record<Action, ActionBinding>>;

const STORAGE_KEY = 'corvel.keybinds';

/** Two keys pressed together are written as one code. */
export const comboOf = (first: KeyCode, second: KeyCode): KeyCode => `${first}+${second}`;
export const splitCombo = (code: KeyCode): readonly [KeyCode, KeyCode] | undefined => {
  const [first, second] = code.split('+');
  return first && second ? [first, second] : undefined;
};

/** Only what differs from the first keys is kept, so that a later build may add or better them. */
export function readBindings(storage: PageStorage = pageStorage): Bindings {
  let stored: unknown;
  try {
    stored = JSON.parse(storage.getItem(STORAGE_KEY) ?? '{}');
  } catch {
    console.warn('[input] the stored keys cannot be read; the first ones stand');
  }
  const own = (typeof stored === 'object' && stored !== null ? stored : {}) as Record<string, unknown>;
  const read = (action: Action): ActionBinding => {
    const binding = { ...DEFAULT_KEYS[action] };
    const kept = Object.hasOwn(own, action) ? (own[action] as Record<string, unknown> | null) : null;
    for (const slot of SLOTS) {
      const code = kept?.[slot];
      if (code === null || (typeof code === 'string' && code.length < 64)) binding[slot] = code;
    }
    return binding;
  };
  return Object.fromEntries(ACTIONS.map((action) => [action, read(action)])) as Bindings;
}

export const bindingsChanged = new Emitter<[Bindings]>();

export function storeBindings(bindings: Bindings, storage: PageStorage = pageStorage): void {
  const changes: Record<string, Partial<Record<Slot, KeyCode | null>>> = {};
  for (const action of ACTIONS) {
    for (const slot of SLOTS) {
      const code = bindings[action][slot];
      if (code === DEFAULT_KEYS[action][slot]) continue;
      changes[action] ??= {};
      changes[action][slot] = code;
    }
  }
  storage.setItem(STORAGE_KEY, JSON.stringify(changes));
  bindingsChanged.emit(bindings);
}
