/**
 * The player's body in a scene: walks, runs, jumps, falls and swims, with collisions. Moves in fixed steps; rendered
 * positions are interpolated between the last two.
 */

import { Emitter } from '../core/emitter';
import type { PositionHolder } from '../core/floatingOrigin';
import { copyPoint, shiftPoint } from '../core/maths/points';
import { clamp, lengthOf, mix } from '../core/maths/scalar';
import type { MutableVec3, Vec3 } from '../core/units';
import { BodySpace, type NearbyTriangles } from '../physics/bodySpace';
import type { ColliderQueries } from '../physics/collider';
import * as size from './bodySizes';
import { GlidingEye } from './glidingEye';
import { bendUnder, HEAD_DIP_DROP, headDip } from './headDip';

export const MOTOR_STEP = 1 / 60;
/** Longer frames are shortened, so that the player does not keep running after the computer slept. */
const MAX_FRAME_S = 0.25;
/** Seconds before landing, or after leaving an edge, for which a jump still works. */
const JUMP_GRACE_S = 0.12;
/** Longer movements are split, so that the body cannot pass through a wall. */
const MAX_MOVE_M = 0.16;

const DOWN: Vec3 = [0, -1, 0];
/** Metres per step by which a person in the way pushes the player aside. */
const SQUEEZE_M = 0.02;

/** Fraction of the difference to the wished speed that one step covers. */
const gripOf = (
  { going, idle }: { readonly going: number; readonly idle: number },
  isGoing = true,
  heft = 1,
): number => 1 - Math.exp((-(isGoing ? going : idle) / heft) * MOTOR_STEP);

export type BodyCollider = ColliderQueries & NearbyTriangles;

/** The player's input for this frame. */
export interface MotorWish {
  /** Horizontal direction, east and north, with a length of at most 1. */
  x: number;
  z: number;
  gait: 'walk' | 'run' | 'sneak';
  crouch: boolean;
  /** Set when the key is pressed; the motor resets it after use. */
  jump: boolean;
  /** In water: from -1 (down) to 1 (up). */
  rise: number;
  /** View direction, which hands and swimming follow. */
  yaw: number;
  pitch: number;
}

/** Moves the body instead of walking: a ledge, a ladder or a seat. */
export interface BodyGuide {
  /** Shifts all stored positions when the body is carried or the origin moves. */
  shift(dx: number, dy: number, dz: number): void;
  /** Returns true if it moved the body in this step, and 'seated' if the body still rests on the ground below it. */
  guide(seconds: number, wish: MotorWish, jump: boolean): boolean | 'seated';
  /** The body was put elsewhere, where the ledge or seat is out of reach. */
  letGo(): void;
}

/** A person who blocks the way but can be pushed past. */
export interface SoftBody {
  readonly feet: Vec3;
  readonly radius: number;
  readonly height: number;
  readonly dead: boolean;
}

export interface Landing {
  /** Metres from the highest point of the fall to the ground. */
  readonly fallen: number;
  readonly intoWater: boolean;
}

/**
 * Height with which a body collides. Buildings are made for people of normal height, so that somewhat taller ones only
 * see from higher up.
 */
const collides = (height: number): number =>
  height <= size.TALL ? Math.min(height, size.STAND_HEIGHT) : height;

const wasTried = (seconds: number): boolean => seconds > size.PINNED.seconds;
const wasTriedTwice = (seconds: number): boolean => seconds > size.PINNED.seconds * 2;

export class PlayerMotor implements PositionHolder {
  /** Position between the feet. */
  readonly pos: MutableVec3 = [0, 0, 0];
  readonly velocity: MutableVec3 = [0, 0, 0];
  readonly eye: MutableVec3 = [0, 0, 0];
  /** Interpolated position of the feet for rendering, like the eye. */
  readonly shown: MutableVec3 = [0, 0, 0];
  /** Height of a rider above the position on foot, in metres. */
  saddle = 0;
  height = size.STAND_HEIGHT;
  standCapsule = size.STAND_HEIGHT;
  /** How much an obstacle ahead reduces the standing height. */
  standingHeightAdjustment = 0;
  readonly radius = size.RADIUS;
  crouching = false;
  grounded = false;
  isPlayerSwimming = false;
  /** Water carries the feet like ground. */
  walksOnWater = false;
  collider: BodyCollider;
  /** Key of the object under the feet, also during a jump and below a levitating body; null for bare ground. */
  groundKey: string | null = null;
  /** Factor on the speed, by attributes, skill and load. */
  pace = 1;
  jumpPower = 1;
  /** Factor on the time to accelerate, turn and stop. */
  heft = 1;
  /** Weightless: jump and `rise` move the body up and down. */
  levitating = false;
  guide: BodyGuide | null = null;
  /** People near enough to collide with. Filled by the code that moves the body. */
  readonly others: SoftBody[] = [];
  /** Height of the water's surface at a point, or null. */
  waterAt: (x: number, z: number) => number | null = () => null;

