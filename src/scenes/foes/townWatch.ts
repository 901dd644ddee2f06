/** The watch comes running when somebody is set upon in its streets, and goes its way when all is quiet. */

import { FOE } from '../../core/codes/foes';
import { SOUND } from '../../core/codes/sounds';
import { GUARD_ARCHIVE } from '../../core/codes/textures';
import { createFoe } from '../../rules/foes/createFoe';
import type { FightStage } from './fightStage';
import type { Foe } from './foe';
import { openSpot, type Whereabouts } from './wanderers';

/** The foe whose strength and arms a guard has. */
export const KNIGHT_CITYWATCH_ID = FOE.Knight;

/** Seconds between two looks down the street. */
const EVERY = 2.5;
const MOST = 2;
const [NEAR, FAR] = [18, 34];
/** So far away nobody wonders where they went. */
const OUT_OF_SIGHT = 16;

export class TownWatch {
  #left = EVERY;
  #come = 0;
  #calling = false;
  /** Nobody helps whoever has struck a guard. */
  #wanted = false;

  constructor(private readonly stage: FightStage) {}

  update(seconds: number, where: () => Whereabouts): void {
    this.#left -= seconds;
    if (this.#left > 0) return;
    this.#left = EVERY;
    const { stage } = this;
    const { player } = stage;
    const guards = stage.foes.filter(({ key, dead }) => !dead && key.startsWith('watch'));
    this.#wanted ||= guards.some(({ ai }) => !ai.ourSide);
    const attacked = stage.fighters.some(({ ourSide, target }) => !ourSide && target === player);
    if (attacked) {
      const at = where();
      if (at.inTown && !this.#wanted && guards.length < MOST) void this.#call(at);
      return;
    }
    for (const guard of guards) {
      guard.leader = null;
      const away = Math.hypot(guard.feet[0] - player.feet[0], guard.feet[2] - player.feet[2]);
      if (guard.ai.target === null && away > OUT_OF_SIGHT) stage.remove(guard);
    }
  }

  /** The town is set upon: up to so many guards come, one at a time. */
  async rally(most: number, at: Whereabouts): Promise<void> {
    const guards = this.stage.foes.filter(({ key, dead }) => !dead && key.startsWith('watch'));
    if (!this.#wanted && guards.length < most) await this.#call(at);
  }

  async #call(at: Whereabouts): Promise<void> {
    if (this.#calling) return;
    this.#calling = true;
    const guard = await sendGuard(this.stage, at, `watch${this.#come++}`).finally(() => {
      this.#calling = false;
    });
    if (!guard) return;
    guard.ai.ourSide = true;
    guard.leader = this.stage.player;
  }
}

/** A guard comes round a corner; null where there is none to come round. Whoever sends one says on whose side. */
export async function sendGuard(stage: FightStage, at: Whereabouts, key: string): Promise<Foe | null> {
  await stage.stage.art.showArchives([GUARD_ARCHIVE]);
  const spot = stage.closed ? null : openSpot(stage, at, NEAR, FAR);
  if (!spot) return null;
  const guard = createFoe(KNIGHT_CITYWATCH_ID, Math.max(3, at.level), stage.random);
  const { feet } = stage.player;
  const yaw = Math.atan2(feet[0] - spot[0], feet[2] - spot[2]);
  const foe = stage.add(guard, spot, yaw, `${key}_${stage.foes.length}`, [], GUARD_ARCHIVE);
  stage.playAt(SOUND.Halt, spot);
  return foe;
}
