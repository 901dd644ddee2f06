/** The key that the player has for something, in words, on the device that they touched last. */

import type { Action, KeyCode } from './actions';
import { readBindings } from './bindings';
import { buttonText } from './controlsConfig';
import { input } from './input';

/** A pad walks and looks around with its sticks, whatever its buttons do. */
const STICKS: Partial<Record<Action, string>> = {
  moveForwards: 'LS ↑',
  moveBackwards: 'LS ↓',
  moveLeft: 'LS ←',
  moveRight: 'LS →',
  turnLeft: 'RS ←',
  turnRight: 'RS →',
};

function codeOf(action: Action): KeyCode | null {
  const { primary, secondary, pad } = readBindings()[action];
  return input.device === 'pad' ? pad : (primary ?? secondary);
}

export const hasKey = (action: Action): boolean => codeOf(action) !== null;

/** What no button of the pad does has its key on the keyboard. */
export function keyOf(action: Action): string {
  const code = codeOf(action);
  const stick = code === null && input.device === 'pad' ? STICKS[action] : undefined;
  const { primary, secondary } = readBindings()[action];
  return stick ?? buttonText(code ?? primary ?? secondary, true);
}
