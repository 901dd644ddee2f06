/** Calculates the water of map pixels in a worker. */

import { CoarseHeights } from '../../assets/classic/woodsFile';
import { bakeWaterTile, type WaterBakeJob, type WaterBakeResult } from '../../land/water/bakeWaterTile';
import { type WaterMaskComposite, worldWaterMask } from '../../land/water/waterMaskComposite';
import { serveCalls } from './calls';

let mask: WaterMaskComposite;
/** The fine mask is kept for this many map pixels around the last one. */
const CACHE_RADIUS_PIXELS = 8;

const calls = {
  /** `heights` has one byte for every map pixel. */
  load(heights: Uint8Array): void {
    mask = worldWaterMask(new CoarseHeights(heights));
  },
  bake(job: WaterBakeJob): WaterBakeResult {
    mask.evictOutside(job.px, job.py, CACHE_RADIUS_PIXELS);
    return structuredClone(bakeWaterTile(job, mask));
  },
};
export type WaterCalls = typeof calls;

serveCalls(calls);
