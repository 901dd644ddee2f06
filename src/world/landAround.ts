/** Builds map pixels for the streamer: their ground by the workers, their places from the data folder. */

import { groundArchive, natureArchive, type Season } from '../core/codes/textures';
import type { Steps } from '../core/steps';
import type { MapPixel, Vec3 } from '../core/units';
import type { Ground } from '../land/ground/ground';
import { roadMasksAt } from '../land/roads/roadMasks';
import type { Standing } from '../render/types';
import { planTown, type TownPlan } from '../scenes/exterior/townPlan';
import type { TownHost } from '../scenes/exterior/townStage';
import type { Stage } from '../scenes/stage';
import type { WorldData } from '../scenes/worldData';
import type { Terrain } from '../systems/workers/terrain';
import type { PixelWorkshop } from './streaming/loadedPixel';

export class LandWorkshop implements PixelWorkshop {
  constructor(
    readonly stage: Stage,
    readonly townHost: TownHost,
    private readonly terrain: Terrain,
    readonly season: () => Season,
  ) {}

  get #data(): WorldData {
    return this.stage.art.data;
  }

  planAt(px: number, py: number): TownPlan | null {
    const { maps, blocks } = this.#data;
    const at = maps.locationAt(px, py);
    const location = at && maps.getLocation(at.region, at.location);
    return location && planTown(location, (name) => blocks.getTownBlock(name));
  }

  async buildGround(px: number, py: number, plan: TownPlan | null): Promise<Ground> {
    const climates = this.#climatesAround({ x: px, y: py });
    const { port } = plan?.location.exterior.exteriorData ?? { port: false };
    const place = plan && { rect: plan.rect, tiles: plan.tiles, port };
    const [ground] = await Promise.all([
      this.terrain.ground({ px, py, climates, place, roads: roadMasksAt(this.#data.maps.planes, px, py) }),
      this.#showGrounds(climates),
    ]);
    return ground;
  }

  /** Of both seasons: the year turns while one walks. */
  async #showGrounds(climates: readonly number[]): Promise<void> {
    await this.stage.art.showArchives(
      climates.flatMap((climate) => [groundArchive(climate, 'summer'), groundArchive(climate, 'winter')]),
    );
  }

  /** Rows northwards from the south-west neighbour. */
  #climatesAround({ x, y }: MapPixel): number[] {
    return Array.from({ length: 9 }, (_, i) =>
      this.#data.maps.getClimateIndex(x + (i % 3) - 1, y + 1 - Math.floor(i / 3)),
    );
  }

  async plant({ px, py, plants }: Ground, season: Season): Promise<(corner: () => Vec3) => Steps<Standing>> {
    const { art } = this.stage;
    const archive = natureArchive(this.#data.maps.getClimateIndex(px, py), season);
    await art.showArchives([archive]);
    return (corner) => art.renderer.createPlants(plants, archive, corner);
  }
}
