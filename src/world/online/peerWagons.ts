/** Wagons that other players drive: each rolls behind its driver. */

import { SOUND } from '../../core/codes/sounds';
import type { Vec3 } from '../../core/units';
import { WAGON_MODELS } from '../../rules/travel/wagonModels';
import { POLE, WagonBody } from '../../scenes/exterior/wagonBody';
import type { Uses } from '../uses';

/** Metres that a wagon rolls between two sounds, and their range. */
const [SOUND_INTERVAL_M, SOUND_RANGE_M] = [6, 40];
/** A larger step between two frames is a teleport, in metres. */
const MAX_STEP_M = 8;

interface Wagon {
  readonly body: WagonBody;
  readonly release: () => void;
  rolled: number;
  /** Whether its driver was seen in this frame. */
  isDriven: boolean;
}

export class PeerWagons {
  readonly #wagons = new Map<string, Wagon>();
  /** Undefined until the first wagon; false if the data folder has none. */
  #isReady: boolean | undefined;

  constructor(private readonly world: Uses<'controller' | 'groundHeight' | 'origin' | 'playAt'>) {}

  /** Call once a frame for each visible player who drives a wagon. */
  pull(driver: string, [x, , z]: Vec3, yaw: number): void {
    const wagon = this.#wagons.get(driver) ?? this.#add(driver);
    if (!wagon) return;
    const { body } = wagon;
    wagon.isDriven = true;
    const [wx, , wz] = body.position;
    if (Math.hypot(x - wx, z - wz) > POLE + MAX_STEP_M)
      body.stand(x - Math.sin(yaw) * POLE, z - Math.cos(yaw) * POLE, yaw);
    wagon.rolled += body.pull(x, z);
    if (wagon.rolled < SOUND_INTERVAL_M) return;
    wagon.rolled = 0;
    this.world.playAt(SOUND.WagonRoll, body.position, 0.6, SOUND_RANGE_M);
  }

  #add(driver: string): Wagon | null {
    const { world } = this;
    const { art } = world.controller.scene.stage;
    if (this.#isReady === undefined) {
      this.#isReady = false;
      if (art.data.mesh(WAGON_MODELS.wagon).indices.length > 0)
        void art.prepareModels(Object.values(WAGON_MODELS)).then(() => {
          this.#isReady = true;
        });
    }
    if (!this.#isReady) return null;
    const body = new WagonBody(art, (x, z) => world.groundHeight(x, z), null);
    const wagon = { body, release: world.origin.register(body), rolled: 0, isDriven: true };
    this.#wagons.set(driver, wagon);
    return wagon;
  }

  /** Call once a frame after `pull`. Wagons without a driver are removed. */
  draw(): void {
    for (const [driver, wagon] of this.#wagons) {
      if (wagon.isDriven) {
        wagon.isDriven = false;
        wagon.body.draw(null);
        continue;
      }
      this.#wagons.delete(driver);
      wagon.release();
      wagon.body.release();
    }
  }

  end(): void {
    this.draw();
    this.draw();
  }
}
