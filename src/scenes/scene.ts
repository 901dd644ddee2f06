/** What every scene offers to whoever adds to it, and what scenes ask of whoever runs the world. */

import type { LocationRecord, Marker, TownBuilding } from '../assets/records';
import type { Climate } from '../core/codes/places';
import type { Steps } from '../core/steps';
import type { Vec3 } from '../core/units';
import type { Weather } from '../land/weather/weather';
import type { LivingTown } from '../life/towns/livingTown';
import type { Surroundings } from '../render/types';
import type { StandingPerson } from './people/standingPeople';
import type { SceneServices, Stage } from './stage';
import type { Found } from './stagedGroup';

export type SceneMode = 'exterior' | 'interior' | 'dungeon';

/** A building in its place. */
export interface BuildingSite {
  readonly key: number;
  readonly building: TownBuilding;
  readonly location: LocationRecord;
}

export interface Scene {
  readonly mode: SceneMode;
  readonly stage: Stage;
  readonly location: LocationRecord | null;
  readonly site: BuildingSite | null;
  readonly surroundings: Surroundings;
  /** Height of the water's surface over a point, or null. */
  waterAt(x: number, z: number): number | null;
  /** Places set aside for foes, treasure and quests. */
  markers(): Iterable<Found<Marker>>;
  update(seconds: number): void;
  /** Draws what moves, within the renderer's frame. */
  draw(eye: Vec3): void;
}

export interface SceneHost extends SceneServices {
  /** Goes out by the way of this number. */
  leaveScene(way: number): void;
  personName(person: StandingPerson): string;
  talkTo(person: StandingPerson): void;
  animalName(kind: 'dog' | 'cat'): string;
  climateHere(): Climate;
  minutes(): number;
  weather(): Weather;
  /** The people of a place, the same at every visit. */
  peopleOf(location: LocationRecord): LivingTown;
  /** The same in steps, for a town that one walks into. */
  settleTown(location: LocationRecord): Steps<LivingTown>;
}
