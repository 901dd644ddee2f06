/** The player as a passenger on another player's boat. */

import { yawBetween } from '../../core/maths/scalar';
import type { MutableVec3, Vec3 } from '../../core/units';
import type { BodyGuide, MotorWish } from '../../player/playerMotor';
import { keyOf } from '../../systems/input/keyOf';
import { t } from '../../text/textManager';
import { hudText } from '../../ui/notify';
import type { WorldRuntime } from '../worldRuntime';
import type { Boat } from './boat';
import type { Fleet } from './fleet';
import { ABOVE_SEAT } from './helm';

/** Owner and uid of the boat. */
export interface Passage {
  readonly owner: string;
  readonly uid: number;
  readonly boat: Boat;
  /** Seat number, and its position in metres of the hull. */
  readonly seat: number;
  readonly at: Vec3;
}

/** Metres from her side at which a player who jumps off is placed. */
const BESIDE = 1.1;

export class Passenger implements BodyGuide {
  #passage: Passage | null = null;
  #seenYaw = 0;
  readonly #otherwise: BodyGuide | null;
  readonly #undo: (() => void)[];

  constructor(
    private readonly world: WorldRuntime,
    private readonly fleet: Fleet,
    /** Called when the boat is gone while the player sits in her. */
    private readonly stranded: () => void,
  ) {
    this.#otherwise = world.body.guide;
    world.body.guide = this;
    world.sea.afloat.answer('passenger', () => this.#passage !== null || null);
    world.sea.heading.answer('passenger', () => this.#passage?.boat.motion.yaw ?? null);
    this.#undo = [
      world.played.on(() => this.#turn()),
      world.departing.on(() => this.#endPassage()),
      world.controller.left.on(() => this.#endPassage()),
    ];
  }

  get passage(): Passage | null {
    return this.#passage;
  }

  /** Takes the seat, or leaves it if the player sits in this boat already. */
  board(passage: Passage): void {
    if (this.#passage?.boat === passage.boat) {
      this.#leave();
      return;
    }
    this.world.sea.leaveHelm();
    this.world.mount.dismount();
    this.letGo();
    this.#passage = passage;
    this.#seenYaw = passage.boat.motion.yaw;
    hudText(t('sea.aboardWith', { leave: keyOf('jump') }));
  }

  /** Takes another seat in the same boat. */
  changeSeat(seat: number, at: Vec3): void {
    if (this.#passage) this.#passage = { ...this.#passage, seat, at };
  }

  guide(seconds: number, wish: MotorWish, jump: boolean): boolean | 'seated' {
    const passage = this.#passage;
    const boat = passage?.boat;
    if (boat && !this.fleet.isInScene(boat)) {
      this.#endPassage();
      this.stranded();
    } else if (boat && jump) this.#leave();
    else if (passage) {
      const { body } = this.world;
      this.fleet.pointOf(passage.boat, passage.at, body.pos);
      body.velocity.fill(0);
      const { seat } = passage.boat.hull;
      if (seat > 0) body.height = seat + ABOVE_SEAT;
      return true;
    }
    return this.#otherwise?.guide(seconds, wish, jump) ?? false;
  }

  /** Turns the camera with the boat. */
  #turn(): void {
    const boat = this.#passage?.boat;
    if (!boat) return;
    const { yaw } = boat.motion;
    this.world.control.camera.yaw += yawBetween(this.#seenYaw, yaw);
    this.#seenYaw = yaw;
  }

  /** Leaves the seat for a place on a deck, in metres of her hull. */
  standOn(deck: Boat, place: Vec3): void {
    this.#endPassage();
    this.fleet.solidify(deck);
    const at = this.fleet.deckPoint(deck, place);
    at[1] += 0.05;
    this.world.body.place(at);
  }

  /** Steps on deck if she lies still, otherwise jumps overboard. */
  #leave(): void {
    const boat = this.#passage?.boat;
    this.#endPassage();
    if (!boat) return;
    const { world, fleet } = this;
    const sails = Math.abs(boat.motion.speed) > 0.05;
    const { deck, beam } = boat.hull;
    const at: MutableVec3 = fleet.deckPoint(boat, sails ? [beam + BESIDE, 0, 0] : deck);
    if (sails) at[1] = Math.max(world.groundHeight(at[0], at[2]), -BESIDE);
    at[1] += 0.05;
    world.body.place(at);
    if (sails) hudText(t('sea.overboard'));
  }

  #endPassage(): void {
    this.#passage = null;
  }

  shift(dx: number, dy: number, dz: number): void {
    this.#otherwise?.shift(dx, dy, dz);
  }

  letGo(): void {
    this.#otherwise?.letGo();
  }

  end(): void {
    this.#endPassage();
    if (this.world.body.guide === this) this.world.body.guide = this.#otherwise;
    for (const undo of this.#undo) undo();
  }
}
