/** The campfire that burns while the player rests outdoors. */

import { TextureFile } from '../../assets/classic/textureFile';
import type { BillboardBatch } from '../../render/types';
import { CampFires } from '../../scenes/exterior/campFires';
import { dryGroundAhead } from '../openGround';
import type { Uses } from '../uses';

/**
 * Frames a second at which the flames step through their animation.
 */
const FRAMES_PER_SECOND = 10;
/** Metres in front of the player. */
const DISTANCE_M = 2.2;

/**
 * Keeps at most one fire: open() lights it, settle() removes it, and a non-null #putOut means that
 * one is burning.
 */
export class Camp {
  readonly #fires: CampFires<BillboardBatch>;
  /**
   * Filled and emptied by the two billboard callbacks passed to CampFires, so #animate no longer
   * touches a batch once it has been released.
   */
  readonly #burning = new Set<BillboardBatch>();
  #putOut: (() => void) | null = null;
  #time = 0;

  constructor(
    private readonly world: Uses<
      'body' | 'control' | 'controller' | 'data' | 'drawn' | 'groundHeight' | 'renderer' | 'streamer'
    >,
  ) {
    const { renderer, data, controller } = world;
    this.#fires = new CampFires<BillboardBatch>(
      {
        createBillboards: (archive, record, size, positions) => {
          const batch = renderer.createBillboardBatch(archive, record, size, positions);
          this.#burning.add(batch);
          return batch;
        },
        destroyBillboards: (batch) => {
          this.#burning.delete(batch);
          batch.release();
        },
      },
      async (archive) => {
        await controller.scene.stage.art.showArchives([archive]);
        const file = await data.archive(archive);
        return file instanceof TextureFile ? file : null;
      },
    );
    world.drawn.on((seconds) => this.#animate(seconds));
  }

  #animate(seconds: number): void {
    this.#time += seconds;
    const frame = Math.floor(this.#time * FRAMES_PER_SECOND);
    // After 0.75 s the running frame is 7, which an animation of four frames shows as 7 % 4 = 3.
    // Math.max keeps a frame count of 0 from giving NaN.
    for (const batch of this.#burning) batch.frame = frame % Math.max(1, this.#fires.frames);
  }

  open(): void {
    if (this.#putOut) return;
    // Without a spot nothing is lit and #putOut stays null, so a later call tries again.
    const spot = dryGroundAhead(this.world, DISTANCE_M);
    if (spot) this.#putOut = this.#fires.add(spot);
  }

  settle(): void {
    this.#putOut?.();
    this.#putOut = null;
  }
}
