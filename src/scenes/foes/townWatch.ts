/** The town watch helps when the player is attacked, and leaves after the fight. */

import { FOE } from '../../core/codes/foes';
import { SOUND } from '../../core/codes/sounds';
import { GUARD_ARCHIVE } from '../../core/codes/textures';
import type { MutableVec3 } from '../../core/units';
import { createFoe } from '../../rules/foes/createFoe';
import { readSetting } from '../../systems/settings/settings';
import type { Creature } from '../people/creatures';
import type { FightStage } from './fightStage';
import type { Foe } from './foe';
import { openSpot, type Whereabouts } from './wanderers';

/** The foe that guards are made from. */
export const KNIGHT_CITYWATCH_ID = FOE.Knight;

/** Seconds between checks whether the player is under attack. */
const CHECK_INTERVAL_S = 2.5;
const MAX_GUARDS = 2;
const [NEAR_M, FAR_M] = [18, 34];
/** Minimum distance in metres at which guards are removed after a fight, out of the player's sight. */
const REMOVE_DISTANCE_M = 16;

export class TownWatch {
  #left = CHECK_INTERVAL_S;
  #calling = false;
  /** Guards no longer help a player who has attacked one of them. */
  #wanted = false;

  constructor(private readonly stage: FightStage) {}

  update(seconds: number, where: () => Whereabouts): void {
    this.#left -= seconds;
    if (this.#left > 0) return;
    this.#left = CHECK_INTERVAL_S;
    const { stage } = this;
    const { player } = stage;
    const guards = this.#guards();
    for (const guard of guards) {
      // Guards that attack the player must be saved.
      guard.saved ||= !guard.ai.ourSide;
      this.#wanted ||= !guard.ai.ourSide;
    }
    // Otherwise guards who came to help the player would fight the other guards.
    if (this.#wanted) for (const { ai } of guards) if (ai.ourSide) ai.struckBy(player, 0, stage);
    const attacked = stage.fighters.some(({ ourSide, target }) => !ourSide && target === player);
    if (attacked) {
      const at = where();
      const helps = at.hasWatch && !at.wanted && !this.#wanted && readSetting('Gameplay', 'TownWatch');
      if (helps && guards.length < MAX_GUARDS) void this.#call(at);
      return;
    }
    for (const guard of guards) {
      guard.leader = null;
      const away = Math.hypot(guard.feet[0] - player.feet[0], guard.feet[2] - player.feet[2]);
      if (guard.ai.target === null && away > REMOVE_DISTANCE_M && stage.isUnseen(guard)) stage.remove(guard);
    }
  }

  #guards(): readonly Foe[] {
    return this.stage.foes.filter(({ owner, dead }) => !dead && owner === 'watch');
  }

  /** After the player's arrest, guards help them again. */
  forgive(): void {
    this.#wanted = false;
  }

  /** During a raid: guards come one at a time, up to `most`. */
  async rally(most: number, at: Whereabouts): Promise<void> {
    if (!this.#wanted && this.#guards().length < most) await this.#call(at);
  }

  async #call(at: Whereabouts): Promise<void> {
    if (this.#calling) return;
    this.#calling = true;
    const guard = await sendGuard(this.stage, at).finally(() => {
      this.#calling = false;
    });
    if (!guard) return;
    guard.ai.ourSide = true;
    guard.saved = false;
    guard.leader = this.stage.player;
  }
}

/** Turns a guard in the street into a foe that attacks the player; null if that is not possible. */
export async function armGuard(stage: FightStage, guard: Creature, level: number): Promise<Foe | null> {
  await stage.stage.art.showArchives([GUARD_ARCHIVE]);
  // If it was called twice while textures were loading, only the first call has an effect.
  const isThere = stage.stage.creatures.all.includes(guard);
  if (stage.life.over || !isThere || guard.dead || !guard.takesArms) return null;
  const { feet, yaw } = guard;
  guard.takesArms();
  const foe = addGuard(stage, [...feet], yaw, level);
  foe.ai.struckBy(stage.player, 0, stage);
  return foe;
}

/** The watch hunts the player: guards nearby attack at once, others arrive from a distance. */
export async function huntPlayer(stage: FightStage, at: Whereabouts, most: number): Promise<void> {
  const near = stage.stage.creatures.near(stage.player.feet, NEAR_M).filter(({ takesArms }) => takesArms);
  let come = 0;
  for (let tries = 0; tries < most * 3 && come < most && !stage.life.over; tries++) {
    const guard = near.shift();
    const foe = guard ? await armGuard(stage, guard, at.level) : await sendGuard(stage, at);
    if (!foe) continue;
    foe.ai.struckBy(stage.player, 0, stage);
    come++;
  }
}

function addGuard(stage: FightStage, feet: MutableVec3, yaw: number, level: number): Foe {
  const guard = createFoe(KNIGHT_CITYWATCH_ID, Math.max(3, level), stage.random);
  const foe = stage.add(guard, { feet, yaw, owner: 'watch', archive: GUARD_ARCHIVE });
  stage.playAt(SOUND.Halt, feet);
  return foe;
}

/** A new guard arrives; null if there is no suitable position. The caller decides whom it fights. */
export async function sendGuard(stage: FightStage, at: Whereabouts): Promise<Foe | null> {
  await stage.stage.art.showArchives([GUARD_ARCHIVE]);
  const spot = stage.life.over ? null : openSpot(stage, at, NEAR_M, FAR_M);
  if (!spot) return null;
  const { feet } = stage.player;
  return addGuard(stage, spot, Math.atan2(feet[0] - spot[0], feet[2] - spot[2]), at.level);
}
