/** What every scene offers to whoever adds to it, whom and what one meets there, and what scenes ask of whoever runs the world. */

import type { LocationRecord, Marker, PlacedFlat, TownBuilding } from '../assets/records';
import type { Climate } from '../core/codes/places';
import type { Steps } from '../core/steps';
import type { Vec3 } from '../core/units';
import type { Weather } from '../land/weather/weather';
import type { LivingTown } from '../life/towns/livingTown';
import type { Resident } from '../life/towns/residents';
import type { Surroundings } from '../render/types';
import type { SceneServices, Stage } from './stage';
import type { Found } from './stagedGroup';

export type SceneMode = 'exterior' | 'interior' | 'dungeon';

/** A building in its place. */
export interface BuildingSite {
  readonly key: number;
  readonly building: TownBuilding;
  readonly location: LocationRecord;
}

/** What the owner of a house has made of its rooms. */
export interface HouseLook {
  /** Walls, floors and ceilings that were changed. */
  readonly swaps: ReadonlyMap<string, string> | null;
  /** The furniture that the house came with was carried out. */
  readonly bare: boolean;
  /** What the household can sit on besides, in the rooms' own frame. */
  readonly seats: readonly Spot[];
}

export interface Spot {
  readonly position: Vec3;
  readonly yaw: number;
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

/** Someone one can speak to. */
export interface StandingPerson {
  readonly flat: PlacedFlat;
  readonly factionId: number;
  readonly nameSeed: number;
  /** Somebody of a town; of others one knows what their picture tells. */
  readonly who?: Resident;
  readonly position: Vec3;
  readonly yaw: number;
  readonly scene: Scene;
}

export interface SceneHost extends SceneServices {
  /** Goes out by the way of this number. */
  leaveScene(way: number): void;
  /** What has been made of a house by its owner; null for any other. */
  houseLook(site: BuildingSite): HouseLook | null;
  personName(person: StandingPerson): string;
  talkTo(person: StandingPerson): void;
  animalName(kind: 'dog' | 'cat'): string;
  /** Something is about that keeps people indoors. */
  streetsShunned(): boolean;
  climateHere(): Climate;
  minutes(): number;
  weather(): Weather;
  /** The people of a place, the same at every visit. */
  peopleOf(location: LocationRecord): LivingTown;
  /** The same in steps, for a town that one walks into. */
  settleTown(location: LocationRecord): Steps<LivingTown>;
}
