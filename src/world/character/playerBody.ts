/** The player as others see him: one looks over his shoulder as soon as the wheel has drawn the eye back. */

import { FIRST_HUMAN_FOE } from '../../core/codes/foes';
import { foeArchive } from '../../core/codes/textures';
import { clamp } from '../../core/maths/scalar';
import { ShoulderView, type ShoulderWishes } from '../../player/shoulderView';
import type { Figure } from '../../render/types';
import { input } from '../../systems/input/input';
import { modEnabled, readModSetting } from '../../systems/settings/modSettings';
import type { Fights } from '../fights/fights';
import type { WorldRuntime } from '../worldRuntime';

const MOD = 'eyeOfTheBeholder';
const setting = <Value extends number | boolean | string>(key: string, otherwise: Value): Value =>
  readModSetting<Value>(MOD, key, otherwise);

/** The figure of each set, by the class whose arms it bears. */
const SETS: Readonly<Record<string, number>> = {
  mage: 0,
  fighterMage: 1,
  thiefMage: 5,
  fighterThief: 8,
  thief: 10,
  mediumFighter: 14,
  lightFighter: 16,
  heavyFighter: 17,
};
const FARTHEST = 6;
/** Metres of the eye to the side and above the head. */
const ASIDE = 0.55;
const ABOVE = 0.15;
/** Seconds of the picture of a blow. */
const STROKE = 0.6;

export class PlayerBody {
  /** Metres behind the player; 0 is within his own head. */
  #distance = 0;
  #figure: Figure | null = null;
  #archive = -1;
  readonly #view = new ShoulderView();
  readonly #undo: (() => void)[];

  constructor(
    private readonly world: WorldRuntime,
    private readonly fights: Fights,
  ) {
    if (modEnabled(MOD) && setting('Camera.StartInThirdPerson', false)) this.#distance = this.#usual;
    this.#undo = [
      world.played.on((seconds) => this.#pass(seconds)),
      world.controller.entered.on(({ mode }) => {
        this.#change(
          setting(`AutoTogglePerspective.OnTransition${mode === 'exterior' ? 'Exterior' : 'Interior'}`, ''),
        );
      }),
    ];
  }

  get #usual(): number {
    return setting('LongitudinalDistance', 3);
  }

  #change(wish: string): void {
    if (!modEnabled(MOD)) return;
    if (wish === 'firstPerson') this.#distance = 0;
    else if (wish === 'thirdPerson' && this.#distance === 0) this.#distance = this.#usual;
  }

  /** The wheel draws the eye back in steps, and the first one leads out of the head at once. */
  #scroll(): void {
    const step = setting('CameraScrolling.ScrollIncrement', 0.5);
    const least = this.#usual / 2;
    if (input.pressed('viewFarther')) {
      this.#distance = this.#distance === 0 ? this.#usual : Math.min(FARTHEST, this.#distance + step);
    } else if (input.pressed('viewNearer') && this.#distance > 0) {
      this.#distance = this.#distance - step < least ? 0 : this.#distance - step;
    }
  }

  #pass(seconds: number): void {
    const { world, fights } = this;
    const enabled = modEnabled(MOD);
    if (enabled) this.#scroll();
    const { control, body } = world;
    const outside = enabled && this.#distance > 0 && control.fallen === null;
    fights.weapon.hidden = outside && !setting('Compatibility.DontHideWeapon', false);
    if (!outside) {
      this.#view.begin();
      this.#release();
      return;
    }
    this.#show(seconds);
    const { camera } = control;
    this.#view.place(camera.position, camera.yaw, camera.pitch, seconds, this.#wishes(), body.collider);
  }

  #wishes(): ShoulderWishes {
    return {
      distance: this.#distance,
      aside: ASIDE,
      up: ABOVE,
      speed: setting('Camera.Dampen', true) ? setting('Camera.Speed', 5) * 2 : 0,
      nearest: setting('Camera.MinimumDistance', 0.2),
      switches: setting('Camera.AutoSwitch', true),
      comesBack: setting('Camera.SwitchResetTime', 2),
    };
  }

  #show(seconds: number): void {
    const { world, fights } = this;
    const { renderer, body, control } = world;
    if (!setting('Graphics.Enable', true)) {
      this.#release();
      return;
    }
    const set = setting('Graphics.OnFoot', 'lightFighterMale').replace(/(Fem|M)ale$/, '');
    const archive = foeArchive(FIRST_HUMAN_FOE + (SETS[set] ?? 16));
    if (archive !== this.#archive) {
      this.#release();
      this.#archive = archive;
      void world.controller.scene.stage.art.showArchives([archive]).then(() => {
        if (this.#archive === archive) this.#figure = renderer.createFigure(archive);
      });
    }
    const figure = this.#figure;
    if (!figure) return;
    for (const axis of [0, 1, 2] as const) figure.position[axis] = body.pos[axis];
    figure.yaw = control.camera.yaw;
    figure.scale = clamp(
      setting('Animation.BillboardScale', 1) + setting('Animation.FineBillboardScale', 0),
      0.4,
      2.2,
    );
    const { arm } = fights.weapon;
    const speed = Math.hypot(body.velocity[0], body.velocity[2]);
    if (arm.busy) {
      figure.pose = 'strike';
      const lifted = arm.phase === 'lifting' || arm.phase === 'drawing' || arm.phase === 'casting';
      figure.poseTime = lifted ? arm.share * STROKE * 0.5 : STROKE * (0.5 + arm.share * 0.5);
      return;
    }
    const walks = speed > 0.4;
    figure.pose = walks ? 'walk' : 'stand';
    this.#walked = walks ? this.#walked + seconds * setting('Animation.WalkCycleSpeed', 1) : 0;
    figure.poseTime = this.#walked;
  }
  #walked = 0;

  #release(): void {
    if (this.#figure) this.world.renderer.releaseFigure(this.#figure);
    this.#figure = null;
    this.#archive = -1;
  }

  end(): void {
    for (const undo of this.#undo) undo();
    this.#release();
  }
}
