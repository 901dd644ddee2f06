/**
 * Loads and removes map pixels around the player, nearest first, and moves the floating origin so that
 * positions stay small. Workers build the ground; locations are built in small steps between frames.
 */

import type { FloatingOrigin, PositionHolder } from '../../core/floatingOrigin';
import {
  MAP_PIXEL_METRES,
  MAP_PIXEL_UNITS,
  type MapPixel,
  type MutableVec3,
  mapPixelOrigin,
  metresFromUnits,
  pixelKey,
  type Vec3,
  WORLD_HEIGHT,
} from '../../core/units';
import type { TownStage } from '../../scenes/exterior/townStage';
import { LoadedPixel, type PixelWorkshop } from './loadedPixel';

/** Grounds requested from the workers at once. More would only delay the next nearest one. */
const MAX_PENDING = 3;
/** After this many failures a location is left out, and a journey is aborted. */
const MAX_TRIES = 3;
/** Delay before ground that failed to load is requested again. */
const RETRY_MS = 3000;
/** Distance from the origin, in map pixels, at which the floating origin moves. */
const MAX_ORIGIN_DISTANCE = 1.5;
/** The player's own map pixel and its neighbours. */
const NEIGHBOURHOOD = 9;
/** Frames in which all other map pixels are checked for new work once nothing was left to do. */
const IDLE_TURNS = 8;
/** Metres around the player in which the land must be complete before they can walk there. */
const WALK_MARGIN = 3;

export class WorldStreamer implements PositionHolder {
  /** The map pixel that the player is in. */
  current: MapPixel = { x: 0, y: 0 };
  /** Keyed by `pixelKey`. */
  readonly loaded = new Map<string, LoadedPixel>();
  /** Radius in map pixels in which land is loaded. */
  distance = 4;
  /** The pixels of `loaded`, nearest first. */
  #order: LoadedPixel[] = [];
  /** Cache of the towns in `#order`. Valid while `#townsKnown`. */
  readonly #towns: TownStage[] = [];
  #townsKnown = false;
  /** Position and radius for which `#order` was made. */
  #orderedAround: MapPixel | null = null;
  #orderedDistance = 0;
  /** Whether pixels within the radius may not be requested yet. */
  #missing = true;
  #pending = 0;
  /** The last check has found nothing to do. */
  #idle = false;
  #turn = 0;
  /** Keyed by `pixelKey`: how often the ground has failed to load. */
  readonly #failures = new Map<string, number>();
  /** The map pixel around which the far land was last requested. */
  #farFrom: MapPixel | null = null;
  #generation = 0;
  /** Position of the scene's origin in world metres. */
  #originX = 0;
  #originZ = 0;
  readonly #corner: MutableVec3 = [0, 0, 0];

  constructor(
    private readonly origin: FloatingOrigin,
    private readonly workshop: PixelWorkshop,
  ) {}

  /** Starts again at a map pixel, with its south-western corner at the origin. */
  begin(pixel: MapPixel): void {
    this.clear();
    this.#failures.clear();
    this.current = pixel;
    const corner = mapPixelOrigin(pixel.x, pixel.y);
    this.#originX = metresFromUnits(corner.x);
    this.#originZ = metresFromUnits(corner.z);
    this.#farFrom = null;
  }

  clear(): void {
    this.#generation++;
    this.#pending = 0;
    for (const pixel of this.loaded.values()) pixel.release();
    this.loaded.clear();
    this.#order = [];
    this.#townsKnown = false;
    this.#missing = true;
  }

