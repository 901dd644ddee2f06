/** Turns the player's input into movement, and places the camera. */

import type { PositionHolder } from '../core/floatingOrigin';
import { clamp } from '../core/maths/scalar';
import { facing, type MutableVec3, type Vec3 } from '../core/units';
import { Climber } from '../player/climber';
import { HeadBob } from '../player/headBob';
import type { MotorWish, PlayerMotor } from '../player/playerMotor';
import { Sitter } from '../player/sitter';
import type { Camera } from '../render/types';
import type { Input } from '../systems/input/input';
import { readSetting, watchSetting } from '../systems/settings/settings';

const MAX_PITCH = 1.5;
const FALL_S = 1.2;
/** How far a stick must be pushed to run. */
const RUN_THRESHOLD = 0.96;
/** Height of the camera above the ground after a fall, in metres. */
const LYING_EYE_M = 0.25;

/** Camera shake: seconds of fading in and out, and its speed. */
export interface Shaking {
  readonly fadeIn: number;
  readonly fadeOut: number;
  readonly roughness: number;
}
const DEFAULT_SHAKING: Shaking = { fadeIn: 0, fadeOut: 0.66, roughness: 6 };
/** Fraction of the strength that is left after `fadeOut`. */
const REMAINING_SHAKE = 0.01;

