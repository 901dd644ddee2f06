/** Where on the ground of a map pixel its nodes have a place: dry, level, off the roads and out of the towns. */

import { GROUND } from '../../core/codes/ground';
import { groundHeightAt, tileIndex } from '../../core/groundGrid';
import { type MapPixel, TILE_METRES, type Vec3 } from '../../core/units';
import type { LocationRect } from '../../land/ground/flatten';
import { nodesOn, type WildNode } from './nodes';

/** Metres around a town and above the sea that stay free, and the steepest ground that anything stands on. */
const TOWN_MARGIN = 14;
const DRY = 0.6;
/** Metres of water that one can stand in, where schools rise. */
const SHALLOWS = [0.35, 1.2] as const;
const STEEP = 0.9;
/** What stands in the wild begins at its corner; metres to its middle, and around that. */
const WILD_SITE = { middle: 25, around: 45 } as const;
/** The tile that a code stands for, without its turns. */
const TILE = 0x3f;

/** A node that stands, with its place in the map pixel's frame. */
export interface StandingNode {
  readonly site: WildNode;
  readonly position: Vec3;
}

export interface NodeGround {
  readonly heights: Float32Array;
  readonly tiles: Uint8Array;
  /** The camp, ruin or shrine that stands there. */
  readonly wild: { readonly position: Vec3 } | null;
  /** The place that stands there, in tiles. */
  readonly rect: LocationRect | null;
}

export function placeNodes(pixel: MapPixel, climate: number, ground: NodeGround): readonly StandingNode[] {
  const { heights, tiles, wild, rect } = ground;
  const inTown = ({ x, z }: WildNode) =>
    rect !== null &&
    x > rect.xMin * TILE_METRES - TOWN_MARGIN &&
    x < rect.xMax * TILE_METRES + TOWN_MARGIN &&
    z > rect.yMin * TILE_METRES - TOWN_MARGIN &&
    z < rect.yMax * TILE_METRES + TOWN_MARGIN;
  const inSite = ({ x, z }: WildNode) => {
    if (!wild) return false;
    const { middle, around } = WILD_SITE;
    return Math.hypot(x - wild.position[0] - middle, z - wild.position[2] - middle) < around;
  };
  return nodesOn(pixel.x, pixel.y, climate).flatMap((site): StandingNode[] => {
    const { x, z } = site;
    const y = groundHeightAt(heights, x, z);
    if (site.kind.skill === 'net')
      return -y > SHALLOWS[0] && -y < SHALLOWS[1] ? [{ site, position: [x, 0, z] }] : [];
    const tile = tiles[tileIndex(Math.floor(x / TILE_METRES), Math.floor(z / TILE_METRES))]! & TILE;
    if (inTown(site) || inSite(site) || tile === GROUND.Water || tile >= GROUND.Cobbles) return [];
    const slope = Math.max(
      Math.abs(groundHeightAt(heights, x + 1, z) - y),
      Math.abs(groundHeightAt(heights, x, z + 1) - y),
    );
    return y < DRY || slope > STEEP ? [] : [{ site, position: [x, y - slope * 0.3, z] }];
  });
}
