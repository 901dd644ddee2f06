/** The route of a journey as points on the ground, computed a few map pixels ahead. */

import { type MapPixel, type MutableVec3, TILE_METRES, type Vec3, WORLD_HEIGHT } from '../../core/units';
import type { LocationRect } from '../../land/ground/flatten';
import { roadLine } from '../../land/roads/roadLine';
import { isCrossroads } from '../../land/roads/roadMasks';
import { aroundPlace, type Point } from '../../rules/travel/aroundPlace';
import { type Effort, groundWay } from '../../rules/travel/groundWay';
import { arrivalOn } from '../landings';
import type { Uses } from '../uses';
import { effortOn } from './openLand';
import { Streets } from './streets';

/** Metres of grass between the outermost blocks of a walled town and its walls. */
const WALL_GAP_M = 24;
/** Map pixels of road that are computed at a time: all at once would stall a frame. */
const PIXELS_AHEAD = 8;
/** Metres that the route keeps away from a camp that the player has noticed, and the additional effort within them. */
const [CAMP_CLEARANCE_M, CAMP_EFFORT] = [130, 20];
/** Metres from a point at which the player turns to the next one: on the road, on open land, and between houses. */
const [ROAD_TURN_M, LAND_TURN_M, STREET_TURN_M] = [6, 2, 1.5];
/** Points of roads are closer together than this. Farther ones have open land between them. */
const OPEN_LAND_M = 40;
/** How many points are tried: those off the roads may be on a cliff or in water. */
const POINTS_TRIED = 4;

export class WayAhead {
  /** The route in map pixels, and how many of them have been computed. */
  #pixels: readonly MapPixel[] = [];
  #computed = 0;
  /** How many map pixels have been passed. */
  #passed = 0;
  /** In metres from the south-west corner of the province. */
  #points: readonly Point[] = [];
  #next = 0;
  /** How many of the points are corners of streets. */
  #streetCorners = 0;
  /** How many of the points lead over open land, which was searched for a way. */
  #searched = 0;
  /** A camp to walk around. */
  #camp: Point | null = null;
  readonly #corner: MutableVec3 = [0, 0, 0];

  constructor(private readonly world: Uses<'body' | 'data' | 'streamer' | 'townHere'>) {}

  begin(pixels: readonly MapPixel[]): void {
    this.#pixels = pixels;
    this.#computed = 0;
    this.#passed = 0;
    this.#computeAhead();
    const streets = this.#outOfTown();
    const on = streets.length > 0 ? this.#pointBeyondTown(0) : this.#nearest(this.#points);
    const before = streets.length > 0 ? streets : this.#roundTown(this.#points[on]!);
    this.#follow([...before, ...this.#points.slice(on)], { streetCorners: streets.length });
    this.#endBeforeSite();
    this.#crossOpenLand();
  }

