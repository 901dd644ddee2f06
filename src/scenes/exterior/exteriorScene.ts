/** The open world: towns, landscape and coast. Its parts are loaded and released as the player moves. */

import type { LocationRecord, Marker } from '../../assets/records';
import { MINUTES_PER_DAY } from '../../core/clock';
import type { Climate } from '../../core/codes/places';
import { clamp } from '../../core/maths/scalar';
import type { Steps } from '../../core/steps';
import type { Vec3 } from '../../core/units';
import type { Weather } from '../../land/weather/weather';
import { isAtPlace } from '../../life/towns/openingHours';
import type { Surroundings } from '../../render/types';
import { type Part, partsOf, StandingPeople } from '../people/standingPeople';
import { Footprints } from '../people/streetGrid';
import { Townsfolk } from '../people/townsfolk';
import type { Scene, SceneHost } from '../scene';
import type { Stage } from '../stage';
import type { Found, StagedGroup } from '../stagedGroup';
import type { TownStage } from './townStage';

export interface LandAround {
  /** The location on the player's map pixel. */
  location(): LocationRecord | null;
  towns(): Iterable<TownStage>;
  townHere(): TownStage | null;
  climateHere(): Climate;
  minutes(): number;
  weather(): Weather;
}

/**
 * Time per frame for finding residents and walkable areas of a town: a fraction of the frame, with limits in
 * milliseconds.
 */
const [MIN_LEARNING_MS, MAX_LEARNING_MS] = [3, 12];
const LEARNING_FRACTION = 0.2;

export class ExteriorScene implements Scene {
  readonly mode = 'exterior';
  readonly site = null;
  readonly surroundings: Surroundings = { kind: 'outdoors' };

  #folk: { readonly town: TownStage; readonly steps: Steps<Townsfolk>; people: Townsfolk | null } | null =
    null;
  readonly #footprints: Footprints;
  #hour = -1;
  /** People with a fixed place in a block (guards, stallkeepers), by the group they belong to. */
  readonly #standing = new Map<StagedGroup, StandingPeople>();
  /** The same people as an array, for updates in each frame. */
  readonly #keepers: StandingPeople[] = [];

  constructor(
    readonly stage: Stage,
    private readonly land: LandAround,
    private readonly host: SceneHost,
  ) {
    this.#footprints = new Footprints((modelId) => stage.art.data.mesh(modelId));
  }

  get location(): LocationRecord | null {
    return this.land.location();
  }

  /** Sea level is at height 0. */
  waterAt(): number {
    return 0;
  }

  *markers(): Iterable<Found<Marker>> {
    for (const town of this.land.towns()) for (const group of town.groups) yield* group.each('markers');
  }

  update(seconds: number): void {
    for (const town of this.land.towns()) town.update(seconds);
    this.#fillStreets(seconds);
  }

  /** Only the town that the player is in has people in its streets. */
  #fillStreets(seconds: number): void {
    const { land, stage, host } = this;
    const town = land.townHere();
    if (this.#folk && this.#folk.town !== town) {
      this.#folk.people?.release();
      this.#folk = null;
      for (const people of this.#keepers) people.release();
      this.#keepers.length = 0;
      this.#standing.clear();
    }
    if (!town?.corner) return;
    const climate = land.climateHere();
    this.#keepStalls(town, climate);
    for (let at = 0; at < this.#keepers.length; at++) {
      const people = this.#keepers[at]!;
      if (!people.isEmpty) people.update(seconds, stage.body.pos);
    }
    this.#folk ??= {
      town,
      steps: Townsfolk.settle(stage, this, host, town, this.#footprints),
      people: null,
    };
    const { people, steps } = this.#folk;
    if (people) people.update(seconds, town.corner, stage.body.pos, land.minutes(), land.weather());
    else {
      const end =
        performance.now() + clamp(seconds * 1000 * LEARNING_FRACTION, MIN_LEARNING_MS, MAX_LEARNING_MS);
      while (!this.#folk.people && performance.now() < end) {
        const step = steps.next();
        if (step.done) this.#folk.people = step.value;
      }
    }
  }

  /** Shows people with a fixed place. */
  #keepStalls(town: TownStage, climate: Climate): void {
    const hour = Math.floor((this.land.minutes() % MINUTES_PER_DAY) / 60);
    // The number of groups grows while the town's blocks are being added.
    const isComplete = this.#standing.size === town.groups.length;
    if (hour === this.#hour && isComplete && !this.#keepers.some(({ canReturn }) => canReturn)) return;
    this.#hour = hour;
    for (const group of town.groups) {
      let people = this.#standing.get(group);
      if (!people) {
        people = new StandingPeople(this.stage, this, this.host);
        this.#standing.set(group, people);
        this.#keepers.push(people);
      }
      const parts = [...partsOf(group, this, climate, town.repeats.get(group))];
      const isThere = ({ look, factionId }: Part) => isAtPlace(look, factionId, hour);
      void people.show(new Map(parts.filter(([, part]) => isThere(part))));
    }
  }

  draw(eye: Vec3): void {
    for (const town of this.land.towns()) town.draw(eye);
    this.stage.creatures.showFigures();
  }
}
