/** One map pixel of the world: its ground and, near the player, plants, town and wilderness site. */

import { groundArchive, type Season } from '../../core/codes/textures';
import type { PositionHolder } from '../../core/floatingOrigin';
import { groundHeightAt, heightIndex } from '../../core/groundGrid';
import type { Steps } from '../../core/steps';
import { type MapPixel, type MutableVec3, TILE_METRES, TILES_PER_PIXEL, type Vec3 } from '../../core/units';
import type { Ground } from '../../land/ground/ground';
import { type Foliage, plantArchive } from '../../life/wilds/foliage';
import { HeightField } from '../../physics/heightField';
import type { Standing } from '../../render/types';
import type { TownPlan } from '../../scenes/exterior/townPlan';
import { type TownHost, TownStage } from '../../scenes/exterior/townStage';
import { WaysideStage } from '../../scenes/exterior/waysideStage';
import { WILD_KEY, WildStage } from '../../scenes/exterior/wildStage';
import type { Stage } from '../../scenes/stage';

/** What a map pixel needs to be built. */
export interface PixelWorkshop {
  readonly stage: Stage;
  readonly townHost: TownHost;
  /** The town or other location on a map pixel, or null. */
  planAt(px: number, py: number): Promise<TownPlan | null>;
  /** Builds the ground in a worker. Its textures are loaded when this resolves. */
  buildGround(px: number, py: number, plan: TownPlan | null): Promise<Ground>;
  /** Shows the land beyond the loaded pixels. `corner` gives a pixel's current scene position. */
  showFarLand(middle: MapPixel, corner: (px: number, py: number) => Vec3): Promise<void>;
  /** Milliseconds per frame for loading. More while the player waits for the land. */
  readonly slice: () => number;
  season(): Season;
  foliage(): Foliage;
  /** Prepares the plants of a pixel. Their textures are loaded when this resolves. */
  plant(ground: Ground, foliage: Foliage): Promise<(corner: () => Vec3) => Steps<Standing>>;
}

/**
 * Distances from the player in map pixels up to which locations and plants are added (near), and beyond which
 * they are removed (far).
 */
const TOWN_NEAR = 2;
const TOWN_FAR = 3;
const PLANTS_NEAR = 2;
const PLANTS_FAR = 3;
/** Distance in map pixels up to which the ground has a collision mesh. */
const SOLID_NEAR = 1;

/** Attempts to load a location's assets. After that it is shown without the missing textures. */
const MAX_TRIES = 3;
const RETRY_MS = 3000;

const pause = (milliseconds: number) => new Promise<void>((resolve) => setTimeout(resolve, milliseconds));

type Wanted = 'town' | 'wild' | 'wayside' | 'plants';
type Corner = (px: number, py: number) => MutableVec3;

export class LoadedPixel implements PositionHolder {
  plan: TownPlan | null = null;
  ground: Ground | null = null;
  town: TownStage | null = null;
  /** Site in the wilderness, such as a camp or ruin. */
  wild: WildStage | null = null;
  /** Objects along the roads. */
  wayside: WaysideStage | null = null;
  #standing: Standing | null = null;
  /** Remaining steps to create the ground. */
  #groundSteps: Steps<Standing> | null = null;
  #solid = false;
  #plants: Standing | null = null;
  /** Remaining steps to create the town, site or wayside objects. */
  #locationSteps: Generator<void> | null = null;
  #loading: Wanted | null = null;
  /** Remaining steps to create the plants. */
  #plantSteps: Steps<Standing> | null = null;
  /** Foliage with which the plants were created. */
  #foliage: Foliage | null = null;
  #released = false;

  constructor(
    private readonly workshop: PixelWorkshop,
    readonly px: number,
    readonly py: number,
  ) {}

  /**
   * Loads the plan and the ground. If the plan cannot be read, this throws if `mayRetry`, and otherwise
   * leaves the location out.
   */
  async fetch(mayRetry: boolean): Promise<void> {
    this.plan = await this.workshop.planAt(this.px, this.py).catch((error: unknown) => {
      if (mayRetry) throw error;
      console.warn(`[world] the place at ${this.px},${this.py} is left out:`, error);
      return null;
    });
    this.ground = await this.workshop.buildGround(this.px, this.py, this.plan);
  }

