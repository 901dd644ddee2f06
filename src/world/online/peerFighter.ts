/** Another player as a `Fighter` for foes and the combat rules. Their own game decides what happens to them. */

import type { Fighter } from '../../combat/battlefield';
import { FIRST_HUMAN_FOE } from '../../core/codes/foes';
import type { Vec3 } from '../../core/units';
import type { PeerRecord } from '../../net/relay/peer';
import type { Entity } from '../../rules/entity';
import { duellist } from '../../rules/online/duel';

export const PEER_RADIUS = 0.3;
const FAR_AWAY: Vec3 = [0, -1e6, 0];

export class PeerFighter implements Fighter {
  readonly entity: Entity;
  readonly radius = PEER_RADIUS;
  readonly velX = 0;
  readonly velZ = 0;
  /** Foes attack them, and the player does not. */
  readonly ourSide = true;
  /** The last foe that has attacked them, whether it hit or not. */
  struckByFoe: Fighter | null = null;

  constructor(
    readonly peer: PeerRecord,
    sheet: unknown,
  ) {
    this.entity = duellist(peer.name, sheet);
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

  /** Only their own game moves them. */
  struckBy(attacker: Fighter): void {
    this.struckByFoe = attacker;
  }

  push(): void {}
}
