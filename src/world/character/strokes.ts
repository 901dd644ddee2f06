/** Swimming speed: the speed setting, and a short burst with each press of the run key. */

import { exert } from '../../rules/character/exertion';
import { switches } from '../../rules/switches';
import { input } from '../../systems/input/input';
import { watchMod } from '../../systems/settings/modSettings';
import { isSeaSettingOn, SEA_MOD, seaSetting } from '../sailing/seaMod';
import type { Uses } from '../uses';

/**
 * Additional speed factor at the start of a stroke, its duration in seconds, and seconds until the next one
 * is possible.
 */
const STROKE = { more: 1.1, lasts: 0.9, again: 1.1 } as const;
/** A stroke costs as much fatigue as this many seconds of swimming. */
const STROKE_COST_S = 4;

export class Strokes {
  #since = Infinity;
  #pressed = false;
  readonly end: () => void;

  constructor(private readonly world: Uses<'body' | 'player'>) {
    const breathe = () => {
      switches.gills = isSeaSettingOn('General.ArgonianInfiniteBreath');
    };
    breathe();
    this.end = watchMod(SEA_MOD, breathe);
  }

  /** Factor for the swimming speed. */
  pace(seconds: number): number {
    const { body, player } = this.world;
    const presses = input.held('run');
    const begins = presses && !this.#pressed;
    this.#pressed = presses;
    this.#since += seconds;
    if (!body.isPlayerSwimming) return 1;
    const moves = Math.hypot(body.velocity[0], body.velocity[2]) > 0.3;
    if (
      begins &&
      moves &&
      this.#since > STROKE.again &&
      player.fatigue > 0 &&
      isSeaSettingOn('General.EnableSwimStroke')
    ) {
      this.#since = 0;
      exert(player, 'swim', STROKE_COST_S);
    }
    const burst = Math.max(0, 1 - this.#since / STROKE.lasts) * STROKE.more;
    return (seaSetting('General.SwimSpeedMultiplier', 1) || 1) * (1 + burst);
  }
}
