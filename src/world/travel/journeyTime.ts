/** What a long way does to whoever went it, apart from the place where they are then. */

import { recoverHour } from '../../rules/survival/recovery';
import type { PlayerLife } from '../character/playerLife';
import type { WorldRuntime } from '../worldRuntime';

/** A cautious night leaves one well; who hurries arrives worn out. */
const WORN = 0.35;

export function passJourney(
  { player, clock }: WorldRuntime,
  life: PlayerLife,
  minutes: number,
  { rests, atInns }: { readonly rests: boolean; readonly atInns: boolean },
): void {
  clock.advance(minutes);
  life.catchUp({ atInns });
  if (rests) {
    for (let hour = 0; hour < Math.min(24, minutes / 60); hour++) recoverHour(player, atInns ? 1 : 0.5);
  } else player.fatigue = Math.min(player.fatigue, player.maxFatigue * WORN);
}
