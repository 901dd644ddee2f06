/** One water mask for the whole world: that of the map, and that of the waters outside it. */

import { isOnMap } from '../../core/units';
import type { CoarseSource } from '../ground/heightSource';
import { outerHeight } from '../ground/outerGround';
import { OUTER_FRAME, WaterMask, type WaterPlane } from './waterMask';

/**
 * Offers the methods of `WaterMask` and passes each question about a map pixel to the one mask
 * responsible for its position. Both masks use the same map pixel coordinates, so nothing is
 * converted.
 */
export class WaterMaskComposite {
  readonly loaded = true;
  readonly hasFineWaterMask = true;

  constructor(
    readonly bay: WaterMask,
    readonly ether: WaterMask,
  ) {}

  /**
   * The names returned are also those of the two fields, as `of` uses them as keys.
   */
  frameOf(x: number, y: number): 'bay' | 'ether' {
    return isOnMap(x, y) ? 'bay' : OUTER_FRAME;
  }

  /** The mask that contains a map pixel. */
  of(x: number, y: number): WaterMask {
    return this[this.frameOf(x, y)];
  }

  holdsSea(x: number, y: number): boolean {
    return this.of(x, y).holdsSea(x, y);
  }

  mapPixelHasFineWaterCells(x: number, y: number): boolean {
    return this.of(x, y).mapPixelHasFineWaterCells(x, y);
  }

  mapPixelHasWaterCells(x: number, y: number): boolean {
    return this.of(x, y).mapPixelHasWaterCells(x, y);
  }

  /**
   * The mask of (x, y) answers for its four neighbours too, even across the edge of the map.
   */
  mapPixelOrCardinalNeighborHasWaterCells(x: number, y: number): boolean {
    return this.of(x, y).mapPixelOrCardinalNeighborHasWaterCells(x, y);
  }

  mapPixelHasLandCells(x: number, y: number): boolean {
    return this.of(x, y).mapPixelHasLandCells(x, y);
  }

  sampleDistanceMeters(x: number, y: number, lx: number, lz: number): number {
    return this.of(x, y).sampleDistanceMeters(x, y, lx, lz);
  }

  sampleEdgeDistanceMeters(x: number, y: number, lx: number, lz: number): number {
    return this.of(x, y).sampleEdgeDistanceMeters(x, y, lx, lz);
  }

  sampleLocalEdgeDistanceMeters(x: number, y: number, lx: number, lz: number): number {
    return this.of(x, y).sampleLocalEdgeDistanceMeters(x, y, lx, lz);
  }

  isWaterAt(x: number, y: number, lx: number, lz: number): boolean {
    return this.of(x, y).isWaterAt(x, y, lx, lz);
  }

  isCarvedWater(x: number, y: number, lx: number, lz: number): boolean {
    return this.of(x, y).isCarvedWater(x, y, lx, lz);
  }

  prepare(x: number, y: number): void {
    this.of(x, y).prepare(x, y);
  }

  /**
   * The planes keep their `f`, so `adoptPlanes` of another composite sorts them into the same
   * frame.
   */
  exportPlanes(x: number, y: number): WaterPlane[] {
    return this.of(x, y).exportPlanes(x, y);
  }

  /**
   * Sorted by `f`, not by position; planes without it belong to the map. A new plane replaces an
   * earlier one of the same map pixel in that mask.
   */
  adoptPlanes(planes: readonly WaterPlane[] = []): void {
    const isOuter = ({ f }: WaterPlane) => f === OUTER_FRAME;
    this.ether.adoptPlanes(planes.filter(isOuter));
    this.bay.adoptPlanes(planes.filter((plane) => !isOuter(plane)));
  }

  /**
   * Near the edge of the map the range can cover planes of both masks, so both are told.
   */
  evictOutside(x: number, y: number, reach: number): void {
    this.bay.evictOutside(x, y, reach);
    this.ether.evictOutside(x, y, reach);
  }
}

/** `heights` are those of the map. */
export function worldWaterMask(heights: CoarseSource): WaterMaskComposite {
  // One method is enough, as `WaterMask` reads nothing else of its source. The outer height is
  // asked for anew at each call; nothing is stored here.
  const ether = { getHeightMapValue: (x: number, y: number) => outerHeight(heights, x, y) };
  return new WaterMaskComposite(new WaterMask(heights), new WaterMask(ether));
}
