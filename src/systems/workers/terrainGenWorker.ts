/** Builds the ground of map pixels in a worker. */

import { WOODS_FILE, WoodsWldReader } from '../../assets/classic/woodsFile';
import { runToEnd } from '../../core/steps';
import { isOnMap, mapIdOf } from '../../core/units';
import { buildFarLand, FAR_LAND_REACH, type FarLand, type FarLandRequest } from '../../land/ground/farLand';
import { buildGround, type Ground, type GroundRequest } from '../../land/ground/ground';
import { blendOuterGround } from '../../land/ground/outerGround';
import type { WaterMasks } from '../../land/water/brooks';
import { SeaBed } from '../../land/water/seaBed';
import { layWaterways, type RainedLand, rainedLand, type Waterways } from '../../land/water/waterways';
import { pressedRocks } from '../../land/wilderness/press';
import { type LandMap, WildSites } from '../../land/wilderness/sites';
import { blobSource } from './blobSource';
import { serveCalls } from './calls';
import { cachedWaterways } from './waterwaysCache';

/** Enough for the land around a place, from several rows of the map. */
const HEIGHT_BLOCKS = 16;

/**
 * Created empty when the worker starts; `load` fills it. `land` is built on the same reader, so
 * `load` has to be the first call. The queue in `serveCalls` makes later calls wait until it is
 * done.
 */
const woods = new WoodsWldReader();
const land = blendOuterGround(woods);
let seaBed: SeaBed;
let wilds: WildSites;
let rained: RainedLand;
/**
 * Undefined until the cache has answered or a ground with rivers is needed, whichever comes first.
 */
let waterways: Waterways | undefined;

/**
 * Calculates at most once and blocks the worker while it does. It also serves as the cache's
 * fallback, so rivers that a ground has already needed are stored without calculating them again.
 */
function layAll(): Waterways {
  waterways ??= runToEnd(layWaterways(rained));
  return waterways;
}

/**
 * Map pixels outside the map have no water. The others use their map id as the index into both
 * planes, which have one entry per map pixel.
 */
function watersOf(px: number, py: number): WaterMasks | undefined {
  if (!isOnMap(px, py)) return undefined;
  const { rivers, streams } = layAll();
  const place = mapIdOf({ x: px, y: py });
  return { rivers: rivers[place]!, streams: streams[place]! };
}

/** The worker adds the sites in the wild itself, if `wilderness` is true. */
export type WantedGround = Omit<GroundRequest, 'wilds' | 'settled' | 'waters'> & {
  readonly wilderness: boolean;
  /** Add rivers and streams. */
  readonly rained: boolean;
};
export type WantedFarLand = FarLandRequest & { readonly wilderness: boolean };

export interface LandFiles {
  readonly heights: Blob;
  /** Planes of the LandMap by name. */
  readonly planes: readonly (readonly [name: string, plane: Blob])[];
  readonly ambush: number;
}

const bytesOf = async (file: Blob) => new Uint8Array(await file.arrayBuffer());

const calls = {
  async load({ heights, planes, ambush }: LandFiles): Promise<void> {
    // Comes first, as the sea bed, the sites and the rained land below are all made from the
    // loaded heights.
    if (!woods.load(blobSource(heights, HEIGHT_BLOCKS)))
      throw new Error(`[ground] ${WOODS_FILE} holds no heights`);
    const read = await Promise.all(
      planes.map(async ([name, plane]) => [name, await bytesOf(plane)] as const),
    );
    // Puts the LandMap together again: the planes came as pairs of name and Blob, and `ambush`
    // separately, as it is a number.
    const map = { ...Object.fromEntries(read), ambush } as LandMap;
    seaBed = new SeaBed(woods);
    wilds = new WildSites(woods, map);
    rained = rainedLand({ ...map, heights: woods.heightMapBuffer });
    // In the background, while the page loads models: the first ground need not wait for it.
    void cachedWaterways({ ...map, heights: woods.heightMapBuffer }, layAll).then((kept) => {
      // Keeps rivers that a ground has calculated while the cache was being read, so that they are
      // not exchanged between two grounds.
      waterways ??= kept;
    });
  },
  // The flag is renamed because `rained` already names the module's land data.
  ground({ wilderness, rained: isRained, ...request }: WantedGround): Ground {
    const { px, py } = request;
    // Determined even if `wilderness` is false, as the ground needs it in both cases.
    const settled = wilds.isSettled(px, py);
    // If the cache has not answered yet, this calculates the rivers of the whole map, so the first
    // such ground can take much longer than the next ones.
    const waters = isRained ? watersOf(px, py) : undefined;
    return buildGround(land, seaBed, {
      ...request,
      settled,
      wilds: wilderness ? wilds.near(px, py) : [],
      ...(waters && { waters }),
    });
  },
  farLand({ wilderness, px, py, climates }: WantedFarLand): FarLand {
    // Without wilderness the list is empty, and so are the rocks made from it.
    const mountains = wilderness ? wilds.mountainsNear(px, py, FAR_LAND_REACH) : [];
    const rocks = mountains.flatMap(pressedRocks);
    return buildFarLand(land, { px, py, climates }, rocks);
  },
};
export type TerrainCalls = typeof calls;

serveCalls(calls);
