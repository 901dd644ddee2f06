/** Builds the ground of map pixels away from the page's own thread. */

import { WOODS_FILE, WoodsWldReader } from '../../assets/classic/woodsFile';
import { buildFarLand, FAR_LAND_REACH, type FarLand, type FarLandRequest } from '../../land/ground/farLand';
import { buildGround, type Ground, type GroundRequest } from '../../land/ground/ground';
import { blendOuterGround } from '../../land/ground/outerGround';
import { SeaBed } from '../../land/water/seaBed';
import { pressedRocks } from '../../land/wilderness/press';
import { type LandMap, WildSites } from '../../land/wilderness/sites';
import { answerCalls } from './calls';

const woods = new WoodsWldReader();
const land = blendOuterGround(woods);
let seaBed: SeaBed;
let wilds: WildSites;

/** What stands in the wild is found out here, unless the player wants none of it. */
export type WantedGround = Omit<GroundRequest, 'wilds' | 'settled'> & { readonly wilderness: boolean };
export type WantedFarLand = FarLandRequest & { readonly wilderness: boolean };

const calls = {
  async load({ heights, map }: { heights: Blob; map: LandMap }): Promise<void> {
    if (!woods.load(new Uint8Array(await heights.arrayBuffer())))
      throw new Error(`[ground] ${WOODS_FILE} holds no heights`);
    seaBed = new SeaBed(woods);
    wilds = new WildSites(woods, map);
  },
  ground({ wilderness, ...request }: WantedGround): Ground {
    const { px, py } = request;
    const settled = wilds.isSettled(px, py);
    return buildGround(land, seaBed, { ...request, settled, wilds: wilderness ? wilds.near(px, py) : [] });
  },
  farLand({ wilderness, px, py, climates }: WantedFarLand): FarLand {
    const mountains = wilderness ? wilds.mountainsNear(px, py, FAR_LAND_REACH) : [];
    const rocks = mountains.flatMap((site) => pressedRocks(land, site));
    return buildFarLand(land, { px, py, climates }, rocks);
  },
};
export type TerrainCalls = typeof calls;

answerCalls(calls);