  /**
   * Whether the ground is solid and the buildings near a point exist. `x` and `z` are metres from the pixel's
   * corner.
   */
  isReadyAround(x: number, z: number): boolean {
    if (!this.#solid || !this.ground) return false;
    const { wild, wayside } = this.ground;
    if ((wild && !this.wild?.isWhole) || (wayside.length > 0 && !this.wayside?.isWhole)) return false;
    return this.plan === null || (this.town?.standsAround(x, z) ?? false);
  }

  /** Whether ground and buildings are complete. Plants may still be missing. */
  get isSolid(): boolean {
    return this.#solid && this.#locationSteps === null && (this.plan === null || this.town !== null);
  }

  /** Whether nothing is left to do at this distance from the player. */
  isWhole(distance: number): boolean {
    return this.#standing !== null && !this.hasWork(distance) && this.#loading === null;
  }

  hasWork(distance: number): boolean {
    if (!this.ground || this.#released) return false;
    return (
      !this.#standing ||
      this.#solid !== distance <= SOLID_NEAR ||
      this.#locationSteps !== null ||
      this.#plantSteps !== null ||
      ((this.town ?? this.wild ?? this.wayside) !== null && distance > TOWN_FAR) ||
      (this.#plants !== null && distance > PLANTS_FAR) ||
      this.#nextToLoad(distance) !== null
    );
  }

  #nextToLoad(distance: number): Wanted | null {
    if (this.#loading) return null;
    if (this.plan && !this.town && distance <= TOWN_NEAR) return 'town';
    if (this.ground?.wild && !this.wild && distance <= TOWN_NEAR) return 'wild';
    if (this.ground?.wayside.length && !this.wayside && distance <= TOWN_NEAR) return 'wayside';
    if (distance > PLANTS_NEAR) return null;
    const planted = (this.#plants || this.#plantSteps) && this.#foliage === this.workshop.foliage();
    return planted ? null : 'plants';
  }

  /** Does one small step of work. */
  work(corner: Corner, distance: number): void {
    const { ground } = this;
    if (!ground) return;
    const { art, collider } = this.workshop.stage;
    const key = `ground:${this.px},${this.py}`;
    const at = corner(this.px, this.py);
    if (!this.#standing) {
      this.#groundSteps ??= art.renderer.createGround(ground.picture, this.workshop.season(), () =>
        corner(this.px, this.py),
      );
      const step = this.#groundSteps.next();
      if (!step.done) return;
      this.#standing = step.value;
      this.#groundSteps = null;
    } else if (this.#solid !== distance <= SOLID_NEAR) {
      this.#solid = !this.#solid;
      if (this.#solid) collider.addGround(key, solidGround(ground, at));
      else collider.removeGround(key);
    } else if (this.#locationSteps) {
      if (this.#locationSteps.next().done) this.#locationSteps = null;
    } else if (this.#plantSteps) {
      const step = this.#plantSteps.next();
      if (!step.done) return;
      this.#plants?.release();
      this.#plants = step.value;
      this.#plantSteps = null;
    } else if (this.town && distance > TOWN_FAR) {
      this.town.release();
      this.town = null;
    } else if (this.wild && distance > TOWN_FAR) {
      this.wild.release();
      this.wild = null;
    } else if (this.wayside && distance > TOWN_FAR) {
      this.wayside.release();
      this.wayside = null;
    } else if (this.#plants && distance > PLANTS_FAR) {
      this.#plants.release();
      this.#plants = null;
    } else {
      this.#startLoading(ground, corner, this.#nextToLoad(distance));
    }
  }

  #startLoading(ground: Ground, corner: Corner, what: Wanted | null): void {
    this.#loading = what;
    if (what === null) return;
    const ask = {
      town: this.#loadTown,
      wild: this.#loadWild,
      wayside: this.#loadWayside,
      plants: this.#loadPlants,
    }[what];
    ask
      .call(this, ground, corner)
      .catch((error: unknown) => {
        console.warn(`[world] the ${what} at ${this.px},${this.py} failed and is tried again:`, error);
        return pause(RETRY_MS);
      })
      .finally(() => {
        this.#loading = null;
      });
  }

  /**
   * Loads assets with retries. Returns false if the pixel was released meanwhile. Gives up after MAX_TRIES,
   * because the player cannot walk here before all parts exist.
   */
  async #prepareWithRetries(what: string, prepare: () => Promise<void>): Promise<boolean> {
    for (let tries = 1; !this.#released; tries++) {
      try {
        await prepare();
        break;
      } catch (error) {
        console.warn(`[world] the ${what} at ${this.px},${this.py} could not be prepared:`, error);
        if (tries === MAX_TRIES) break;
        await pause(RETRY_MS);
      }
    }
    return !this.#released;
  }

  async #loadTown(ground: Ground, corner: Corner): Promise<void> {
    const { stage, townHost } = this.workshop;
    const town = new TownStage(stage, townHost, this.plan!);
    if (!(await this.#prepareWithRetries('town', () => town.prepare(this.workshop.slice)))) return;
    this.town = town;
    this.#locationSteps = town.putUp(() => {
      const [x, y, z] = corner(this.px, this.py);
      return [x, y + (ground.placeLevel ?? 0), z];
    });
  }

  async #loadWild(ground: Ground, corner: Corner): Promise<void> {
    const { stage } = this.workshop;
    const { px, py } = this;
    const climate = ground.picture.climates[4]!;
    const site = ground.wild!;
    const [x, y, z] = site.position;
    const [x0, y0, z0] = corner(px, py);
    const wild = new WildStage(
      stage,
      `${WILD_KEY}${px},${py}`,
      site,
      {
        plants: plantArchive(climate, this.workshop.foliage()),
        ground: groundArchive(climate, this.workshop.season()),
      },
      [x0 + x, y0 + y, z0 + z],
      (east, north) => groundHeightAt(ground.heights, east + x, north + z) - y,
    );
    // Set now, so that the floating origin moves it from here on.
    this.wild = wild;
    // It may have been removed meanwhile because the player walked away.
    const isReady = await this.#prepareWithRetries('site', () => wild.prepare());
    if (isReady && this.wild === wild) this.#locationSteps = wild.putUp();
  }

  async #loadWayside(ground: Ground, corner: Corner): Promise<void> {
    const { px, py } = this;
    const wayside = new WaysideStage(this.workshop.stage, { x: px, y: py }, ground.wayside, corner(px, py));
    this.wayside = wayside;
    const isReady = await this.#prepareWithRetries('wayside', () => wayside.prepare());
    if (isReady && this.wayside === wayside) this.#locationSteps = wayside.putUp();
  }

