/** Calculates the water of map pixels in a worker. */

import { WOODS_FILE, WoodsWldReader } from '../../assets/classic/woodsFile';
import { blendOuterGround } from '../../land/ground/outerGround';
import { bakeWaterTile, type WaterBakeJob, type WaterBakeResult } from '../../land/water/bakeWaterTile';
import { WaterMask } from '../../land/water/waterMask';
import { WaterMaskComposite } from '../../land/water/waterMaskComposite';
import { serveCalls } from './calls';

const woods = new WoodsWldReader();
const mask = new WaterMaskComposite(new WaterMask(woods), new WaterMask(blendOuterGround(woods)));
/** The fine mask is kept for this many map pixels around the last one. */
const CACHE_RADIUS_PIXELS = 8;

const calls = {
  load(bytes: Uint8Array): void {
    if (!woods.load(bytes)) throw new Error(`[water] ${WOODS_FILE} holds no heights`);
  },
  bake(job: WaterBakeJob): WaterBakeResult {
    mask.evictOutside(job.px, job.py, CACHE_RADIUS_PIXELS);
    return structuredClone(bakeWaterTile(job, mask));
  },
};
export type WaterCalls = typeof calls;

serveCalls(calls);
