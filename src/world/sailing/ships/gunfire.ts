/** Cannon balls between ships. */

import { SOUND } from '../../../core/codes/sounds';
import { MISSILES_ARCHIVE } from '../../../core/codes/textures';
import { Emitter } from '../../../core/emitter';
import { copyPoint } from '../../../core/maths/points';
import type { MutableVec3, Vec3 } from '../../../core/units';
import { applyHit, type Shot } from '../../../life/sea/condition';
import { manned } from '../../../life/sea/crew';
import { type Ball, broadside, RELOAD_S, rise, type Side } from '../../../life/sea/gunnery';
import type { BillboardBatch } from '../../../render/types';
import { EFFECT } from '../../../scenes/foes/bursts';
import type { Uses } from '../../uses';
import type { Boat } from '../boat';
import type { Fleet } from '../fleet';

/** Record in the missiles archive. */
const BALL_RECORD = 6;
const BALL_SIZE = 0.3;
/** Greatest height of the gun ports above the water, in metres. */
const MAX_PORT_HEIGHT = 1.1;
/** Metres up to which guns are audible. */
const SOUND_DISTANCE = 500;
/** Height in metres above the water up to which round shot hits the hull, and chain shot the rigging. */
const [HULL_TOP, RIG_TOP] = [4, 14];
/** Metres between two collision checks of a ball. */
const STEP = 3;

interface Flying {
  readonly by: Boat;
  readonly shot: Shot;
  readonly ball: Ball;
  readonly spares: (boat: Boat) => boolean;
  /** Position of the gun in world metres. */
  readonly x: number;
  readonly z: number;
  readonly height: number;
  /** Seconds since it was fired; negative until its delay is over. */
  age: number;
  flown: number;
  batch: BillboardBatch | null;
}

export interface Aim {
  readonly yaw: number;
  readonly range: number;
}

export interface Hit {
  readonly boat: Boat;
  readonly by: Boat;
  readonly killed: number;
}

export class Gunfire {
  readonly hit = new Emitter<[hit: Hit]>();
  /** All guns of a side have fired. */
  readonly broadsides = new Emitter<[by: Boat, side: Side, aim: Aim, shot: Shot]>();
  /** Whether a ball hits a sea creature at this point. Set by SeaSerpents. */
  meetsBeast: (at: Vec3) => boolean = () => false;
  /** Number of broadsides fired so far. */
  fired = 0;
  readonly #flying: Flying[] = [];
  /** Seconds until the guns of each side are loaded. */
  readonly #loading = new WeakMap<Boat, Record<Side, number>>();
  readonly #point: MutableVec3 = [0, 0, 0];

  constructor(
    private readonly world: Uses<'controller' | 'playAt' | 'renderer'>,
    private readonly fleet: Fleet,
  ) {
    void world.controller.scene.stage.art.showArchives([MISSILES_ARCHIVE]);
  }

