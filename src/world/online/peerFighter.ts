/** Another player as a `Fighter` for foes and the combat rules. Their own game decides what happens to them. */

import type { Fighter } from '../../combat/battlefield';
import { FIRST_HUMAN_FOE } from '../../core/codes/foes';
import { clamp } from '../../core/maths/scalar';
import type { Vec3 } from '../../core/units';
import type { PeerRecord } from '../../net/relay/peer';
import type { Entity } from '../../rules/entity';
import { addEffect } from '../../rules/magic/activeEffects';
import { duellist } from '../../rules/online/duel';
import { CONCEALED, type Move, moveOf } from '../../rules/online/frames';

export const PEER_RADIUS = 0.3;
/** More damage than the best enchantments add together. */
const MAX_SHARP = 60;
const FAR_AWAY: Vec3 = [0, -1e6, 0];
/** Factors on the distances at which foes see and hear a player, by what others see of them. */
const SNEAKING: readonly Move[] = ['sneak', 'stand', 'sit'];
const [SEEN_SNEAKING, SEEN_CONCEALED, HEARD_SNEAKING] = [0.6, 0.1, 0.3];

export class PeerFighter implements Fighter {
  readonly entity: Entity;
  readonly radius = PEER_RADIUS;
  readonly velX = 0;
  readonly velZ = 0;
  /** Foes attack them, and the player does not. */
  readonly ourSide = true;
  readonly companion = 'armed';

  constructor(
    readonly peer: PeerRecord,
    sheet: unknown,
  ) {
    this.entity = duellist(peer.name, sheet);
    // The relay has checked the level of the look.
    this.entity.level = Math.min(this.entity.level, peer.look?.level ?? this.entity.level);
    this.entity.careerIndex = FIRST_HUMAN_FOE + Math.max(0, this.entity.careerIndex);
  }

  get feet(): Vec3 {
    return this.peer.feet ?? FAR_AWAY;
  }

  get height(): number {
    return this.peer.height;
  }

  get yaw(): number {
    return Math.atan2(this.peer.forward[0], this.peer.forward[2]);
  }

  get #move(): Move {
    return moveOf(this.peer.pose?.mv ?? 0);
  }

  get seen(): number {
    if (((this.peer.pose?.mv ?? 0) & CONCEALED) !== 0) return SEEN_CONCEALED;
    return this.#move === 'sneak' ? SEEN_SNEAKING : 1;
  }

  get heard(): number {
    return SNEAKING.includes(this.#move) ? HEARD_SNEAKING : 1;
  }

  /** Sets what the HUD shows of their health: a percentage from their own game. */
  showHealth(percent: number): void {
    this.entity.health = Math.max(1, (this.entity.maxHealth * percent) / 100);
  }

  /** Sets the damage that their enchanted things add to their next blow. */
  sharpen(points = 0): void {
    const magnitude = clamp(points, 0, MAX_SHARP);
    addEffect(this.entity, { kind: 'Sharp', source: 'worn:', name: '', magnitude, minutesLeft: null });
  }

  /** Undoes what was calculated for them here: only their own game knows their health. */
  refresh(): void {
    const { entity } = this;
    entity.activeEffects.length = 0;
    entity.health = this.#move === 'dead' ? 0 : entity.maxHealth;
  }

  /** Only their own game moves them. */
  struckBy(): void {}

  push(): void {}
}
