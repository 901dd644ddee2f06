/** Moves a foe's body with collisions: walking, flying or swimming. */

import type { MutableVec3 } from '../../core/units';
import { BodySpace } from '../../physics/bodySpace';
import type { Battlefield } from '../battlefield';

/** Minimum distance of a flying foe to the ground, and the speed at which it rises to keep it. */
export const FLYER_FLOOR_CLEARANCE = 0.7;
export const FLYER_FLOOR_LIFT = 2.2;
/** Metres that a swimming foe stays below the surface. */
export const WATER_HEAD_MARGIN = 0.15;
/** Fraction of the body that stays under water while it is at the surface. */
const BREACHING = 0.45;

/** Maximum height of a step. */
export const MAX_STEP_HEIGHT = 0.45;
const FOLLOW_DOWN = 0.5;
const WALKABLE = 0.6;
const GRAVITY = 17;
const MAX_FALL_SPEED = 40;
/** Maximum distance per collision test, so that a body cannot pass through a wall. */
const MAX_MOVE_M = 0.22;

export interface MovedBody {
  readonly feet: MutableVec3;
  readonly radius: number;
  readonly flies: boolean;
  readonly swims: boolean;
  readonly controllerHeight: number;
  /** A swimming foe that attacks comes to the surface, so that it can be seen. */
  readonly breaches: boolean;
  velX: number;
  velY: number;
  velZ: number;
  isGrounded: boolean;
  /** Key of the moving object that it stands on and moves with. */
  groundKey: string | null;
  collidedSides: boolean;
}

/** Shared by all foes, because they move one after the other. */
const space = new BodySpace();

/** Removes the part of the velocity that points into touched surfaces. */
function slide(body: MovedBody): void {
  for (let i = 0; i < space.contactCount; i++) {
    const { x, y, z } = space.contacts[i]!;
    if (Math.abs(y) < 0.5) body.collidedSides = true;
    const into = body.velX * x + body.velY * y + body.velZ * z;
    if (into >= 0) continue;
    body.velX -= x * into;
    body.velY -= y * into;
    body.velZ -= z * into;
  }
}

/** Moves the body by its velocity for one step. */
export function moveBody(body: MovedBody, seconds: number, field: Battlefield): void {
  const { feet, radius } = body;
  body.collidedSides = false;
  const floats = body.flies || body.swims;
  const atRest = body.velX === 0 && body.velZ === 0 && (floats ? body.velY === 0 : body.isGrounded);
  if (atRest) return;
  const wayX = body.velX * seconds;
  const wayZ = body.velZ * seconds;
  const flat = Math.hypot(wayX, wayZ);
  const fall = Math.abs(body.velY * seconds) + GRAVITY * seconds * seconds;
  const side = radius + flat + 0.2;
  const top = Math.max(body.controllerHeight, MAX_STEP_HEIGHT + radius * 2);
  space.gather(
    field.collider,
    feet[0] - side,
    feet[1] - FOLLOW_DOWN - fall - (floats ? FLYER_FLOOR_CLEARANCE : 0.1),
    feet[2] - side,
    feet[0] + side,
    feet[1] + top + MAX_STEP_HEIGHT + fall,
    feet[2] + side,
  );
  // Ways lead close around door posts, where the leaf of an open door would hold a foe for good.
  space.leaveOut(field.isOpenDoor);
  const moves = Math.max(1, Math.ceil(Math.max(flat, floats ? fall : 0) / MAX_MOVE_M));
  if (floats) {
    float(body, seconds, moves, top, field);
    return;
  }
  if (body.isGrounded) walk(body, wayX / moves, wayZ / moves, moves, top);
  else drop(body, seconds, moves, top);
}

function walk(body: MovedBody, dx: number, dz: number, moves: number, top: number): void {
  const { feet, radius } = body;
  body.velY = 0;
  for (let move = 0; move < moves; move++) {
    const [x, y, z] = feet;
    feet[0] += dx;
    feet[2] += dz;
    const fits = space.pushOut(feet, MAX_STEP_HEIGHT, top, radius, true);
    slide(body);
    const knee = y + MAX_STEP_HEIGHT + 0.1;
    if (!fits || space.cuts(x, knee, z, feet[0], knee, feet[2])) {
      feet[0] = x;
      feet[1] = y;
      feet[2] = z;
      body.velX = 0;
      body.velZ = 0;
      body.collidedSides = true;
      return;
    }
    if (!space.sink(feet[0], feet[2], y + MAX_STEP_HEIGHT, y - FOLLOW_DOWN, radius * 0.8, WALKABLE)) {
      body.isGrounded = false;
      body.groundKey = null;
      return;
    }
    feet[1] = space.footing.y;
    body.groundKey = space.footing.key;
  }
}

