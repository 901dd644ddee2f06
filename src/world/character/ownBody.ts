/** The player's own 3D body with its clothes, seen from behind. */

import { copyPoint } from '../../core/maths/points';
import { smoothstep } from '../../core/maths/scalar';
import { statureOf } from '../../rules/character/races';
import { isTransformedLycanthrope } from '../../rules/magic/lycanthropy';
import { type ArmsKept, playerBuildOpts } from '../../rules/online/buildOptions';
import { Person3d } from '../../scenes/people/person3d';
import { readSetting } from '../../systems/settings/settings';
import { getPref } from '../../systems/settings/uiPrefs';
import type { Fights } from '../fights/fights';
import type { WorldRuntime } from '../worldRuntime';
import { OwnBearing, WALKING_SPEED } from './ownBearing';
import { eyeDistance, HIDDEN_FROM_M, nextYaw, ownOpacity, setting } from './ownFigure';

/** Seconds between checks of the worn items. */
const CHECK_INTERVAL_S = 0.2;
/** Metres by which the body stands back while it is seen from its own eyes, so that the neck is out of view. */
const BEHIND_EYES_M = 0.2;
/** Metres between camera and eye at which the body starts to fade. */
const FADE_FROM_M = 1.1;

/** Setting of what players see of themselves in first person. */
export const IN_FIRST_PERSON = 'Graphics.FirstPersonBillboard';

export class OwnBody {
  readonly #round: Person3d;
  readonly #bearing: OwnBearing;
  /** The last build options, as JSON. */
  #options = '';
  #untilCheck = 0;
  #isArmed = false;
  #yaw = Number.NaN;
  #steps = 0;

  constructor(
    private readonly world: WorldRuntime,
    private readonly fights: Fights,
  ) {
    this.#bearing = new OwnBearing(world, fights);
    this.#round = new Person3d(world.wardrobe, this.#bearing.now);
  }

  /** The body is still loading, so no sprite need replace it yet. */
  get isLoading(): boolean {
    return this.#usesBody && this.#round.isLoading;
  }

  get isSeen(): boolean {
    return this.#round.body?.visible === true && !this.#round.body.onlyShade;
  }

  /** Swimming and climbing, the body would be in front of the eyes. */
  get #isUpright(): boolean {
    const { footing } = this.#bearing.now;
    return footing === 'ground' || footing === 'air' || footing === 'seat';
  }

  get yaw(): number {
    return this.#bearing.now.yaw;
  }

  /** False for transformed players and for the setting that prefers sprites. */
  get #usesBody(): boolean {
    return !isTransformedLycanthrope(this.world.player) && !readSetting('Video', 'BillboardLook');
  }

  /** Once per frame. In first person only its shadow is drawn. Returns false if there is no body to show. */
  show(seconds: number, fromWithin: boolean): boolean {
    if (!this.#usesBody) return false;
    const round = this.#round;
    this.#dress(seconds);
    this.#bearing.update(seconds);
    if (!round.isDressed || !round.rig || !round.body) return false;
    if (this.#bearing.now.footing === 'saddle' && !round.hasHorse) return false;
    const { body, rig } = round;
    const { world } = this;
    const { control } = world;
    const { now } = this.#bearing;
    const walks = Math.hypot(now.velocity[0], now.velocity[2]) > WALKING_SPEED;
    const seat = control.sitter.seatPose();
    if (fromWithin || Number.isNaN(this.#yaw)) this.#yaw = control.camera.yaw;
    else this.#yaw = nextYaw(this.#yaw, world, { strikes: this.fights.weapon.arm.drawn, walks }, seconds);
    now.yaw = seat?.yaw ?? this.#yaw;
    copyPoint(body.position, world.body.shown);
    body.yaw = now.yaw;
    const seesSelf = fromWithin && this.#isUpright && setting<string>(IN_FIRST_PERSON, 'never') === 'visible';
    if (seesSelf) {
      body.position[0] -= Math.sin(now.yaw) * BEHIND_EYES_M;
      body.position[2] -= Math.cos(now.yaw) * BEHIND_EYES_M;
    }
    const wished = setting('Animation.BillboardScale', 1) + setting('Animation.FineBillboardScale', 0);
    body.scale = wished * statureOf(world.player);
    body.visible = true;
    body.onlyShade = fromWithin && !seesSelf;
    const seen = smoothstep(HIDDEN_FROM_M, FADE_FROM_M, eyeDistance(world));
    body.opacity = fromWithin ? 1 : seen * ownOpacity(world);
    round.step(seconds);
    round.pose(control.camera.position);
    if (seesSelf) rig.hideLimbs(body.matrices);
    this.#playSteps(walks && !fromWithin, rig.steps);
    return true;
  }

  #dress(seconds: number): void {
    const isArmed = this.fights.weapon.arm.drawn;
    this.#untilCheck -= seconds;
    if (this.#untilCheck > 0 && isArmed === this.#isArmed) return;
    this.#untilCheck = CHECK_INTERVAL_S;
    this.#isArmed = isArmed;
    const { player, wardrobe } = this.world;
    const put: ArmsKept = getPref('tarnSheathing') ? 'sheathed' : 'hidden';
    const look = playerBuildOpts(player, isArmed ? 'drawn' : put);
    const key = JSON.stringify(look);
    if (key === this.#options && !this.#round.isOutdated) return;
    this.#options = key;
    this.#round.wear(look);
    // Loads the other variant early, so that drawing or sheathing causes no delay.
    wardrobe.prepare(playerBuildOpts(player, isArmed ? put : 'drawn'));
  }

  /** Plays a footstep when a foot touches the ground. */
  #playSteps(walks: boolean, steps: number): void {
    const { control, body } = this.world;
    control.bob.paced = walks && setting('Animation.SyncFootsteps', true);
    if (control.bob.paced && body.grounded && steps !== this.#steps)
      control.bob.stepped.emit(Math.hypot(body.velocity[0], body.velocity[2]));
    this.#steps = steps;
  }

  hide(): void {
    this.#yaw = Number.NaN;
    this.#round.hide();
  }

  end(): void {
    this.hide();
    this.#round.release();
    this.#bearing.end();
  }
}
