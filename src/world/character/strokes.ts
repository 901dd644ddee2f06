/** How fast one swims: as the player wishes it, and quicker for a moment with every press of the key to run. */

import { exert } from '../../rules/character/exertion';
import { switches } from '../../rules/switches';
import { input } from '../../systems/input/input';
import { watchMod } from '../../systems/settings/modSettings';
import { SEA_MOD, seaWish, wantsSea } from '../sailing/seaMod';
import type { Uses } from '../uses';

/** What a stroke adds to one's pace at first, the seconds until that is gone, and those until the next one helps. */
const STROKE = { more: 1.1, lasts: 0.9, again: 1.1 } as const;
/** Seconds of swimming that it tires one by. */
const TIRES = 4;

export class Strokes {
  #since = Infinity;
  #pressed = false;
  readonly end: () => void;

  constructor(private readonly world: Uses<'body' | 'player'>) {
    const breathe = () => {
      switches.gills = wantsSea('General.ArgonianInfiniteBreath');
    };
    breathe();
    this.end = watchMod(SEA_MOD, breathe);
  }

  /** Times the pace of a body's own. */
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
      wantsSea('General.EnableSwimStroke')
    ) {
      this.#since = 0;
      exert(player, 'swim', TIRES);
    }
    const burst = Math.max(0, 1 - this.#since / STROKE.lasts) * STROKE.more;
    return (seaWish('General.SwimSpeedMultiplier', 1) || 1) * (1 + burst);
  }
}
