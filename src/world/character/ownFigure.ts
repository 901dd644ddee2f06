/**
 * The player's own body as a sprite: which archive it uses, where it faces, and its walk and attack frames.
 */

import { yawOf } from '../../combat/foes/enemySteering';
import { FIGURE_POSES, foeArchive, RIDERS_ARCHIVE, riderArchive } from '../../core/codes/textures';
import { copyPoint } from '../../core/maths/points';
import { clamp, yawBetween } from '../../core/maths/scalar';
import type { Figure } from '../../render/types';
import { statureOf } from '../../rules/character/races';
import { concealedOpacity, concealmentVisual } from '../../rules/magic/concealment';
import { BEAST_FOES, beastOf } from '../../rules/magic/lycanthropy';
import { readModSetting } from '../../systems/settings/modSettings';
import type { Fights } from '../fights/fights';
import type { WorldRuntime } from '../worldRuntime';
import { sitsLow, WALKING_SPEED } from './ownBearing';
import { lookOnFoot, riderSet } from './ownOutfits';

/** The mod with the settings of the third-person view. */
export const MOD = 'eyeOfTheBeholder';
export const setting = <Value extends number | boolean | string>(key: string, otherwise: Value): Value =>
  readModSetting<Value>(MOD, key, otherwise);

/** Seconds between checks of what the player wears. */
const CHECK_INTERVAL_S = 0.2;
/** Length of an attack in the sprite's frames, in seconds. */
const ATTACK_S = 0.6;
/** Turn rate per second. */
const TURN_RATE = 12;
/** Metres between camera and eye below which the player's own body would fill the view. */
export const HIDDEN_FROM_M = 0.5;

export function eyeDistance({ control, body }: WorldRuntime): number {
  const [x, y, z] = control.camera.position;
  return Math.hypot(x - body.eye[0], y - body.eye[1], z - body.eye[2]);
}

/** Players see their own invisible body as a shimmer. */
export function ownOpacity({ player, renderer }: WorldRuntime): number {
  const concealed = { entity: player, hitAt: -Infinity, phase: 0 };
  return concealedOpacity(concealmentVisual(concealed, 'shimmer', renderer.waveSeconds));
}

export interface Deed {
  readonly strikes: boolean;
  readonly walks: boolean;
}
/** When the figure faces the view direction. Otherwise it faces its movement. */
const FACES_VIEW: Readonly<Record<string, (deed: Deed) => boolean>> = {
  never: () => false,
  onlyWhenAnimating: ({ strikes }) => strikes,
  whenIdle: ({ strikes, walks }) => !strikes && !walks,
  whenIdleOrMoving: ({ strikes }) => !strikes,
  always: () => true,
};

/**
 * The new yaw of the player's figure: along the view, the movement, a boat's heading, or towards the wall
 * that they climb.
 */
export function nextYaw(
  yaw: number,
  { control, body, sea }: WorldRuntime,
  deed: Deed,
  seconds: number,
): number {
  const heading = sea.heading.first();
  if (heading !== null) return heading;
  const { grip } = control.climber;
  if (grip) return yawOf(-grip.normal[0], -grip.normal[2]);
  const faces = FACES_VIEW[setting('Graphics.TurnToView', 'onlyWhenAnimating')] ?? FACES_VIEW['always']!;
  if (!faces(deed) && !deed.walks) return yaw;
  const [x, , z] = body.velocity;
  const wished = faces(deed) ? control.camera.yaw : yawOf(x, z);
  return yaw + yawBetween(yaw, wished) * (1 - Math.exp(-seconds * TURN_RATE));
}

export class OwnFigure {
  #figure: Figure | null = null;
  /** What the figure wears, as text. Empty without a figure. */
  #look = '';
  #untilCheck = 0;
  #walked = 0;
  #strikes = false;
  /** Seconds since the last attack. */
  #rested = 0;

  constructor(
    private readonly world: WorldRuntime,
    private readonly fights: Fights,
  ) {}

  get yaw(): number {
    return this.#figure?.yaw ?? this.world.control.camera.yaw;
  }

  #dress(seconds: number): void {
    this.#untilCheck -= seconds;
    if (this.#untilCheck > 0) return;
    this.#untilCheck = CHECK_INTERVAL_S;
    const { mount, player } = this.world;
    const beast = beastOf(player);
    if (mount.rides()) {
      const { set, gender } = riderSet(player, setting('Graphics.OnHorse', 'own'));
      // Data folders of earlier versions have only these two.
      const plain = RIDERS_ARCHIVE + Number(gender === 'female');
      this.#wear(`${set} ${gender}`, () => this.#load([riderArchive(set, gender), plain]));
    } else if (beast) this.#wear(beast, () => this.#load([foeArchive(BEAST_FOES[beast])]));
    else {
      const look = lookOnFoot(player, setting('Graphics.OnFoot', 'own'));
      this.#wear(JSON.stringify([look.gender, look.worn]), () => this.world.figures.archiveOf(look));
    }
  }

