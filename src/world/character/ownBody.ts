/** The player's own body in the round, in what they wear, as one sees it over their shoulder. */

import { copyPoint } from '../../core/maths/points';
import { smoothstep } from '../../core/maths/scalar';
import { statureOf } from '../../rules/character/races';
import type { Entity } from '../../rules/entity';
import { concealedOpacity, concealmentVisual } from '../../rules/magic/concealment';
import { isTransformedLycanthrope } from '../../rules/magic/lycanthropy';
import { type ArmsKept, playerBuildOpts } from '../../rules/online/buildOptions';
import { RoundBody } from '../../scenes/people/roundBody';
import { readSetting } from '../../systems/settings/settings';
import { getPref } from '../../systems/settings/uiPrefs';
import type { Fights } from '../fights/fights';
import type { WorldRuntime } from '../worldRuntime';
import { OwnBearing } from './ownBearing';
import { setting, turnedTo, WALKS_FROM } from './ownFigure';

/** Seconds between two looks at what one wears. */
const LOOKS_EVERY = 0.2;
/** Metres from the eye at which one's own head begins to hide the view, and at which it is gone. */
const [NEAR, TOO_NEAR] = [1.1, 0.5];

export class OwnBody {
  readonly #round: RoundBody;
  readonly #bearing: OwnBearing;
  /** What they were dressed as last. */
  #look = '';
  #untilLook = 0;
  #isArmed = false;
  #seconds = 0;
  readonly #concealed: { entity: Entity; hitAt: number; phase: number };
  #yaw = Number.NaN;
  #steps = 0;

  constructor(
    private readonly world: WorldRuntime,
    private readonly fights: Fights,
  ) {
    this.#bearing = new OwnBearing(world, fights);
    this.#concealed = { entity: world.player, hitAt: -Infinity, phase: 0 };
    this.#round = new RoundBody(world.wardrobe, this.#bearing.now);
  }

  /** A moment ago it was asked for: nobody need be seen in its place. */
  get comes(): boolean {
    return this.#isRound && this.#round.comes;
  }

  get isSeen(): boolean {
    return this.#round.body?.visible === true && !this.#round.body.onlyShade;
  }

  /** False for whoever is better seen as a picture: a beast, and all who want it so. */
  get #isRound(): boolean {
    return !isTransformedLycanthrope(this.world.player) && !readSetting('Video', 'BillboardLook');
  }

  /** Once a frame; from within one's own head there is but the shade at one's feet. False where there is no body. */
  show(seconds: number, fromWithin: boolean): boolean {
    if (!this.#isRound) return false;
    const round = this.#round;
    this.#dress(seconds);
    this.#bearing.update(seconds);
    if (!round.isDressed || !round.rig || !round.body) return false;
    if (this.#bearing.now.footing === 'saddle' && !round.hasHorse) return false;
    const { body, rig } = round;
    const { world } = this;
    const { control } = world;
    const { now } = this.#bearing;
    const walks = Math.hypot(now.velocity[0], now.velocity[2]) > WALKS_FROM;
    const seat = control.sitter.seatPose();
    if (fromWithin || Number.isNaN(this.#yaw)) this.#yaw = control.camera.yaw;
    else this.#yaw = turnedTo(this.#yaw, world, { strikes: this.fights.weapon.arm.drawn, walks }, seconds);
    now.yaw = seat?.yaw ?? this.#yaw;
    copyPoint(body.position, world.body.shown);
    body.yaw = now.yaw;
    const wished = setting('Animation.BillboardScale', 1) + setting('Animation.FineBillboardScale', 0);
    body.scale = wished * statureOf(world.player);
    body.visible = true;
    body.onlyShade = fromWithin;
    const [x, y, z] = control.camera.position;
    const [eastwards, up, northwards] = world.body.eye;
    const away = Math.hypot(x - eastwards, y - up, z - northwards);
    body.opacity = fromWithin ? 1 : smoothstep(TOO_NEAR, NEAR, away) * this.#conceal(seconds);
    round.step(seconds);
    round.pose(control.camera.position);
    this.#tread(walks && !fromWithin, rig.steps);
    return true;
  }

  /** Whom magic hides from others is a shimmer to themselves. */
  #conceal(seconds: number): number {
    this.#concealed.entity = this.world.player;
    this.#seconds += seconds;
    return concealedOpacity(concealmentVisual(this.#concealed, true, this.#seconds));
  }

  #dress(seconds: number): void {
    const isArmed = this.fights.weapon.arm.drawn;
    this.#untilLook -= seconds;
    if (this.#untilLook > 0 && isArmed === this.#isArmed) return;
    this.#untilLook = LOOKS_EVERY;
    this.#isArmed = isArmed;
    const { player, wardrobe } = this.world;
    const put: ArmsKept = getPref('tarnSheathing') ? 'sheathed' : 'hidden';
    const look = playerBuildOpts(player, isArmed ? 'drawn' : put);
    const key = JSON.stringify(look);
    if (key === this.#look && !this.#round.isOutworn) return;
    this.#look = key;
    this.#round.wear(look);
    // Nobody draws a blade that is not there yet.
    wardrobe.prepare(playerBuildOpts(player, isArmed ? put : 'drawn'));
  }

  /** One hears a step when the foot comes down. */
  #tread(walks: boolean, steps: number): void {
    const { control, body } = this.world;
    control.bob.paced = walks && setting('Animation.SyncFootsteps', true);
    if (control.bob.paced && body.grounded && steps !== this.#steps)
      control.bob.stepped.emit(Math.hypot(body.velocity[0], body.velocity[2]));
    this.#steps = steps;
  }

  hide(): void {
    this.#yaw = Number.NaN;
    if (!this.#round.body) return;
    this.#round.hide();
    this.world.control.bob.paced = false;
  }

  end(): void {
    this.hide();
    this.#round.release();
    this.#bearing.end();
  }
}
