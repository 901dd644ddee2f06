/** Depth of footprints in snow and mud: deep in the wild, shallow in settlements and on roads. */

import { lerpFloat32 } from '../../core/maths/mathf';

/** Weights from 0 to 1. Below 0, `settlement` means no footprints at all. */
export type CarveSample = readonly [settlement: number, road: number, path: number, berm: number];

export interface CarveOptions {
  readonly wildernessMaximumDepth: number;
  readonly settlementMaximumDepth: number;
  readonly pathMaximumDepth: number;
  /** Additional depth beside roads, if both switches are on. */
  readonly roadBermRise: number;
  readonly roadBermsEnabled: boolean;
  readonly basicRoadsIntegration: boolean;
}

const single = Math.fround;

export function carveDepth(
  [settlement, road, path, berm]: CarveSample,
  wildernessDepth: number,
  settlementDepth: number,
  roadMaximumDepth: number,
  options: CarveOptions,
): number {
  if (settlement < 0) return 0;
  const level = lerpFloat32(wildernessDepth, settlementDepth, settlement);
  const limit = lerpFloat32(options.wildernessMaximumDepth, options.settlementMaximumDepth, settlement);
  const rise = options.roadBermsEnabled && options.basicRoadsIntegration ? options.roadBermRise : 0;
  const heap = Math.min(Math.max(0, single(limit - level)), single(rise * berm));
  const base = single(level + heap);
  return Math.min(
    base,
    lerpFloat32(base, Math.min(base, roadMaximumDepth), road),
    lerpFloat32(base, Math.min(base, options.pathMaximumDepth), path),
  );
}
