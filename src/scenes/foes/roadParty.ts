/** A group of travellers on a road: they walk together, stop for the player, and can fight. */

import type { Leader } from '../../combat/battlefield';
import { FACTION } from '../../core/codes/factions';
import { figureArchive } from '../../core/codes/people';
import type { Climate } from '../../core/codes/places';
import { copyPoint } from '../../core/maths/points';
import { yawBetween } from '../../core/maths/scalar';
import { seededRandom } from '../../core/random';
import type { MutableVec3, Vec3 } from '../../core/units';
import { membersOf, type Trip, walkedBy, wayOf } from '../../life/roads/wayfarers';
import { coatedArchive } from '../../life/towns/coats';
import { coatFor } from '../../life/towns/resident';
import { type PathPlace, pointAlongPath } from '../../life/towns/walkingPath';
import { createFoe } from '../../rules/foes/createFoe';
import type { Scene, StandingPerson } from '../scene';
import { type Thing, USE_REACH } from '../things';
import type { FightStage } from './fightStage';
import type { Foe } from './foe';

/** Metres between two members, and distance ahead of them at which their next goal is. */
const MEMBER_GAP_M = 2.2;
const GOAL_DISTANCE_M = 5;
/** Metres to the right of the road's centre: they walk in pairs. */
const LANES_M = [0.5, 1.7] as const;
const FIRE_ASIDE = 4.5;
/** They stop for a player within this distance in metres, for a limited number of seconds. */
const STOP_DISTANCE_M = 3.4;
const STOP_SECONDS = 14;
const TURN_RATE = 5;

/** What a group needs from the world. */
export interface RoadLand {
  readonly scene: Scene;
  readonly climate: Climate;
  readonly level: number;
  /** Scene position of the land's south-west corner. */
  corner(): Vec3;
  groundHeight(x: number, z: number): number;
  nameOf(person: StandingPerson): string;
  talkTo(person: StandingPerson): void;
}

interface Walker {
  readonly foe: Foe;
  readonly thing: Thing;
  readonly person: StandingPerson;
  readonly goal: Leader & { readonly feet: MutableVec3 };
  readonly aside: number;
  /** Position on the road of their next goal, in metres. */
  along: number;
}

export class RoadParty {
  readonly #walkers: Walker[] = [];
  readonly #place: PathPlace = { x: 0, z: 0, yaw: 0 };
  #stopLeft = STOP_SECONDS;
  /** They are camping for the night. */
  rests = false;
  /** The last of them has been killed. */
  isWipedOut = false;

  private constructor(
    public trip: Trip,
    readonly stage: FightStage,
    private readonly land: RoadLand,
  ) {}

  /** Null if the scene ends before the textures are loaded. */
  static async meet(
    trip: Trip,
    stage: FightStage,
    land: RoadLand,
    minutes: () => number,
  ): Promise<RoadParty | null> {
    const members = membersOf(trip).map(({ look, seed }) => ({
      seed,
      archive: coatedArchive(figureArchive(look), coatFor(look, seed, land.climate)),
    }));
    await Promise.all([
      stage.prepare([trip.row.foe]),
      stage.stage.art.showArchives(members.map(({ archive }) => archive)),
    ]);
    if (stage.life.over) return null;
    const party = new RoadParty(trip, stage, land);
    const walked = walkedBy(trip, minutes());
    for (const [place, member] of members.entries()) party.#add(place, member, walked);
    return party;
  }

