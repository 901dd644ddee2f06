/** Collects what can block the player in the next frame: people, and tree trunks outdoors. */

import type { PlayerMotor } from '../player/playerMotor';
import type { SceneController } from '../scenes/sceneController';
import { Trunks } from './streaming/trunks';
import type { WorldStreamer } from './streaming/worldStreamer';

/** Metres around the player. */
const REACH_M = 5;

export class Obstacles {
  readonly #trunks: Trunks;

  constructor(
    private readonly body: PlayerMotor,
    private readonly controller: SceneController,
    streamer: WorldStreamer,
  ) {
    this.#trunks = new Trunks(streamer);
  }

  /** Updates the list of obstacles in `body.others`. */
  update(): void {
    const { controller, body } = this;
    const { others, pos } = body;
    others.length = 0;
    for (const creature of controller.scene.stage.creatures.all) {
      const { feet, letsBy } = creature;
      if (!letsBy && Math.abs(feet[0] - pos[0]) < REACH_M && Math.abs(feet[2] - pos[2]) < REACH_M)
        others.push(creature);
    }
    if (controller.mode === 'exterior') this.#trunks.addNear(pos, REACH_M, others);
  }
}
