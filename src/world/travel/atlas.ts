/** The whole land for the map of it, drawn once and kept. */

import { WOODS_FILE, WoodsWldReader } from '../../assets/classic/woodsFile';
import { inSlices } from '../../core/steps';
import { layWaterways, rainedLand } from '../../land/water/waterways';
import { landMapOf } from '../../land/wilderness/sites';
import type { WorldData } from '../../scenes/worldData';
import { type Atlas, drawAtlas } from '../../ui/map/atlas';
import { paperGrain } from '../../ui/map/paintLand';

export async function atlasOf({ maps, readFile }: WorldData): Promise<Atlas> {
  const heights = new WoodsWldReader();
  heights.load(await readFile(WOODS_FILE));
  const names: string[] = [];
  for (const { index, name } of maps.regions) names[index] = name;
  paperGrain();
  const planes = { ...maps.planes, heights: heights.heightMapBuffer };
  const { places } = landMapOf(maps);
  const waters = await inSlices(layWaterways(rainedLand({ ...planes, places })));
  return inSlices(drawAtlas({ ...planes, ...waters }, names));
}