export class PlayerControl implements PositionHolder {
  readonly camera: Camera = { position: [0, 0, 0], yaw: 0, pitch: 0, roll: 0, fieldOfView: 1.2 };
  readonly bob = new HeadBob();
  readonly climber: Climber;
  readonly sitter: Sitter;
  /** Moves the player instead of the keys, for journeys and automatic trials. */
  pilot: ((wish: MotorWish, camera: Camera, seconds: number) => void) | null = null;
  /** Off on a horse that does not gallop. */
  canRun = true;
  /** Metres by which the waves lift a swimmer's eyes, at the end of a time step. */
  waves: (seconds: number) => number = () => 0;
  /** What `waves` returned last. */
  lift = 0;
  /**
   * Metres from the player's eye to the line through the crosshair: in third person, the camera is beside them. Waves
   * lift it above a swimmer's eye.
   */
  readonly aside: MutableVec3 = [0, 0, 0];
  /** Metres of the camera behind the player; 0 is first person. Saves contain it. */
  behind = 0;
  /** The player is paralysed, and can only look around. */
  isHeld = false;
  /** The player asks to run, with the key or the stick, even if they cannot. */
  asksToRun = false;
  /** Toggled by a key. Saves contain it, as a player may save before stealing up to a foe. */
  crouches = false;
  /** Toggled by a key. */
  #running = false;
  #stickRuns = false;
  #fallen: number | null = null;
  /** The setting, without magnification. */
  #fieldOfView = 1.2;
  #magnified = 1;
  #shakeStrength = 0;
  #shakeSeconds = 0;
  #shaking = DEFAULT_SHAKING;
  #shakePhase = 0;
  readonly #wish: MotorWish = {
    x: 0,
    z: 0,
    gait: 'walk',
    crouch: false,
    jump: false,
    rise: 0,
    yaw: 0,
    pitch: 0,
  };
  readonly #undo: (() => void)[];

  constructor(
    readonly body: PlayerMotor,
    private readonly input: Input,
  ) {
    this.climber = new Climber(body);
    this.sitter = new Sitter(body, this.climber);
    body.guide = this.sitter;
    this.#undo = [
      watchSetting('Video', 'FieldOfView', (degrees) => {
        this.#fieldOfView = (degrees * Math.PI) / 180;
        this.magnify(this.#magnified);
      }),
      watchSetting('Video', 'HeadBob', (on) => {
        this.bob.enabled = on;
      }),
      watchSetting('Gameplay', 'EnhancedClimbing', (on) => {
        this.climber.enabled = on;
      }),
    ];
  }

  /** Shows everything `times` as large. The view turns slower by as much. */
  magnify(times: number): void {
    this.#magnified = times;
    this.camera.fieldOfView = 2 * Math.atan(Math.tan(this.#fieldOfView / 2) / times);
  }

  /** The player has died: stops all movement, lets go of walls, and sinks the camera to the ground. */
  fall(): void {
    this.#fallen = 0;
    this.climber.letGo();
  }

  /** Whether the player wants to run, however fast the body is. */
  get wantsToRun(): boolean {
    return this.#wish.gait === 'run';
  }

  /** Progress of the fall, 0 to 1. Null while the player is alive. */
  get fallen(): number | null {
    return this.#fallen;
  }

  /** Shakes the camera. 1 is a hard hit. */
  shake(strength: number, shaking: Shaking = DEFAULT_SHAKING): void {
    if (!this.bob.enabled || strength < this.#shakeStrength) return;
    if (this.#shakeStrength === 0) this.#shakeSeconds = 0;
    this.#shaking = shaking;
    this.#shakeStrength = shaking === DEFAULT_SHAKING ? Math.min(2, strength) : strength;
  }

  get look(): Vec3 {
    const { yaw, pitch } = this.camera;
    const level = Math.cos(pitch);
    return [Math.sin(yaw) * level, Math.sin(pitch), Math.cos(yaw) * level];
  }

  /** Where the line through the crosshair passes the player. What they look at is on it, in the direction of `look`. */
  get aimFrom(): Vec3 {
    const { eye } = this.body;
    return [eye[0] + this.aside[0], eye[1] + this.aside[1], eye[2] + this.aside[2]];
  }

  face(yaw: number): void {
    this.#fallen = null;
    this.sitter.letGo();
    this.camera.yaw = yaw;
    this.camera.pitch = 0;
  }

  /** Reads the input. `move` then moves the body. */
  update(seconds: number): void {
    const { camera, input } = this;
    this.asksToRun = false;
    if (this.#fallen !== null) {
      this.#wish.x = 0;
      this.#wish.z = 0;
      this.#wish.rise = 0;
      this.#wish.jump = false;
      return;
    }
    if (this.pilot) {
      // Otherwise, a player who had kept running would run on after a journey, perhaps into the foes that ended it.
      this.#running = false;
      this.pilot(this.#wish, camera, seconds);
      this.#wish.yaw = camera.yaw;
      this.#wish.pitch = camera.pitch;
      return;
    }
    const turn = input.takeLook(seconds);
    camera.yaw = (camera.yaw + turn.yaw / this.#magnified) % (Math.PI * 2);
    camera.pitch = clamp(camera.pitch + turn.pitch / this.#magnified, -MAX_PITCH, MAX_PITCH);

    const lean = input.move();
    if (input.pressed('autoRun')) this.#running = !this.#running;
    if (lean.y < -0.1 || this.sitter.seatPose()) this.#running = false;
    // In the air and in water, the crouch key leads down instead.
    const floats = !this.body.grounded && (this.body.levitating || this.body.isPlayerSwimming);
    if (input.pressed('crouch')) {
      if (this.climber.hanging) this.climber.letGo();
      else if (!floats) this.crouches = !this.crouches;
    }
    const ahead = this.#running ? Math.max(lean.y, 1) : lean.y;
    const [sin, , cos] = facing(camera.yaw);
    const wish = this.#wish;
    wish.x = sin * ahead + cos * lean.x;
    wish.z = cos * ahead - sin * lean.x;
    const sneaks = input.held('sneak');
    this.asksToRun = !sneaks && this.#runs(lean);
    const runs = this.canRun && (this.asksToRun || this.#running);
    wish.gait = sneaks ? 'sneak' : runs ? 'run' : 'walk';
    // Riders sit upright, whatever they did before. The eyes of a crouching swimmer would be under water.
    wish.crouch = this.crouches && this.body.saddle === 0 && !this.body.isPlayerSwimming;
    wish.jump = input.pressed('jump');
    const floatsBy = (action: 'floatUp' | 'floatDown') => !input.movesPiece && input.held(action);
    wish.rise =
      Number(input.held('jump') || floatsBy('floatUp')) -
      Number(input.held('crouch') || floatsBy('floatDown'));
    wish.yaw = camera.yaw;
    wish.pitch = camera.pitch;
    // Jumping while crouched stands up first.
    if (wish.jump && this.crouches && !this.climber.hanging) {
      this.crouches = false;
      wish.jump = false;
    }
    if (!this.isHeld) return;
    wish.x = 0;
    wish.z = 0;
    wish.rise = 0;
    wish.jump = false;
  }

  /** Running: with keys while held, with a pad as the player has set it, with a finger by pushing the stick fully. */
  #runs({ x, y }: { readonly x: number; readonly y: number }): boolean {
    const { input } = this;
    const isTouch = input.device === 'touch';
    const how = input.device === 'pad' ? readSetting('Pad', 'StickRun') : isTouch ? 'auto' : 'hold';
    if (how === 'auto') return input.held('run') || Math.hypot(x, y) > RUN_THRESHOLD;
    if (how === 'hold') return input.held('run');
    if (input.pressed('run')) this.#stickRuns = !this.#stickRuns;
    return this.#stickRuns;
  }

  /** Moves the body and places the camera at its eyes. */
  move(seconds: number): void {
    const { body, bob, camera } = this;
    body.advance(seconds, this.#wish);
    const speed = body.grounded ? Math.hypot(body.velocity[0], body.velocity[2]) : 0;
    bob.update(seconds, speed);
    const [sin, , cos] = facing(camera.yaw);
    this.lift = this.waves(seconds);
    camera.position[0] = body.eye[0] + cos * bob.right;
    camera.position[1] = body.eye[1] + bob.up + this.lift;
    camera.position[2] = body.eye[2] - sin * bob.right;
    const { fadeIn, fadeOut, roughness } = this.#shaking;
    this.#shakeSeconds += seconds;
    if (this.#shakeSeconds >= fadeIn)
      this.#shakeStrength *= REMAINING_SHAKE ** (seconds / Math.max(fadeOut, 0.01));
    if (this.#shakeStrength < 0.01) this.#shakeStrength = 0;
    const strength = this.#shakeStrength * Math.min(1, fadeIn > 0 ? this.#shakeSeconds / fadeIn : 1);
    this.#shakePhase += seconds * roughness * 7.7;
    camera.roll = Math.sin(this.#shakePhase) * strength * 0.022;
    camera.position[1] += Math.sin(this.#shakePhase * 1.3) * strength * 0.025;
    if (this.#fallen === null) return;
    this.#fallen = Math.min(1, this.#fallen + seconds / FALL_S);
    const sunk = this.#fallen * this.#fallen;
    camera.position[1] += (body.pos[1] + LYING_EYE_M - camera.position[1]) * sunk;
    camera.roll += sunk * 1.15;
  }

  /** The body is registered with the floating origin separately. */
  offsetOrigin(dx: number, dz: number): void {
    this.camera.position[0] += dx;
    this.camera.position[2] += dz;
  }

  close(): void {
    for (const undo of this.#undo) undo();
  }
}
