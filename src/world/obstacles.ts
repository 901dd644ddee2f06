/** Collects what can block the player in the next frame: people, and tree trunks outdoors. */

import type { MutableVec3 } from '../core/units';
import type { PlayerMotor } from '../player/playerMotor';
import type { SceneController } from '../scenes/sceneController';
import { Trunks } from './streaming/trunks';
import type { WorldStreamer } from './streaming/worldStreamer';

/** Metres around the player. */
const REACH_M = 5;

export class Obstacles {
  readonly #trunks = new Trunks();
  readonly #corner: MutableVec3 = [0, 0, 0];

  constructor(
    private readonly body: PlayerMotor,
    private readonly controller: SceneController,
    private readonly streamer: WorldStreamer,
  ) {}

  /** Updates the list of obstacles in `body.others`. */
  update(): void {
    const { controller, streamer, body } = this;
    const { others, pos } = body;
    others.length = 0;
    for (const creature of controller.scene.stage.creatures.all) {
      const { feet, letsBy } = creature;
      if (!letsBy && Math.abs(feet[0] - pos[0]) < REACH_M && Math.abs(feet[2] - pos[2]) < REACH_M)
        others.push(creature);
    }
    const ground = controller.mode === 'exterior' ? streamer.here?.ground : null;
    if (!ground) return;
    const corner = streamer.pixelTranslation(streamer.current.x, streamer.current.y, this.#corner);
    this.#trunks.addNear(ground.plants, corner, pos, REACH_M, others);
  }
}
