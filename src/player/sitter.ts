/** Keeps the body on a seat until the player wants to move on. */

import type { MutableVec3, Vec3 } from '../core/units';
import type { Climber } from './climber';
import type { BodyGuide, MotorWish, PlayerMotor } from './playerMotor';

export interface Seat {
  /** On the floor in front of the seat. */
  readonly feet: Vec3;
  readonly yaw: number;
  /** Height of the seat in metres. */
  readonly top: number;
}

/** Pose of a sitting player, for showing them to others. */
export interface SeatPose {
  readonly feet: Vec3;
  readonly yaw: number;
  /** Height of the top of the head above the floor, in metres. */
  readonly st: number;
}

/** Height of the top of the head above the seat. */
const ABOVE_SEAT_M = 0.92;
const GLIDE = 9;
/** Seconds for which movement keys are ignored, as they may still be pressed from walking here. */
const IGNORE_KEYS_S = 0.5;

export class Sitter implements BodyGuide {
  #pose: SeatPose | null = null;
  readonly #feet: MutableVec3 = [0, 0, 0];
  /** Where to stand up: there may be no room in front of the seat. */
  readonly #from: MutableVec3 = [0, 0, 0];
  #seconds = 0;

  constructor(
    private readonly body: PlayerMotor,
    private readonly climber: Climber,
  ) {}

  /** Null if the player is not sitting. */
  seatPose(): SeatPose | null {
    return this.#pose;
  }

  /** The position of the feet, or where a sitting or climbing player will stand. On a seat there is no room. */
  get standingPlace(): Vec3 {
    return this.#pose ? this.#from : (this.climber.landing ?? this.body.pos);
  }

  sit({ feet, yaw, top }: Seat): void {
    if (!this.#pose) copy(this.#from, this.body.pos);
    copy(this.#feet, feet);
    this.#pose = { feet: this.#feet, yaw, st: top + ABOVE_SEAT_M };
    this.#seconds = 0;
  }

  standUp(): void {
    if (!this.#pose) return;
    this.#pose = null;
    this.body.place(this.#from);
  }

  letGo(): void {
    this.#pose = null;
    this.climber.letGo();
  }

  guide(seconds: number, wish: MotorWish, jump: boolean): boolean | 'seated' {
    const { body } = this;
    if (!this.#pose) return this.climber.guide(seconds, wish, jump);
    this.#seconds += seconds;
    if (this.#seconds > IGNORE_KEYS_S && (jump || Math.hypot(wish.x, wish.z) > 0.3)) {
      this.standUp();
      return 'seated';
    }
    const share = 1 - Math.exp(-GLIDE * seconds);
    for (const axis of [0, 1, 2] as const) body.pos[axis] += (this.#feet[axis] - body.pos[axis]) * share;
    body.velocity.fill(0);
    body.height = this.#pose.st;
    // Without room to stand, as beside a table, the body counts as crouching. A seated player does not sneak.
    body.crouching = false;
    return 'seated';
  }

  shift(dx: number, dy: number, dz: number): void {
    for (const point of [this.#feet, this.#from]) {
      point[0] += dx;
      point[1] += dy;
      point[2] += dz;
    }
    this.climber.shift(dx, dy, dz);
  }
}

function copy(to: MutableVec3, [x, y, z]: Vec3): void {
  to[0] = x;
  to[1] = y;
  to[2] = z;
}
