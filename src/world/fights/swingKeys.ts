/** Reads the player's blows: from the buttons and the way one steps, or from a gesture of the mouse. */

import { SwingGesture } from '../../combat/weapon/swingGesture';
import { yawBetween } from '../../core/maths/scalar';
import type { Camera } from '../../render/types';
import type { Swing } from '../../rules/combat/blow';
import { input } from '../../systems/input/input';
import { readSetting } from '../../systems/settings/settings';

/** Seconds that the button is held before the shield comes up. */
const GUARD_AFTER = 0.22;

export class SwingKeys {
  /** A button that strikes is down. */
  held = false;
  /** It went down in this frame. */
  pressed = false;
  readonly #gesture = new SwingGesture();
  #yaw = 0;
  #pitch = 0;
  #blows = 0;
  #heldFor = 0;
  #tapped = false;
  /** The button that uses things has struck, and is still down. */
  #usesHand = false;

  /** `strikes`: the button that uses things strikes instead, since a foe stands before the blade. */
  read(strikes: boolean): void {
    if (strikes) this.#usesHand = true;
    else if (!input.held('activate')) this.#usesHand = false;
    this.pressed = input.pressed('swingWeapon') || strikes;
    this.held = input.held('swingWeapon') || this.#usesHand;
  }

  /** Whether the button is held long enough to mean the shield. */
  get guards(): boolean {
    return this.#heldFor > GUARD_AFTER;
  }

  /** The blow that was asked for in this frame. */
  swing(seconds: number, { yaw, pitch }: Pick<Camera, 'yaw' | 'pitch'>, behindShield: boolean): Swing | null {
    const turned = yawBetween(this.#yaw, yaw);
    const raised = pitch - this.#pitch;
    this.#yaw = yaw;
    this.#pitch = pitch;
    const clicks = readSetting('Controls', 'ClickToAttack') || input.device === 'pad';
    const asked = clicks ? this.#click(behindShield) : this.#gesture.read(this.held, turned, raised, seconds);
    // On a slow machine a tap may last for two long frames, and is still a tap.
    this.#heldFor = this.held ? this.#heldFor + Math.min(seconds, GUARD_AFTER / 3) : 0;
    return asked;
  }

  /** Behind a shield a tap strikes, and whoever keeps the button down keeps the shield up. */
  #click(behindShield: boolean): Swing | null {
    if (!behindShield) return this.pressed ? this.#bySteps() : null;
    if (this.pressed) this.#tapped = true;
    if (!this.#tapped || (this.held && !this.guards)) return null;
    this.#tapped = false;
    return this.held ? null : this.#bySteps();
  }

  /** The way one steps tells the stroke; on the spot they take turns. */
  #bySteps(): Swing {
    const { x, y } = input.move();
    if (Math.abs(x) > 0.3 && Math.abs(y) < 0.6) return 'side';
    if (y > 0.5) return 'thrust';
    if (y < -0.5) return 'up';
    return this.#blows++ % 2 === 0 ? 'down' : 'side';
  }
}
