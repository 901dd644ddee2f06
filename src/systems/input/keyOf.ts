/** The key that the player has for something, in words, on the device that they touched last. */

import type { Action, KeyCode } from './actions';
import { readBindings } from './bindings';
import { buttonText } from './controlsConfig';
import { input } from './input';

function codeOf(action: Action): KeyCode | null {
  const { primary, secondary, pad } = readBindings()[action];
  return input.device === 'pad' ? pad : (primary ?? secondary);
}

export const hasKey = (action: Action): boolean => codeOf(action) !== null;
export const keyOf = (action: Action): string => buttonText(codeOf(action), true);
