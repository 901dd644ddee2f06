/** From the bytes of the height file to metres above the sea. Whoever paints a land's heights reads this first. */

/** Ground with this byte lies at the water's edge; the sea's own pixels are 0. */
export const SHORE_BYTE = 8;
/** A finer byte of this value leaves the land as its pixel has it; others raise or lower it. */
export const LEVEL_NOISE_BYTE = 128;

const PEAK_METRES = 1400;
const SEABED_METRES = 26;
/** The first step from the sea is steeper than the next, or the shore would be a mile of mud. */
const BANK_METRES = 6;
const BANK_BYTES = 2;

/**
 * Height of the land by its pixel's byte. Lowlands rise gently so that a day's walk crosses hills, not stairs;
 * the upper half climbs ever faster, and a range seen from the plain stands against the sky.
 */
export function baseElevation(byte: number): number {
  const rise = (byte - SHORE_BYTE) / (255 - SHORE_BYTE);
  if (rise < 0) return Math.max(rise * (255 / SHORE_BYTE), -1) * SEABED_METRES;
  const bank = BANK_METRES * Math.min(1, (byte - SHORE_BYTE) / BANK_BYTES);
  return bank + PEAK_METRES * rise * (0.32 + 0.68 * rise);
}

/** Metres by which the finest and the coarsest byte move the land of a given height: beaches keep flat. */
export function reliefAt(elevation: number): number {
  return 5 + Math.max(0, elevation) * 0.22;
}

export function elevationOf(base: number, noise: number): number {
  const elevation = baseElevation(base);
  return elevation + ((noise - LEVEL_NOISE_BYTE) / 128) * reliefAt(elevation);
}
