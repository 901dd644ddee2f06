/** Galloping: uses the horse's stamina, which a bar shows. */

import type { Upkeep } from '../../rules/lifeRecords';
import { canGallop, updateStamina } from '../../rules/property/horse';
import { readSetting } from '../../systems/settings/settings';
import { BreathBar } from '../../ui/home/breathBar';
import type { Uses } from '../uses';

export class Gallop {
  isOn = false;
  readonly #bar: BreathBar;

  constructor(
    private readonly world: Uses<'body' | 'clock' | 'control'>,
    hud: HTMLElement,
  ) {
    this.#bar = new BreathBar(hud);
  }

  /**
   * The horse gallops while the player asks to run and it has stamina, and walks otherwise. Without horse care it
   * runs whenever the player does.
   */
  update(seconds: number, rides: boolean, upkeep: Upkeep, forbidden: boolean): void {
    const { body, clock, control } = this.world;
    const care = readSetting('World', 'HorseCare');
    const moves = Math.hypot(body.velocity[0], body.velocity[2]) > 1;
    this.isOn =
      rides && moves && !forbidden && control.asksToRun && canGallop(upkeep, clock.ownMinutes, care);
    control.canRun = !rides || (care === 'off' ? !forbidden : this.isOn);
    if (care !== 'off') updateStamina(upkeep, seconds, this.isOn);
    const { breath = 1 } = upkeep;
    const isShown =
      rides && care !== 'off' && (readSetting('World', 'SaddlePanel') === 'saddleAlways' || breath < 1);
    this.#bar.show(isShown ? breath : null);
  }

  end(): void {
    this.world.control.canRun = true;
    this.#bar.end();
  }
}
