/** A town and its people: who lives and works where, who is where at an hour, who saw what the player did. */

import { MINUTES_PER_DAY } from '../../core/clock';
import { BUILDING } from '../../core/codes/places';
import { seededRandom } from '../../core/random';
import type { Vec3 } from '../../core/units';
import { type Whereabouts, whereabouts } from './dayPlan';
import type { Resident } from './residents';

export interface TownDoor {
  readonly building: number;
  /** Metres from the map pixel's corner, on the doorstep; the yaw looks into the street. */
  readonly x: number;
  readonly z: number;
  readonly yaw: number;
}

export interface TownPlaces {
  /** Building types by the building's key. */
  readonly types: ReadonlyMap<number, number>;
  readonly doors: ReadonlyMap<number, TownDoor>;
}

/** People who travel the roads together, and lodge in towns on their way. */
export interface Crew {
  readonly members: readonly Resident[];
  /** The door that they sleep behind. */
  readonly lodging: number;
}

export interface TownOptions {
  /** Remembers what people think of the player. */
  readonly relations?: { note(person: string, event: 'slain' | 'crime', day: number): void };
  /** Hears of a killing, and whether anybody saw it. */
  readonly slay?: (resident: Resident, minutes: number, witnessed: boolean) => void;
  /** Crews that are in the town now. */
  readonly crews?: (minutes: number) => readonly Crew[];
  /** Settles once it is known which crews these are; until then there are none. */
  readonly crewsKnown?: (minutes: number) => Promise<void>;
  /** Where somebody waits for the player, by the key of the building: null for whoever an errand has taken elsewhere. */
  readonly appointed?: (resident: Resident) => number | null | undefined;
}

/** What a body in the world knows of whom it belongs to. */
export interface Living {
  readonly res: Resident;
  readonly town: LivingTown;
}

const byId = (a: Resident, b: Resident): number => (a.id < b.id ? -1 : a.id > b.id ? 1 : 0);

export class LivingTown {
  /** Game minutes. */
  now = 0;
  /** Grows whenever somebody begins to wait, or waits no longer: rooms are filled anew. */
  appointments = 0;
  /** Residents who are away with the player or on somebody's errand. */
  readonly #lent = new Set<string>();
  readonly #dead = new Set<string>();
  readonly #people: Map<string, Resident>;
  /** Residents who stand or walk where they can see a point: told by whoever puts them up, in the streets or a room. */
  readonly watching = new Set<(position: Vec3) => readonly Resident[]>();

  constructor(
    readonly places: TownPlaces,
    residents: readonly Resident[],
    private readonly options: TownOptions = {},
  ) {
    this.#people = new Map(residents.map((resident) => [resident.id, resident]));
  }

  /** Everyone who is not away, and who has come from elsewhere. */
  people(): Resident[] {
    return [...this.#people.values(), ...this.#visitors()].filter(
      (resident) => !this.#lent.has(resident.id) && this.options.appointed?.(resident) !== null,
    );
  }