  /** A loaded map pixel, perhaps incomplete. Null if it is not loaded. */
  at(px: number, py: number): LoadedPixel | null {
    for (const pixel of this.#order) if (pixel.px === px && pixel.py === py) return pixel;
    return null;
  }

  /** All loaded pixels. */
  get nearestFirst(): readonly LoadedPixel[] {
    return this.#order;
  }

  /** Cached, because it is read several times per frame. Only `update` removes towns. */
  get towns(): readonly TownStage[] {
    if (this.#townsKnown) return this.#towns;
    let count = 0;
    for (const { town } of this.#order) if (town) this.#towns[count++] = town;
    this.#towns.length = count;
    this.#townsKnown = true;
    return this.#towns;
  }

  get here(): LoadedPixel | null {
    return this.at(this.current.x, this.current.y);
  }

  /** Scene position of a map pixel's south-west corner. */
  pixelTranslation(px: number, py: number, out: MutableVec3 = [0, 0, 0]): MutableVec3 {
    out[0] = metresFromUnits(px * MAP_PIXEL_UNITS) - this.#originX;
    out[1] = 0;
    out[2] = metresFromUnits((WORLD_HEIGHT - 1 - py) * MAP_PIXEL_UNITS) - this.#originZ;
    return out;
  }

  /** Scene position of a point in world units. */
  localFromWorld(x: number, z: number): [x: number, z: number] {
    return [metresFromUnits(x) - this.#originX, metresFromUnits(z) - this.#originZ];
  }

  /** The map pixel under a scene position. */
  pixelAt(x: number, z: number): MapPixel {
    return { x: this.#columnAt(x), y: this.#rowAt(z) };
  }

  #columnAt(x: number): number {
    const corner = this.pixelTranslation(this.current.x, this.current.y, this.#corner);
    return this.current.x + Math.floor((x - corner[0]) / MAP_PIXEL_METRES);
  }

  #rowAt(z: number): number {
    const corner = this.pixelTranslation(this.current.x, this.current.y, this.#corner);
    return this.current.y - Math.floor((z - corner[2]) / MAP_PIXEL_METRES);
  }

  offsetOrigin(dx: number, dz: number): void {
    this.#originX -= dx;
    this.#originZ -= dz;
    for (const pixel of this.loaded.values()) pixel.offsetOrigin(dx, dz);
  }

  /**
   * Whether the land around a scene position is complete, so that the player can walk there. Includes the
   * neighbouring pixels near an edge: otherwise a shore could appear above a swimmer.
   */
  isReadyAt(x: number, z: number): boolean {
    return (
      this.#isReady(x - WALK_MARGIN, z - WALK_MARGIN) &&
      this.#isReady(x + WALK_MARGIN, z - WALK_MARGIN) &&
      this.#isReady(x - WALK_MARGIN, z + WALK_MARGIN) &&
      this.#isReady(x + WALK_MARGIN, z + WALK_MARGIN)
    );
  }

  #isReady(x: number, z: number): boolean {
    const pixel = this.at(this.#columnAt(x), this.#rowAt(z));
    if (!pixel) return false;
    const corner = this.pixelTranslation(pixel.px, pixel.py, this.#corner);
    return pixel.isReadyAround(x - corner[0], z - corner[2]);
  }

  /** Whether the ground around a scene position has failed to load repeatedly. */
  hasFailedAt(x: number, z: number): boolean {
    return [-WALK_MARGIN, WALK_MARGIN].some((dx) =>
      [-WALK_MARGIN, WALK_MARGIN].some((dz) => {
        const key = pixelKey(this.#columnAt(x + dx), this.#rowAt(z + dz));
        return (this.#failures.get(key) ?? 0) >= MAX_TRIES;
      }),
    );
  }

  /** Whether everything within the radius is complete. */
  get isComplete(): boolean {
    const side = 2 * this.distance + 1;
    return (
      this.#pending === 0 &&
      this.loaded.size >= side * side &&
      [...this.loaded.values()].every((pixel) => pixel.isWhole(this.#distanceTo(pixel.px, pixel.py)))
    );
  }

  /**
   * Call once per frame, outside rendering. Follows the player, and works up to `budget` milliseconds on
   * ground and buildings around them, and up to `spare` on the rest.
   */
  update(player: Vec3, budget: number, spare = budget): void {
    const reach = MAX_ORIGIN_DISTANCE * MAP_PIXEL_METRES;
    const x = this.#columnAt(player[0]);
    const y = this.#rowAt(player[2]);
    if (x !== this.current.x || y !== this.current.y) this.current = { x, y };
    if (Math.abs(player[0]) > reach || Math.abs(player[2]) > reach) {
      const corner = this.pixelTranslation(x, y);
      this.origin.shift(-corner[0], -corner[2]);
    }
    if (this.current !== this.#orderedAround || this.distance !== this.#orderedDistance) this.#follow();
    if (this.#missing) this.#requestMissing();
    if (this.#farFrom !== this.current) this.#requestFarLand();
    this.#build(player, budget, spare);
  }

  /** The player has entered another map pixel, or the radius has changed. */
  #follow(): void {
    this.#idle = false;
    this.#orderedAround = this.current;
    this.#orderedDistance = this.distance;
    this.#missing = true;
    this.#dropFar();
    this.#sort();
  }

  #sort(): void {
    this.#townsKnown = false;
    this.#order = [...this.loaded.values()].sort(
      (a, b) => this.#distanceTo(a.px, a.py) - this.#distanceTo(b.px, b.py),
    );
  }

  #distanceTo(x: number, y: number): number {
    return Math.max(Math.abs(x - this.current.x), Math.abs(y - this.current.y));
  }

  /**
   * Keeps one more pixel than the radius, so that walking along an edge does not load and drop the same land
   * again and again.
   */
  #dropFar(): void {
    for (const [key, pixel] of this.loaded) {
      if (this.#distanceTo(pixel.px, pixel.py) <= this.distance + 1) continue;
      pixel.release();
      this.loaded.delete(key);
    }
  }

  /** Drops a pixel and loads it again, because its ground has changed. */
  rebuild(px: number, py: number): void {
    const key = pixelKey(px, py);
    this.loaded.get(key)?.release();
    this.loaded.delete(key);
    this.#sort();
    this.#missing = true;
  }

  /** Reloads everything, because the whole land has changed. */
  rebuildAll(): void {
    for (const { px, py } of [...this.loaded.values()]) this.rebuild(px, py);
    this.#farFrom = null;
  }

  #requestMissing(): void {
    while (this.#pending < MAX_PENDING) {
      const next = this.#nearestMissing();
      if (!next) {
        this.#missing = false;
        return;
      }
      const pixel = new LoadedPixel(this.workshop, next.x, next.y);
      const key = pixelKey(next.x, next.y);
      const failures = this.#failures.get(key) ?? 0;
      this.loaded.set(key, pixel);
      this.#sort();
      const generation = this.#generation;
      this.#pending++;
      void pixel
        .fetch(failures < MAX_TRIES - 1)
        .catch((error: unknown) => {
          if (generation !== this.#generation) return;
          this.#failures.set(key, failures + 1);
          console.warn(`[world] map pixel ${next.x},${next.y} failed and is tried again:`, error);
          // Retry: the player cannot enter this pixel before its ground is loaded.
          setTimeout(() => {
            if (this.at(next.x, next.y) === pixel) this.rebuild(next.x, next.y);
          }, RETRY_MS);
        })
        .finally(() => {
          if (generation === this.#generation) this.#pending--;
        });
    }
  }

  /** Requests the far land once the ground below the player is loaded. */
  #requestFarLand(): void {
    if (!this.here?.ground) return;
    this.#farFrom = this.current;
    void this.workshop
      .showFarLand(this.current, (px, py) => this.pixelTranslation(px, py))
      .catch((error: unknown) => console.warn('[world] there is no land on the horizon:', error));
  }

  #nearestMissing(): MapPixel | null {
    const { x, y } = this.current;
    for (let ring = 0; ring <= this.distance; ring++) {
      for (let dy = -ring; dy <= ring; dy++) {
        const step = Math.abs(dy) === ring ? 1 : 2 * ring;
        for (let dx = -ring; dx <= ring; dx += Math.max(1, step)) {
          if (!this.loaded.has(pixelKey(x + dx, y + dy))) return { x: x + dx, y: y + dy };
        }
      }
    }
    return null;
  }

  #build(player: Vec3, budget: number, spare: number): void {
    const start = performance.now();
    let spent = 0;
    let found = false;
    this.#turn = (this.#turn + 1) % IDLE_TURNS;
    for (const [place, pixel] of this.#order.entries()) {
      if (this.#idle && place >= NEIGHBOURHOOD && place % IDLE_TURNS !== this.#turn) continue;
      const distance = this.#distanceTo(pixel.px, pixel.py);
      if (distance > 1 && spent >= spare) break;
      while (pixel.hasWork(distance)) {
        found = true;
        const isUrgent = distance < 2 && !pixel.isSolid && this.#reaches(pixel, player);
        if (spent >= (isUrgent ? budget : spare)) break;
        pixel.work(this.#cornerOf, distance);
        spent = performance.now() - start;
      }
    }
    this.#idle = !found;
    if (found) this.#townsKnown = false;
  }

  /** Whether a point is on a map pixel or within WALK_MARGIN of it. */
  #reaches({ px, py }: LoadedPixel, [x, , z]: Vec3): boolean {
    const corner = this.pixelTranslation(px, py, this.#corner);
    const middle = MAP_PIXEL_METRES / 2;
    const away = Math.max(Math.abs(x - corner[0] - middle), Math.abs(z - corner[2] - middle));
    return away <= middle + WALK_MARGIN;
  }

  readonly #cornerOf = (px: number, py: number) => this.pixelTranslation(px, py);
}
