/** The residents of towns that the player visits, and which of them have died. */

import * as v from 'valibot';
import type { LocationRecord } from '../../assets/records';
import { MINUTES_PER_DAY, type WorldClock } from '../../core/clock';
import { BUILDING } from '../../core/codes/places';
import { recordOf } from '../../core/loose';
import { type Json, numbered, refill, savedForm, section } from '../../core/saveSection';
import { book, list, text } from '../../core/schema';
import type { Steps } from '../../core/steps';
import { Acquaintances, KNOWN } from '../../life/towns/acquaintances';
import { DEEDS, type DeedKind, Deeds } from '../../life/towns/deeds';
import { LivingTown } from '../../life/towns/livingTown';
import { PARENT, type Parent } from '../../life/towns/parents';
import type { PersonCard, Standing } from '../../life/towns/personCard';
import { createResidents, personKey, type Resident } from '../../life/towns/residents';
import { housesOf, placesOf } from '../../scenes/exterior/townPlaces';
import { planTown, type TownPlan } from '../../scenes/exterior/townPlan';
import type { WorldData } from '../../scenes/worldData';
import { LivingVisits } from './livingVisits';

/**
 * For each town's map id: the key of the building where a resident waits for the player, by the resident's
 * seed. Null if they are away.
 */
export type Appointments = ReadonlyMap<number, ReadonlyMap<number, number | null>>;

/** Towns kept in memory although nothing uses them. */
const MAX_CACHED = 4;

/** `dead` has ids of residents, keyed by town. */
const SAVED = savedForm('townspeople', {
  known: KNOWN,
  deeds: DEEDS,
  dead: book(list(text(40), 100), 500),
  parent: v.nullable(PARENT),
  knewParent: list(text(40), 5000),
});

/** What an heir takes over from the townspeople of a parent: the dead, and who remembers the parent. */
export function inheritedTownspeople(section: Json | undefined, parent: Parent | null): Json {
  const { known, dead } = recordOf(section);
  return JSON.parse(JSON.stringify({ dead, parent, knewParent: Object.keys(recordOf(known)) })) as Json;
}

export class LivingTowns {
  /**
   * Every town that is still in use. Weak, so that street and houses share one object without keeping it
   * alive.
   */
  readonly #towns = new Map<number, WeakRef<LivingTown>>();
  /** The latest towns, newest first. */
  readonly #cached: LivingTown[] = [];
  readonly #deeds = new Deeds();
  /** The previous player of an heir, and the people who knew them. */
  #parent: Parent | null = null;
  #knewParent: ReadonlySet<string> = new Set();
  /** What the player and the residents remember of each other, keyed by `personKey`. */
  readonly #acquaintances = new Acquaintances();
  /** Residents to add to a town's generated ones, whose ids are `known`: members of the player's family. */
  newcomers: (town: number, known: ReadonlySet<string>) => readonly Resident[] = () => [];
  /**
   * Name of a resident whom the player has courted or married, by `personKey`. Earlier versions named residents
   * differently.
   */
  nameInFamily: (key: string) => string | null = () => null;
  /**
   * Functions that return the ids of residents who have left a town, to live elsewhere or to follow the
   * player.
   */
  readonly emigrants: ((town: number) => readonly string[])[] = [];
  readonly #dead = new Map<number, Set<string>>();
  #appointments: Appointments = new Map();
  readonly #visits: LivingVisits;

  constructor(
    private readonly data: WorldData,
    private readonly clock: WorldClock,
    /** The plan of a loaded town, or null. */
    private readonly planOf: (location: LocationRecord) => TownPlan | null,
  ) {
    this.#visits = new LivingVisits(data, (town, id) => this.hasLeft(town, id));
  }

