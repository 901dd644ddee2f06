/** Names of the keys of an action, for the device that was used last. */

import type { Action, KeyCode } from './actions';
import { readBindings } from './bindings';
import { buttonText } from './controlsConfig';
import { input } from './input';

/** On a gamepad, these actions use the sticks instead of buttons. */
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

/** Actions without a pad button show their keyboard key. */
export function keyOf(action: Action): string {
  const code = codeOf(action);
  const stick = code === null && input.device === 'pad' ? STICKS[action] : undefined;
  const { primary, secondary } = readBindings()[action];
  return stick ?? buttonText(code ?? primary ?? secondary, true);
}
