/** Reads the player's attacks: from the buttons and the movement keys, or from mouse gestures. */

import { SwingGesture } from '../../combat/weapon/swingGesture';
import { yawBetween } from '../../core/maths/scalar';
import type { Camera } from '../../render/types';
import type { Swing } from '../../rules/combat/blow';
import { input } from '../../systems/input/input';
import { readSetting } from '../../systems/settings/settings';

/** Seconds of holding the button until the shield is raised. */
const GUARD_AFTER_S = 0.22;

export class SwingKeys {
  /** An attack button is held. */
  held = false;
  /** It was pressed in this frame. */
  pressed = false;
  readonly #gesture = new SwingGesture();
  #yaw = 0;
  #pitch = 0;
  #blows = 0;
  #heldFor = 0;
  #tapped = false;
  /** The use button started an attack and is still held. */
  #usesHand = false;

  /** `strikes`: the use button attacks, because a foe is in front of the weapon. */
  read(strikes: boolean): void {
    if (strikes) this.#usesHand = true;
    else if (!input.held('activate')) this.#usesHand = false;
    this.pressed = input.pressed('swingWeapon') || strikes;
    this.held = input.held('swingWeapon') || this.#usesHand;
  }

  /** Whether the button has been held long enough to raise the shield. */
  get guards(): boolean {
    return this.#heldFor > GUARD_AFTER_S;
  }

  /** The attack that starts in this frame, or null. */
  swing(seconds: number, { yaw, pitch }: Pick<Camera, 'yaw' | 'pitch'>, behindShield: boolean): Swing | null {
    const turned = yawBetween(this.#yaw, yaw);
    const raised = pitch - this.#pitch;
    this.#yaw = yaw;
    this.#pitch = pitch;
    const clicks = readSetting('Controls', 'ClickToAttack') || input.device !== 'keys';
    const asked = clicks ? this.#click(behindShield) : this.#gesture.read(this.held, turned, raised, seconds);
    // The step is limited: on a slow machine a tap can last two long frames.
    this.#heldFor = this.held ? this.#heldFor + Math.min(seconds, GUARD_AFTER_S / 3) : 0;
    return asked;
  }

  /** With a shield, a tap attacks on release, and holding raises the shield. */
  #click(behindShield: boolean): Swing | null {
    if (!behindShield) return this.pressed ? this.#bySteps() : null;
    if (this.pressed) this.#tapped = true;
    if (!this.#tapped || (this.held && !this.guards)) return null;
    this.#tapped = false;
    return this.held ? null : this.#bySteps();
  }

  /** The movement direction chooses the attack. Standing players alternate. */
  #bySteps(): Swing {
    const { x, y } = input.move();
    if (Math.abs(x) > 0.3 && Math.abs(y) < 0.6) return 'side';
    if (y > 0.5) return 'thrust';
    if (y < -0.5) return 'up';
    return this.#blows++ % 2 === 0 ? 'down' : 'side';
  }
}