  *loadTown(location: LocationRecord): Steps<LivingTown> {
    const { mapId } = location.mapTableData;
    let town = this.#townOf(mapId);
    if (!town) {
      const plan = this.planOf(location) ?? planTown(location, this.data.blocksOf(location));
      const { x, y } = location.mapPixel;
      const climate = this.data.maps.getClimateIndex(x, y);
      const created = yield* createResidents(housesOf(plan), mapId, climate);
      const residents = created.map((one) => {
        const name = this.nameInFamily(personKey(mapId, one));
        return name === null ? one : { ...one, name };
      });
      // Another caller may have built the town between two steps. There must be only one object per town.
      town = this.#townOf(mapId);
      if (town) return this.#touch(town);
      const places = placesOf(plan);
      const inns = [...places.doors.keys()].filter((key) => places.types.get(key) === BUILDING.Tavern);
      town = new LivingTown(places, residents, {
        crews: (minutes) => this.#visits.to(location, inns, minutes).crews,
        crewsKnown: (minutes) => this.#visits.to(location, inns, minutes).known,
        slay: ({ id }) => this.recordDeath(mapId, id),
        appointed: ({ seed }) => this.#appointments.get(mapId)?.get(seed),
        deeds: { mapId, all: this.#deeds },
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
    return this.#touch(town);
  }

  #townOf(mapId: number): LivingTown | undefined {
    return this.#towns.get(mapId)?.deref();
  }

  /** Creates the residents again at the next visit, because the type of a building has changed. */
  forget(mapId: number): void {
    const town = this.#townOf(mapId);
    if (town && this.#cached.includes(town)) this.#cached.splice(this.#cached.indexOf(town), 1);
    this.#towns.delete(mapId);
  }

  #touch(town: LivingTown): LivingTown {
    town.now = this.clock.worldMinutes;
    const at = this.#cached.indexOf(town);
    if (at >= 0) this.#cached.splice(at, 1);
    this.#cached.unshift(town);
    this.#cached.length = Math.min(this.#cached.length, MAX_CACHED);
    return town;
  }

  /**
   * Records that the player speaks to somebody. Returns their earlier relationship, or null for a stranger.
   */
  meet(location: LocationRecord, resident: Resident): PersonCard | null {
    const day = Math.floor(this.clock.worldMinutes / MINUTES_PER_DAY);
    return this.#acquaintances.meet(personKey(location.mapTableData.mapId, resident), day);
  }

  /** Family and neighbours of a resident, if their town is in memory. */
  neighboursOf(town: number, who: Resident): readonly Resident[] {
    return this.#townOf(town)?.neighboursOf(who) ?? [];
  }

  /** The player did something to a resident of a town, which need not be in memory. */
  noteDeed(town: number, kind: DeedKind, { seed, name }: Pick<Resident, 'seed' | 'name'>): void {
    const day = Math.floor(this.clock.worldMinutes / MINUTES_PER_DAY);
    this.#deeds.note({ kind, town, person: seed, name, day });
    const who =
      kind === 'failed'
        ? this.#townOf(town)
            ?.people()
            .find((one) => one.seed === seed)
        : null;
    if (who) this.#acquaintances.disappoint(personKey(town, who));
  }

  forgetWedding(): void {
    this.#deeds.forgetWedding();
  }

  /** The previous player of an heir. */
  get parent(): Parent | null {
    return this.#parent;
  }

  /** For an heir: the parent, if somebody knew them. */
  parentKnownTo(location: LocationRecord, resident: Resident): Parent | null {
    return this.#knewParent.has(personKey(location.mapTableData.mapId, resident)) ? this.#parent : null;
  }

  standing(location: LocationRecord, resident: Resident): Standing | null {
    return this.#acquaintances.standing(personKey(location.mapTableData.mapId, resident));
  }

  /** Number of days on which the player has spoken to somebody. */
  daysSpoken(location: LocationRecord, resident: Resident): number {
    return this.#acquaintances.daysSpoken(personKey(location.mapTableData.mapId, resident));
  }

  /** Work and a room for somebody in a town; null if it has none, or is not in memory. */
  placeFor(town: number, luck: number): ReturnType<LivingTown['placeFor']> {
    return this.#townOf(town)?.placeFor(luck) ?? null;
  }

  /** Adds a resident to a town that is in memory. */
  join(town: number, resident: Resident): void {
    this.#townOf(town)?.join(resident);
  }

  /** Removes a resident from a town that is in memory, or with `away` false brings them back. */
  moveAway(town: number, id: string, away = true): void {
    if (away) this.#townOf(town)?.lend(id);
    else this.#townOf(town)?.giveBack(id);
  }

  /** Replaces the appointments of residents with the player. */
  appoint(appointments: Appointments): void {
    this.#appointments = appointments;
    for (const ref of this.#towns.values()) {
      const town = ref.deref();
      if (town) town.appointments++;
    }
  }

  /** Whether a resident waits at home for the player, for example with a quest. */
  awaitsPlayer(town: number, { seed }: Pick<Resident, 'seed'>): boolean {
    return typeof this.#appointments.get(town)?.get(seed) === 'number';
  }

  /** Somebody has died, here or away with the player. Visitors are dead in their home town, too. */
  recordDeath(mapId: number, id: string): void {
    const key = personKey(mapId, { id });
    const [home, own = ''] = key.split('/');
    for (const [town, name] of [
      [mapId, id],
      [Number(home), own],
    ] as const)
      this.#dead.set(town, (this.#dead.get(town) ?? new Set<string>()).add(name));
    // Towns in memory would still have them, at home or as a visitor.
    for (const [town, ref] of this.#towns) ref.deref()?.bury([town === Number(home) ? own : key]);
  }

  isDead(town: number, id: string): boolean {
    return this.#dead.get(town)?.has(id) ?? false;
  }

  /** Whether a resident is dead, lives elsewhere or follows the player. */
  hasLeft(town: number, id: string): boolean {
    return this.isDead(town, id) || this.emigrants.some((away) => away(town).includes(id));
  }

  readonly section = section(SAVED, {
    write: () => ({
      known: this.#acquaintances.write(),
      deeds: this.#deeds.write(),
      parent: this.#parent,
      knewParent: [...this.#knewParent],
      dead: Object.fromEntries([...this.#dead].map(([town, ids]) => [town, [...ids]])),
    }),
    load: ({ known, deeds, dead, parent, knewParent }) => {
      this.#parent = parent;
      this.#knewParent = new Set(knewParent);
      this.#towns.clear();
      this.#cached.length = 0;
      this.#acquaintances.load(known);
      this.#deeds.load(deeds);
      refill(
        this.#dead,
        numbered(dead).map(([town, ids]) => [town, new Set(ids)]),
      );
    },
  });
}
