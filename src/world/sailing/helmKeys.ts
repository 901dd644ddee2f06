/** Keys of the helm, as set by the player, and their substitutes on gamepad and touch. */

import type { BoatAction } from '../../life/sea/comeSailAwayActions';
import type { Action, KeyCode } from '../../systems/input/actions';
import { buttonText } from '../../systems/input/controlsConfig';
import { OfferedButtons } from '../../systems/input/handButtons';
import { input } from '../../systems/input/input';
import { keyOf } from '../../systems/input/keyOf';
import { readModSetting } from '../../systems/settings/modSettings';
import { MOD } from './seaMod';

/** Mod setting and default key of each action. */
const KEYS = {
  disembark: ['Controls.Disembark', 'KeyX'],
  toggleLight: ['Controls.ToggleLight', 'KeyK'],
  toggleSail: ['Controls.ToggleSail', 'KeyF'],
  trimRight: ['Controls.TrimRight', 'Period'],
  trimLeft: ['Controls.TrimLeft', 'Comma'],
  trimModifier: ['Controls.TrimModifier', 'ShiftLeft'],
  timeScaleUp: ['Controls.IncreaseTimeScale', 'Equal'],
  timeScaleDown: ['Controls.DecreaseTimeScale', 'Minus'],
  timeScaleReset: ['Controls.ResetTimeScale', 'Digit0'],
} as const satisfies Partial<Record<BoatAction, readonly [setting: string, code: KeyCode]>>;
export type Key = keyof typeof KEYS;
/** Keys that give an order when pressed. The others are held. */
export const ORDERS = [
  'toggleSail',
  'toggleLight',
  'timeScaleUp',
  'timeScaleDown',
  'timeScaleReset',
  'disembark',
] as const satisfies readonly Key[];
/** Gamepad and touch have few buttons: at the helm, these actions of play on land are reused. */
const HANDS = {
  disembark: 'jump',
  toggleLight: 'crouch',
  toggleSail: 'readyWeapon',
  trimRight: 'castSpell',
  trimLeft: 'quickWheel',
  trimModifier: 'run',
} as const satisfies Partial<Record<Key, Action>>;
type HandKey = keyof typeof HANDS;
/** On deck, jumping is jumping: the way ashore is the one to the horse. */
const LEAVES_DECK: Action = 'transport';

/** Keys that also change the pace of journeys on land. On gamepad and touch they are those for jumping and crouching. */
const PACE: Readonly<Partial<Record<Key, Action>>> = { timeScaleUp: 'floatUp', timeScaleDown: 'floatDown' };

export class HelmKeys {
  /** Gamepad and touch codes for the helm's keys. Empty while the player does not steer. */
  readonly #hands = new Map<Key, readonly KeyCode[]>();
  /** Touch buttons for the actions that the helm's texts mention. */
  readonly #buttons = new OfferedButtons([HANDS.toggleSail, HANDS.disembark]);
  #release = () => {};

  /** Reserves the keys for the helm until `release`. */
  claim(): void {
    this.#release();
    for (const key of Object.keys(HANDS) as HandKey[]) this.#hands.set(key, input.handsOf(HANDS[key]));
    const keys = (Object.keys(KEYS) as Key[]).map((key) => this.#code(key));
    this.#release = input.claim([...keys, ...[...this.#hands.values()].flat()]);
    this.#buttons.show(true);
  }

  release(): void {
    this.#release();
    this.#hands.clear();
    this.#buttons.show(false);
  }

  #code(key: Key): string {
    const [setting, initial] = KEYS[key];
    return readModSetting<string>(MOD, setting, initial);
  }

  nameOf(key: HandKey): string {
    if (input.device === 'keys') return buttonText(this.#code(key));
    return keyOf(key === 'disembark' && this.#hands.size === 0 ? LEAVES_DECK : HANDS[key]);
  }

  pressed(key: Key): boolean {
    const pace = input.device === 'keys' && PACE[key];
    return (
      (pace && input.pressed(pace)) ||
      input.pressedKey(this.#code(key)) ||
      this.#hands.get(key)?.some((code) => input.pressedKey(code)) === true
    );
  }

  held(key: Key): boolean {
    return (
      input.heldKey(this.#code(key)) || this.#hands.get(key)?.some((code) => input.heldKey(code)) === true
    );
  }
}
