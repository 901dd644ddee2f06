/** Wagons of other players: they roll behind their drivers, or wait where they were left. */

import { SOUND } from '../../core/codes/sounds';
import type { Vec3 } from '../../core/units';
import { WAGON_MODELS } from '../../rules/travel/wagonModels';
import { POLE, WagonBody } from '../../scenes/exterior/wagonBody';
import { roadHeight } from '../openGround';
import type { Uses } from '../uses';

/** Metres that a wagon rolls between two sounds, and their range. */
const [SOUND_INTERVAL_M, SOUND_RANGE_M] = [6, 40];
/** A larger step between two frames is a teleport, in metres. */
const MAX_STEP_M = 8;
/** A parked wagon within this distance in metres has not moved. */
const SAME_PLACE_M = 0.05;

type Hitched = NonNullable<Parameters<WagonBody['draw']>[0]>;

interface Wagon {
  readonly body: WagonBody;
  readonly release: () => void;
  rolled: number;
  /** Whether it was placed in this frame. */
  isPlaced: boolean;
  /** The horse that waits before it. */
  horse: Hitched | null;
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
    wagon.isPlaced = true;
    const [wx, , wz] = body.position;
    if (Math.hypot(x - wx, z - wz) > POLE + MAX_STEP_M)
      body.stand(x - Math.sin(yaw) * POLE, z - Math.cos(yaw) * POLE, yaw);
    wagon.rolled += body.pull(x, z);
    if (wagon.rolled < SOUND_INTERVAL_M) return;
    wagon.rolled = 0;
    this.world.playAt(SOUND.WagonRoll, body.position, 0.6, SOUND_RANGE_M);
  }

  #add(owner: string): Wagon | null {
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
    const body = new WagonBody(art, (x, z) => roadHeight(world, x, z), null);
    const wagon = { body, release: world.origin.register(body), rolled: 0, isPlaced: true, horse: null };
    this.#wagons.set(owner, wagon);
    return wagon;
  }

  /** Call once a frame for each wagon that waits, with the horse before it. */
  park(owner: string, x: number, z: number, yaw: number, horse: Hitched | null): void {
    const wagon = this.#wagons.get(owner) ?? this.#add(owner);
    if (!wagon) return;
    wagon.isPlaced = true;
    wagon.horse = horse;
    const { position } = wagon.body;
    if (Math.hypot(position[0] - x, position[2] - z) > SAME_PLACE_M) wagon.body.stand(x, z, yaw);
  }

  /** Call once a frame after `pull` and `park`. All other wagons are removed. */
  draw(): void {
    for (const [driver, wagon] of this.#wagons) {
      if (wagon.isPlaced) {
        wagon.isPlaced = false;
        wagon.body.draw(wagon.horse);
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
