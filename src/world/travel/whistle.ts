/** Calling the horse: it comes running with its wagon, and waits where it was called. */

import { SOUND } from '../../core/codes/sounds';
import { command, deploy, leaveHorse } from '../../rules/property/transport';
import { t } from '../../text/textManager';
import { hudText } from '../../ui/notify';
import { isAfloat } from '../underfoot';
import type { Uses } from '../uses';
import type { Team, TeamHost } from './team';

/** If it is farther away, it appears this many metres behind the player. */
const APPEARS_AT_M = 34;
/** Seconds after which it is placed beside the player, if houses block its way. */
const TIMEOUT_S = 14;
/** Tolerance in metres around its usual distance. */
const ARRIVED_M = 2.5;

export class Whistle {
  /** Seconds left for it to arrive. */
  #left = 0;

  constructor(
    private readonly world: Uses<
      'body' | 'control' | 'controller' | 'freeGround' | 'groundHeight' | 'playAt' | 'sea'
    >,
    private readonly host: TeamHost,
    private readonly team: Team,
    /** Places it beside the player. */
    private readonly isThere: () => void,
  ) {}

  call(): void {
    const { world, team } = this;
    const { record } = this.host;
    const { body, control } = world;
    const hitched = record.HorseMode === 'HitchedToWagon';
    const [x, z] = hitched ? [record.WorldX, record.WorldZ] : [record.HorseWorldX, record.HorseWorldZ];
    if (team.distanceTo(x, z) > APPEARS_AT_M || record.HorseMode === 'WithPlayer') {
      const { yaw } = control.camera;
      const [px, , pz] = body.pos;
      const from = world.freeGround(px - Math.sin(yaw) * APPEARS_AT_M, pz - Math.cos(yaw) * APPEARS_AT_M);
      const [wx, wz] = team.toWorld(from[0], from[2]);
      const towards = Math.atan2(px - from[0], pz - from[2]);
      if (hitched) deploy(record, wx, wz, towards, 'HitchedToWagon');
      else leaveHorse(record, wx, wz, towards);
      team.hide();
      world.playAt(SOUND.HorseWhinny, from, 1, APPEARS_AT_M * 2);
    } else world.playAt(SOUND.HorseWhinny, body.pos, 0.7);
    command(record, true);
    this.#left = TIMEOUT_S;
    hudText(t('ride.called'));
  }

  update(seconds: number): void {
    if (this.#left <= 0) return;
    this.#left -= seconds;
    const { record, transport, wishes } = this.host;
    const isOver = transport !== 'Foot' || this.world.controller.mode !== 'exterior' || isAfloat(this.world);
    const away = this.team.horseDistance;
    if (isOver) this.#left = 0;
    else if (away !== null && away < wishes.distance + ARRIVED_M) {
      this.#left = 0;
      command(record, false);
      hudText(t('ride.comes'));
    } else if (this.#left <= 0) {
      this.isThere();
      hudText(t('ride.comes'));
    }
  }
}