  #follow(points: readonly Point[], { streetCorners = 0, searched = 0 } = {}): void {
    this.#points = points;
    this.#next = 0;
    this.#streetCorners = streetCorners;
    this.#searched = searched;
  }

  /** Finds a way to the next point if no road leads there. */
  #crossOpenLand(): void {
    if (this.isInStreets || this.#next < this.#searched || this.away < OPEN_LAND_M) return;
    const { streamer, body } = this.world;
    const land = this.#land;
    const from: Point = [body.pos[0] - land[0], body.pos[2] - land[2]];
    const effortHere = effortOn((x, y) => streamer.at(x, y));
    const effort: Effort = (column, row) =>
      effortHere(column, row) +
      (this.#isNearCamp([column * TILE_METRES, row * TILE_METRES]) ? CAMP_EFFORT : 0);
    for (let to = this.#next; to < this.#points.length && to < this.#next + POINTS_TRIED; to++) {
      const way = groundWay(from, this.#points[to]!, effort);
      if (!way) continue;
      this.#follow([...way, ...this.#points.slice(to + 1)], { searched: way.length });
      return;
    }
  }

  /**
   * In the wild, the last point is where travellers arrive instead of the map pixel's middle. It is set on the way to
   * it, as that land is loaded by then. A crossroads is a goal of its own.
   */
  #endBeforeSite(): void {
    const { data, streamer } = this.world;
    const goal = this.#pixels.at(-1);
    if (!goal || !this.isLast || data.maps.locationAt(goal.x, goal.y)) return;
    if (isCrossroads(data.maps.planes, goal.x, goal.y)) return;
    const [west, , south] = this.#land;
    const [x, z] = this.#points[this.#next]!;
    const [east, , north] = arrivalOn(streamer, goal, [west + x, 0, south + z]);
    this.#points = this.#points.with(-1, [east - west, north - south]);
  }

  /** The next route leads around a camp at this point of the scene. */
  avoidCamp(x: number, z: number): void {
    const land = this.#land;
    this.#camp = [x - land[0], z - land[2]];
  }

  #isNearCamp([x, z]: Point): boolean {
    return this.#camp !== null && Math.hypot(x - this.#camp[0], z - this.#camp[1]) < CAMP_CLEARANCE_M;
  }

  /** Index of the first point from `first` on that is outside of the town here; -1 if the route ends in it. */
  #pointBeyondTown(first: number): number {
    const rect = this.world.townHere()?.plan.rect;
    const land = this.#land;
    return this.#points.findIndex(
      ([east, north], at) =>
        at >= first && !(rect && this.isInside(rect, [east + land[0], 0, north + land[2]])),
    );
  }

  /** Through the streets and the nearest gate towards the road. Empty if the player is not among the houses. */
  #outOfTown(): readonly Point[] {
    const { data, body } = this.world;
    const town = this.world.townHere();
    const road = this.#points[this.#pointBeyondTown(0)];
    if (!town?.corner || !road || !this.isInside(town.plan.rect, body.pos)) return [];
    const [west, , south] = town.corner;
    const land = this.#land;
    const [x, z] = [west - land[0], south - land[2]];
    const from: Point = [body.pos[0] - west, body.pos[2] - south];
    const corners = new Streets(data, town.plan).way(from, [road[0] - x, road[1] - z]);
    return corners.slice(1).map(([east, north]): Point => [east + x, north + z]);
  }

  /** Computes the next stretch of the road. */
  #computeAhead(): void {
    const { maps } = this.world.data;
    const end = this.#computed + PIXELS_AHEAD;
    const isPlace = (x: number, y: number) => maps.locationAt(x, y) !== null;
    const line = roadLine(maps.planes, this.#pixels, isPlace, this.#computed, end);
    const goal = end < this.#pixels.length ? null : line.at(-1);
    // The gap that this leaves in the road is crossed like open land, around the camp.
    this.#follow(line.filter((point) => point === goal || !this.#isNearCamp(point)));
    this.#computed = end;
  }

  /** Points that lead around the town to the road, instead of against its wall. */
  #roundTown(to: Point): readonly Point[] {
    const { streamer, body } = this.world;
    const plan = this.world.townHere()?.plan;
    if (!plan) return [];
    const { rect, location } = plan;
    const green = location.exterior.exteriorData.walled ? WALL_GAP_M : 0;
    const land = this.#land;
    const corner = streamer.pixelTranslation(streamer.current.x, streamer.current.y);
    const [x, z] = [corner[0] - land[0], corner[2] - land[2]];
    return aroundPlace([body.pos[0] - land[0], body.pos[2] - land[2]], to, {
      west: x + rect.xMin * TILE_METRES + green,
      south: z + rect.yMin * TILE_METRES + green,
      east: x + rect.xMax * TILE_METRES - green,
      north: z + rect.yMax * TILE_METRES - green,
    });
  }

  /** Index of the point after the nearest one, so that the journey does not begin with a step back. */
  #nearest(road: readonly Point[]): number {
    const away = road.map((point) => this.#awayFrom(point));
    return Math.min(away.indexOf(Math.min(...away)) + 1, away.length - 1);
  }

  /** Scene position of the province's south-west corner. */
  get #land(): MutableVec3 {
    return this.world.streamer.pixelTranslation(0, WORLD_HEIGHT - 1, this.#corner);
  }

  #awayFrom([x, z]: Point): number {
    const land = this.#land;
    const { pos } = this.world.body;
    return Math.hypot(land[0] + x - pos[0], land[2] + z - pos[2]);
  }

  /** Metres to the next point. */
  get away(): number {
    return this.#awayFrom(this.#points[this.#next]!);
  }

  /** The player is among the houses of the town where the journey began. */
  get isInStreets(): boolean {
    return this.#next < this.#streetCorners;
  }

  /** The player is close enough to the next point to turn to the one after it. */
  get isAtPoint(): boolean {
    const turn = this.#next < this.#searched ? LAND_TURN_M : ROAD_TURN_M;
    return this.away < (this.isInStreets ? STREET_TURN_M : turn);
  }

  get heading(): number {
    const [x, z] = this.#points[this.#next]!;
    const land = this.#land;
    const { pos } = this.world.body;
    return Math.atan2(land[0] + x - pos[0], land[2] + z - pos[2]);
  }

  /** The next point is the last one. */
  get isLast(): boolean {
    return this.#next === this.#points.length - 1 && this.#computed >= this.#pixels.length;
  }

  /** Moves on to the next point. */
  next(): void {
    this.#next++;
    if (this.#next === this.#points.length) this.#computeAhead();
    this.#endBeforeSite();
    this.#crossOpenLand();
  }

  /** Map pixels left. Off the route: as many as when the player left it. */
  get pixelsLeft(): number {
    const { x, y } = this.world.streamer.current;
    const at = this.#pixels.findIndex((pixel) => pixel.x === x && pixel.y === y);
    if (at >= 0) this.#passed = at;
    return this.#pixels.length - 1 - this.#passed;
  }

  /** Leads the route around the town here. Returns false if it ends in the town. */
  passRound(): boolean {
    const beyond = this.#pointBeyondTown(this.#next + 1);
    if (beyond < 0) return false;
    this.#follow([...this.#roundTown(this.#points[beyond]!), ...this.#points.slice(beyond)]);
    this.#crossOpenLand();
    return true;
  }

  isInside(rect: LocationRect, [x, , z]: Vec3): boolean {
    const { streamer } = this.world;
    const [west, , south] = streamer.pixelTranslation(streamer.current.x, streamer.current.y);
    return (
      x > west + rect.xMin * TILE_METRES &&
      x < west + rect.xMax * TILE_METRES &&
      z > south + rect.yMin * TILE_METRES &&
      z < south + rect.yMax * TILE_METRES
    );
  }
}