  #add(place: number, { seed, archive }: { seed: number; archive: number }, walked: number): void {
    const { stage, trip, land } = this;
    const robs = trip.row.key === 'robbers';
    const aside = LANES_M[place % 2]!;
    const along = walked - Math.floor(place / 2) * MEMBER_GAP_M;
    const feet: MutableVec3 = [0, 0, 0];
    this.#put(feet, along, aside);
    const entity = createFoe(trip.row.foe, land.level, seededRandom(seed));
    const foe = stage.add(entity, { feet, yaw: this.#place.yaw, owner: 'traveller', archive });
    foe.ai.ourSide = !robs;
    foe.ai.calmed = robs;
    const goal = { feet: [...feet] satisfies MutableVec3 as MutableVec3 };
    foe.leader = goal;
    const person: StandingPerson = {
      flat: { archive, record: 0, position: foe.feet },
      // The leader of a group of merchants trades.
      factionId: place === 0 && trip.row.key === 'merchants' ? FACTION.Merchants : 0,
      nameSeed: seed,
      position: foe.feet,
      yaw: 0,
      scene: land.scene,
    };
    const thing: Thing = {
      kind: 'person',
      position: [...foe.feet],
      radius: 0.4,
      height: 1.8,
      solid: null,
      reach: USE_REACH,
      name: () => land.nameOf(person),
      use: () => land.talkTo(person),
    };
    stage.stage.things.add(thing);
    this.#walkers.push({ foe, thing, person, goal, aside, along });
  }

  /** Writes a position next to the road's centre into `feet`. */
  #put(feet: MutableVec3, along: number, aside: number): void {
    const { x, z, yaw } = pointAlongPath(this.trip.road.path, along, this.#place);
    const corner = this.land.corner();
    feet[0] = corner[0] + x + Math.cos(yaw) * aside;
    feet[2] = corner[2] + z - Math.sin(yaw) * aside;
    feet[1] = this.land.groundHeight(feet[0], feet[2]);
  }

  update(seconds: number, player: Vec3, resting: boolean): void {
    for (let at = this.#walkers.length - 1; at >= 0; at--) {
      const { foe, thing } = this.#walkers[at]!;
      if (!foe.dead) continue;
      this.stage.stage.things.remove(thing);
      this.#walkers.splice(at, 1);
      this.isWipedOut = this.#walkers.length === 0;
    }
    this.rests = resting && !this.#isInWater();
    const near = this.distanceTo(player) < STOP_DISTANCE_M;
    this.#stopLeft = near ? this.#stopLeft - seconds : Math.min(STOP_SECONDS, this.#stopLeft + seconds);
    const stops = this.rests || (near && this.#stopLeft > 0);
    const ahead = this.#walkers[0]?.along ?? 0;
    for (const [place, walker] of this.#walkers.entries()) {
      const { foe, thing, goal, aside } = walker;
      const { feet } = foe;
      copyPoint(thing.position, foe.shown);
      if (stops) {
        copyPoint(goal.feet, feet);
        if (near && !foe.ai.target) this.#face(foe, player, seconds);
        continue;
      }
      const left = Math.hypot(goal.feet[0] - feet[0], goal.feet[2] - feet[2]);
      const behind = ahead - Math.floor(place / 2) * MEMBER_GAP_M;
      // Members who have fallen behind catch up; nobody overtakes the first.
      if (left < GOAL_DISTANCE_M && (place === 0 || walker.along <= behind))
        walker.along = Math.min(wayOf(this.trip), walker.along + (GOAL_DISTANCE_M - left) * 0.5);
      this.#put(goal.feet, walker.along, aside);
    }
  }

  /** They do not camp in water. */
  #isInWater(): boolean {
    return this.#walkers.some(({ foe: { feet } }) => {
      const water = this.stage.waterAt(feet[0], feet[2]);
      return water !== null && water > feet[1];
    });
  }

  #face(foe: Foe, [x, , z]: Vec3, seconds: number): void {
    const yaw = Math.atan2(x - foe.feet[0], z - foe.feet[2]);
    const turn = yawBetween(foe.yaw, yaw);
    foe.yaw += turn * Math.min(1, TURN_RATE * seconds);
  }

  /** Position of their campfire, next to the road. */
  fireplace(): Vec3 {
    const place: MutableVec3 = [0, 0, 0];
    this.#put(place, this.#walkers[0]?.along ?? 0, FIRE_ASIDE);
    return place;
  }

  distanceTo([x, , z]: Vec3): number {
    return Math.min(...this.#walkers.map(({ foe }) => Math.hypot(foe.feet[0] - x, foe.feet[2] - z)));
  }

  /** Whether they are at the end of their way, perhaps before their time: see `walkedBy`. */
  get hasArrived(): boolean {
    return (this.#walkers[0]?.along ?? 0) >= wayOf(this.trip);
  }

  /** Direction of the road where they are. */
  get heading(): number {
    return pointAlongPath(this.trip.road.path, this.#walkers[0]?.along ?? 0, this.#place).yaw;
  }

  get head(): Foe | null {
    return this.#walkers[0]?.foe ?? null;
  }

  get last(): Foe | null {
    return this.#walkers.at(-1)?.foe ?? null;
  }

  get fights(): boolean {
    return this.#walkers.some(({ foe }) => foe.ai.target !== null);
  }

  has(person: StandingPerson): boolean {
    return this.#walkers.some((walker) => walker.person === person);
  }

  includes(foe: Leader): boolean {
    return this.#walkers.some((walker) => walker.foe.ai === foe);
  }

  /** The whole group attacks the player. */
  turnOnPlayer(): void {
    for (const { foe, thing } of this.#walkers) {
      foe.leader = null;
      foe.leaveOwner();
      foe.ai.struckBy(this.stage.player, 0, this.stage);
      this.stage.stage.things.remove(thing);
    }
    this.#walkers.length = 0;
  }

  /** Removes all of them, including the dead. */
  leave(): void {
    for (const { foe, thing } of this.#walkers) {
      this.stage.stage.things.remove(thing);
      this.stage.remove(foe);
    }
    this.#walkers.length = 0;
  }
}
