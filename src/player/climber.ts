/** Climbing: onto ledges, hanging from them, running up walls, and ladders. */

import { facing, type MutableVec3, type Vec3 } from '../core/units';
import { CROUCH_HEIGHT, STEP } from './bodySizes';
import { findLedge, type Ledge, nearestWall, RIM_M } from './ledges';
import type { BodyGuide, MotorWish, PlayerMotor } from './playerMotor';
import {
  cornerMove,
  type Grip,
  ladderMove,
  leapMove,
  type TraversalMove,
  traversalPoint,
  wallrunMove,
} from './traversal';

/** Height of the hands above the feet while hanging. */
const HANG_REACH_M = 1.95;
/** Ledges up to this height are climbed immediately; higher ones are grabbed first. */
const CHEST_M = 1.35;
/** The same for a swimmer: the top of a quay above the feet. Harbour basins have no other way out. */
const QUAY_M = 3.2;
/** Height range of one ledge probe. */
const BAND_M = 0.6;
/** Seconds of hanging after which a held jump key climbs. The press that led to the ledge is shorter. */
const PULL_AFTER_S = 0.4;
const SHIMMY_SPEED = 0.9;
/** Height above the floor up to which a step back from the wall lets go. */
const STEPS_DOWN_M = 1;
const DOWN: Vec3 = [0, -1, 0];
/** Minimum speed for running up a wall. */
const WALLRUN_SPEED = 3.6;
const WALL_GAP = 0.06;
/** Speed up a bare wall while clinging to it, and how directly the player must face it (cosine). */
const CRAWL_SPEED = 1.6;
const SQUARELY = 0.6;
/** Metres by which a clinging body leans out, over the upper storey of a house or its eaves. */
const LEAN_M = 0.6;
/** How far it feels for the wall, which it may face at an angle. */
const LEANING_REACH_M = LEAN_M / SQUARELY;
/** Metres above the edge at which the feet are tried: on a roof, the upper side of the slope lifts the body. */
const ON_ROOFS: readonly number[] = [0, 0.15, 0.32];
/**
 * Jumping over a gap while running: distances that are searched for the other side, minimum depth of a gap, and height
 * of the other side.
 */
const LEAPS: readonly number[] = [1.6, 2.1, 2.6, 3.1, 3.6];
const GAP_DEPTH = 1.6;
const LEAP_UP = 0.9;
const LEAP_DOWN = 0.5;
const LEAP_ARC = 0.45;

export class Climber implements BodyGuide {
  /** If false, only ladders and getting out of the water work. */
  enabled = true;
  /** Climbing skill, 0 to 100. */
  skill = 30;
  burden = 0;
  /** The body cannot grab a ledge, for example because both hands are occupied. */
  handsFull = false;
  /** The body can cling to bare walls. */
  clings = false;
  #crawling = false;

  #move: TraversalMove | null = null;
  #ledge: Ledge | null = null;
  /** Seconds until the hands let go. */
  #grip = 0;
  /** The forward key was released since grabbing the ledge, so the next press climbs. */
  #rested = false;
  #ranUp = false;
  /** Seconds until a ledge can be grabbed again after letting go. */
  #idle = 0;

  constructor(private readonly body: PlayerMotor) {}

  get move(): TraversalMove | null {
    return this.#move;
  }

  get hanging(): boolean {
    return this.#ledge !== null && this.#move === null;
  }

  /** The edge that the hands hold, for showing them. */
  get grip(): Grip | null {
    const move = this.#move;
    if (!move) return this.#ledge;
    return move.kind === 'corner' && move.t < move.split ? move.hang : null;
  }

  /** Where the current move ends on firm ground; null without one. */
  get landing(): Vec3 | null {
    return this.#move && this.#move.kind !== 'wallrun' ? this.#move.to : null;
  }

  /** The body hangs from a ledge or clings to a bare wall. */
  get isHolding(): boolean {
    return this.#move === null && (this.#ledge !== null || this.#crawling);
  }

  /** Holds the ledge or wall in reach again after loading. The player may look away from the ledge. */
  holdAgain(yaw: number): void {
    for (let turn = 0; turn < 8 && this.enabled && !this.#ledge; turn++)
      this.#tryCatch(facing(yaw + (turn * Math.PI) / 4));
    this.#idle = 0;
    this.clings = true;
    this.#crawling = true;
  }

  get #gripSeconds(): number {
    return 4 + this.skill * 0.3;
  }

  climbLadder(end: Vec3): void {
    this.letGo();
    this.#move = ladderMove(this.body.pos, end);
  }

  letGo(): void {
    this.#move = null;
    this.#ledge = null;
    this.#idle = 0.35;
  }

