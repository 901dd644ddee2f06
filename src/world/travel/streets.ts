/** Paths through the streets of a town, and in and out by its gates. Points are metres from the town's corner. */

import { clamp } from '../../core/maths/scalar';
import { runToEnd } from '../../core/steps';
import { TOWN_BLOCK_METRES } from '../../core/units';
import type { PathPoint } from '../../life/towns/walkingPath';
import type { TownPlan } from '../../scenes/exterior/townPlan';
import { Footprints, StreetGrid } from '../../scenes/people/streetGrid';
import type { WorldData } from '../../scenes/worldData';

/** Greatest number of cells that are searched: enough for the largest town. */
const MAX_CELLS = 200_000;

export class Streets {
  readonly #grid: StreetGrid;

  constructor(
    data: WorldData,
    private readonly plan: TownPlan,
  ) {
    this.#grid = runToEnd(StreetGrid.build(plan, new Footprints((modelId) => data.mesh(modelId))));
  }

  /** The corners from one point to another. For a point outside, the way ends at the nearest edge of the town. */
  way(from: PathPoint, to: PathPoint): readonly PathPoint[] {
    return this.#grid.findWay(this.#within(from), this.#within(to), MAX_CELLS)?.pts ?? [];
  }

  covers(point: PathPoint): boolean {
    const [x, z] = this.#within(point);
    return x === point[0] && z === point[1];
  }

  #within([x, z]: PathPoint): PathPoint {
    const { blocks } = this.plan;
    const between = (at: number, starts: readonly number[]) =>
      clamp(at, Math.min(...starts) + 1, Math.max(...starts) + TOWN_BLOCK_METRES - 1);
    return [
      between(
        x,
        blocks.map((block) => block.x),
      ),
      between(
        z,
        blocks.map((block) => block.z),
      ),
    ];
  }
}
