/** Names of keys and texts for changing them. */

import { hasText, t } from '../../text/textManager';
import type { Action, KeyCode } from './actions';
import { splitCombo } from './bindings';
import { keyWith, labelOf } from './keyLabels';
import { padInUse } from './padInUse';

const MAX_BUTTON_TEXT = 14;

/** What is printed on keys and buttons in every country. Other names are texts. */
const PRINTED: Readonly<Record<KeyCode, string>> = {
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
const PRINTED_ON_SHAPED: Readonly<Record<KeyCode, string>> = {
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

const NUMPAD_SIGNS: Readonly<Record<string, string>> = {
  Add: '+',
  Subtract: '-',
  Multiply: '*',
  Divide: '/',
  Decimal: '.',
};

/** A key's name in the player's language, if it has one. */
const wordFor = (name: string): string | undefined =>
  hasText(`keys.name.${name}`) ? t(`keys.name.${name}`) : undefined;

/** The browser's name of a key, such as "Media Play". Shortened to a button's width unless `long`. */
function browserName(code: KeyCode, long: boolean): string {
  const words = code.replace(/^(Digit|Key)(?=.$)/, '').replace(/([a-z])([A-Z])/g, '$1 $2');
  return long || words.length <= MAX_BUTTON_TEXT ? words : `${words.slice(0, MAX_BUTTON_TEXT - 1)}…`;
}

/** Name of a key: short for buttons and hints, long for sentences. */
export function buttonText(code: KeyCode | null, long = false): string {
  if (!code) return t('keys.name.none');
  const combo = splitCombo(code);
  // Never shortened: in some languages, only the modifier would be left.
  if (combo) return `${buttonText(combo[0])} + ${buttonText(combo[1])}`;
  if (code.startsWith('Pad') && isPadShaped()) {
    const shaped = PRINTED_ON_SHAPED[code] ?? wordFor(`${code}.shaped`);
    if (shaped) return shaped;
  }
  const name =
    labelOf(code) ?? PRINTED[code] ?? (long ? wordFor(`${code}.long`) : undefined) ?? wordFor(code);
  if (name) return name;
  const numpad = /^Numpad(.+)$/.exec(code)?.[1];
  if (numpad) return t('keys.name.numpad', { key: NUMPAD_SIGNS[numpad] ?? wordFor(numpad) ?? numpad });
  return browserName(code, long);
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
  const name = actionName(action);
  const [first] = holders;
  if (holders.length === 1 && features.length === 0 && first?.action === action) {
    return [
      t(first.primary ? 'keys.taken.isPrimary' : 'keys.taken.isSecondary', {
        key: buttonText(code, true),
        name,
      }),
      t(primary ? 'keys.taken.makePrimary' : 'keys.taken.makeSecondary'),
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
  const names = holders.map(({ action, primary }) =>
    primary ? actionName(action) : t('keys.taken.secondary', { name: actionName(action) }),
  );
  return [
    t('keys.taken.by', { key: buttonText(code, true), holders: [...names, ...features] }),
    t('keys.taken.give', { name: wantedBy }),
  ];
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
  const note = (key: string, entries: readonly CarryEntry[]) =>
    entries
      .filter(({ action }) => shown(action))
      .map(({ action, code, holder }) =>
        t(key, {
          name: actionName(action),
          key: buttonText(code, true),
          holder: holder ? actionName(holder) : t('keys.carry.other'),
        }),
      );
  return [...note('keys.carry.lost', lost), ...note('keys.carry.kept', kept)];
}
