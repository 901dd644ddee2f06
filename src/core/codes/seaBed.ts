/**
 * Plants, stones and fish under the sea. The order is that of the records of `SEA_BED_ARCHIVE`: add new ones at the
 * end.
 */

export const SEA_GROWTHS = [
  'kelp',
  'ribbons',
  'coralFan',
  'coralHorns',
  'sponge',
  'stones',
  'shells',
  'ribs',
] as const;
export type SeaGrowth = (typeof SEA_GROWTHS)[number];

/** Each fish has FISH_STROKES textures swimming left, then as many swimming right. */
export const SEA_FISH = ['herring', 'bream', 'lampfish'] as const;
export type SeaFish = (typeof SEA_FISH)[number];
export const FISH_STROKES = 2;

export const SEA_BED = [...SEA_GROWTHS, ...SEA_FISH] as const;