  readonly landed = new Emitter<[Landing]>();
  readonly jumped = new Emitter();

  readonly #space = new BodySpace();
  /** For queries during a step. */
  readonly #feeling = new BodySpace();
  readonly #before: MutableVec3 = [0, 0, 0];
  /** Last position with firm ground, to which a stuck body is moved back. */
  readonly #safe: MutableVec3 = [0, 0, 0];
  /** Centre of the area that the body has not left, and the seconds that it has tried each of four directions there. */
  readonly #pinnedAt: MutableVec3 = [0, 0, 0];
  readonly #tried: [number, number, number, number] = [0, 0, 0, 0];
  readonly #aside: [x: number, z: number] = [0, 0];
  #left = 0;
  #highest = 0;
  #sinceGround = 0;
  #sinceJumpWish = Infinity;
  #wedged = 0;
  readonly #gliding = new GlidingEye();
  #eyeAboveBefore = this.#gliding.above;

  constructor(collider: BodyCollider) {
    this.collider = collider;
  }

  get feet(): Vec3 {
    return this.pos;
  }

  /** Puts the body at rest at a position. */
  place(position: Vec3): void {
    this.guide?.letGo();
    for (const point of [this.pos, this.#before, this.#safe]) copyPoint(point, position);
    this.velocity.fill(0);
    this.#highest = position[1];
    this.#left = 0;
    this.#wedged = 0;
    this.grounded = false;
    this.groundKey = null;
    this.#settle();
    this.#gliding.rest(this.height);
    this.#setEye(1);
  }

  offsetOrigin(dx: number, dz: number): void {
    this.carry(dx, 0, dz);
  }

  /** Moves the body with the lift or platform on which it stands. */
  carry(dx: number, dy: number, dz: number): void {
    for (const point of [this.pos, this.#before, this.#safe, this.#pinnedAt, this.eye, this.shown])
      shiftPoint(point, dx, dy, dz);
    this.#highest += dy;
    this.guide?.shift(dx, dy, dz);
  }

  get #bodyHeight(): number {
    return collides(this.height);
  }

  /** Whether the body overlaps the object with this key, such as a closing door. */
  meets(key: string): boolean {
    this.#feelAround(this.pos, this.height);
    return !this.#feeling.fits(this.pos, 0.05, this.#bodyHeight, this.radius, key);
  }

  /** Whether a body of this height has room at a position. */
  hasRoom(at: Vec3, height: number): boolean {
    this.#feelAround(at, height);
    return this.#feeling.fits(at, 0.04, height, this.radius * 0.95);
  }

  #feelAround([x, y, z]: Vec3, height: number): void {
    const side = this.radius + 0.1;
    this.#feeling.gather(this.collider, x - side, y, z - side, x + side, y + height, z + side);
  }

  /** Runs all steps that are due, then interpolates the eye's position. */
  advance(seconds: number, wish: MotorWish): void {
    if (wish.jump) {
      this.#sinceJumpWish = 0;
      wish.jump = false;
    }
    this.#left = Math.min(this.#left + seconds, MAX_FRAME_S);
    while (this.#left >= MOTOR_STEP) {
      this.#left -= MOTOR_STEP;
      this.step(wish);
    }
    this.#setEye(this.#left / MOTOR_STEP);
  }

  #setEye(share: number): void {
    this.eye[0] = mix(this.#before[0], this.pos[0], share);
    this.eye[1] = mix(this.#before[1] + this.#eyeAboveBefore, this.pos[1] + this.#eyeAbove, share);
    this.eye[2] = mix(this.#before[2], this.pos[2], share);
    for (const axis of [0, 1, 2] as const) this.shown[axis] = mix(this.#before[axis], this.pos[axis], share);
  }

  get #eyeAbove(): number {
    return this.#gliding.above + this.saddle;
  }

  /** One step of the simulation. */
  step(wish: MotorWish): void {
    const { pos, velocity } = this;
    const stood = this.grounded;
    this.#eyeAboveBefore = this.#eyeAbove;
    copyPoint(this.#before, pos);
    this.#sinceJumpWish += MOTOR_STEP;
    this.#sinceGround = this.grounded ? 0 : this.#sinceGround + MOTOR_STEP;

    const speed = lengthOf(lengthOf(velocity[0], velocity[1]), velocity[2]) * MOTOR_STEP + 0.1;
    const side = this.radius + speed + 0.2;
    this.#space.gather(
      this.collider,
      pos[0] - side,
      pos[1] - size.FOLLOW_DOWN - speed - 0.1,
      pos[2] - side,
      pos[0] + side,
      pos[1] + Math.max(this.standCapsule, size.STAND_HEIGHT) + size.STEP + speed,
      pos[2] + side,
    );
    this.#chooseHeight(wish);
    const guided = this.guide?.guide(MOTOR_STEP, wish, this.#sinceJumpWish < JUMP_GRACE_S);
    if (guided) {
      this.#sinceJumpWish = Infinity;
      this.grounded = guided === 'seated';
      if (!this.grounded) this.groundKey = null;
      this.isPlayerSwimming = false;
      this.#highest = pos[1];
      this.#gliding.follow(pos[1] - this.#before[1], false, this.height, MOTOR_STEP);
      return;
    }

    const water = this.waterAt(pos[0], pos[2]);
    const depth = water === null ? 0 : water - pos[1];
    const swam = this.isPlayerSwimming;
    // The tolerance stops the body from switching at every wave.
    const borne = this.walksOnWater && depth < size.WATER_WALK_DEPTH;
    this.isPlayerSwimming = !borne && depth > size.SWIM_DEPTH - (swam ? 0.15 : 0);
    if (this.isPlayerSwimming && !swam) {
      if (!this.grounded) this.#land(true);
      this.grounded = false;
    }

    if (this.isPlayerSwimming) this.#swim(wish, depth);
    else if (this.levitating) this.#hover(wish);
    else this.#walkOrFall(wish);
    if (borne && water !== null) this.#standOnWater(water);
    this.#gliding.follow(pos[1] - this.#before[1], stood && this.grounded, this.height, MOTOR_STEP);
  }

  /** Raises the body until the feet are on the water. */
  #standOnWater(surface: number): void {
    const depth = surface - this.pos[1];
    if (depth < 0 || this.velocity[1] > 0) return;
    if (!this.grounded) {
      this.#land(true);
      this.groundKey = null;
    }
    this.pos[1] += Math.min(depth, size.WATER_WALK_RISE_SPEED * MOTOR_STEP);
    this.grounded = true;
  }

  #chooseHeight(wish: MotorWish): void {
    if (!this.crouching && !wish.crouch && this.grounded) {
      const length = lengthOf(wish.x, wish.z);
      if (length > 0.1) headDip(this, wish.x / length, wish.z / length);
    }
    if (this.standCapsule > size.TALL) bendUnder(this, wish);
    const upright = this.standCapsule - this.standingHeightAdjustment;
    // Under a low ceiling the head stays bent.
    const wanted =
      wish.crouch || this.#isPinned(wish)
        ? [size.CROUCH_HEIGHT]
        : [upright, this.standCapsule - HEAD_DIP_DROP];
    this.height = wanted.find((height) => height <= this.height || this.#mayRise(height)) ?? this.height;
    this.crouching = this.height < Math.min(this.standCapsule, size.STAND_HEIGHT) - 0.4;
  }

  /**
   * Whether the body is stuck between obstacles: the player has tried all directions and it is still there. It may have
   * come in with a bent head, so crouching can free it.
   */
  #isPinned({ x, z }: MotorWish): boolean {
    const [fromX, , fromZ] = this.#pinnedAt;
    // If ducking does not help either, the body stands up again: through narrow gaps it needs its speed.
    if (
      lengthOf(this.pos[0] - fromX, this.pos[2] - fromZ) > size.PINNED.within ||
      this.#tried.every(wasTriedTwice)
    ) {
      copyPoint(this.#pinnedAt, this.pos);
      this.#tried.fill(0);
    }
    if (lengthOf(x, z) > 0.3) {
      const way = (x > 0 ? 1 : 0) + (z > 0 ? 2 : 0);
      // Short steps back and forth do not count: they also keep a body in its place on open ground.
      for (let other = 0; other < this.#tried.length; other++)
        if (other !== way && !wasTried(this.#tried[other]!)) this.#tried[other] = 0;
      this.#tried[way]! += MOTOR_STEP;
    }
    return this.#tried.every(wasTried) && this.saddle === 0 && !this.isPlayerSwimming;
  }

  #mayRise(height: number): boolean {
    return this.#space.mayRise(this.pos, size.STEP, collides(height), this.radius * 0.95);
  }

  #walkOrFall(wish: MotorWish): void {
    const { velocity } = this;
    const length = lengthOf(wish.x, wish.z);
    const top = this.#topSpeed(wish) * length;
    const wishX = length > 0 ? (wish.x / length) * top : 0;
    const wishZ = length > 0 ? (wish.z / length) * top : 0;
    const share = gripOf(this.grounded ? size.GRIP.ground : size.GRIP.air, length > 0, this.heft);
    velocity[0] += (wishX - velocity[0]) * share;
    velocity[2] += (wishZ - velocity[2]) * share;

    const mayJump = this.grounded || this.#sinceGround < JUMP_GRACE_S || this.#wedged > size.WEDGED.mayJump;
    if (this.#sinceJumpWish < JUMP_GRACE_S && mayJump && velocity[1] <= 0.5) {
      this.#sinceJumpWish = Infinity;
      this.#sinceGround = Infinity;
      velocity[1] = size.JUMP_SPEED * Math.sqrt(this.jumpPower);
      this.grounded = false;
      this.#highest = this.pos[1];
      this.jumped.emit();
    }
    if (this.grounded) this.#walk();
    else this.#fall();
  }

  #topSpeed(wish: MotorWish): number {
    if (this.crouching) return size.CROUCH_SPEED * this.pace;
    const speed = { walk: size.WALK_SPEED, run: size.RUN_SPEED, sneak: size.SNEAK_SPEED }[wish.gait];
    return speed * this.pace;
  }

  #walk(): void {
    const { pos, velocity } = this;
    velocity[1] = 0;
    const aside = this.#giveWay();
    const dx = velocity[0] * MOTOR_STEP + aside[0];
    const dz = velocity[2] * MOTOR_STEP + aside[1];
    const moves = Math.max(1, Math.ceil(lengthOf(dx, dz) / MAX_MOVE_M));
    for (let move = 0; move < moves; move++) {
      const [x, y, z] = pos;
      pos[0] += dx / moves;
      pos[2] += dz / moves;
      const fitted = this.#space.pushOut(pos, size.STEP, this.#bodyHeight, this.radius, true, this.#before);
      this.#loseSpeedIntoContacts();
      if (!fitted || this.#space.cuts(x, y + size.STEP + 0.2, z, pos[0], y + size.STEP + 0.2, pos[2])) {
        this.#stopAt(x, y, z);
        return;
      }
      if (!this.#sink(size.STEP, size.FOLLOW_DOWN)) {
        this.grounded = false;
        this.#highest = pos[1];
        return;
      }
      const climbed = this.#space.footing.y - y;
      pos[1] = this.#space.footing.y;
      this.groundKey = this.#space.footing.key;
      // There is no headroom on the step, or no room for the body beside it.
      if (climbed !== 0 && !this.#space.pushOut(pos, size.STEP, this.#bodyHeight, this.radius, true)) {
        this.#stopAt(x, y, z);
        return;
      }
    }
    copyPoint(this.#safe, pos);
  }

  /** Pushes the player aside, as people cannot be walked through. */
  #giveWay(): readonly [x: number, z: number] {
    const { pos, velocity } = this;
    const aside = this.#aside;
    aside[0] = 0;
    aside[1] = 0;
    for (const { feet, radius, height, dead } of this.others) {
      if (dead || Math.abs(feet[1] - pos[1]) > height) continue;
      const dx = pos[0] - feet[0];
      const dz = pos[2] - feet[2];
      const away = Math.sqrt(dx * dx + dz * dz);
      const overlap = radius + this.radius - away;
      if (overlap <= 0 || away < 0.001) continue;
      const into = Math.min(0, (velocity[0] * dx + velocity[2] * dz) / away);
      velocity[0] -= (dx / away) * into;
      velocity[2] -= (dz / away) * into;
      aside[0] += (dx / away) * Math.min(overlap, SQUEEZE_M);
      aside[1] += (dz / away) * Math.min(overlap, SQUEEZE_M);
    }
    return aside;
  }

  /** Finds ground from `above` the feet to `below` them. */
  #sink(above: number, below: number): boolean {
    const [x, y, z] = this.pos;
    return this.#space.sink(x, z, y + above, y - below, this.radius * 0.85, size.WALKABLE);
  }

  #stopAt(x: number, y: number, z: number): void {
    this.pos[0] = x;
    this.pos[1] = y;
    this.pos[2] = z;
    this.velocity[0] = 0;
    this.velocity[2] = 0;
  }

  #loseSpeedIntoContacts(): void {
    const v = this.velocity;
    for (let i = 0; i < this.#space.contactCount; i++) {
      const n = this.#space.contacts[i]!;
      const into = v[0] * n.x + v[1] * n.y + v[2] * n.z;
      if (into >= 0) continue;
      v[0] -= n.x * into;
      v[1] -= n.y * into;
      v[2] -= n.z * into;
    }
  }

