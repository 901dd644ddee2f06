/** The player's key bindings: the defaults with the player's changes, which are saved in the page's storage. */

import { Emitter } from '../../core/emitter';
import { recordOf } from '../../core/loose';
import { type PageStorage, pageStorage } from '../pageStorage';
import { ACTIONS, type Action, DEFAULT_KEYS, type KeyCode } from './actions';

export type Slot = 'primary' | 'secondary' | 'pad';
export const SLOTS: readonly Slot[] = ['primary', 'secondary', 'pad'];
export type ActionBinding = Readonly<Record<Slot, KeyCode | null>>;
export type Bindings = Readonly<Record<Action, ActionBinding>>;

const STORAGE_KEY = 'corvel.keybinds';

/** Two keys pressed together are stored as one code. */
export const comboOf = (first: KeyCode, second: KeyCode): KeyCode => `${first}+${second}`;
export const splitCombo = (code: KeyCode): readonly [KeyCode, KeyCode] | undefined => {
  // Each frame asks for dozens of keys: splitting all of them would create as many arrays.
  if (!code.includes('+')) return undefined;
  const [first, second] = code.split('+');
  return first && second ? [first, second] : undefined;
};

/** Pairs of actions that are never available at the same time, so they may have the same key. */
const NEVER_TOGETHER: readonly (readonly [Action, Action])[] = [
  ['jump', 'floatUp'],
  ['crouch', 'floatDown'],
  ['sneak', 'floatDown'],
];
export const mayShare = (one: Action, other: Action): boolean =>
  NEVER_TOGETHER.some((pair) => one !== other && pair.includes(one) && pair.includes(other));

/** A default key that an action does not get, because the player uses it for another one. */
export interface LostKey {
  readonly action: Action;
  readonly code: KeyCode;
  readonly holder: Action;
}

/**
 * Bindings of all actions. Only the player's changes are stored, so that new versions can add actions. If a new
 * action's default key is already used by the player, the player's choice has priority.
 */
export function readKeys(storage: PageStorage = pageStorage): {
  readonly bindings: Bindings;
  readonly lost: readonly LostKey[];
} {
  const own = readOwn(storage);
  const holders = new Map<KeyCode, Action>();
  for (const [action, slots] of own)
    for (const code of Object.values(slots)) if (code) holders.set(code, action);
  const lost: LostKey[] = [];
  const read = (action: Action): ActionBinding => {
    const binding = { ...DEFAULT_KEYS[action], ...own.get(action) };
    for (const slot of SLOTS) {
      const code = binding[slot];
      const holder = code ? holders.get(code) : undefined;
      if (!code || !holder || holder === action || mayShare(action, holder)) continue;
      if (own.get(action)?.[slot] !== undefined) continue;
      binding[slot] = null;
      lost.push({ action, code, holder });
    }
    return binding;
  };
  const bindings = Object.fromEntries(ACTIONS.map((action) => [action, read(action)])) as Bindings;
  return { bindings, lost };
}

let known: Bindings | undefined;

/** Cached for the page's own storage, as key names are shown many times per second. */
export function readBindings(storage: PageStorage = pageStorage): Bindings {
  if (storage !== pageStorage) return readKeys(storage).bindings;
  known ??= readKeys(storage).bindings;
  return known;
}

function readStored(storage: PageStorage): Readonly<Record<string, unknown>> {
  try {
    return recordOf(JSON.parse(storage.getItem(STORAGE_KEY) ?? '{}'));
  } catch {
    console.warn('[input] the stored keys cannot be read; the first ones stand');
    return {};
  }
}

/** The player's changes, without unreadable ones. */
function readOwn(storage: PageStorage): ReadonlyMap<Action, Partial<ActionBinding>> {
  const record = readStored(storage);
  const own = new Map<Action, Partial<ActionBinding>>();
  for (const action of ACTIONS) {
    const kept = Object.hasOwn(record, action) ? (record[action] as Record<string, unknown> | null) : null;
    const slots = SLOTS.flatMap((slot) => {
      const code = kept?.[slot];
      return code === null || (typeof code === 'string' && code.length < 64) ? [[slot, code] as const] : [];
    });
    if (slots.length > 0) own.set(action, Object.fromEntries(slots));
  }
  return own;
}

export const bindingsChanged = new Emitter<[Bindings]>();

export function storeBindings(bindings: Bindings, storage: PageStorage = pageStorage): void {
  const changes: Record<string, Partial<Record<Slot, KeyCode | null>>> = {};
  // Keys of actions that only a newer version has.
  const unknown = Object.entries(readStored(storage)).filter(([name]) => !ACTIONS.includes(name as Action));
  for (const action of ACTIONS) {
    for (const slot of SLOTS) {
      const code = bindings[action][slot];
      if (code === DEFAULT_KEYS[action][slot]) continue;
      changes[action] ??= {};
      changes[action][slot] = code;
    }
  }
  storage.setItem(STORAGE_KEY, JSON.stringify({ ...Object.fromEntries(unknown), ...changes }));
  known = undefined;
  bindingsChanged.emit(bindings);
}
