/**
 * Marks for boats. On the map: the player's boats. On the compass: ships that chase the player, ships that
 * have surrendered, and the boat that waits for her voyage.
 */

import { isOnMap } from '../../core/units';
import type { CompassMark } from '../../ui/hud/compass';
import type { MapPlace } from '../../ui/map/mapPlaces';
import type { WorldRuntime } from '../worldRuntime';
import type { Boat } from './boat';
import { boatLabel } from './boatNames';
import type { Fleet } from './fleet';
import type { SeaShip } from './ships/seaShip';

interface Mark extends CompassMark {
  readonly xz: [x: number, z: number];
  mark: CompassMark['mark'];
}

export class SeaMarks {
  /** The player's boat that is ready for a voyage while the player is ashore. */
  waiting: Boat | null = null;
  readonly #known: Mark[] = [];
  readonly #shown: Mark[] = [];

  constructor(
    { hud, controller }: WorldRuntime,
    private readonly fleet: Fleet,
    ships: readonly SeaShip[],
  ) {
    hud.mapMarks.answer('sea', () =>
      fleet.boats.flatMap((boat): MapPlace[] => {
        const pixel = fleet.pixelOf(boat);
        if (boat.within !== '' || !isOnMap(pixel.x, pixel.y)) return [];
        return [{ name: boatLabel(boat, fleet.boats), region: '', kind: 'spots', rank: 1, pixel }];
      }),
    );
    hud.compassMarks.answer('sea', () => {
      this.#shown.length = 0;
      if (controller.mode !== 'exterior') return this.#shown;
      for (const { boat, mood, chases } of ships) {
        if (chases) this.#show(boat, 'foe');
        else if (mood === 'struck') this.#show(boat, 'spot');
      }
      if (this.waiting) this.#show(this.waiting, 'spot');
      return this.#shown;
    });
  }

  #show(boat: Boat, mark: CompassMark['mark']): void {
    const [x, , z] = this.fleet.at(boat);
    const known = this.#known[this.#shown.length] ?? { xz: [0, 0], mark, a: 1 };
    this.#known[this.#shown.length] = known;
    known.mark = mark;
    known.xz[0] = x;
    known.xz[1] = z;
    this.#shown.push(known);
  }
}
