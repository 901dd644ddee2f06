/** Whoever comes where somebody stands already takes the nearest free place: all new characters wake in one cell. */

import type { RareziSessionClient } from '../../net/relay/sessionClient';
import type { Uses } from '../uses';

/** Metres between two who stand side by side. */
const ELBOW = 1;
/** Directions that are tried, each farther off than eight before it. */
const PLACES = 24;
/** Seconds after which the others' places are known, also of those who came at the same moment. */
const LOOKS_AFTER = 0.8;

export class ElbowRoom {
  #wait = 0;

  constructor(
    private readonly world: Uses<'body'>,
    private readonly client: RareziSessionClient,
  ) {}

  /** The player has come into a place. */
  arrived(): void {
    this.#wait = LOOKS_AFTER;
  }

  /** Once a frame, with where the player is in the room. */
  update(seconds: number, at: { readonly x: number; readonly z: number }): void {
    if (this.#wait <= 0) return;
    this.#wait -= seconds;
    if (this.#wait <= 0) this.#stepAside(at);
  }

  #stepAside({ x, z }: { readonly x: number; readonly z: number }): void {
    const { body } = this.world;
    const taken = [...this.client.peers.values()].flatMap(({ pose }) => pose ?? []);
    const isFree = (dx: number, dz: number) =>
      taken.every((pose) => Math.hypot(pose.x - x - dx, pose.z - z - dz) > ELBOW);
    if (isFree(0, 0)) return;
    const [px, py, pz] = body.pos;
    // Two who came together would step the same way, and stand in each other again.
    const first = [...this.client.id].reduce((sum, sign) => sum + sign.charCodeAt(0), 0);
    for (let step = 0; step < PLACES; step++) {
      const away = ELBOW * (1 + Math.floor(step / 8) * 0.7);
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
