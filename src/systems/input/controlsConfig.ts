/** Names of keys and texts for changing them. They are not translated. */

import { t } from '../../text/textManager';
import type { Action, KeyCode } from './actions';
import { splitCombo } from './bindings';
import { keyWith, labelOf } from './keyLabels';
import { padInUse } from './padInUse';

export const MAX_BUTTON_TEXT = 14;

/** Keys with a special name. */
const FIXED_NAMES: Readonly<Record<KeyCode, string>> = {
  Escape: 'Esc',
  Minus: '-',
  Equal: '=',
  BracketLeft: '[',
  BracketRight: ']',
  Backslash: '\\',
  Semicolon: ';',
  Quote: "'",
  Comma: ',',
  Period: '.',
  Slash: '/',
  Pad0: 'A',
  Pad1: 'B',
  Pad2: 'X',
  Pad3: 'Y',
  Pad4: 'LB',
  Pad5: 'RB',
  Pad6: 'LT',
  Pad7: 'RT',
};

/** Pads with shapes on their buttons name the others differently, too. */
const SHAPED_PAD = /054c|playstation|dualshock|dualsense/i;
const SHAPED_NAMES: Readonly<Record<KeyCode, string>> = {
  Pad0: 'Cross',
  Pad1: 'Circle',
  Pad2: 'Square',
  Pad3: 'Triangle',
  Pad4: 'L1',
  Pad5: 'R1',
  Pad6: 'L2',
  Pad7: 'R2',
  Pad8: 'Share',
  Pad9: 'Options',
  Pad10: 'L3',
  Pad11: 'R3',
};
export const isPadShaped = (): boolean =>
  SHAPED_PAD.test(padInUse(globalThis.navigator?.getGamepads?.() ?? [])?.id ?? '');

/** Keys with a short name for buttons and a long one for sentences. */
const TWO_FORMS: Readonly<Record<KeyCode, readonly [short: string, long: string]>> = {
  ShiftLeft: ['L Shift', 'Left Shift'],
  ShiftRight: ['R Shift', 'Right Shift'],
  ControlLeft: ['L Ctrl', 'Left Control'],
  ControlRight: ['R Ctrl', 'Right Control'],
  AltLeft: ['L Alt', 'Left Alt'],
  AltRight: ['R Alt', 'Right Alt'],
  // The character alone is hard to see.
  Backquote: ['` ~', 'Backquote'],
  PageUp: ['PgUp', 'Page Up'],
  PageDown: ['PgDn', 'Page Down'],
  Mouse0: ['LMB', 'Left Mouse'],
  Mouse1: ['RMB', 'Right Mouse'],
  Mouse2: ['MMB', 'Middle Mouse'],
  WheelUp: ['Wheel +', 'Wheel Up'],
  WheelDown: ['Wheel -', 'Wheel Down'],
  Pad8: ['View', 'View Button'],
  Pad9: ['Menu', 'Menu Button'],
  Pad10: ['LS', 'Left Stick'],
  Pad11: ['RS', 'Right Stick'],
  Pad12: ['D-Up', 'D-Pad Up'],
  Pad13: ['D-Down', 'D-Pad Down'],
  Pad14: ['D-Left', 'D-Pad Left'],
  Pad15: ['D-Right', 'D-Pad Right'],
};

const RULES: readonly (readonly [pattern: RegExp, name: string])[] = [
  [/^Digit(\d)$/, '$1'],
  [/^Numpad(.+)$/, 'KPAD$1'],
  [/^Key([A-Z])$/, '$1'],
  [/^Arrow(.+)$/, '$1'],
];

export const splitCamel = (name: string): string => name.replace(/([a-z])([A-Z])/g, '$1 $2');

/** Splits a generated name into words, and shortens it to a button's width unless `long`. */
function finish(name: string, long: boolean): string {
  const words = splitCamel(name);
  return long || words.length <= MAX_BUTTON_TEXT ? words : `${words.slice(0, MAX_BUTTON_TEXT - 1)}…`;
}

/** Name of a key: short for buttons and hints, long for sentences. */
export function buttonText(code: KeyCode | null, long = false): string {
  if (!code) return 'NONE';
  const combo = splitCombo(code);
  if (combo) return finish(`${buttonText(combo[0])} + ${buttonText(combo[1])}`, long);
  const shaped = SHAPED_NAMES[code];
  if (shaped && isPadShaped()) return shaped;
  const fixed = labelOf(code) ?? FIXED_NAMES[code];
  if (fixed) return fixed;
  const forms = TWO_FORMS[code];
  if (forms) return forms[long ? 1 : 0];
  const rule = RULES.find(([pattern]) => pattern.test(code));
  return finish(rule ? code.replace(rule[0], rule[1]) : code, long);
}

