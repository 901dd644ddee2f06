/** Characters with keen hearing see foes that have not noticed them on the compass. */

import { foeHearingRange } from '../../rules/character/stealth';
import type { CompassMark } from '../../ui/hud/compass';
import type { Fights } from '../fights/fights';
import type { Uses } from '../uses';

export function listenForFoes(world: Uses<'body' | 'hud' | 'player'>, fights: Fights): void {
  world.hud.compassMarks.answer('keenEars', () => {
    // A reach of 0 gives an empty list, which also keeps the division by reach below from being by
    // zero.
    const reach = foeHearingRange(world.player);
    const [x, , z] = world.body.pos;
    return (reach > 0 ? (fights.stage?.fighters ?? []) : []).flatMap(
      ({ detected, feet, ourSide }): CompassMark[] => {
        const away = Math.hypot(feet[0] - x, feet[2] - z);
        // The value a falls from 1 beside the player to 0.5 at full reach: at 10 of 20 metres it
        // is 1 - 10 / 20 / 2 = 0.75.
        return detected || ourSide || away > reach
          ? []
          : [{ xz: [feet[0], feet[2]], mark: 'foe', a: 1 - away / reach / 2 }];
      },
    );
  });
}
