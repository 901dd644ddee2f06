/** Lights that other players carry. */

import type { Vec3 } from '../../core/units';
import type { PeerRecord } from '../../net/relay/peer';
import type { Renderer } from '../../render/renderer';
import type { Light } from '../../render/types';
import { CARRIES_LIGHT } from '../../rules/online/frames';

const COLOUR: Vec3 = [1, 0.74, 0.46];
const LIGHT_M = 9;
/** Metres from the feet: held to the left, at chest height. */
const [AHEAD, ASIDE, UP] = [0.35, 0.35, 1.3];

export class PeerCandles {
  readonly #lights = new Map<string, Light>();
  readonly #seen = new Set<string>();

  constructor(private readonly renderer: Pick<Renderer, 'createLight'>) {}

  /** Call once a frame with all players. Lights of players who are gone or carry none are removed. */
  peerCandles(peers: Iterable<PeerRecord>): void {
    this.#seen.clear();
    for (const { id, feet, forward, pose } of peers) {
      if (!feet || !pose || (pose.mv & CARRIES_LIGHT) === 0) continue;
      this.#seen.add(id);
      let light = this.#lights.get(id);
      if (!light) {
        light = this.renderer.createLight(feet, COLOUR, LIGHT_M, true);
        this.#lights.set(id, light);
      }
      light.position[0] = feet[0] + forward[0] * AHEAD - forward[2] * ASIDE;
      light.position[1] = feet[1] + UP;
      light.position[2] = feet[2] + forward[2] * AHEAD + forward[0] * ASIDE;
    }
    if (this.#lights.size > this.#seen.size) this.#snuffOthers();
  }

  #snuffOthers(): void {
    for (const [id, light] of this.#lights) {
      if (this.#seen.has(id)) continue;
      light.release();
      this.#lights.delete(id);
    }
  }
}
