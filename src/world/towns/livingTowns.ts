/** The people of every town that the player comes to, and who of them is no more. */

import type { LocationRecord } from '../../assets/records';
import { MINUTES_PER_DAY, type WorldClock } from '../../core/clock';
import { BUILDING } from '../../core/codes/places';
import type { Json, SaveSection } from '../../core/saveSection';
import type { Steps } from '../../core/steps';
import { Acquaintances } from '../../life/towns/acquaintances';
import { LivingTown } from '../../life/towns/livingTown';
import type { PersonCard } from '../../life/towns/personCard';
import { type Resident, settle } from '../../life/towns/residents';
import { housesOf, placesOf } from '../../scenes/exterior/townPlaces';
import { planTown, type TownPlan } from '../../scenes/exterior/townPlan';
import type { WorldData } from '../../scenes/worldData';
import { LivingVisits } from './livingVisits';

/** Towns whose people are kept at hand. */
const KEPT = 4;

export class LivingTowns {
  readonly #towns = new Map<number, LivingTown>();
  /** By the town's map number. */
  readonly #acquaintances = new Acquaintances();
  /** Who has come to live in a town since it was laid out: the player's children. */
  newcomers: (town: number) => readonly Resident[] = () => [];
  readonly #dead = new Map<number, Set<string>>();
  readonly #visits: LivingVisits;

  constructor(
    private readonly data: WorldData,
    private readonly clock: WorldClock,
    /** The plan of a place that stands, or null. */
    private readonly planOf: (location: LocationRecord) => TownPlan | null,
  ) {
    this.#visits = new LivingVisits(data);
  }

  *settle(location: LocationRecord): Steps<LivingTown> {
    const { mapId } = location.mapTableData;
    let town = this.#towns.get(mapId);
    if (!town) {
      const plan = this.planOf(location) ?? planTown(location, (name) => this.data.blocks.getTownBlock(name));
      const { x, y } = location.mapPixel;
      const residents = yield* settle(housesOf(plan), mapId, this.data.maps.getClimateIndex(x, y));
      const places = placesOf(plan);
      const inns = [...places.doors.keys()].filter((key) => places.types.get(key) === BUILDING.Tavern);
      town = new LivingTown(places, residents, {
        crews: (minutes) => this.#visits.to(location, inns, minutes).crews,
        crewsKnown: (minutes) => this.#visits.to(location, inns, minutes).known,
        slay: ({ id }) => this.#dies(mapId, id),
        relations: { note: (id, event, day) => this.#acquaintances.note(`${mapId}/${id}`, event, day) },
      });
      for (const resident of this.newcomers(mapId)) town.join(resident);
      town.bury(this.#dead.get(mapId) ?? []);
      this.#towns.set(mapId, town);
      for (const oldest of this.#towns.keys()) {
        if (this.#towns.size <= KEPT) break;
        this.#towns.delete(oldest);
      }
    }
    town.now = this.clock.skyMinutes;
    return town;
  }

  /** The player speaks to somebody: answers what was between them until now, or null for a stranger. */
  meet(location: LocationRecord, { id }: Resident): PersonCard | null {
    const day = Math.floor(this.clock.skyMinutes / MINUTES_PER_DAY);
    return this.#acquaintances.meet(`${location.mapTableData.mapId}/${id}`, day);
  }

  /** Days on which the player has spoken to somebody. */
  daysSpoken(location: LocationRecord, { id }: Resident): number {
    return this.#acquaintances.daysSpoken(`${location.mapTableData.mapId}/${id}`);
  }

  /** Somebody comes to live in a town that the player may be in. */
  join(town: number, resident: Resident): void {
    this.#towns.get(town)?.join(resident);
  }

  #dies(mapId: number, id: string): void {
    const dead = this.#dead.get(mapId) ?? new Set();
    this.#dead.set(mapId, dead.add(id));
  }

  get section(): SaveSection {
    return {
      key: 'townspeople',
      write: (): Json => ({
        known: this.#acquaintances.write(),
        dead: Object.fromEntries([...this.#dead].map(([town, ids]) => [town, [...ids]])),
      }),
      load: (raw) => {
        this.#towns.clear();
        this.#dead.clear();
        const { dead, known } = (typeof raw === 'object' && raw !== null ? raw : {}) as {
          dead?: unknown;
          known?: unknown;
        };
        this.#acquaintances.load(known);
        if (typeof dead !== 'object' || dead === null) return;
        for (const [town, ids] of Object.entries(dead)) {
          if (Array.isArray(ids))
            this.#dead.set(Number(town), new Set(ids.filter((id) => typeof id === 'string')));
        }
      },
    };
  }
}
