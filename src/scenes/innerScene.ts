/** A scene behind a door: a building's rooms or a dungeon. It is built as a whole and released on leaving. */

import type { LocationRecord, Marker, PlacedFlat, Portal } from '../assets/records';
import type { FloatingOrigin } from '../core/floatingOrigin';
import type { Json } from '../core/saveSection';
import { DUNGEON_BLOCK_METRES, type MutableVec3, type Vec3 } from '../core/units';
import { isWet } from '../land/weather/weather';
import type { LivingTown } from '../life/towns/livingTown';
import { SolidWorld } from '../physics/solidWorld';
import type { PlayerMotor } from '../player/playerMotor';
import type { Surroundings } from '../render/types';
import { t } from '../text/textManager';
import { addFurniture } from './furniture';
import { peopleOfRooms } from './interior/roomLife';
import { addLadders } from './ladders';
import { type Part, partsOf, StandingPeople } from './people/standingPeople';
import type { BuildingSite, OwnBed, Scene, SceneHost, SceneMode, Spot, StandingPerson } from './scene';
import type { SceneArt } from './sceneArt';
import { Stage } from './stage';
import { type Found, type PlacedPart, StagedGroup } from './stagedGroup';
import { USE_REACH } from './things';

/** Far below the land, out of reach of its lights. */
const DEPTH = -2000;

export interface InnerPlan {
  readonly mode: Exclude<SceneMode, 'exterior'>;
  /** Key of the scene in saves. */
  readonly key: string;
  readonly location: LocationRecord;
  readonly site: BuildingSite | null;
  /** Number in a save of the player's position: the building's key, or 0 for a dungeon. */
  readonly savedAs: number;
  readonly parts: readonly PlacedPart[];
  readonly surroundings: Surroundings;
  readonly waterLevel: number | null;
  /** Text key of the exit's name. */
  readonly exitName: string;
  /** Textures that replace the original ones. */
  readonly swaps?: ReadonlyMap<string, string>;
  /** Additional seats and beds that the owner has placed. */
  readonly seats?: readonly Spot[];
  readonly beds?: readonly OwnBed[];
}

export interface Arrival {
  readonly position: Vec3;
  readonly yaw: number;
}

export class InnerScene implements Scene {
  readonly mode: InnerPlan['mode'];
  readonly location: LocationRecord;
  readonly site: BuildingSite | null;
  readonly surroundings: Surroundings;
  readonly stage: Stage;
  readonly #group: StagedGroup;
  readonly #undo: (() => void)[] = [];
  readonly #ways: Found<Portal>[];
  readonly #people: StandingPeople;
  #peopledAt = -1;
  #town: LivingTown | null = null;
  /** The town's appointment count when the rooms were last filled. */
  #appointments = 0;
  #released = false;

  private constructor(
    readonly plan: InnerPlan,
    art: SceneArt,
    body: PlayerMotor,
    private readonly host: SceneHost,
    origin: FloatingOrigin,
  ) {
    this.mode = plan.mode;
    this.location = plan.location;
    this.site = plan.site;
    this.surroundings = plan.surroundings;
    this.stage = new Stage(art, new SolidWorld(), body, host, origin);
    this.#group = new StagedGroup(
      this.stage,
      plan.key,
      [0, DEPTH, 0],
      plan.parts,
      plan.swaps ? { swaps: plan.swaps } : {},
    );
    for (const _step of this.#group.putUp());
    this.#group.light(true);
    if (plan.waterLevel !== null) this.#undo.push(this.#flood(plan.waterLevel));
    this.#ways = [...this.#group.each('portals')].filter(({ what }) => what.to !== 'interior');
    for (const way of this.#ways) this.#undo.push(this.#addWayOut(way, host));
    this.#undo.push(...addLadders(this.stage, this.markers()), ...addFurniture(this.stage, this.markers()));
    this.#people = new StandingPeople(this.stage, this, host);
  }

  /** Nobody stands or sits where the player will arrive. */
  static async open(
    plan: InnerPlan,
    art: SceneArt,
    body: PlayerMotor,
    host: SceneHost,
    origin: FloatingOrigin,
    arrive: (scene: InnerScene) => Arrival,
  ): Promise<InnerScene> {
    await art.prepare(plan.parts.map(({ part }) => part));
    if (plan.swaps)
      await art.showArchives(new Set([...plan.swaps.values()].map((worn) => parseInt(worn, 10))));
    const scene = new InnerScene(plan, art, body, host, origin);
    await scene.#fill(arrive(scene).position);
    return scene;
  }

  /** Changes with the hour and the weather, so that a loaded game has the same people in the rooms. */
  get #hour(): number {
    return Math.floor(this.host.minutes() / 60) * 2 + Number(isWet(this.host.weather()));
  }

