/** Shows a sneaking player whether others have seen them, suspect something, or know nothing. */

import type { EnemyAI } from '../../combat/foes/enemyAI';
import { HEARING_RADIUS } from '../../combat/foes/enemySenses';
import { flatDistance } from '../../core/maths/points';
import { input } from '../../systems/input/input';
import { type Noticed, SneakEye } from '../../ui/hud/sneakEye';
import type { Fights } from '../fights/fights';
import { isPlayerSeen } from '../towns/onlookers';
import type { Uses } from '../uses';
import type { WorldRuntime } from '../worldRuntime';

/** Check interval in seconds. */
const CHECK_INTERVAL_S = 0.2;
/** Within this multiple of a foe's detection range, it becomes suspicious. */
const SUSPICION_FACTOR = 1.5;
/**
 * Only onlookers are measured with this; foes on the fight stage are judged by their own senses.
 */
const WITNESS_RANGE_M = 12;

/** Crouched, or with the key for walking unheard. */
export const isSneaking = ({ body }: Uses<'body'>): boolean => body.crouching || input.held('sneak');

export class Sneaking {
  readonly #eye: SneakEye;
  readonly #undo: () => void;
  #untilCheck = 0;

  constructor(
    private readonly world: WorldRuntime,
    private readonly fights: Fights,
    stage: HTMLElement,
  ) {
    this.#eye = new SneakEye(stage);
    // A new Sneaking checks on its first tick. The counter is set anew, not added to, so a tick of
    // 1 s brings one check, not five.
    this.#undo = world.played.on((seconds) => {
      this.#untilCheck -= seconds;
      if (this.#untilCheck > 0) return;
      this.#untilCheck = CHECK_INTERVAL_S;
      this.#eye.show(isSneaking(world) ? this.#noticed() : null);
    });
  }

  #noticed(): Noticed {
    const { player, stage } = this.fights;
    const foes = (stage?.fighters ?? []).filter(({ ourSide }) => !ourSide);
    // A foe that targets the player but is still searching falls through to the last line and
    // counts as suspicion.
    if (foes.some((foe) => foe.target === player && !foe.searches)) return 'seen';
    if (isPlayerSeen(this.world, WITNESS_RANGE_M)) return 'seen';
    return foes.some((foe) => foe.target === player || this.#suspects(foe)) ? 'suspected' : 'hidden';
  }

  #suspects(foe: EnemyAI): boolean {
    const { player } = this.fights;
    const away = flatDistance(foe.feet, player.feet);
    // Projects the offset onto the foe's facing: at yaw 0 it looks along +z. A player exactly
    // beside it gives 0 and is not ahead.
    const ahead =
      (player.feet[0] - foe.feet[0]) * Math.sin(foe.yaw) +
        (player.feet[2] - foe.feet[2]) * Math.cos(foe.yaw) >
      0;
    // Hearing works all round, sight only ahead. With sight 20, `seen` 0.5 and weaker hearing, the
    // reach is 10, so suspicion starts below 15 m.
    const reach = Math.max(HEARING_RADIUS * player.heard, ahead ? foe.sightRadius * player.seen : 0);
    return away < reach * SUSPICION_FACTOR && Math.abs(player.feet[1] - foe.feet[1]) < foe.height * 2;
  }

  /**
   * Unsubscribes first, so no later tick calls `show` on an eye that has ended.
   */
  end(): void {
    this.#undo();
    this.#eye.end();
  }
}
