/** Lights the player's hands in the colour of their account's aura, which others see around their name. */

import type { Vec3 } from '../../core/units';
import { accountClient } from '../../net/account/accountClient';
import type { Aura } from '../../rules/online/honours';

const LIGHT: Readonly<Record<Aura, Vec3>> = {
  ember: [1.4, 0.85, 0.6],
  frost: [0.75, 1, 1.4],
  storm: [1.05, 0.85, 1.45],
  dusk: [1.3, 0.75, 1.1],
  verdant: [0.85, 1.3, 0.75],
};
const PLAIN: Vec3 = [1, 1, 1];

export class OwnAura {
  /** Factor for each colour channel of the light on the hands. */
  light = PLAIN;
  readonly end: () => void;

  constructor() {
    const look = () => {
      const aura = accountClient.session?.aura;
      this.light = aura ? LIGHT[aura] : PLAIN;
    };
    look();
    this.end = accountClient.changed.on(look);
  }

  get shines(): boolean {
    return this.light !== PLAIN;
  }
}