/** Falls or leaps. Small steps, because a leap is fast enough to pass a thin wall. */
function drop(body: MovedBody, seconds: number, moves: number, top: number): void {
  const { feet, radius } = body;
  const step = seconds / moves;
  body.velY = Math.max(body.velY - GRAVITY * seconds, -MAX_FALL_SPEED);
  for (let move = 0; move < moves; move++) {
    const [x, y, z] = feet;
    feet[0] += body.velX * step;
    feet[2] += body.velZ * step;
    space.pushOut(feet, MAX_STEP_HEIGHT, top, radius, true);
    slide(body);
    const knee = y + MAX_STEP_HEIGHT + 0.1;
    if (space.cuts(x, knee, z, feet[0], knee + Math.max(0, body.velY * step), feet[2])) {
      feet[0] = x;
      feet[2] = z;
      body.velX = 0;
      body.velZ = 0;
      body.velY = Math.min(0, body.velY);
    }
    const after = y + body.velY * step;
    const lowest = Math.min(y, after) - 0.02;
    if (body.velY <= 0 && space.sink(feet[0], feet[2], y + MAX_STEP_HEIGHT, lowest, radius * 0.8, WALKABLE)) {
      feet[1] = space.footing.y;
      body.velY = 0;
      body.isGrounded = true;
      body.groundKey = space.footing.key;
      walk(body, body.velX * step, body.velZ * step, moves - move - 1, top);
      return;
    }
    feet[1] = after;
  }
}

function float(body: MovedBody, seconds: number, moves: number, top: number, field: Battlefield): void {
  const { feet, radius } = body;
  const height = Math.min(top, Math.max(body.controllerHeight, radius * 2));
  for (let move = 0; move < moves; move++) {
    const [x, y, z] = feet;
    feet[0] += (body.velX * seconds) / moves;
    feet[1] += (body.velY * seconds) / moves;
    feet[2] += (body.velZ * seconds) / moves;
    const fits = space.pushOut(feet, 0, height, radius, false);
    slide(body);
    const middle = height / 2;
    if (!fits || space.cuts(x, y + middle, z, feet[0], feet[1] + middle, feet[2])) {
      feet[0] = x;
      feet[1] = y;
      feet[2] = z;
      body.velX = body.velY = body.velZ = 0;
      body.collidedSides = true;
      return;
    }
  }
  body.isGrounded = false;
  if (body.flies) {
    const floor = feet[1] - FLYER_FLOOR_CLEARANCE;
    if (space.sink(feet[0], feet[2], feet[1] + 0.3, floor, radius * 0.8, 0)) {
      feet[1] = Math.min(feet[1] + FLYER_FLOOR_LIFT * seconds, space.footing.y + FLYER_FLOOR_CLEARANCE);
    }
    return;
  }
  const surface = field.waterAt(feet[0], feet[2]);
  if (surface === null) return;
  const highest = surface - (body.breaches ? height * BREACHING : height + WATER_HEAD_MARGIN);
  if (feet[1] > highest) {
    feet[1] = Math.max(highest, feet[1] - 2 * seconds);
    body.velY = Math.min(0, body.velY);
  }
}

/** Puts a new body on the ground below it. */
export function settleBody(body: MovedBody, field: Pick<Battlefield, 'collider'>): void {
  if (body.flies || body.swims) return;
  const { feet, radius } = body;
  const side = radius + 0.2;
  space.gather(
    field.collider,
    feet[0] - side,
    feet[1] - 1.5,
    feet[2] - side,
    feet[0] + side,
    feet[1] + 2,
    feet[2] + side,
  );
  space.pushOut(
    feet,
    MAX_STEP_HEIGHT,
    Math.max(body.controllerHeight, MAX_STEP_HEIGHT + radius * 2),
    radius,
    true,
  );
  body.isGrounded = space.sink(feet[0], feet[2], feet[1] + 0.6, feet[1] - 1.5, radius * 0.8, WALKABLE);
  if (!body.isGrounded) return;
  feet[1] = space.footing.y;
  body.groundKey = space.footing.key;
}