  async #fill(kept: Vec3): Promise<void> {
    this.#peopledAt = this.#hour;
    if (this.site) {
      const town = this.host.peopleOf(this.location);
      this.#town = town;
      this.#appointments = town.appointments;
      town.watching.add(this.#people.witnesses);
      await town.visitorsKnown();
    }
    if (!this.#released) await this.#people.show(this.#whoIsHere(kept));
  }

  #whoIsHere(kept: Vec3): ReadonlyMap<string, Part> {
    const { host, site, location } = this;
    const climate = host.climateHere();
    if (!site) return partsOf(this.#group, this, climate);
    if (host.isEmptied(site)) return new Map();
    const hour = {
      kept,
      minutes: Math.floor(this.#peopledAt / 2) * 60,
      wet: this.#peopledAt % 2 === 1,
      seats: this.plan.seats ?? [],
      beds: this.plan.beds ?? [],
    };
    return peopleOfRooms(this, site, this.#group, host.peopleOf(location), climate, hour);
  }

  /** One water surface below all blocks: it is visible where the floor is lower. */
  #flood(level: number): () => void {
    const { renderer } = this.stage.art;
    const corners = this.plan.parts.map(({ place }) => place.position);
    const west = Math.min(...corners.map(([x]) => x));
    const south = Math.min(...corners.map(([, , z]) => z));
    const width = Math.max(...corners.map(([x]) => x)) - west + DUNGEON_BLOCK_METRES;
    const depth = Math.max(...corners.map(([, , z]) => z)) - south + DUNGEON_BLOCK_METRES;
    const pool = renderer.createPool(width, depth, this.#group.toScene([west, level, south]));
    return () => pool.release();
  }

  #addWayOut(way: Found<Portal>, host: SceneHost): () => void {
    return this.stage.things.add({
      kind: 'portal',
      position: [...way.position] as MutableVec3,
      radius: way.what.width / 2,
      height: way.what.height,
      solid: null,
      reach: USE_REACH,
      name: () => t(this.plan.exitName),
      use: () => host.leaveScene(this.#ways.indexOf(way)),
    });
  }

  /** The people in these rooms now. */
  get people(): Iterable<StandingPerson> {
    return this.#people.present();
  }

  markers(): Iterable<Found<Marker>> {
    return this.#group.each('markers');
  }

  flats(): Iterable<Found<PlacedFlat>> {
    return this.#group.each('flats');
  }

  /** Position after coming in through the portal with this index. */
  arrival(way: number): Arrival {
    const portal = this.#ways[way] ?? this.#ways[0];
    const markers = [...this.markers()].filter(({ what }) => what.kind === 'enter' || what.kind === 'start');
    const nearest = (to: Vec3) =>
      markers.reduce<Found<Marker> | null>(
        (best, marker) =>
          !best || distance(marker.position, to) < distance(best.position, to) ? marker : best,
        null,
      );
    const marker = portal ? nearest(portal.position) : (markers[0] ?? null);
    if (marker && (!portal || distance(marker.position, portal.position) < 6)) return marker;
    if (!portal) throw new Error(`[scene] ${this.plan.key} has no way in`);
    const [x, y, z] = portal.position;
    const away = 1.1;
    return {
      position: [x + Math.sin(portal.yaw) * away, y, z + Math.cos(portal.yaw) * away],
      yaw: portal.yaw,
    };
  }

  /** Converts a point in the rooms' coordinates, which saves use. */
  toScene([x, y, z]: Vec3): Vec3 {
    return this.#group.toScene([x, y, z]);
  }

  fromScene([x, y, z]: Vec3): Vec3 {
    const [ox, oy, oz] = this.#group.origin;
    return [x - ox, y - oy, z - oz];
  }

  /** Where the player's feet will be once the lift below them has arrived. Saves have no movement half done. */
  afterLift([x, y, z]: Vec3): Vec3 {
    const [dx, dy, dz] = this.#group.wayLeft;
    return [x + dx, y + dy, z + dz];
  }

  /** The first marker of a kind, for example where a new character wakes up. */
  marked(kind: Marker['kind']): Arrival | null {
    for (const marker of this.markers()) if (marker.what.kind === kind) return marker;
    return null;
  }

  /** Texture of the floor at a position, as `archive_record`. */
  floorUnder(feet: Vec3): string | null {
    return this.#group.surfaceUnder(feet);
  }

  waterAt(): number | null {
    return this.plan.waterLevel === null ? null : this.plan.waterLevel + DEPTH;
  }

  update(seconds: number): void {
    this.#group.update(seconds);
    this.#people.update(seconds, this.stage.body.pos);
    const isOld = this.#hour !== this.#peopledAt || (this.#town?.appointments ?? 0) !== this.#appointments;
    if (isOld) void this.#fill(this.stage.body.pos);
  }

  draw(eye: Vec3): void {
    this.#group.draw(eye);
    this.stage.creatures.showFigures();
  }

  /** A blow or missile has hit an object. */
  strike(key: string): void {
    this.#group.strike(key);
  }

  save(): Json {
    return this.stage.registry.collectSaveData() as unknown as Json;
  }

  restore(raw: Json | undefined): void {
    this.stage.registry.restore(raw);
  }

  release(): void {
    this.#released = true;
    for (const undo of this.#undo) undo();
    this.#town?.watching.delete(this.#people.witnesses);
    this.#people.release();
    this.#group.release();
    this.stage.close();
  }
}

function distance(a: Vec3, b: Vec3): number {
  return Math.hypot(a[0] - b[0], a[1] - b[1], a[2] - b[2]);
}