  #fall(): void {
    const { pos, velocity } = this;
    velocity[1] = Math.max(velocity[1] - size.GRAVITY * MOTOR_STEP, -size.MAX_FALL_SPEED);
    const [startX, startY, startZ] = pos;
    const moves = this.#moveFreely();
    this.#highest = Math.max(this.#highest, pos[1]);

    if (velocity[1] <= 0.1 && this.#sink(moves > 1 ? 0.3 : 0.2, 0.02)) {
      pos[1] = this.#space.footing.y;
      this.groundKey = this.#space.footing.key;
      this.#land(false);
      return;
    }
    // Between two steep surfaces the body hangs without ground.
    const moved = Math.hypot(pos[0] - startX, pos[1] - startY, pos[2] - startZ);
    this.#wedged = moved < size.WEDGED.moves && velocity[1] <= 0 ? this.#wedged + MOTOR_STEP : 0;
    if (this.#wedged > 0) {
      velocity[1] = 0;
      this.#highest = pos[1];
    }
    if (this.#wedged > size.WEDGED.givesUp) this.place([...this.#safe]);
  }

  /** Moves by the current speed and slides along obstacles. Returns the number of moves. */
  #moveFreely(): number {
    const { pos, velocity } = this;
    const way = Math.hypot(velocity[0], velocity[1], velocity[2]) * MOTOR_STEP;
    const moves = Math.max(1, Math.ceil(way / MAX_MOVE_M));
    for (let move = 0; move < moves; move++) {
      const [x, y, z] = pos;
      const middle = this.height / 2;
      for (const axis of [0, 1, 2] as const) pos[axis] += (velocity[axis] * MOTOR_STEP) / moves;
      const fitted = this.#space.pushOut(pos, 0, this.#bodyHeight, this.radius, false);
      this.#loseSpeedIntoContacts();
      if (!fitted || this.#space.cuts(x, y + middle, z, pos[0], pos[1] + middle, pos[2])) {
        pos[0] = x;
        pos[1] = y;
        pos[2] = z;
        velocity.fill(0);
        break;
      }
    }
    return moves;
  }

  #land(intoWater: boolean): void {
    const fallen = Math.max(0, this.#highest - this.pos[1]);
    this.grounded = !intoWater;
    this.velocity[1] = 0;
    this.#highest = this.pos[1];
    this.#wedged = 0;
    if (fallen > 0.25) this.landed.emit({ fallen, intoWater });
  }

  #swim(wish: MotorWish, depth: number): void {
    const { velocity } = this;
    const forwards = Math.hypot(wish.x, wish.z);
    const speed = size.SWIM_SPEED * this.pace * (wish.gait === 'run' ? size.SWIM.hurry : 1);
    const level = Math.cos(wish.pitch);
    // The player dives only when clearly looking up or down, and otherwise stays at the surface.
    const dive = Math.abs(wish.pitch) > size.SWIM.divesFrom ? Math.sin(wish.pitch) * forwards : 0;
    const up = clamp(wish.rise + (this.#sinceJumpWish < size.SWIM.kick ? 1 : 0), -1, 1);
    const stroke = (dive + up) * speed;
    // Those who carry too much cannot swim: they drift up like those who do not try.
    const idle = stroke === 0;
    const floating = clamp((depth - size.FLOAT_DEPTH) * size.SWIM.buoyancy, -size.SWIM.bobs, size.SWIM.bobs);
    let wishY = idle
      ? Math.min(floating, depth < size.FLOAT_DEPTH + size.SWIM.shallow ? floating : size.SWIM.drifts)
      : stroke;
    // Swimming cannot lift the body out of the water, but levitation can.
    if (wishY > 0 && depth < size.FLOAT_DEPTH && !(this.levitating && up > 0)) wishY = floating;
    const share = gripOf(size.GRIP.water);
    velocity[0] += (wish.x * speed * level - velocity[0]) * share;
    velocity[1] += (wishY - velocity[1]) * share;
    velocity[2] += (wish.z * speed * level - velocity[2]) * share;
    this.#moveFreely();
    this.#highest = this.pos[1];
    // A rising shore or a step under water carries the feet.
    if (this.#sink(size.STEP, 0)) {
      this.pos[1] = Math.max(this.pos[1], this.#space.footing.y);
      this.groundKey = this.#space.footing.key;
      this.grounded = depth < size.SWIM_DEPTH;
    } else {
      this.grounded = false;
      this.groundKey = null;
    }
  }

  #hover(wish: MotorWish): void {
    const { velocity } = this;
    const speed = this.#topSpeed(wish);
    const share = gripOf(size.GRIP.weightless);
    const up = clamp(wish.rise + Math.sin(wish.pitch) * Math.hypot(wish.x, wish.z), -1, 1);
    velocity[0] += (wish.x * speed - velocity[0]) * share;
    velocity[1] += (up * speed - velocity[1]) * share;
    velocity[2] += (wish.z * speed - velocity[2]) * share;
    this.#moveFreely();
    this.#highest = this.pos[1];
    this.grounded = this.#sink(size.STEP, 0.02);
    if (this.grounded) {
      this.pos[1] = Math.max(this.pos[1], this.#space.footing.y);
      this.groundKey = this.#space.footing.key;
    } else this.groundKey = this.collider.raycastHit(this.pos, DOWN, size.HOVER_REACH).key;
  }

  /** Finds the ground under a body that was just placed. */
  #settle(): void {
    const { pos } = this;
    const reach = this.radius + 0.2;
    this.#space.gather(
      this.collider,
      pos[0] - reach,
      pos[1] - 1,
      pos[2] - reach,
      pos[0] + reach,
      pos[1] + 2.5,
      pos[2] + reach,
    );
    const [x, y, z] = pos;
    if (!this.#space.pushOut(pos, size.STEP, this.#bodyHeight, this.radius, true)) {
      this.#stopAt(x, y, z);
      this.#space.pushOut(pos, size.STEP, size.CROUCH_HEIGHT, this.radius, true);
      // In a low passage the body stays down until there is room.
      if (!this.#mayRise(this.height)) this.height = size.CROUCH_HEIGHT;
    }
    // Furniture must not push the body through the wall behind it.
    if (this.#space.cuts(x, y + 1, z, pos[0], y + 1, pos[2])) this.#stopAt(x, y, z);
    if (!this.#sink(size.STEP, 0.9)) return;
    pos[1] = this.#space.footing.y;
    this.groundKey = this.#space.footing.key;
    this.grounded = true;
    this.#highest = pos[1];
    for (const point of [this.#before, this.#safe]) copyPoint(point, pos);
  }
}