  /** Loads archives until one is there. Returns its number. */
  async #load(archives: readonly number[]): Promise<number> {
    const { renderer, controller } = this.world;
    for (const archive of archives) {
      await controller.scene.stage.art.showArchives([archive]);
      if (renderer.hasArchive(archive)) return archive;
    }
    return archives[0]!;
  }

  /** Keeps the old figure until the new one is loaded. */
  #wear(look: string, load: () => Promise<number>): void {
    if (look === this.#look) return;
    this.#look = look;
    void load().then(
      (archive) => {
        // The player may have changed again.
        if (this.#look !== look) return;
        const yaw = this.yaw;
        this.#figure?.release();
        this.#figure = this.world.renderer.createFigure(archive);
        this.#figure.yaw = yaw;
      },
      (error: unknown) => console.warn("[view] the player's figure could not be loaded:", error),
    );
  }

  /** In first person, and close behind the eye, only its shadow is drawn. */
  show(seconds: number, fromWithin: boolean): void {
    const { world } = this;
    const { body, control } = world;
    this.#dress(seconds);
    const figure = this.#figure;
    if (!figure) return;
    copyPoint(figure.position, body.shown);
    const wished = setting('Animation.BillboardScale', 1) + setting('Animation.FineBillboardScale', 0);
    figure.scale = clamp(wished, 0.4, 2.2) * statureOf(world.player);
    figure.onlyShade = fromWithin || eyeDistance(world) < HIDDEN_FROM_M;
    figure.opacity = ownOpacity(world);
    const walks = Math.hypot(body.velocity[0], body.velocity[2]) > WALKING_SPEED;
    const strikes = this.fights.weapon.arm.busy;
    const seat = control.sitter.seatPose();
    if (seat) figure.yaw = seat.yaw;
    else if (fromWithin) figure.yaw = control.camera.yaw;
    else figure.yaw = nextYaw(figure.yaw, world, { strikes, walks }, seconds);
    this.#mirrorAttacks(figure, strikes, seconds);
    if (strikes) this.#strike(figure);
    else if (walks) this.#walk(figure, seconds);
    else if (seat || (world.sea.heading.first() !== null && sitsLow(body))) this.#sit(figure);
    else this.#stand(figure);
    control.bob.paced = walks && !fromWithin && setting('Animation.SyncFootsteps', true);
  }

  /** Mirrors every second attack. */
  #mirrorAttacks(figure: Figure, strikes: boolean, seconds: number): void {
    const alternates = ['mirror', 'mixed'].includes(setting('Graphics.AttackStrings', 'mirror'));
    const comesBack = setting('Graphics.MirrorTime', 1);
    this.#rested = strikes ? 0 : this.#rested + seconds;
    if (strikes && !this.#strikes) figure.mirrored = alternates && !figure.mirrored;
    else if (comesBack > 0 && this.#rested > comesBack) figure.mirrored = false;
    this.#strikes = strikes;
  }

  #strike(figure: Figure): void {
    const { arm } = this.fights.weapon;
    if (arm.phase === 'casting') {
      const { frames, perSecond } = FIGURE_POSES.cast;
      figure.pose = 'cast';
      figure.poseTime = (arm.share * frames) / perSecond;
      return;
    }
    const lifted = arm.phase === 'lifting' || arm.phase === 'drawing';
    figure.pose = 'strike';
    figure.poseTime = lifted ? arm.share * ATTACK_S * 0.5 : ATTACK_S * (0.5 + arm.share * 0.5);
  }

  #walk(figure: Figure, seconds: number): void {
    const { frames, perSecond } = FIGURE_POSES.walk;
    const steps = (time: number) => Math.floor((time * perSecond * 2) / frames);
    const before = steps(this.#walked);
    this.#walked += seconds * setting('Animation.WalkCycleSpeed', 1);
    figure.pose = 'walk';
    figure.poseTime = this.#walked % (frames / perSecond);
    const { bob } = this.world.control;
    const { velocity, grounded } = this.world.body;
    if (bob.paced && grounded && steps(this.#walked) !== before)
      bob.stepped.emit(Math.hypot(velocity[0], velocity[2]));
  }

  #sit(figure: Figure): void {
    figure.pose = 'sit';
    figure.poseTime = null;
  }

  /** With a drawn weapon the figure can take a ready stance. */
  #stand(figure: Figure): void {
    const ready = setting<string>('Graphics.ReadyStance', 'whenWeaponReadied');
    const isReady = ready === 'always' || (ready !== 'never' && this.fights.weapon.arm.drawn);
    figure.pose = isReady ? 'strike' : 'stand';
    figure.poseTime = isReady ? 0 : null;
  }

  release(): void {
    this.#figure?.release();
    this.#figure = null;
    this.#look = '';
    this.#untilCheck = 0;
  }
}