export const MODIFIERS = {
  Ctrl: 1,
  LeftCtrl: 2,
  RightCtrl: 4,
  Alt: 8,
  LeftAlt: 16,
  RightAlt: 32,
  Shift: 64,
  LeftShift: 128,
  RightShift: 256,
} as const;

export interface Shortcut {
  readonly modifiers: number;
  readonly code: KeyCode | null;
}

export function shortcutKeyText({ modifiers, code }: Shortcut): string {
  let text = '';
  for (const name of ['Ctrl', 'Alt', 'Shift'] as const) {
    if ((modifiers & MODIFIERS[name]) === 0) continue;
    const left = (modifiers & MODIFIERS[`Left${name}`]) !== 0;
    const right = (modifiers & MODIFIERS[`Right${name}`]) !== 0;
    text += `${left === right ? '' : left ? 'Left' : 'Right'}${name}-`;
  }
  return text + (code ?? 'None');
}

/** Keys that cannot be changed, with the text key of their function. */
export const FIXED_KEY_ROWS: readonly (Shortcut & { readonly name: string })[] = [
  { name: 'options.decided.fullScreen.name', modifiers: MODIFIERS.Alt, code: 'Enter' },
  { name: 'menu.hud.lock', modifiers: MODIFIERS.Alt, code: 'U' },
];

const TOKENS: Readonly<Record<string, KeyCode>> = {
  confirm: 'Enter',
  back: 'Escape',
  up: 'ArrowUp',
  down: 'ArrowDown',
  backspace: 'Backspace',
};

/** The key for an input token of the interface. */
export function keyCodeForToken(token: unknown, strict: boolean | null = null): KeyCode | null {
  if (typeof token !== 'string') return null;
  if (token.startsWith('char:')) {
    const sign = token.slice(5);
    if (/^[a-z]$/i.test(sign)) return keyWith(sign.toLowerCase());
    if (/^\d$/.test(sign)) return `Digit${sign}`;
    return sign === ' ' ? 'Space' : null;
  }
  if (token === 'char' && strict === true) return null;
  return Object.hasOwn(TOKENS, token) ? TOKENS[token]! : token;
}

/** An action that uses a key, in its first or second slot. */
export interface BindingHolder {
  readonly action: Action;
  readonly primary: boolean;
}

export const actionName = (action: Action): string => t(`keys.action.${action}`);

/** The question if a key is already in use; `features` are the names of features that use it. */
export function replacePromptRows(
  action: Action,
  code: KeyCode,
  holders: readonly BindingHolder[],
  primary = true,
  features: readonly string[] = [],
): readonly [string, string] {
  const key = buttonText(code, true);
  const name = actionName(action);
  const [first] = holders;
  if (holders.length === 1 && features.length === 0 && first?.action === action) {
    return [
      `${key} is already ${name}'s ${first.primary ? 'primary' : 'secondary'} key.`,
      `Make it the ${primary ? 'primary' : 'secondary'} key instead?`,
    ];
  }
  return takenKeyRows(name, code, holders, features);
}

/** The same text for any name instead of an action. */
export function takenKeyRows(
  wantedBy: string,
  code: KeyCode,
  holders: readonly BindingHolder[],
  features: readonly string[],
): readonly [string, string] {
  const names = holders.map((holder) => actionName(holder.action) + (holder.primary ? '' : ' (secondary)'));
  const all = [...names, ...features].join(' and ');
  return [`${buttonText(code, true)} is used by ${all}.`, `Give it to ${wantedBy} instead?`];
}

/** A key that could not be assigned, with the action that uses it. */
export interface CarryEntry {
  readonly action: Action;
  readonly code: KeyCode;
  readonly holder: Action | null;
}

export interface CarryResult {
  readonly lost: readonly CarryEntry[];
  readonly kept: readonly CarryEntry[];
}

/** Messages for the player after key bindings were transferred. */
export function keybindCarryNotes(
  { lost, kept }: CarryResult,
  shown: (action: Action) => boolean = () => true,
): readonly string[] {
  const words = ({ action, code, holder }: CarryEntry) =>
    [actionName(action), buttonText(code, true), holder ? actionName(holder) : 'another key'] as const;
  const lostNotes = lost.filter(({ action }) => shown(action)).map(words);
  const keptNotes = kept.filter(({ action }) => shown(action)).map(words);
  return [
    ...lostNotes.map(
      ([action, key, holder]) => `${action} has no key: ${key} is ${holder}'s. Set one in Controls.`,
    ),
    ...keptNotes.map(
      ([action, key, holder]) =>
        `${action} stays on its new key: ${key} is ${holder}'s. Change it in Controls.`,
    ),
  ];
}
