/** The people of every town that the player comes to, and who of them is no more. */

import type { LocationRecord } from '../../assets/records';
import { MINUTES_PER_DAY, type WorldClock } from '../../core/clock';
import { BUILDING } from '../../core/codes/places';
import { numbered, refill, savedForm, section } from '../../core/saveSection';
import { book, list, text } from '../../core/schema';
import type { Steps } from '../../core/steps';
import { Acquaintances, KNOWN } from '../../life/towns/acquaintances';
import { LivingTown } from '../../life/towns/livingTown';
import type { PersonCard, Standing } from '../../life/towns/personCard';
import { createResidents, personKey, type Resident } from '../../life/towns/residents';
import { housesOf, placesOf } from '../../scenes/exterior/townPlaces';
import { planTown, type TownPlan } from '../../scenes/exterior/townPlan';
import type { WorldData } from '../../scenes/worldData';
import { LivingVisits } from './livingVisits';

/** Who waits where for the player, by the town's map number and their seed; null for whoever is elsewhere. */
export type Appointments = ReadonlyMap<number, ReadonlyMap<number, number | null>>;

/** Towns that are cached although nobody uses them at the moment. */
const MAX_CACHED = 4;

/** `dead` are ids of residents, by town. */
const SAVED = savedForm('townspeople', { known: KNOWN, dead: book(list(text(40), 100), 500) });

export class LivingTowns {
  /** Every town that anybody still uses: the street and the houses must have the same people. */
  readonly #towns = new Map<number, WeakRef<LivingTown>>();
  /** The latest ones, newest first. */
  readonly #cached: LivingTown[] = [];
  /** By the town's map number. */
  readonly #acquaintances = new Acquaintances();
  /** Who has come to live in a town since it was laid out: the player's family, as far as nobody there knows them. */
  newcomers: (town: number, known: ReadonlySet<string>) => readonly Resident[] = () => [];
  /** Who has left a town, to live elsewhere or to go with the player, by their id there. */
  readonly emigrants: ((town: number) => readonly string[])[] = [];
  readonly #dead = new Map<number, Set<string>>();
  #appointments: Appointments = new Map();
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
    let town = this.#townOf(mapId);
    if (!town) {
      const plan = this.planOf(location) ?? planTown(location, this.data.blocksOf(location));
      const { x, y } = location.mapPixel;
      const residents = yield* createResidents(housesOf(plan), mapId, this.data.maps.getClimateIndex(x, y));
      // Another caller may have built it between two steps: people know only one town.
      town = this.#townOf(mapId);
      if (town) return this.#present(town);
      const places = placesOf(plan);
      const inns = [...places.doors.keys()].filter((key) => places.types.get(key) === BUILDING.Tavern);
      town = new LivingTown(places, residents, {
        crews: (minutes) => this.#visits.to(location, inns, minutes).crews,
        crewsKnown: (minutes) => this.#visits.to(location, inns, minutes).known,
        slay: ({ id }) => this.#dies(mapId, id),
        appointed: ({ seed }) => this.#appointments.get(mapId)?.get(seed),
        relations: {
          note: (id, event, day) => this.#acquaintances.note(personKey(mapId, { id }), event, day),
        },
      });
      const known = new Set(residents.map(({ id }) => id));
      const [anyHouse] = [...places.doors.keys()].filter((key) => places.types.get(key)! >= BUILDING.House1);
      for (const newcomer of this.newcomers(mapId, known)) {
        const isHoused = newcomer.home !== undefined && places.doors.has(newcomer.home);
        town.join(isHoused || anyHouse === undefined ? newcomer : { ...newcomer, home: anyHouse });
      }
      for (const away of this.emigrants) for (const id of away(mapId)) town.lend(id);
      town.bury(this.#dead.get(mapId) ?? []);
      this.#towns.set(mapId, new WeakRef(town));
      for (const [key, ref] of this.#towns) if (!ref.deref()) this.#towns.delete(key);
    }
    return this.#present(town);
  }

  #townOf(mapId: number): LivingTown | undefined {
    return this.#towns.get(mapId)?.deref();
  }

  #present(town: LivingTown): LivingTown {
    town.now = this.clock.worldMinutes;
    const at = this.#cached.indexOf(town);
    if (at >= 0) this.#cached.splice(at, 1);
    this.#cached.unshift(town);
    this.#cached.length = Math.min(this.#cached.length, MAX_CACHED);
    return town;
  }

  /** The player speaks to somebody: answers what was between them until now, or null for a stranger. */
  meet(location: LocationRecord, resident: Resident): PersonCard | null {
    const day = Math.floor(this.clock.worldMinutes / MINUTES_PER_DAY);
    return this.#acquaintances.meet(personKey(location.mapTableData.mapId, resident), day);
  }

  standing(location: LocationRecord, resident: Resident): Standing | null {
    return this.#acquaintances.standing(personKey(location.mapTableData.mapId, resident));
  }

  /** Days on which the player has spoken to somebody. */
  daysSpoken(location: LocationRecord, resident: Resident): number {
    return this.#acquaintances.daysSpoken(personKey(location.mapTableData.mapId, resident));
  }

  /** Somebody comes to live in a town that the player may be in. */
  join(town: number, resident: Resident): void {
    this.#townOf(town)?.join(resident);
  }

  /** Somebody moves away from a town that the player may be in, or comes back to it. */
  moveAway(town: number, id: string, away = true): void {
    if (away) this.#townOf(town)?.lend(id);
    else this.#townOf(town)?.giveBack(id);
  }

  /** From now on these wait for the player, or are away. */
  appoint(appointments: Appointments): void {
    this.#appointments = appointments;
    for (const ref of this.#towns.values()) {
      const town = ref.deref();
      if (town) town.appointments++;
    }
  }

  /** Somebody who was away with the player does not come back. */
  fell(town: number, id: string): void {
    this.#dies(town, id);
    this.#townOf(town)?.bury([id]);
  }

  isDead(town: number, id: string): boolean {
    return this.#dead.get(town)?.has(id) ?? false;
  }

  #dies(mapId: number, id: string): void {
    const dead = this.#dead.get(mapId) ?? new Set();
    this.#dead.set(mapId, dead.add(id));
  }

  readonly section = section(SAVED, {
    write: () => ({
      known: this.#acquaintances.write(),
      dead: Object.fromEntries([...this.#dead].map(([town, ids]) => [town, [...ids]])),
    }),
    load: ({ known, dead }) => {
      this.#towns.clear();
      this.#cached.length = 0;
      this.#acquaintances.load(known);
      refill(
        this.#dead,
        numbered(dead).map(([town, ids]) => [town, new Set(ids)]),
      );
    },
  });
}
