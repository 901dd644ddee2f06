/** A town's residents: where they live and work, where they are at a time, and who witnessed a crime. */

import { MINUTES_PER_DAY } from '../../core/clock';
import { BUILDING } from '../../core/codes/places';
import { seededRandom } from '../../core/random';
import type { Vec3 } from '../../core/units';
import { drinkersAmong, isAsleep, visitsParents, type Whereabouts, whereabouts } from './dayPlan';
import type { Deed, DeedKind, Deeds, Relation, ToldDeed } from './deeds';
import { areGatesLocked, isOpen, openingHours } from './openingHours';
import { EMPLOYERS, type HouseKind, isQuietAt, type Resident, SHARED_HOMES } from './residents';
import { type Tie, tiesOf } from './ties';

export interface TownDoor {
  readonly building: number;
  /** Metres from the map pixel's corner; the yaw points to the street. */
  readonly x: number;
  readonly z: number;
  readonly yaw: number;
}

export interface TownPlaces {
  /** Building types by building key. */
  readonly types: ReadonlyMap<number, number>;
  readonly doors: ReadonlyMap<number, TownDoor>;
  /** Building key of the knights' first hall; 0 if the town has none. */
  readonly orderHall: number;
}

interface BuildingOf {
  readonly key: number;
  readonly data: HouseKind;
}

/** Travellers who stay in a town together. */
export interface Crew {
  readonly members: readonly Resident[];
  /** Key of the door of their lodging. */
  readonly lodging: number;
}

export interface TownOptions {
  /** Stores what people think of the player. */
  readonly relations?: { note(person: string, event: 'slain' | 'crime', day: number): void };
  /** The player's deeds in all towns, and the map id of this town. */
  readonly deeds?: { readonly mapId: number; readonly all: Deeds };
  /** Called for a killing, with whether there were witnesses. */
  readonly slay?: (resident: Resident, minutes: number, witnessed: boolean) => void;
  /** Travellers who are in the town at a time. */
  readonly crews?: (minutes: number) => readonly Crew[];
  /** Resolves when `crews` is known for this time; until then it returns none. */
  readonly crewsKnown?: (minutes: number) => Promise<void>;
  /**
   * Key of the building where a person waits for the player; null if a quest has them elsewhere, undefined if they have
   * no appointment.
   */
  readonly appointed?: (resident: Resident) => number | null | undefined;
}

/** Links an NPC's body to its resident. */
export interface Living {
  readonly res: Resident;
  readonly town: LivingTown;
}

/** Metres between the doors of neighbours. */
const NEIGHBOUR_M = 40;

/** Game minutes for which people stay up after something has woken them. */
const AWAKE_MINUTES = 180;
/** Game minutes for which people stay outdoors after running out of a building. */
const OUTSIDE_MINUTES = 60;

const byId = (a: Resident, b: Resident): number => (a.id < b.id ? -1 : a.id > b.id ? 1 : 0);

export class LivingTown {
  /** Game minutes. */
  now = 0;
  /** Increased when somebody starts or stops waiting, so that rooms are filled again. */
  appointments = 0;
  /** Residents who are away with the player or for a quest. */
  readonly #lent = new Set<string>();
  readonly #dead = new Set<string>();
  /** Game minutes at which the people of a building were woken last. */
  readonly #wokenAt = new Map<number, number>();
  /** Game minutes at which residents last ran out of a building, by their id. */
  readonly #ranOutAt = new Map<string, number>();
  readonly #people: Map<string, Resident>;
  /** Keys of the buildings. */
  readonly #taverns: readonly number[];
  readonly #drinkers: number;
  #ties: ReadonlyMap<string, Tie> | null = null;
  /** Functions that return the residents who can see a position. Scenes that show residents add theirs. */
  readonly watching = new Set<(position: Vec3) => readonly Resident[]>();

  constructor(
    readonly places: TownPlaces,
    private readonly residents: readonly Resident[],
    private readonly options: TownOptions = {},
  ) {
    this.#people = new Map(residents.map((resident) => [resident.id, resident]));
    this.#taverns = [...places.types].flatMap(([key, type]) => (type === BUILDING.Tavern ? key : []));
    this.#drinkers = drinkersAmong(residents.length, this.#taverns.length);
  }

  /** All residents and visitors who are present. */
  people(minutes = this.now): Resident[] {
    return [...this.#people.values(), ...this.#visitors(minutes)].filter(
      (resident) => !this.#lent.has(resident.id) && this.options.appointed?.(resident) !== null,
    );
  }