  /** Null for the dead, and for those who are away. */
  find(id: string): Resident | null {
    if (this.#lent.has(id)) return null;
    return this.#people.get(id) ?? this.#visitors().find((visitor) => visitor.id === id) ?? null;
  }

  /** For whoever fills a room once and not at every moment. */
  async visitorsKnown(): Promise<void> {
    await this.options.crewsKnown?.(this.now);
  }

  #visitors(): Resident[] {
    const crews = this.options.crews?.(this.now) ?? [];
    return crews.flatMap(({ members }) => members.filter(({ id }) => !this.#dead.has(id)));
  }

  join(resident: Resident): void {
    this.#lent.delete(resident.id);
    this.#people.set(resident.id, resident);
  }

  lend(id: string): void {
    this.#lent.add(id);
  }

  giveBack(id: string): void {
    this.#lent.delete(id);
  }

  /** The dead of earlier days. */
  bury(ids: Iterable<string>): void {
    for (const id of ids) this.#bury(id);
  }

  #bury(id: string): void {
    this.#people.delete(id);
    this.#dead.add(id);
  }

  /** The building where somebody stays for the player's sake; null for whoever comes and goes as ever. */
  waitsIn(resident: Resident): number | null {
    return this.options.appointed?.(resident) ?? null;
  }

  whereabouts(resident: Resident, minutes = this.now, wet = false): Whereabouts {
    const waits = this.waitsIn(resident);
    if (waits === null) return whereabouts(resident, minutes, wet);
    return waits === resident.home ? 'home' : waits === resident.work ? 'work' : 'tavern';
  }

  /** The tavern where somebody spends their evenings. */
  localOf({ seed }: Resident, minutes: number): number | null {
    const taverns = [...this.places.types].filter(([, type]) => type === BUILDING.Tavern);
    if (taverns.length === 0) return null;
    const random = seededRandom(seed + Math.floor(minutes / MINUTES_PER_DAY / 7));
    return taverns[Math.floor(random() * taverns.length)]![0];
  }

  /** Who is in a building at that moment, as its rooms should show. */
  peopleIn(building: number, minutes: number, wet: boolean): Resident[] {
    return this.people().filter((resident) => this.buildingOf(resident, minutes, wet) === building);
  }

  /** The building that somebody is in; null for whoever is out in the streets. */
  buildingOf(resident: Resident, minutes: number, wet: boolean): number | null {
    const waits = this.waitsIn(resident);
    if (waits !== null) return waits;
    switch (whereabouts(resident, minutes, wet)) {
      case 'home':
        return resident.home ?? null;
      case 'work':
        return resident.work ?? null;
      case 'tavern':
        return this.localOf(resident, minutes);
      case 'street':
        return null;
    }
  }

  /** Guests who sleep in a tavern: those who live there without working there, and crews on their way. */
  lodgersAt(building: number, minutes: number): Resident[] {
    if (this.places.types.get(building) !== BUILDING.Tavern) return [];
    const crews = this.options.crews?.(minutes) ?? [];
    const lodging = new Map(crews.flatMap(({ members, lodging }) => members.map(({ id }) => [id, lodging])));
    const everyone = new Map(
      [...this.people(), ...crews.flatMap(({ members }) => members)].map((one) => [one.id, one]),
    );
    return [...everyone.values()]
      .filter(({ id, work, home }) => {
        if (work === building) return false;
        const door = lodging.get(id) ?? home;
        return door !== undefined && this.places.doors.get(door)?.building === building;
      })
      .sort(byId);
  }

  /** Those who share somebody's home. */
  kinOf({ id, home }: Resident): Resident[] {
    if (home === undefined || this.places.types.get(home) === BUILDING.Tavern) return [];
    return this.people().filter((other) => other.id !== id && other.home === home);
  }

  /** Those who saw what was done at a place, besides the one whom it was done to. */
  witnesses(position: Vec3, victim: string): readonly Resident[] {
    return [...this.watching].flatMap((look) => look(position)).filter(({ id }) => id !== victim);
  }

  /** The player has struck somebody: they and whoever saw it remember. */
  wronged({ feet, living }: { readonly feet: Vec3; readonly living?: Living }): void {
    if (living?.town !== this) return;
    const day = Math.floor(this.now / MINUTES_PER_DAY);
    for (const { id } of [living.res, ...this.witnesses(feet, living.res.id)])
      this.options.relations?.note(id, 'crime', day);
  }

  /** The player has killed somebody: the kin mourn, the witnesses remember. Answers who it was, or null for a stranger. */
  slain(body: { readonly feet: Vec3; readonly living?: Living }): string | null {
    if (body.living?.town !== this) return null;
    const { res } = body.living;
    const { relations, slay } = this.options;
    const day = Math.floor(this.now / MINUTES_PER_DAY);
    const witnesses = this.witnesses(body.feet, res.id);
    slay?.(res, this.now, witnesses.length > 0);
    for (const { id } of this.kinOf(res)) relations?.note(id, 'slain', day);
    for (const { id } of witnesses) relations?.note(id, 'crime', day);
    this.#lent.delete(res.id);
    this.#bury(res.id);
    return res.id;
  }
}
