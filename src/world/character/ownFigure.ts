/**
 * The player's own body as a sprite: which archive it uses, where it faces, and its walk and attack frames.
 */

import { yawOf } from '../../combat/foes/enemySteering';
import { FOE } from '../../core/codes/foes';
import { FIGURE_POSES, foeArchive, RIDERS_ARCHIVE } from '../../core/codes/textures';
import { copyPoint } from '../../core/maths/points';
import { clamp, yawBetween } from '../../core/maths/scalar';
import type { Figure } from '../../render/types';
import { statureOf } from '../../rules/character/races';
import { BEAST_FOES, beastOf } from '../../rules/magic/lycanthropy';
import { readModSetting } from '../../systems/settings/modSettings';
import type { Fights } from '../fights/fights';
import type { WorldRuntime } from '../worldRuntime';

/** The mod with the settings of the third-person view. */
export const MOD = 'eyeOfTheBeholder';
export const setting = <Value extends number | boolean | string>(key: string, otherwise: Value): Value =>
  readModSetting<Value>(MOD, key, otherwise);

/** The foe class whose sprite the player uses. */
const FOE_OF_LOOK: Readonly<Record<string, number>> = {
  mageMale: FOE.Mage,
  mageFemale: FOE.Sorceror,
  fighterMageMale: FOE.Spellsword,
  thiefMageMale: FOE.Nightblade,
  thiefMale: FOE.Thief,
  thiefFemale: FOE.Assassin,
  fighterThiefMale: FOE.Rogue,
  fighterThiefFemale: FOE.Acrobat,
  lightFighterMale: FOE.Warrior,
  mediumFighterMale: FOE.Archer,
  mediumFighterFemale: FOE.Ranger,
  heavyFighterMale: FOE.Knight,
};
/** Length of an attack in the sprite's frames, in seconds. */
const ATTACK_S = 0.6;
/** Metres per second above which the figure walks. */
export const WALKING_SPEED = 0.4;
/** Turn rate per second. */
const TURN_RATE = 12;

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
  const heading = sea.heading();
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
  #archive = -1;
  #walked = 0;
  #strikes = false;
  /** Seconds since the last attack. */
  #rested = 0;

  constructor(
    private readonly world: WorldRuntime,
    private readonly fights: Fights,
  ) {}

  get #wanted(): number {
    const { mount, player } = this.world;
    if (mount.rides()) return RIDERS_ARCHIVE + Number(player.gender === 'female');
    const beast = beastOf(player);
    if (beast) return foeArchive(BEAST_FOES[beast]);
    return foeArchive(FOE_OF_LOOK[setting('Graphics.OnFoot', '')] ?? FOE.Warrior);
  }

  /** In first person only its shadow is drawn. */
  show(seconds: number, fromWithin: boolean): void {
    const { world } = this;
    const { renderer, body, control } = world;
    const archive = this.#wanted;
    if (archive !== this.#archive) {
      this.release();
      this.#archive = archive;
      void world.controller.scene.stage.art.showArchives([archive]).then(() => {
        // The archive may have changed, or another call may have created the figure first.
        if (this.#archive !== archive || this.#figure) return;
        this.#figure = renderer.createFigure(archive);
        this.#figure.yaw = control.camera.yaw;
      });
    }
    const figure = this.#figure;
    if (!figure) return;
    copyPoint(figure.position, body.shown);
    const wished = setting('Animation.BillboardScale', 1) + setting('Animation.FineBillboardScale', 0);
    figure.scale = clamp(wished, 0.4, 2.2) * statureOf(world.player);
    figure.onlyShade = fromWithin;
    const walks = Math.hypot(body.velocity[0], body.velocity[2]) > WALKING_SPEED;
    const strikes = this.fights.weapon.arm.busy;
    if (fromWithin) figure.yaw = control.camera.yaw;
    else figure.yaw = nextYaw(figure.yaw, world, { strikes, walks }, seconds);
    this.#mirrorAttacks(figure, strikes, seconds);
    if (strikes) this.#strike(figure);
    else if (walks) this.#walk(figure, seconds);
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
    const lifted = arm.phase === 'lifting' || arm.phase === 'drawing' || arm.phase === 'casting';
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

  /** With a drawn weapon the figure can take a ready stance. */
  #stand(figure: Figure): void {
    const ready = setting<string>('Graphics.ReadyStance', 'whenWeaponReadied');
    const isReady = ready === 'always' || (ready !== 'never' && this.fights.weapon.arm.drawn);
    figure.pose = isReady ? 'strike' : 'stand';
    figure.poseTime = isReady ? 0 : null;
  }

  release(): void {
    this.world.control.bob.paced = false;
    this.#figure?.release();
    this.#figure = null;
    this.#archive = -1;
  }
}