  /** Null for the dead and the absent. */
  find(id: string): Resident | null {
    if (this.#lent.has(id)) return null;
    return this.#people.get(id) ?? this.#visitors().find((visitor) => visitor.id === id) ?? null;
  }

  /** Waits until visitors are known. For rooms, which are filled only once. */
  async visitorsKnown(): Promise<void> {
    await this.options.crewsKnown?.(this.now);
  }

  #visitors(minutes = this.now): Resident[] {
    const crews = this.options.crews?.(minutes) ?? [];
    return crews.flatMap(({ members }) => members.filter(({ id }) => !this.#dead.has(id)));
  }

  join(resident: Resident): void {
    this.#lent.delete(resident.id);
    this.#people.set(resident.id, resident);
  }

  /** A resident by the seed of their name, also while they are away. */
  withSeed(seed: number): Resident | undefined {
    return [...this.#people.values()].find((resident) => resident.seed === seed);
  }

  lend(id: string): void {
    this.#lent.add(id);
  }

  giveBack(id: string): void {
    this.#lent.delete(id);
  }

  /** Removes people who died earlier. */
  bury(ids: Iterable<string>): void {
    for (const id of ids) this.#bury(id);
  }

  #bury(id: string): void {
    this.#people.delete(id);
    this.#dead.add(id);
  }

  /** Key of the building where a person waits for the player; null if they follow their usual schedule. */
  waitsIn(resident: Resident): number | null {
    return this.options.appointed?.(resident) ?? null;
  }

  whereabouts(resident: Resident, minutes = this.now, wet = false): Whereabouts {
    const waits = this.waitsIn(resident);
    if (waits === null) {
      const ranOutAt = this.#ranOutAt.get(resident.id) ?? -Infinity;
      if (Math.abs(minutes - ranOutAt) < OUTSIDE_MINUTES) return 'street';
      return this.#serves(resident, minutes) ? 'work' : whereabouts(resident, minutes, wet, this.#drinkers);
    }
    return waits === resident.home ? 'home' : waits === resident.work ? 'work' : 'tavern';
  }

  /**
   * Keepers of inns and shops stay there while the house is open. Inns are open all night: a keeper who has moved to the
   * player's house leaves in the evening.
   */
  #serves({ job, work, home }: Resident, minutes: number): boolean {
    const type = job === 'keeper' && work !== undefined ? this.places.types.get(work) : undefined;
    const hour = (minutes % MINUTES_PER_DAY) / 60;
    if (type === undefined || !isOpen(type, hour)) return false;
    return work === home || openingHours(type) !== null || !areGatesLocked(hour);
  }

  /** Work in a shop or tavern, and a room at an inn, for somebody who looks for both. `luck` is from 0 to 1. */
  placeFor(luck: number): { readonly work: number; readonly home: number } | null {
    const ofType = (types: readonly number[]) =>
      [...this.places.types].flatMap(([key, type]) => (types.includes(type) ? key : []));
    const inns = ofType([BUILDING.Tavern]);
    const shops = ofType(EMPLOYERS);
    const [work, home] = [shops, inns].map((all) => all[Math.floor(luck * all.length)]);
    return work === undefined || home === undefined ? null : { work, home };
  }

  /** The tavern that a resident visits this week. */
  localOf({ seed }: Resident, minutes: number): number | null {
    const random = seededRandom(seed + Math.floor(minutes / MINUTES_PER_DAY / 7));
    return this.#taverns[Math.floor(random() * this.#taverns.length)] ?? null;
  }

  /** Everybody in a building at a time. */
  peopleIn(building: number, minutes: number, wet: boolean): Resident[] {
    return this.people().filter((resident) => this.buildingOf(resident, minutes, wet) === building);
  }

  /** The building that a person is in; null if they are in the street. */
  buildingOf(resident: Resident, minutes: number, wet: boolean): number | null {
    const waits = this.waitsIn(resident);
    if (waits !== null) return waits;
    switch (this.whereabouts(resident, minutes, wet)) {
      case 'home':
        return (visitsParents(resident, minutes) ? resident.visits : resident.home) ?? null;
      case 'work':
        return resident.work ?? null;
      case 'tavern':
        return this.localOf(resident, minutes);
      case 'street':
        return null;
    }
  }

  /** Guests who sleep in a tavern: those who live there without working there, and travellers. */
  lodgersAt(building: number, minutes: number): Resident[] {
    if (this.places.types.get(building) !== BUILDING.Tavern) return [];
    const crews = this.options.crews?.(minutes) ?? [];
    const lodging = new Map(crews.flatMap(({ members, lodging }) => members.map(({ id }) => [id, lodging])));
    const everyone = new Map(this.people(minutes).map((one) => [one.id, one]));
    return [...everyone.values()]
      .filter(({ id, work, home }) => {
        if (work === building) return false;
        const door = lodging.get(id) ?? home;
        return door !== undefined && this.places.doors.get(door)?.building === building;
      })
      .sort(byId);
  }

  /** The family of a resident; null for those who live among colleagues or guests. */
  kinOf(who: Resident): readonly Resident[] | null {
    return this.#isShared(who.home) ? null : this.#housematesOf(who);
  }

  #isShared(home: number | undefined): boolean {
    return home !== undefined && SHARED_HOMES.includes(this.places.types.get(home));
  }

