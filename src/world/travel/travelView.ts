/** Camera for journeys along the road: behind and above the player. */

import { copyPoint } from '../../core/maths/points';
import { clamp } from '../../core/maths/scalar';
import type { Vec3 } from '../../core/units';
import { chaseEye, clearTilt, quantise, sideOf } from '../../render/travelView';
import { OwnBody } from '../character/ownBody';
import { OwnFigure } from '../character/ownFigure';
import type { Fights } from '../fights/fights';
import type { WorldRuntime } from '../worldRuntime';
import type { JourneySettings } from './journeySettings';

/**
 * Hides grass and weather for the journey, as the player has set. Returns the function that restores them.
 */
export function hideForJourney({ renderer, sky }: WorldRuntime, wishes: JourneySettings): () => void {
  const { grass } = renderer.look;
  const grow = (amount: number) => renderer.setLook({ ...renderer.look, grass: amount });
  if (!wishes.grass) grow(0);
  sky.hidesRain = !wishes.weather;
  return () => {
    grow(grass);
    sky.hidesRain = false;
  };
}

/**
 * Metres above the shoulders on level ground, and the maximum when the land rises ahead. AHEAD: metres ahead
 * at which the rise is measured.
 */
const HEIGHT_M = 3.6;
const MAX_HEIGHT_M = 8;
const AHEAD_M = 14;
/** Fraction of a height change that is applied per time step. */
const HEIGHT_RATE = 0.01;
/**
 * Smallest downward tilt in radians, and metres to the right, so that the traveller does not hide the road.
 */
const TILT = 0.42;
const ASIDE_M = 0.9;
/** Metres between the camera and a wall beside it. */
const WALL_GAP_M = 0.3;
/** Metres above the ground of the point that the camera looks at. */
const SHOULDERS_M = 1.4;
/** Fraction of the tilt that the camera uses, to look past the traveller at the road ahead. */
const TILT_FRACTION = 0.92;

export class TravelView {
  /** The player's own 3D body during a journey. */
  #body: OwnBody | null = null;
  /** The sprite that replaces the body where there is none. */
  readonly #figure: OwnFigure;
  #height = HEIGHT_M;

  constructor(
    private readonly world: WorldRuntime,
    private readonly fights: Fights,
  ) {
    this.#figure = new OwnFigure(world, fights);
  }

  begin(): void {
    this.#body ??= new OwnBody(this.world, this.fights);
  }

  /** Call after the player has moved. */
  follow(seconds: number): void {
    if (!this.#body) return;
    this.#placeCamera();
    // After the camera: a body close to it fades.
    if (this.#body.show(seconds, false) || this.#body.isLoading) this.#figure.release();
    else {
      this.#body.hide();
      // At the pace of the journey, its few frames would flicker.
      this.#figure.show(seconds / Math.max(1, this.world.haste), false);
    }
  }

  #placeCamera(): void {
    const { control, body } = this.world;
    const { camera } = control;
    const [x, y, z] = body.pos;
    const target: Vec3 = [x, y + SHOULDERS_M, z];
    this.#height += (this.#heightOver(target) - this.#height) * HEIGHT_RATE;
    const at = (tilt: number) => this.#besideTraveller(chaseEye(target, camera.yaw, tilt, this.#height));
    const tilt = clearTilt(TILT, (wished) => this.#sees(target, at(wished)));
    copyPoint(camera.position, at(tilt));
    camera.pitch = -tilt * TILT_FRACTION;
  }

  /** Moves a point behind the traveller to the right, as far as no wall is in the way. */
  #besideTraveller(eye: Vec3): Vec3 {
    const { control, controller } = this.world;
    const side = sideOf(control.camera.yaw);
    const free = controller.scene.stage.collider.raycast(eye, side, ASIDE_M + WALL_GAP_M) - WALL_GAP_M;
    const aside = clamp(free, 0, ASIDE_M);
    return [eye[0] + side[0] * aside, eye[1], eye[2] + side[2] * aside];
  }

  #heightOver([x, y, z]: Vec3): number {
    const { control, controller } = this.world;
    const { yaw } = control.camera;
    const { collider } = controller.scene.stage;
    const ahead = collider.groundHeight(x + Math.sin(yaw) * AHEAD_M, z + Math.cos(yaw) * AHEAD_M);
    const rise = Math.max(0, (Number.isFinite(ahead) ? ahead : y) - y);
    return MAX_HEIGHT_M * quantise(MAX_HEIGHT_M, Math.min(MAX_HEIGHT_M, HEIGHT_M + rise));
  }

  #sees(target: Vec3, eye: Vec3): boolean {
    const way = [eye[0] - target[0], eye[1] - target[1], eye[2] - target[2]] as const;
    const far = Math.hypot(...way);
    const { collider } = this.world.controller.scene.stage;
    return collider.raycast(target, [way[0] / far, way[1] / far, way[2] / far], far) >= far;
  }

  end(): void {
    if (!this.#body) return;
    this.#body.end();
    this.#body = null;
    this.#figure.release();
    this.world.control.camera.pitch = 0;
  }
}
