/**
 * The keys and pad buttons of windows. Each means the same everywhere: footers, pads and the controls screen read them
 * here. What the player can change is in `bindings`.
 */

import type { KeyCode } from './actions';

export const WINDOW_KEYS = {
  choose: { code: 'Enter', pad: 'Pad0' },
  leave: { code: 'Escape', pad: 'Pad1' },
  pageBefore: { code: 'PageUp', pad: 'Pad4' },
  pageAfter: { code: 'PageDown', pad: 'Pad5' },
  /** What the window is for: to pay, brew, forge or cast. */
  agree: { code: 'KeyR', pad: 'Pad2' },
  /** Everything at once: taken, sold or put back. */
  all: { code: 'KeyF', pad: 'Pad8' },
  /** Only some pieces of a stack. */
  split: { code: 'KeyN', pad: 'Pad3' },
  /** To the other side, or to the ground. */
  put: { code: 'KeyX', pad: 'Pad2' },
  use: { code: 'KeyU', pad: 'Pad10' },
  quick: { code: 'KeyG', pad: 'Pad11' },
  rename: { code: 'F2', pad: 'Pad3' },
  remove: { code: 'Delete', pad: 'Pad8' },
  /** Frees a key. A pad has no button for it. */
  clear: { code: 'Delete', pad: '' },
  farther: { code: 'Minus', pad: 'Pad6' },
  nearer: { code: 'Equal', pad: 'Pad7' },
  floorBelow: { code: 'KeyQ', pad: 'Pad4' },
  floorAbove: { code: 'KeyE', pad: 'Pad5' },
  /** In games of skill. */
  strike: { code: 'Space', pad: 'Pad0' },
  /** On the keyboard that is shown for pads. */
  erase: { code: 'Backspace', pad: 'Pad2' },
  space: { code: 'Space', pad: 'Pad3' },
  capitals: { code: 'ShiftLeft', pad: 'Pad10' },
} as const satisfies Readonly<Record<string, { readonly code: KeyCode; readonly pad: KeyCode }>>;

export type WindowKey = keyof typeof WINDOW_KEYS;

/** Rows of the controls screen. The other keys belong to one window, whose footer names them. */
export const SHOWN_WINDOW_KEYS = [
  'choose',
  'leave',
  'pageBefore',
  'pageAfter',
  'agree',
  'all',
  'split',
  'put',
  'use',
  'quick',
  'nearer',
  'farther',
] as const satisfies readonly WindowKey[];