  /** Progress of loading from 0 to 1. */
  loaded(boat: Boat, side: Side): number {
    return 1 - Math.max(0, this.#loading.get(boat)?.[side] ?? 0) / RELOAD_S;
  }

  /**
   * Fires all guns of a side. The caller takes the shot from the hold. `spares` are boats that are not damaged, because
   * another game calculates that.
   */
  fire(
    by: Boat,
    side: Side,
    aim: Aim,
    shot: Shot,
    practice: number,
    spares: (boat: Boat) => boolean = () => false,
  ): void {
    this.fired++;
    this.broadsides.emit(by, side, aim, shot);
    const { hull, motion } = by;
    const hands = 0.4 + 0.6 * manned(hull, by.crew);
    const loading = this.#loading.get(by) ?? { [1]: 0, [-1]: 0 };
    loading[side] = RELOAD_S / hands;
    this.#loading.set(by, loading);
    const [sin, cos] = [Math.sin(motion.yaw), Math.cos(motion.yaw)];
    for (const ball of broadside(hull.guns, hull.length, aim, practice, Math.random)) {
      this.#flying.push({
        by,
        shot,
        ball,
        spares,
        x: by.x + sin * ball.along + cos * side * hull.beam,
        z: by.z + cos * ball.along - sin * side * hull.beam,
        height: Math.min(MAX_PORT_HEIGHT, hull.deck[1] + 0.5),
        age: -ball.delay,
        flown: 0,
        batch: null,
      });
    }
  }

  update(seconds: number): void {
    for (const boat of this.fleet.inSight()) {
      const loading = this.#loading.get(boat);
      if (!loading) continue;
      loading[1] -= seconds;
      loading[-1] -= seconds;
    }
    for (let at = this.#flying.length - 1; at >= 0; at--) {
      const flying = this.#flying[at]!;
      const before = flying.age;
      flying.age += seconds;
      if (flying.age < 0) continue;
      if (before < 0) this.#leave(flying);
      if (!this.#fly(flying)) continue;
      flying.batch?.release();
      this.#flying.splice(at, 1);
    }
  }

  #leave(flying: Flying): void {
    const at = this.#at(flying, 0);
    this.fleet.bursts.show(EFFECT.smoke, at, 2.6);
    this.fleet.bursts.show(EFFECT.burst, at, 1.2);
    this.world.playAt(SOUND.SpellBlast, at, 0.9, SOUND_DISTANCE);
    flying.batch = this.world.renderer.createBillboardBatch(MISSILES_ARCHIVE, BALL_RECORD, BALL_SIZE, [at]);
    flying.batch.floats = true;
  }

  /** Scene position of a ball after `flown` metres. Returns a shared array. */
  #at({ x, z, height, ball }: Flying, flown: number): MutableVec3 {
    const share = flown / ball.range;
    const y = height * (1 - share) + rise(ball.range, share);
    return this.fleet.scenePoint(
      x + Math.sin(ball.yaw) * flown,
      y,
      z + Math.cos(ball.yaw) * flown,
      this.#point,
    );
  }

  /** Moves a ball. Returns true if it has hit something or landed. */
  #fly(flying: Flying): boolean {
    const { ball, by, shot } = flying;
    const goal = Math.min(ball.range, (flying.age / ball.flight) * ball.range);
    while (flying.flown < goal) {
      flying.flown = Math.min(goal, flying.flown + STEP);
      const at = this.#at(flying, flying.flown);
      if (this.meetsBeast(at)) {
        this.fleet.bursts.show(EFFECT.blood, at, 2.2);
        return true;
      }
      const boat = this.#struck(flying, at[1]);
      if (!boat) continue;
      const isSpared = flying.spares(boat);
      const killed = isSpared ? 0 : applyHit(boat.condition, boat.crew, shot, Math.random);
      boat.crew -= killed;
      this.fleet.bursts.show(EFFECT.dust, at, 2.2);
      this.world.playAt(SOUND.Pounding, at, 0.9, SOUND_DISTANCE);
      if (!isSpared) this.hit.emit({ boat, by, killed });
      return true;
    }
    if (flying.flown < ball.range) {
      const [x, y, z] = this.#at(flying, flying.flown);
      if (flying.batch) copyPoint(flying.batch.positions[0]!, [x, y - BALL_SIZE / 2, z]);
      return false;
    }
    const at = this.#at(flying, ball.range);
    this.fleet.bursts.show(EFFECT.splash, at, 3.4);
    this.world.playAt(SOUND.SplashLarge, at, 0.7, SOUND_DISTANCE / 3);
    return true;
  }

  /** The ship that a ball hits. Chain shot also hits the rigging. */
  #struck({ by, shot, flown, ball, x, z }: Flying, height: number): Boat | null {
    const [bx, bz] = [x + Math.sin(ball.yaw) * flown, z + Math.cos(ball.yaw) * flown];
    for (const boat of this.fleet.inSight()) {
      if (boat === by) continue;
      const [dx, dz] = [bx - boat.x, bz - boat.z];
      const { hull, motion } = boat;
      const [sin, cos] = [Math.sin(motion.yaw), Math.cos(motion.yaw)];
      const isOver =
        Math.abs(dx * cos - dz * sin) < hull.beam + 0.4 && Math.abs(dx * sin + dz * cos) < hull.length / 2;
      const top = shot === 'chain' && hull.masts.length > 0 ? RIG_TOP : Math.min(HULL_TOP, hull.deck[1] + 2);
      if (isOver && height < top) return boat;
    }
    return null;
  }

  clear(): void {
    for (const { batch } of this.#flying) batch?.release();
    this.#flying.length = 0;
  }
}
