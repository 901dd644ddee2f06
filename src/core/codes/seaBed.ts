/** What grows, lies and swims under the sea: the records of `SEA_BED_ARCHIVE`, so new ones go to the end. */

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

/** Each has a picture for each way that it swims: to the left with its tail bent either way, then to the right. */
export const SEA_FISH = ['herring', 'bream', 'lampfish'] as const;
export type SeaFish = (typeof SEA_FISH)[number];
export const FISH_STROKES = 2;

export const SEA_BED = [...SEA_GROWTHS, ...SEA_FISH] as const;
