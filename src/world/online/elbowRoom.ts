/**
 * Moves a player who arrives where another one stands two steps aside, and turns them to each other. All new characters
 * begin in the same cell, and a party arrives everywhere together.
 */

import type { RandomSource } from '../../core/random';
import type { Vec3 } from '../../core/units';
import type { RareziSessionClient } from '../../net/relay/sessionClient';
import type { Uses } from '../uses';

/** Metres between two players: a step is enough, but two are tried first. */
const [MIN_GAP_M, GREETING_M] = [1, 2];
/** Places that are tried: eight in each circle, which become wider. */
const MAX_TRIES = 24;
/** Metres above the feet from which the floor is searched, and how far below that. */
const [KNEE_M, FLOOR_WITHIN_M] = [0.6, 1.4];
/** Seconds after arrival, when poses of players who came at the same time are known, too. */
const CHECK_AFTER_S = 0.8;
/** Two players who arrive at the same moment may choose the same place, and check again. */
const CHECKS = 3;
/** Seconds until the new places of both are known, and metres that they may be apart to greet each other. */
const TURN_AFTER_S = 0.7;
const GREETING_RANGE_M = 4;

export class ElbowRoom {
  #wait = 0;
  #checks = 0;
  #untilTurn = 0;
  /** Where the player was put, until they have turned or gone on. */
  #put: Vec3 | null = null;

  constructor(
    private readonly world: Uses<'body' | 'control'>,
    private readonly client: RareziSessionClient,
    private readonly random: RandomSource,
  ) {}

  /** Call when the player has come to another place. */
  arrived(): void {
    this.#wait = CHECK_AFTER_S;
    this.#checks = CHECKS;
  }

  /** Call once a frame while the other players are known. `at` is the player's position in the room. */
  update(seconds: number, at: { readonly x: number; readonly z: number }): void {
    if (this.#put) this.#turn(seconds, this.#put, at);
    if (this.#wait <= 0) return;
    this.#wait -= seconds;
    if (this.#wait > 0 || !this.#stepAside(at)) return;
    if (--this.#checks > 0) this.#wait = CHECK_AFTER_S;
    this.#untilTurn = TURN_AFTER_S;
    this.#put = [...this.world.body.pos];
  }

  /** Turns the camera to the nearest player, unless the user is already moving. */
  #turn(seconds: number, [x, , z]: Vec3, at: { readonly x: number; readonly z: number }): void {
    this.#untilTurn -= seconds;
    if (this.#untilTurn > 0) return;
    this.#put = null;
    const { body, control } = this.world;
    if (Math.hypot(body.pos[0] - x, body.pos[2] - z) > MIN_GAP_M / 2) return;
    const [nearest] = [...this.client.peers.values()]
      .flatMap(({ pose }) => pose ?? [])
      .map((pose) => ({ dx: pose.x - at.x, dz: pose.z - at.z }))
      .sort((a, b) => Math.hypot(a.dx, a.dz) - Math.hypot(b.dx, b.dz));
    if (nearest && Math.hypot(nearest.dx, nearest.dz) < GREETING_RANGE_M)
      control.face(Math.atan2(nearest.dx, nearest.dz));
  }

  /** Returns whether another player stood here. */
  #stepAside({ x, z }: { readonly x: number; readonly z: number }): boolean {
    const { body } = this.world;
    const taken = [...this.client.peers.values()].flatMap(({ pose }) => pose ?? []);
    const isFree = (dx: number, dz: number) =>
      taken.every((pose) => Math.hypot(pose.x - x - dx, pose.z - z - dz) > MIN_GAP_M);
    if (isFree(0, 0)) return false;
    const [px, py, pz] = body.pos;
    const first = Math.floor(this.random() * 8);
    for (let step = 0; step < MAX_TRIES; step++) {
      const away = [GREETING_M, MIN_GAP_M * 1.05, GREETING_M * 1.5][Math.floor(step / 8)]!;
      const turn = ((first + step) * Math.PI) / 4;
      const [dx, dz] = [Math.sin(turn) * away, Math.cos(turn) * away];
      if (!isFree(dx, dz) || !body.hasRoom([px + dx, py + 0.4, pz + dz], 1.3)) continue;
      // Not through a wall.
      if (body.collider.raycast([px, py + 1, pz], [dx / away, 0, dz / away], away) < away) continue;
      // Not off a deck or a ledge.
      if (body.collider.raycast([px + dx, py + KNEE_M, pz + dz], [0, -1, 0], FLOOR_WITHIN_M) === Infinity)
        continue;
      body.place([px + dx, py, pz + dz]);
      return true;
    }
    return true;
  }
}
