/** Galloping: uses the horse's stamina, which a bar shows. */

import type { Upkeep } from '../../rules/lifeRecords';
import { canGallop, updateStamina } from '../../rules/property/horse';
import { input } from '../../systems/input/input';
import { readSetting } from '../../systems/settings/settings';
import { BreathBar } from '../../ui/home/breathBar';
import type { Uses } from '../uses';

export class Gallop {
  isOn = false;
  readonly #bar: BreathBar;

  constructor(
    private readonly world: Uses<'body' | 'clock'>,
    hud: HTMLElement,
  ) {
    this.#bar = new BreathBar(hud);
  }

  /** The horse gallops while the run key is held and it has stamina. */
  update(seconds: number, rides: boolean, upkeep: Upkeep, forbidden: boolean): void {
    const { body, clock } = this.world;
    const care = readSetting('World', 'HorseCare');
    const moves = Math.hypot(body.velocity[0], body.velocity[2]) > 1;
    this.isOn =
      rides && moves && !forbidden && input.held('run') && canGallop(upkeep, clock.ownMinutes, care);
    if (care !== 'off') updateStamina(upkeep, seconds, this.isOn);
    const { breath = 1 } = upkeep;
    const isShown =
      rides && care !== 'off' && (readSetting('World', 'SaddlePanel') === 'saddleAlways' || breath < 1);
    this.#bar.show(isShown ? breath : null);
  }

  end(): void {
    this.#bar.end();
  }
}
