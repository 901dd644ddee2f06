/** The whole land for the map of it, drawn once and kept. */

import { WOODS_FILE, WoodsWldReader } from '../../assets/classic/woodsFile';
import { inSlices } from '../../core/steps';
import type { WorldData } from '../../scenes/worldData';
import { type Atlas, drawAtlas } from '../../ui/map/atlas';
import { paperGrain } from '../../ui/map/paintLand';

export async function atlasOf({ maps, readFile }: WorldData): Promise<Atlas> {
  const heights = new WoodsWldReader();
  heights.load(await readFile(WOODS_FILE));
  const names: string[] = [];
  for (const { index, name } of maps.regions) names[index] = name;
  paperGrain();
  return inSlices(drawAtlas({ ...maps.planes, heights: heights.heightMapBuffer }, names));
}
