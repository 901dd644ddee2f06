/** Builds the ground of map pixels away from the page's own thread. */

import { WOODS_FILE, WoodsWldReader } from '../../assets/classic/woodsFile';
import { buildFarLand, type FarLand, type FarLandRequest } from '../../land/ground/farLand';
import { buildGround, type Ground, type GroundRequest } from '../../land/ground/ground';
import { blendOuterGround } from '../../land/ground/outerGround';
import { SeaBed } from '../../land/water/seaBed';
import { answerCalls } from './calls';

const woods = new WoodsWldReader();
const land = blendOuterGround(woods);
let seaBed: SeaBed;

const calls = {
  async load(bytes: Blob): Promise<void> {
    if (!woods.load(new Uint8Array(await bytes.arrayBuffer())))
      throw new Error(`[ground] ${WOODS_FILE} holds no heights`);
    seaBed = new SeaBed(woods);
  },
  ground(request: GroundRequest): Ground {
    return buildGround(land, seaBed, request);
  },
  farLand(request: FarLandRequest): FarLand {
    return buildFarLand(land, request);
  },
};
export type TerrainCalls = typeof calls;

answerCalls(calls);
