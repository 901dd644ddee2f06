/** Converts bytes of the height file to metres above the sea. */

/** Ground with this byte is at the water's edge; pixels of the sea are 0. */
export const SHORE_BYTE = 8;
/** A fine byte with this value leaves the land at its pixel's height; others raise or lower it. */
export const LEVEL_NOISE_BYTE = 128;

const PEAK_METRES = 1400;
const SEABED_METRES = 26;
/** The first bytes above the sea rise steeply, as the shore would otherwise be very wide and muddy. */
const BANK_METRES = 6;
const BANK_BYTES = 2;

/**
 * Height of the land for the byte of its pixel. Lowlands rise gently, the upper half ever faster, so that mountains can
 * be seen from the plain.
 */
export function baseElevation(byte: number): number {
  const rise = (byte - SHORE_BYTE) / (255 - SHORE_BYTE);
  if (rise < 0) return Math.max(rise * (255 / SHORE_BYTE), -1) * SEABED_METRES;
  const bank = BANK_METRES * Math.min(1, (byte - SHORE_BYTE) / BANK_BYTES);
  return bank + PEAK_METRES * rise * (0.32 + 0.68 * rise);
}

/** Metres by which the lowest and highest fine byte change land of this height: little at beaches. */
export function reliefAt(elevation: number): number {
  return 5 + Math.max(0, elevation) * 0.22;
}

export function elevationOf(base: number, noise: number): number {
  const elevation = baseElevation(base);
  return elevation + ((noise - LEVEL_NOISE_BYTE) / 128) * reliefAt(elevation);
}
