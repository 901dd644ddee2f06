/** The interface of scenes, of people and buildings in them, and of the host that runs the world. */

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

/** A building of a location. */
export interface BuildingSite {
  readonly key: number;
  readonly building: TownBuilding;
  readonly location: LocationRecord;
}

/** Changes that the owner has made to a house. */
export interface HouseLook {
  /** Replaced textures of walls, floors and ceilings. */
  readonly swaps: ReadonlyMap<string, string> | null;
  /** The original furniture was removed. */
  readonly bare: boolean;
  /** Additional seats and beds, in the rooms' coordinates. */
  readonly seats: readonly Spot[];
  readonly beds: readonly OwnBed[];
}

export interface Spot {
  readonly position: Vec3;
  readonly yaw: number;
}

export interface OwnBed extends Spot {
  readonly modelId: number;
}

export interface Scene {
  readonly mode: SceneMode;
  readonly stage: Stage;
  readonly location: LocationRecord | null;
  readonly site: BuildingSite | null;
  readonly surroundings: Surroundings;
  /** Height of the water surface at a position, or null. */
  waterAt(x: number, z: number): number | null;
  /** Positions for foes, treasure and quests. */
  markers(): Iterable<Found<Marker>>;
  update(seconds: number): void;
  /** Draws moving objects. Called within the renderer's frame. */
  draw(eye: Vec3): void;
}

/** Somebody the player can talk to. */
export interface StandingPerson {
  readonly flat: PlacedFlat;
  readonly factionId: number;
  readonly nameSeed: number;
  /** The resident of a town; for others only the sprite is known. */
  readonly who?: Resident;
  /** The trade of somebody who is no resident of the town. */
  readonly trade?: () => string;
  /** Here because of a quest, or a character of the story: never serves the house. */
  readonly isOfStory?: true;
  /** Set while somebody sleeps and sees nothing: gets them out of bed. */
  readonly wake?: () => void;
  readonly position: Vec3;
  readonly yaw: number;
  readonly scene: Scene;
}

export interface SceneHost extends SceneServices {
  /** Leaves through the portal with this index. */
  leaveScene(way: number): void;
  /** Changes by the owner; null for houses that are not the player's. */
  houseLook(site: BuildingSite): HouseLook | null;
  personName(person: StandingPerson): string;
  /** Name, and the trade of somebody at work. */
  personLabel(person: StandingPerson): string;
  talkTo(person: StandingPerson): void;
  animalName(kind: 'dog' | 'cat'): string;
  /** A quest has sent away the people of a building. */
  isEmptied(site: BuildingSite): boolean;
  /** A danger keeps people indoors. */
  streetsShunned(): boolean;
  climateHere(): Climate;
  minutes(): number;
  weather(): Weather;
  /** The residents of a location, the same at every visit. */
  peopleOf(location: LocationRecord): LivingTown;
  /** The same in steps, for a town that the player walks into. */
  settleTown(location: LocationRecord): Steps<LivingTown>;
}