  shift(dx: number, dy: number, dz: number): void {
    const move = this.#move;
    for (const point of move ? [move.from, move.up, move.to] : []) {
      point[0] += dx;
      point[1] += dy;
      point[2] += dz;
    }
    if (this.#ledge) {
      const [x, y, z] = this.#ledge.feet;
      this.#ledge = { ...this.#ledge, feet: [x + dx, y + dy, z + dz], lipY: this.#ledge.lipY + dy };
    }
  }

  /** Returns true while climbing moves the body instead of walking. */
  guide(seconds: number, wish: MotorWish, jump: boolean): boolean {
    this.#idle = Math.max(0, this.#idle - seconds);
    if (this.#move) return this.#follow(this.#move, seconds);
    if (this.#ledge) return this.#hang(this.#ledge, seconds, wish, jump);
    const { body } = this;
    if (body.grounded) this.#ranUp = false;
    const length = Math.hypot(wish.x, wish.z);
    const facing: Vec3 = [Math.sin(wish.yaw), 0, Math.cos(wish.yaw)];
    const forwards = length > 0.3 && (wish.x * facing[0] + wish.z * facing[2]) / length > 0.5;
    if (body.isPlayerSwimming) return forwards && this.#tryLedge(facing, STEP * 0.5, QUAY_M);
    this.#crawling = this.clings && this.#idle === 0 && this.#crawl(facing, wish, seconds, jump);
    if (this.#crawling) return true;
    if (!this.enabled || this.handsFull || this.#idle > 0) return false;
    if (body.grounded) {
      return jump && (this.#tryLedge(facing, STEP, HANG_REACH_M) || (forwards && this.#tryLeap(facing)));
    }
    if (!forwards) return false;
    return this.#tryLedge(facing, 0.3, CHEST_M) || this.#tryCatch(facing) || this.#tryWallrun(facing);
  }

  /** Climbs a bare wall: forwards is up, and a jump lets go. */
  #crawl(facing: Vec3, wish: MotorWish, seconds: number, jump: boolean): boolean {
    const { body } = this;
    const reach = this.#crawling ? LEANING_REACH_M : undefined;
    const wall = nearestWall(body.collider, body.pos, facing, body.height, body.radius, reach);
    if (!wall) return false;
    const [across, , along] = wall.normal;
    const squareness = -(across * facing[0] + along * facing[2]);
    if (squareness < SQUARELY) return false;
    const away = wall.dist * squareness - body.radius;
    const up = -(wish.x * across + wish.z * along);
    if (!this.#crawling && up < 0.5) return false;
    if (jump && this.#crawling) {
      this.#idle = 0.6;
      return false;
    }
    if (up > 0.5 && this.#tryLedge(facing, STEP, CHEST_M)) return true;
    const step = CRAWL_SPEED * seconds;
    const aside = (wish.x * along - wish.z * across) * step;
    const move = (side: number, rise: number, out: number) =>
      this.#moveOnWall(facing, [along * side + across * out, rise, along * out - across * side]);
    const isApart = away > WALL_GAP + step;
    const climbs = (side: number) => (isApart && move(side, up * step, -step)) || move(side, up * step, 0);
    // A corner or the house next door stops the way aside, but not the way up.
    const moved = climbs(aside) || (aside !== 0 && climbs(0));
    // At the foot of a wall the body stands again.
    if (!moved && !(up > 0 && this.#crawling)) return false;
    // Under an overhang it leans out, and under a ceiling it stays in place.
    if (!moved && away + step < LEAN_M) move(0, 0, step);
    body.velocity.fill(0);
    return true;
  }

  /** False if there is no room, or no wall to hold on to further up. */
  #moveOnWall(facing: Vec3, [dx, dy, dz]: Vec3): boolean {
    const { body } = this;
    const next: Vec3 = [body.pos[0] + dx, body.pos[1] + dy, body.pos[2] + dz];
    if (!body.hasRoom(next, body.height)) return false;
    if (dy > 0 && !nearestWall(body.collider, next, facing, body.height, body.radius, LEANING_REACH_M))
      return false;
    for (const axis of [0, 1, 2] as const) body.pos[axis] = next[axis];
    return true;
  }

  /** Climbs the lowest ledge between two heights above the feet. */
  #tryLedge(facing: Vec3, low: number, high: number): boolean {
    const { body } = this;
    for (let level = low + BAND_M - 0.15; level < high + BAND_M; level += BAND_M) {
      const ledge = findLedge(body.collider, body.pos, facing, body.pos[1] + Math.min(level, high), body);
      if (!ledge || ledge.lipY < body.pos[1] + low) continue;
      return this.#climb(ledge);
    }
    return false;
  }

  #climb(edge: Ledge): boolean {
    const { body } = this;
    const [toX, edgeY, toZ] = edge.feet;
    const rise = (this.clings ? ON_ROOFS : [0]).find((above) =>
      body.hasRoom([toX, edgeY + above, toZ], CROUCH_HEIGHT),
    );
    if (rise === undefined) return false;
    const y = edgeY + rise;
    const ledge: Ledge = { ...edge, feet: [toX, y, toZ] };
    const [x, , z] = body.pos;
    // Also on the way there, above the rim: through a narrow gap, the body would not come back.
    const halfway: Vec3 = [(x + toX) / 2, y + RIM_M, (z + toZ) / 2];
    if (!body.hasRoom(halfway, CROUCH_HEIGHT - RIM_M)) return false;
    if (!this.#isOpenUpTo(ledge.lipY + CROUCH_HEIGHT)) return false;
    this.#ledge = null;
    this.#move = cornerMove(
      body.pos,
      [body.pos[0], ledge.lipY + 0.03, body.pos[2]],
      ledge,
      this.skill,
      this.burden,
    );
    return true;
  }

  /** Whether nothing is between the body and this height. */
  #isOpenUpTo(height: number): boolean {
    const [x, y, z] = this.body.pos;
    const from: Vec3 = [x, y + 0.3, z];
    return !Number.isFinite(this.body.collider.raycast(from, [0, 1, 0], height - from[1]));
  }

  /** Whether there is no wall between two positions of the feet, tested at knee and head height. */
  #isOpenBetween(from: Vec3, to: Vec3): boolean {
    const { collider, height } = this.body;
    const way: Vec3 = [to[0] - from[0], to[1] - from[1], to[2] - from[2]];
    return [STEP, height - 0.1].every(
      (above) => collider.raycast([from[0], from[1] + above, from[2]], way, Math.hypot(...way)) === Infinity,
    );
  }

  /** Grabs a high ledge while in the air. */
  #tryCatch(facing: Vec3): boolean {
    const { body } = this;
    if (body.velocity[1] > 2.5) return false;
    const ledge = findLedge(body.collider, body.pos, facing, body.pos[1] + HANG_REACH_M, body);
    if (!ledge || ledge.lipY < body.pos[1] + CHEST_M || !this.#isOpenUpTo(ledge.lipY + 0.1)) return false;
    return this.#hold(ledge);
  }

  #hold(ledge: Ledge): boolean {
    const { body } = this;
    if (!body.hasRoom([body.pos[0], ledge.lipY - HANG_REACH_M, body.pos[2]], HANG_REACH_M - 0.1)) {
      this.letGo();
      return false;
    }
    this.#ledge = ledge;
    this.#grip = this.#gripSeconds;
    this.#rested = false;
    body.velocity.fill(0);
    body.pos[1] = ledge.lipY - HANG_REACH_M;
    return true;
  }

  /** Jumps over a gap while running, onto the ground behind it. */
  #tryLeap(facing: Vec3): boolean {
    const { body, skill } = this;
    const { collider, pos, velocity } = body;
    if (Math.hypot(velocity[0], velocity[2]) < WALLRUN_SPEED) return false;
    const floorAt = (way: number) => {
      const from: Vec3 = [pos[0] + facing[0] * way, pos[1] + LEAP_UP + 0.1, pos[2] + facing[2] * way];
      return from[1] - collider.raycast(from, [0, -1, 0], LEAP_UP + GAP_DEPTH + 0.1) - pos[1];
    };
    if (floorAt(LEAPS[0]! * 0.6) > -GAP_DEPTH) return false;
    for (const way of LEAPS) {
      if (way > 2.2 + skill * 0.02) return false;
      const rise = floorAt(way + body.radius);
      if (rise < -LEAP_DOWN || rise > LEAP_UP) continue;
      const feet: Vec3 = [
        pos[0] + facing[0] * (way + body.radius),
        pos[1] + rise + 0.02,
        pos[2] + facing[2] * (way + body.radius),
      ];
      const up: Vec3 = [(pos[0] + feet[0]) / 2, Math.max(pos[1], feet[1]) + LEAP_ARC, (pos[2] + feet[2]) / 2];
      if (!body.hasRoom(up, body.height) || !body.hasRoom(feet, body.height)) return false;
      if (!this.#isOpenBetween(pos, up) || !this.#isOpenBetween(up, feet)) return false;
      const normal: Vec3 = [-facing[0], 0, -facing[2]];
      this.#move = leapMove(pos, { feet, normal, lipY: feet[1], key: null, up }, skill);
      return true;
    }
    return false;
  }

  #tryWallrun(facing: Vec3): boolean {
    const { body } = this;
    const speed = Math.hypot(body.velocity[0], body.velocity[2]);
    if (this.#ranUp || body.velocity[1] < 0.5 || speed < WALLRUN_SPEED) return false;
    const wall = nearestWall(body.collider, body.pos, facing, body.height, body.radius);
    if (!wall || wall.normal[0] * facing[0] + wall.normal[2] * facing[2] > -0.75) return false;
    this.#ranUp = true;
    const away = body.radius + WALL_GAP - wall.dist;
    const x = body.pos[0] - facing[0] * away;
    const z = body.pos[2] - facing[2] * away;
    const foot = body.pos[1] + 0.15;
    const climb = 0.7 + this.skill * 0.016;
    const above =
      body.collider.raycast([x, foot + 0.3, z], [0, 1, 0], body.height + climb) - body.height + 0.3;
    const top = foot + Math.min(climb, Number.isFinite(above) ? above - 0.1 : climb);
    if (top < foot + 0.3 || !body.hasRoom([x, top, z], body.height)) return false;
    const ledge = findLedge(body.collider, [x, top, z], facing, top + HANG_REACH_M, body);
    const lip = ledge ? ledge.lipY - HANG_REACH_M : top;
    this.#ledge = ledge;
    this.#move = wallrunMove(body.pos, {
      up: [x, foot, z],
      to: [x, Math.max(foot + 0.1, lip), z],
      normal: wall.normal,
      key: wall.key,
      ...(ledge ? { grip: { normal: ledge.normal, lipY: ledge.lipY, key: ledge.key } } : {}),
    });
    return true;
  }

