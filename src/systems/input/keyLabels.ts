/** What is printed on the player's keys. A key's code names its place on a US keyboard. */

import type { KeyCode } from './actions';

interface KeyboardHolder {
  /** Missing in some browsers: then the names of a US keyboard are shown. */
  readonly keyboard?: { getLayoutMap(): Promise<ReadonlyMap<KeyCode, string>> };
}

/** Keys that differ between countries. Digits have their places everywhere. */
const DIFFERING =
  /^(Key[A-Z]|Backquote|Minus|Equal|Bracket(Left|Right)|(Intl)?Backslash|Semicolon|Quote|Comma|Period|Slash)$/;

let labels: ReadonlyMap<KeyCode, string> = new Map();

/** Call it at the start, before keys are shown. */
export async function readKeyLabels(
  { keyboard }: KeyboardHolder = navigator as KeyboardHolder,
): Promise<void> {
  try {
    const layout = (await keyboard?.getLayoutMap()) ?? new Map<KeyCode, string>();
    labels = new Map([...layout].filter(([code]) => DIFFERING.test(code)));
  } catch (error) {
    console.warn('[input] the layout of the keyboard is unknown:', error);
  }
}

/** Undefined if the layout does not say it, or if the sign alone is hard to see. */
export function labelOf(code: KeyCode): string | undefined {
  const label = labels.get(code);
  if (label === undefined || label === '`') return undefined;
  const capital = label.toUpperCase();
  // The capital of "ß" has two letters.
  return capital.length === label.length ? capital : label;
}

/** The key with this small letter. */
export const keyWith = (letter: string): KeyCode =>
  [...labels].find(([, label]) => label === letter)?.[0] ?? `Key${letter.toUpperCase()}`;
