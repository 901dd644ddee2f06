/** Builds map pixels for the streamer: the ground in workers, towns from the data folder. */

import { CLIMATE } from '../core/codes/places';
import { groundArchive, natureArchive, type Season } from '../core/codes/textures';
import { runInSlices, type Steps } from '../core/steps';
import type { MapPixel, Vec3 } from '../core/units';
import { FAR_CLIMATES_SIDE, FAR_LAND_REACH } from '../land/ground/farLand';
import type { Ground } from '../land/ground/ground';
import { SNOW_LINE } from '../land/ground/snowLine';
import { roadMasksAt } from '../land/roads/roadMasks';
import { type Foliage, plantArchive } from '../life/wilds/foliage';
import type { Standing } from '../render/types';
import { planTownInSteps, type TownPlan } from '../scenes/exterior/townPlan';
import type { TownHost } from '../scenes/exterior/townStage';
import type { Stage } from '../scenes/stage';
import type { WorldData } from '../scenes/worldData';
import type { Terrain } from '../systems/workers/terrain';
import type { PixelWorkshop } from './streaming/loadedPixel';

/** Settings for the land. */
export interface LandWishes {
  /** Camps, ruins and rocks. */
  readonly wilderness: boolean;
  /** Rivers and streams. */
  readonly rained: boolean;
  readonly smoothRoads: boolean;
  /** Single trees instead of forests. */
  readonly scattered: boolean;
  /** Windmills on fields. */
  readonly mills: boolean;
  /** Metres of water above the deepest plains. */
  readonly seaDepth: number;
}

export class LandWorkshop implements PixelWorkshop {
  constructor(
    readonly stage: Stage,
    readonly townHost: TownHost,
    private readonly terrain: Terrain,
    readonly season: () => Season,
    readonly foliage: () => Foliage,
    private readonly wishes: () => LandWishes,
    /** Whether a breach has burned the map pixel. */
    private readonly isBurnt: (px: number, py: number) => boolean,
    readonly slice: () => number,
  ) {}

  get #data(): WorldData {
    return this.stage.art.data;
  }

  async planAt(px: number, py: number): Promise<TownPlan | null> {
    const data = this.#data;
    const location = data.maps.placeOn(px, py);
    return location && runInSlices(planTownInSteps(location, data.blocksOf(location)), this.slice);
  }

  async buildGround(px: number, py: number, plan: TownPlan | null): Promise<Ground> {
    const climates = this.#climatesAround({ x: px, y: py });
    const { port } = plan?.location.exterior.exteriorData ?? { port: false };
    const place = plan && { rect: plan.rect, tiles: plan.tiles, built: plan.built, port };
    const [ground] = await Promise.all([
      this.terrain.ground({
        px,
        py,
        climates,
        place,
        roads: roadMasksAt(this.#data.maps.planes, px, py),
        burnt: this.isBurnt(px, py),
        ...this.wishes(),
      }),
      this.#loadGroundTextures(climates),
    ]);
    return ground;
  }

  /**
   * Shows the distant land. `corner` returns the current scene position of a map pixel, as the origin may
   * move meanwhile.
   */
  async showFarLand({ x, y }: MapPixel, corner: (px: number, py: number) => Vec3): Promise<void> {
    const climates = new Uint8Array(FAR_CLIMATES_SIDE * FAR_CLIMATES_SIDE);
    for (let row = 0; row < FAR_CLIMATES_SIDE; row++) {
      for (let column = 0; column < FAR_CLIMATES_SIDE; column++) {
        climates[row * FAR_CLIMATES_SIDE + column] = this.#data.maps.getClimateIndex(
          x + column - FAR_LAND_REACH,
          y - row + FAR_LAND_REACH,
        );
      }
    }
    const land = await this.terrain.farLand({
      px: x,
      py: y,
      climates,
      wilderness: this.wishes().wilderness,
    });
    this.stage.art.renderer.showFarLand(land, corner(x, y));
  }

  /** Loads both seasons, so that the season can change without a pause. */
  async #loadGroundTextures(climates: readonly number[]): Promise<void> {
    await this.stage.art.showArchives(
      climates.flatMap((climate) => [groundArchive(climate, 'summer'), groundArchive(climate, 'winter')]),
    );
  }

  /** Climates of the 3 × 3 map pixels around, from the south-west, row by row northwards. */
  #climatesAround({ x, y }: MapPixel): number[] {
    return Array.from({ length: 9 }, (_, i) =>
      this.#data.maps.getClimateIndex(x + (i % 3) - 1, y + 1 - Math.floor(i / 3)),
    );
  }

  async plant(
    { px, py, plants, picture }: Ground,
    foliage: Foliage,
  ): Promise<(corner: () => Vec3) => Steps<Standing>> {
    const { art } = this.stage;
    const climate = this.#data.maps.getClimateIndex(px, py);
    const archive = plantArchive(climate, foliage);
    const snowy = picture.highest > SNOW_LINE.from ? plantArchive(climate, 'winter') : archive;
    // Reeds along the shore come from the sea's plants. Grass has the ground's season, also in spring and autumn.
    const climates = picture.wetSquares ? [climate, CLIMATE.Sea] : [climate];
    const season = foliage === 'winter' ? 'winter' : 'summer';
    const grass = climates.map((one) => natureArchive(one, season));
    await art.showArchives([archive, snowy, ...grass]);
    return (corner) => art.renderer.createPlants(plants, archive, corner, snowy);
  }
}
