/** Positions of nodes in a map pixel: dry, level, away from roads and towns. */

import { GROUND } from '../../core/codes/ground';
import { groundHeightAt } from '../../core/groundGrid';
import { type MapPixel, TILE_METRES, type Vec3 } from '../../core/units';
import type { LocationRect } from '../../land/ground/flatten';
import { surfaceOn } from '../../land/ground/ground';
import { isBurnt } from '../../land/ground/scorch';
import { besideBoulders, leavesRoom, type StandingSite } from '../../land/wilderness/press';
import { nodesOn, type WildNode } from './nodes';

/** Metres around towns and above sea level without nodes, and the maximum slope. */
const TOWN_MARGIN = 14;
const DRY = 0.6;
/** Depth of water in metres where schools of fish appear. */
const SHALLOWS = [0.35, 1.2] as const;
const STEEP = 0.9;

/** A node with its position relative to the map pixel. */
export interface StandingNode {
  readonly site: WildNode;
  readonly position: Vec3;
}

export interface NodeGround {
  readonly heights: Float32Array;
  readonly surfaces: Uint8Array;
  /** The camp, ruin, shrine or rocks in this map pixel. */
  readonly wild: StandingSite | null;
  /** The location in this map pixel, in tiles. */
  readonly rect: LocationRect | null;
  /** A breach has burnt its middle. */
  readonly burnt: boolean;
}

export function placeNodes(pixel: MapPixel, climate: number, ground: NodeGround): readonly StandingNode[] {
  const { heights, surfaces, wild, rect, burnt } = ground;
  const inTown = ({ x, z }: WildNode) =>
    rect !== null &&
    x > rect.xMin * TILE_METRES - TOWN_MARGIN &&
    x < rect.xMax * TILE_METRES + TOWN_MARGIN &&
    z > rect.yMin * TILE_METRES - TOWN_MARGIN &&
    z < rect.yMax * TILE_METRES + TOWN_MARGIN;
  const besideSite = leavesRoom(wild);
  const besideRock = besideBoulders(wild);
  return nodesOn(pixel.x, pixel.y, climate).flatMap((site): StandingNode[] => {
    const { x, z } = site;
    const y = groundHeightAt(heights, x, z);
    if (site.kind.skill === 'net')
      return -y > SHALLOWS[0] && -y < SHALLOWS[1] ? [{ site, position: [x, 0, z] }] : [];
    const surface = surfaceOn(surfaces, x, z);
    if (
      inTown(site) ||
      !besideSite(x, z) ||
      !besideRock(x, z) ||
      (burnt && isBurnt(x, z)) ||
      surface === GROUND.Water ||
      surface >= GROUND.Cobbles
    )
      return [];
    const slope = Math.max(
      Math.abs(groundHeightAt(heights, x + 1, z) - y),
      Math.abs(groundHeightAt(heights, x, z + 1) - y),
    );
    return y < DRY || slope > STEEP ? [] : [{ site, position: [x, y - slope * 0.3, z] }];
  });
}
