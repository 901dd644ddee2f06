/** Names of the keys of an action, for the device that was used last. */

import { ACTIONS, type Action, type KeyCode } from './actions';
import { readBindings } from './bindings';
import { actionName, buttonText } from './controlsConfig';
import { hasMenuButton, menuButtonName, touchButtons } from './handButtons';
import { input } from './input';

/** On a gamepad, these actions use the sticks instead of buttons. */
const STICKS: Partial<Record<Action, readonly [stick: string, way: string]>> = {
  moveForwards: ['LS', '↑'],
  moveBackwards: ['LS', '↓'],
  moveLeft: ['LS', '←'],
  moveRight: ['LS', '→'],
  turnLeft: ['RS', '←'],
  turnRight: ['RS', '→'],
};

function codeOf(action: Action): KeyCode | null {
  const { primary, secondary, pad } = readBindings()[action];
  return input.device === 'pad' ? pad : (primary ?? secondary);
}

export const hasKey = (action: Action): boolean => codeOf(action) !== null;

/**
 * Without a key or pad button, the button in the menu is named, as in "Esc › Rest", or else the keyboard key. Touch buttons
 * have the names of their actions.
 */
export function keyOf(action: Action): string {
  const { device } = input;
  const code = codeOf(action);
  if (device !== 'touch' && code !== null) return buttonText(code, true);
  const menu = device === 'touch' ? actionName('pause') : buttonText(codeOf('pause'));
  if (hasMenuButton(action) && !(device === 'touch' && touchButtons().includes(action)))
    return `${menu} › ${menuButtonName(action)}`;
  if (device === 'touch') return actionName(action);
  const { primary, secondary } = readBindings()[action];
  return (device === 'pad' && STICKS[action]?.join(' ')) || buttonText(primary ?? secondary, true);
}

const isAction = (name: string): name is Action => ACTIONS.some((action) => action === name);

/** Replaces `{inventory}` by the player's key for that action. */
export const withKeys = (row: string): string =>
  row.replace(/\{(\w+)\}/g, (whole, name: string) => (isAction(name) ? keyOf(name) : whole));

/** Names of the keys for several actions. If one gamepad stick does them all, only its name. */
export function keysOf(actions: readonly Action[]): readonly string[] {
  const stickOf = (action: Action) =>
    input.device === 'pad' && codeOf(action) === null ? STICKS[action]?.[0] : undefined;
  const [stick, ...others] = new Set(actions.map(stickOf));
  return stick && others.length === 0 ? [stick] : actions.map(keyOf);
}
