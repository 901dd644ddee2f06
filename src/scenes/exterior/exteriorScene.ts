/** The open land: streets, hills and shores. What stands in it comes and goes with the player's way. */

import type { LocationRecord, Marker } from '../../assets/records';
import type { Climate } from '../../core/codes/places';
import type { Vec3 } from '../../core/units';
import type { Surroundings } from '../../render/types';
import { addPeople } from '../people/standingPeople';
import { Townsfolk } from '../people/townsfolk';
import type { Scene, SceneHost } from '../scene';
import type { Stage } from '../stage';
import type { Found, StagedGroup } from '../stagedGroup';
import type { TownStage } from './townStage';

export interface LandAround {
  /** The place on the player's map pixel. */
  location(): LocationRecord | null;
  towns(): Iterable<TownStage>;
  townHere(): TownStage | null;
  climateHere(): Climate;
  hour(): number;
  /** Scene height of the sea. */
  seaLevel(): number;
}

export class ExteriorScene implements Scene {
  readonly mode = 'exterior';
  readonly site = null;
  readonly surroundings: Surroundings = { kind: 'outdoors' };

  #folk: { readonly town: TownStage; readonly people: Townsfolk } | null = null;
  /** Guards at the gate, keepers of stalls: whoever has a place in a block, by the group they came with. */
  readonly #standing = new Map<StagedGroup, readonly (() => void)[]>();

  constructor(
    readonly stage: Stage,
    private readonly land: LandAround,
    private readonly host: SceneHost,
  ) {}

  get location(): LocationRecord | null {
    return this.land.location();
  }

  waterAt(): number {
    return this.land.seaLevel();
  }

  *markers(): Iterable<Found<Marker>> {
    for (const town of this.land.towns()) for (const group of town.groups) yield* group.each('markers');
  }

  update(seconds: number): void {
    for (const town of this.land.towns()) town.update(seconds);
    this.#fillStreets(seconds);
  }

  /** Only the place that the player is in has its people in the streets. */
  #fillStreets(seconds: number): void {
    const { land, stage, host } = this;
    const town = land.townHere();
    if (this.#folk && this.#folk.town !== town) {
      this.#folk.people.release();
      this.#folk = null;
      for (const undo of [...this.#standing.values()].flat()) undo();
      this.#standing.clear();
    }
    if (!town?.corner) return;
    // Blocks stand up one after another.
    for (const group of town.groups) {
      if (!this.#standing.has(group)) this.#standing.set(group, addPeople(stage, this, group, host));
    }
    this.#folk ??= { town, people: new Townsfolk(stage, this, host, town, land.climateHere()) };
    this.#folk.people.update(seconds, town.corner, stage.body.pos, land.hour());
  }

  draw(eye: Vec3): void {
    for (const town of this.land.towns()) town.draw(eye);
    this.stage.creatures.showFigures();
  }
}
