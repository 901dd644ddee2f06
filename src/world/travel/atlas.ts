/** Draws the image of the whole province for the travel map. The caller caches it. */

import { runInSlices, SLICE_MS } from '../../core/steps';
import { layWaterways, rainedLand } from '../../land/water/waterways';
import { landMapOf } from '../../land/wilderness/sites';
import type { WorldData } from '../../scenes/worldData';
import { cachedWaterways } from '../../systems/workers/waterwaysCache';
import { type Atlas, buildAtlas } from '../../ui/map/atlas';
import { paperGrain } from '../../ui/map/paintLand';

/** Milliseconds per slice while the player waits for the map. */
const AWAITED_SLICE_MS = 150;

/**
 * In short slices in the background; in long ones if `isAwaited`, as it would take minutes on a slow machine.
 */
export async function atlasOf({ heights, maps }: WorldData, isAwaited: () => boolean): Promise<Atlas> {
  const slice = () => (isAwaited() ? AWAITED_SLICE_MS : SLICE_MS);
  const names: string[] = [];
  for (const { index, storedName } of maps.regions) names[index] = storedName;
  await runInSlices(paperGrain(), slice);
  const planes = { ...maps.planes, heights: heights.plane };
  const map = { ...landMapOf(maps), heights: heights.plane };
  const waters = await cachedWaterways(map, () => runInSlices(layWaterways(rainedLand(map)), slice));
  return runInSlices(buildAtlas({ ...planes, ...waters }, names), slice);
}
