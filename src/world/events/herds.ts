/**
 * Herds of wild animals. They graze within sight of the player and run away from anybody who comes too near.
 */

import { wildAnimalArchive } from '../../core/codes/textures';
import type { MutableVec3 } from '../../core/units';
import { type Herd, herdsOn } from '../../life/wilds/herds';
import type { Figure } from '../../render/types';
import type { WorldRuntime } from '../worldRuntime';

/** Real seconds between updates of the herds around the player. */
const CHECK_INTERVAL_S = 2;
/** Distances from the player in metres up to which a herd is added, and beyond which it is removed. */
const ADD_DISTANCE = 230;
const REMOVE_DISTANCE = 300;
/** Radius of a herd, and metres that an animal walks between two places where it grazes. */
const SPREAD = 14;
const GRAZING_STEP = 5;
const GRAZING_PACE = 0.7;
/** Seconds for which a frightened animal runs. */
const FLIGHT_S = 7;
/** Least height above the water, and greatest slope, that animals walk on. */
const MIN_HEIGHT = 0.4;
const MAX_SLOPE = 1.2;
/** Collision sphere of an animal: height of its centre and radius in metres. */
const [MIDDLE_M, ROOM_M] = [0.8, 0.35];

interface Animal {
  readonly feet: MutableVec3;
  readonly figure: Figure;
  /** Seconds until it changes what it does. */
  left: number;
  pace: number;
}

export class Herds {
  readonly #herds = new Map<string, { readonly herd: Herd; readonly animals: Animal[] }>();
  readonly #loading = new Set<string>();
  #left = 0;
  readonly #undo: (() => void)[];

