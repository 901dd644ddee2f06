/**
 * Moves a player who arrives where another one stands to the nearest free place. All new characters begin in the same
 * cell.
 */

import type { RareziSessionClient } from '../../net/relay/sessionClient';
import type { Uses } from '../uses';

/** Metres between two players. */
const MIN_GAP_M = 1;
/** Places that are tried: eight in each circle, which become wider. */
const MAX_TRIES = 24;
/** Seconds after arrival, when poses of players who came at the same time are known, too. */
const CHECK_AFTER_S = 0.8;

export class ElbowRoom {
  #wait = 0;

  constructor(
    private readonly world: Uses<'body'>,
    private readonly client: RareziSessionClient,
  ) {}

  /** Call when the player has come into a room. */
  arrived(): void {
    this.#wait = CHECK_AFTER_S;
  }

  /** Call once a frame. `at` is the player's position in the room. */
  update(seconds: number, at: { readonly x: number; readonly z: number }): void {
    if (this.#wait <= 0) return;
    this.#wait -= seconds;
    if (this.#wait <= 0) this.#stepAside(at);
  }

  #stepAside({ x, z }: { readonly x: number; readonly z: number }): void {
    const { body } = this.world;
    const taken = [...this.client.peers.values()].flatMap(({ pose }) => pose ?? []);
    const isFree = (dx: number, dz: number) =>
      taken.every((pose) => Math.hypot(pose.x - x - dx, pose.z - z - dz) > MIN_GAP_M);
    if (isFree(0, 0)) return;
    const [px, py, pz] = body.pos;
    // Starts in a direction that depends on the id, so that two players who arrive together do not choose the same
    // place.
    const first = [...this.client.id].reduce((sum, sign) => sum + sign.charCodeAt(0), 0);
    for (let step = 0; step < MAX_TRIES; step++) {
      const away = MIN_GAP_M * (1 + Math.floor(step / 8) * 0.7);
      const turn = ((first + step) * Math.PI) / 4;
      const [dx, dz] = [Math.sin(turn) * away, Math.cos(turn) * away];
      if (!isFree(dx, dz) || !body.hasRoom([px + dx, py + 0.4, pz + dz], 1.3)) continue;
      // Not through a wall.
      if (body.collider.raycast([px, py + 1, pz], [dx / away, 0, dz / away], away) < away) continue;
      body.place([px + dx, py, pz + dz]);
      return;
    }
  }
}