  async #loadPlants(ground: Ground, corner: Corner): Promise<void> {
    const foliage = this.workshop.foliage();
    const planting = await this.workshop.plant(ground, foliage);
    if (this.#released) return;
    this.#plantSteps = this.#plantAll(
      planting(() => corner(this.px, this.py)),
      plantArchive(ground.picture.climates[4]!, foliage),
    );
    this.#foliage = foliage;
  }

  /** The town and the site may have been built in another season. */
  *#plantAll(planting: Steps<Standing>, plants: number): Steps<Standing> {
    const standing = yield* planting;
    if (this.town) yield* this.town.replant(plants);
    if (this.wild) yield* this.wild.replant(plants);
    return standing;
  }

  /** Renderer and collider shift their own objects. */
  offsetOrigin(dx: number, dz: number): void {
    this.town?.offsetOrigin(dx, dz);
    this.wild?.offsetOrigin(dx, dz);
    this.wayside?.offsetOrigin(dx, dz);
  }

  release(): void {
    if (this.#released) return;
    this.#released = true;
    const { collider } = this.workshop.stage;
    this.town?.release();
    this.wild?.release();
    this.wayside?.release();
    this.#standing?.release();
    this.#plants?.release();
    if (this.#solid) collider.removeGround(`ground:${this.px},${this.py}`);
  }
}

function solidGround({ heights }: Ground, [x, y, z]: MutableVec3): HeightField {
  const height = (column: number, row: number) => heights[heightIndex(column, row)]!;
  return new HeightField({ cells: TILES_PER_PIXEL, cellSize: TILE_METRES, height }, x, y, z);
}