  constructor(private readonly world: WorldRuntime) {
    this.#undo = [
      world.played.on((seconds) => this.#update(seconds)),
      world.controller.left.on(() => this.#removeAll()),
      world.departing.on(() => this.#removeAll()),
      world.origin.register({ offsetOrigin: (dx, dz) => this.#shift(dx, dz) }),
    ];
  }

  #update(seconds: number): void {
    for (const { herd, animals } of this.#herds.values()) {
      for (const animal of animals) this.#moveAnimal(animal, herd, seconds);
    }
    this.#left -= seconds;
    if (this.#left > 0) return;
    this.#left = CHECK_INTERVAL_S;
    const { controller, streamer, clock, data, body } = this.world;
    for (const [key, { animals }] of this.#herds) {
      const isNear = animals.some(
        ({ feet }) => Math.hypot(feet[0] - body.pos[0], feet[2] - body.pos[2]) < REMOVE_DISTANCE,
      );
      if (!isNear) this.#removeHerd(key);
    }
    if (controller.mode !== 'exterior') return;
    const { x, y } = streamer.current;
    for (let py = y - 1; py <= y + 1; py++) {
      for (let px = x - 1; px <= x + 1; px++) {
        if (data.maps.locationAt(px, py)) continue;
        const climate = data.maps.getClimateIndex(px, py);
        for (const herd of herdsOn(px, py, climate, clock.worldMinutes)) void this.#addIfNear(px, py, herd);
      }
    }
  }

  async #addIfNear(px: number, py: number, herd: Herd): Promise<void> {
    const { streamer, body, controller } = this.world;
    const [west, , south] = streamer.pixelTranslation(px, py);
    const [x, z] = [west + herd.x, south + herd.z];
    const away = Math.hypot(x - body.pos[0], z - body.pos[2]);
    // A herd must not appear close to the player.
    if (
      away > ADD_DISTANCE ||
      away < herd.shy * 2 ||
      this.#herds.has(herd.key) ||
      this.#loading.has(herd.key)
    )
      return;
    if (!streamer.isReadyAt(x, z)) return;
    this.#loading.add(herd.key);
    const { art } = controller.scene.stage;
    const archive = wildAnimalArchive(herd.animal);
    await controller.visit
      .after(art.showArchives([archive]), () => this.#addHerd(px, py, herd, archive))
      .finally(() => this.#loading.delete(herd.key));
  }

  #addHerd(px: number, py: number, herd: Herd, archive: number): void {
    const { streamer, renderer } = this.world;
    // The floating origin may have moved while the textures loaded.
    const [newWest, , newSouth] = streamer.pixelTranslation(px, py);
    const animals = Array.from({ length: herd.count }, (_, place): Animal => {
      const angle = place * 2.4;
      const out = SPREAD * Math.sqrt(place / herd.count);
      const feet: MutableVec3 = [
        newWest + herd.x + Math.sin(angle) * out,
        0,
        newSouth + herd.z + Math.cos(angle) * out,
      ];
      const figure = renderer.createFigure(archive);
      figure.yaw = angle * 3;
      return { feet, figure, left: place, pace: 0 };
    }).filter((animal) => this.#putOnGround(animal) || this.#releaseAnimal(animal));
    if (animals.length > 0) this.#herds.set(herd.key, { herd, animals });
  }

  #releaseAnimal({ figure }: Animal): false {
    figure.release();
    return false;
  }

  /** Puts an animal on the ground. Returns false if it cannot stand there. */
  #putOnGround({ feet, figure }: Animal): boolean {
    const { collider } = this.world.controller.scene.stage;
    const high = collider.groundHeight(feet[0], feet[2]);
    if (!(high > MIN_HEIGHT)) return false;
    // Rocks, tents and walls.
    if (collider.sphereOverlaps([feet[0], high + MIDDLE_M, feet[2]], ROOM_M).length > 0) return false;
    feet[1] = high;
    figure.position[0] = feet[0];
    figure.position[1] = high;
    figure.position[2] = feet[2];
    return true;
  }

  #moveAnimal(animal: Animal, { shy, runs }: Herd, seconds: number): void {
    const { feet, figure } = animal;
    const { pos, crouching } = this.world.body;
    const [east, north] = [feet[0] - pos[0], feet[2] - pos[2]];
    animal.left -= seconds;
    if (animal.pace < runs && Math.hypot(east, north) < (crouching ? shy / 2 : shy)) {
      figure.yaw = Math.atan2(east, north) + (Math.random() - 0.5) * 0.9;
      animal.pace = runs;
      animal.left = FLIGHT_S;
    } else if (animal.left <= 0) {
      const grazes = animal.pace > 0 || Math.random() < 0.4;
      animal.pace = grazes ? 0 : GRAZING_PACE;
      animal.left = grazes ? 2 + Math.random() * 7 : GRAZING_STEP / GRAZING_PACE;
      if (!grazes) figure.yaw += (Math.random() - 0.5) * 2.4;
    }
    figure.pose = animal.pace > 0 ? 'walk' : 'stand';
    if (animal.pace === 0) return;
    const [x, y, z] = feet;
    feet[0] += Math.sin(figure.yaw) * animal.pace * seconds;
    feet[2] += Math.cos(figure.yaw) * animal.pace * seconds;
    if (this.#putOnGround(animal) && feet[1] - y < MAX_SLOPE * animal.pace * seconds + 0.05) return;
    feet[0] = x;
    feet[1] = y;
    feet[2] = z;
    this.#putOnGround(animal);
    figure.yaw += 1.9;
  }

  #shift(dx: number, dz: number): void {
    for (const { animals } of this.#herds.values()) {
      for (const { feet } of animals) {
        feet[0] += dx;
        feet[2] += dz;
      }
    }
  }

  #removeHerd(key: string): void {
    for (const animal of this.#herds.get(key)?.animals ?? []) this.#releaseAnimal(animal);
    this.#herds.delete(key);
  }

  #removeAll(): void {
    for (const key of this.#herds.keys()) this.#removeHerd(key);
  }

  end(): void {
    this.#removeAll();
    for (const undo of this.#undo) undo();
  }
}
