/** The whole land for the map of it, drawn once and kept. */

import { WOODS_FILE, WoodsWldReader } from '../../assets/classic/woodsFile';
import type { WorldData } from '../../scenes/worldData';
import { type Atlas, drawAtlas } from '../../ui/map/atlas';

export async function atlasOf({ maps, readFile }: WorldData): Promise<Atlas> {
  const heights = new WoodsWldReader();
  heights.load(await readFile(WOODS_FILE));
  const names: string[] = [];
  for (const { index, name } of maps.regions) names[index] = name;
  return drawAtlas({ ...maps.planes, heights: heights.heightMapBuffer }, names);
}
