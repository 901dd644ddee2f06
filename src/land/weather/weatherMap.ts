/**
 * Positions of storms, fog banks and showers in a grid of cells. They depend on the time slot only, so all players see
 * the same.
 */

import { seededRandom } from '../../core/random';

interface FeatureKind {
  /** Chance that a cell has one. */
  readonly p: number;
  /** Side of a cell in map pixels. */
  readonly spacing: number;
  readonly radius: readonly [smallest: number, largest: number];
  readonly salt: number;
}

export const WEATHER_FEATURES = {
  storm: { p: 0.22, spacing: 48, radius: [9, 22], salt: 11 },
  rain: { p: 0.45, spacing: 36, radius: [8, 20], salt: 23 },
  fog: { p: 0.3, spacing: 24, radius: [4, 11], salt: 37 },
  snow: { p: 0.4, spacing: 36, radius: [8, 20], salt: 53 },
} as const satisfies Readonly<Record<string, FeatureKind>>;
export type WeatherFeatureKind = keyof typeof WEATHER_FEATURES;

const WORLD_SALT = 0x5f3759df;
/** Maximum distance of a feature from its cell's middle, as a fraction of the cell. */
const JITTER = 0.3;

export interface WeatherFeature {
  readonly x: number;
  readonly z: number;
  readonly r: number;
}

/** The feature of a cell in a time slot, or null if it has none. */
export function weatherFeatureAt(kind: string, slot: number, cx: number, cz: number): WeatherFeature | null {
  const table: Readonly<Record<string, FeatureKind>> = WEATHER_FEATURES;
  const feature = Object.hasOwn(table, kind) ? table[kind] : undefined;
  if (!feature) return null;
  const seed =
    Math.imul(slot, 73856093) ^
    Math.imul(cx, 19349663) ^
    Math.imul(cz, 83492791) ^
    Math.imul(feature.salt, 2971215073) ^
    WORLD_SALT;
  const random = seededRandom(seed);
  if (random() >= feature.p) return null;
  const jitterX = (random() - 0.5) * 2 * JITTER;
  const jitterZ = (random() - 0.5) * 2 * JITTER;
  const [smallest, largest] = feature.radius;
  return {
    x: (cx + 0.5 + jitterX) * feature.spacing,
    z: (cz + 0.5 + jitterZ) * feature.spacing,
    r: smallest + random() * (largest - smallest),
  };
}
