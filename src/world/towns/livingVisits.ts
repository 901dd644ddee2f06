/** Visitors from neighbouring towns. Worked out in slices between frames. */

import type { LocationRecord } from '../../assets/records';
import { MINUTES_PER_DAY } from '../../core/clock';
import { isTown } from '../../core/codes/places';
import { runInSlices, type Steps } from '../../core/steps';
import { nameOfPlace } from '../../land/places/placeNames';
import type { Crew } from '../../life/towns/livingTown';
import { createResidents, type Resident } from '../../life/towns/residents';
import { type Neighbour, STAY_DAYS, visitorsOf } from '../../life/towns/visits';
import { housesOf } from '../../scenes/exterior/townPlaces';
import { planTownInSteps } from '../../scenes/exterior/townPlan';
import type { WorldData } from '../../scenes/worldData';

/** Greatest distance of their home towns in map pixels, and the number of those towns. */
const MAX_DISTANCE = 14;
const MAX_TOWNS = 4;

interface Visits {
  readonly stay: number;
  crews: readonly Crew[];
  /** Resolves once `crews` is complete. */
  known: Promise<void>;
}

export class LivingVisits {
  /** Keyed by the town's map id. Valid for one stay. */
  readonly #visits = new Map<number, Visits>();

  constructor(
    private readonly data: WorldData,
    /** Whether a resident of a town has died or moved away. */
    private readonly isGone: (town: number, id: string) => boolean,
  ) {}

  /**
   * Visitors of a town at this time. `crews` is empty until they are worked out. `inns` are the keys of
   * buildings that take guests.
   */
  to(
    { mapTableData: { mapId }, mapPixel }: LocationRecord,
    inns: readonly number[],
    minutes: number,
  ): Visits {
    const day = Math.floor(minutes / MINUTES_PER_DAY);
    const stay = Math.floor(day / STAY_DAYS);
    let visits = this.#visits.get(mapId);
    if (visits?.stay !== stay) {
      const begun: Visits = { stay, crews: [], known: Promise.resolve() };
      visits = begun;
      this.#visits.set(mapId, begun);
      begun.known = runInSlices(
        visitorsOf(mapId, inns, this.#townsAround(mapPixel.x, mapPixel.y), day, this.isGone),
      ).then(
        (crews) => {
          begun.crews = crews;
        },
        (error: unknown) => console.warn('[living] nobody comes to visit:', error),
      );
    }
    return visits;
  }

  /** Nearest first. */
  #townsAround(x: number, y: number): Neighbour[] {
    const { maps } = this.data;
    const found: { readonly away: number; readonly town: LocationRecord }[] = [];
    for (let dy = -MAX_DISTANCE; dy <= MAX_DISTANCE; dy++) {
      for (let dx = -MAX_DISTANCE; dx <= MAX_DISTANCE; dx++) {
        const at = dx === 0 && dy === 0 ? null : maps.locationAt(x + dx, y + dy);
        const town = at && maps.getLocation(at.region, at.location);
        if (town && isTown(town.mapTableData.locationType)) {
          found.push({ away: Math.hypot(dx, dy), town });
        }
      }
    }
    found.sort((a, b) => a.away - b.away);
    return found.slice(0, MAX_TOWNS).map(({ town }) => ({
      mapId: town.mapTableData.mapId,
      name: nameOfPlace(town),
      residents: () => this.#residentsOf(town),
    }));
  }

  *#residentsOf(town: LocationRecord): Steps<readonly Resident[]> {
    const { x, y } = town.mapPixel;
    const plan = yield* planTownInSteps(town, this.data.blocksOf(town));
    return yield* createResidents(
      housesOf(plan),
      town.mapTableData.mapId,
      this.data.maps.getClimateIndex(x, y),
    );
  }
}