  #follow(move: TraversalMove, seconds: number): boolean {
    const { body } = this;
    move.t = Math.min(1, move.t + seconds / move.dur);
    traversalPoint(move, move.t, body.pos);
    body.velocity.fill(0);
    if (move.t < 1) return true;
    this.#move = null;
    if (move.kind === 'wallrun') {
      return this.#ledge !== null && this.#hold(this.#ledge);
    }
    this.#ledge = null;
    // On top the body kneels first, and stands up where there is room.
    if (move.kind === 'corner') body.height = Math.min(body.height, CROUCH_HEIGHT);
    return false;
  }

  #hang(ledge: Ledge, seconds: number, wish: MotorWish, jump: boolean): boolean {
    this.#grip -= seconds;
    // Blows push the body, which would fly off once it lets go.
    this.body.velocity.fill(0);
    const into: Vec3 = [-ledge.normal[0], 0, -ledge.normal[2]];
    const forwards = wish.x * into[0] + wish.z * into[2];
    const aside = wish.x * into[2] - wish.z * into[0];
    if (forwards < 0.3) this.#rested = true;
    // On a low ledge the feet are just above the floor, and players expect to walk away.
    const leaves =
      forwards < -0.6 && this.body.collider.raycast(this.body.pos, DOWN, STEPS_DOWN_M) < Infinity;
    if (wish.crouch || leaves || this.#grip <= 0) {
      this.letGo();
      return false;
    }
    const pulls = wish.rise > 0 && this.#gripSeconds - this.#grip > PULL_AFTER_S;
    if (jump || pulls || (forwards > 0.6 && this.#rested)) {
      if (this.#climb(ledge)) return true;
    }
    if (Math.abs(aside) > 0.5) this.#shimmy(into, Math.sign(aside) * SHIMMY_SPEED * seconds);
    return true;
  }

  /** Moves sideways while hanging, as far as the ledge continues. */
  #shimmy(into: Vec3, step: number): void {
    const { body } = this;
    const next: MutableVec3 = [body.pos[0] + into[2] * step, body.pos[1], body.pos[2] - into[0] * step];
    const ahead: Vec3 = [into[2] * Math.sign(step), 0, -into[0] * Math.sign(step)];
    const chest: Vec3 = [body.pos[0], body.pos[1] + 1, body.pos[2]];
    if (Number.isFinite(body.collider.raycast(chest, ahead, body.radius + 0.1))) return;
    const ledge = findLedge(body.collider, next, into, next[1] + HANG_REACH_M, body, true, false);
    if (!ledge || Math.abs(ledge.lipY - HANG_REACH_M - next[1]) > 0.3) return;
    next[1] = ledge.lipY - HANG_REACH_M;
    if (!body.hasRoom(next, HANG_REACH_M - 0.1)) return;
    body.pos[0] = next[0];
    body.pos[1] = next[1];
    body.pos[2] = next[2];
    this.#ledge = ledge;
  }
}