  /** Those in the same home, family or not, except guests of an inn. */
  #housematesOf({ id, home }: Resident): Resident[] {
    if (home === undefined || this.places.types.get(home) === BUILDING.Tavern) return [];
    return this.people().filter((other) => other.id !== id && other.home === home);
  }

  /** What a resident has to do with another; null if there is nothing, or the other is gone. */
  tieOf({ id }: Resident): Tie | null {
    // From all who ever lived here, so that a death does not change the stories of the others.
    this.#ties ??= tiesOf(this.residents);
    const tie = this.#ties.get(id);
    return tie && this.find(tie.other.id) ? tie : null;
  }

  /** Residents who can see a position, except the victim. */
  witnesses(position: Vec3, victim: string): readonly Resident[] {
    return [...this.watching].flatMap((look) => look(position)).filter(({ id }) => id !== victim);
  }

  get #today(): number {
    return Math.floor(this.now / MINUTES_PER_DAY);
  }

  /** The player did something to a resident, who remembers it. */
  noteDeed(kind: DeedKind, { seed, name }: Resident): void {
    const { deeds } = this.options;
    deeds?.all.note({ kind, town: deeds.mapId, person: seed, name, day: this.#today });
  }

  /** The deed of the player that a resident would speak of. */
  deedToldBy(who: Resident): ToldDeed | null {
    const { deeds } = this.options;
    return deeds?.all.toldBy((person) => this.#relationTo(who, person), deeds.mapId, this.#today) ?? null;
  }

  #relationTo(who: Resident, person: number): Relation | null {
    if (who.seed === person) return 'own';
    // Also of people who have moved away: their family still lives here.
    const other = this.residents.find(({ seed }) => seed === person);
    if (!other) return null;
    if (who.home !== undefined && who.home === other.home) return this.#isShared(who.home) ? 'near' : 'kin';
    if (who.work !== undefined && who.work === other.work) return 'near';
    const [a, b] = [who, other].map(({ home }) =>
      home === undefined ? undefined : this.places.doors.get(home),
    );
    return a && b && Math.hypot(a.x - b.x, a.z - b.z) < NEIGHBOUR_M ? 'near' : null;
  }

  /** Family first, then neighbours. */
  neighboursOf(who: Resident): Resident[] {
    const related = (kind: Relation) =>
      this.people().filter((one) => this.#relationTo(one, who.seed) === kind);
    return [...related('kin'), ...related('near')];
  }

  /** Deeds of the player that are news here. */
  deedNews(): readonly Deed[] {
    const { deeds } = this.options;
    return deeds?.all.news(deeds.mapId, this.#today) ?? [];
  }

  /** People of a house were woken in the night, and do not go back to bed at once. */
  wokenIn(building: number, minutes: number): void {
    this.#wokenAt.set(building, minutes);
  }

  /** Whether a person of this building is in bed there. */
  isInBed(who: Resident, { key, data }: BuildingOf, minutes: number, wet: boolean): boolean {
    const isUp = Math.abs(minutes - (this.#wokenAt.get(key) ?? -Infinity)) < AWAKE_MINUTES;
    if (isUp || who.home !== key || this.waitsIn(who) === key || !isAsleep(who, minutes)) return false;
    // Inns are open all night, but their guests go to bed.
    const isGuest = data.buildingType === BUILDING.Tavern && who.work !== key;
    return isGuest
      ? this.whereabouts(who, minutes, wet) === 'home'
      : isQuietAt(data, (minutes % MINUTES_PER_DAY) / 60);
  }

  /** A resident ran out of a building, and does not come back at once. */
  ranOut({ id }: Resident, minutes: number): void {
    this.#ranOutAt.set(id, minutes);
  }

  /** The player attacked or robbed somebody: all witnesses remember it, too. */
  wronged(kind: 'theft' | 'blow', victim: Resident, position: Vec3): void {
    this.noteDeed(kind, victim);
    for (const { id } of [victim, ...this.witnesses(position, victim.id)])
      this.options.relations?.note(id, 'crime', this.#today);
  }

  /** The player was seen taking things from a house: its people remember it, first of all one who saw it. */
  houseRobbed(building: number, position: Vec3): void {
    const isOfHouse = ({ home, work }: Resident) => home === building || work === building;
    const victim = [...this.witnesses(position, ''), ...this.people()].find(isOfHouse);
    if (victim) this.wronged('theft', victim, position);
  }

  /**
   * The player killed somebody: those who shared their home and witnesses remember it, unless the player was in the
   * shape of a beast. Returns the resident's id, or null if the body is not from this town.
   */
  slain(body: { readonly feet: Vec3; readonly living?: Living }, isRecognised = true): string | null {
    if (body.living?.town !== this) return null;
    const { res } = body.living;
    const { relations, slay } = this.options;
    const day = this.#today;
    const witnesses = this.witnesses(body.feet, res.id);
    slay?.(res, this.now, witnesses.length > 0);
    this.noteDeed(isRecognised ? 'slain' : 'mauled', res);
    if (isRecognised) {
      const mourners = [...this.#housematesOf(res).map(({ id }) => id), ...(res.kin ?? [])];
      for (const id of mourners) relations?.note(id, 'slain', day);
      for (const { id } of witnesses) relations?.note(id, 'crime', day);
    }
    this.#lent.delete(res.id);
    this.#bury(res.id);
    return res.id;
  }
}
