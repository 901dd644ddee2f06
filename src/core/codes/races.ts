/** The playable peoples, by the numbers that characters and pictures carry. */
export const RACE = {
  Breton: 1,
  Redguard: 2,
  Nord: 3,
  DarkElf: 4,
  HighElf: 5,
  WoodElf: 6,
  Khajiit: 7,
  Argonian: 8,
} as const;
export type RaceId = (typeof RACE)[keyof typeof RACE];

export type Gender = 'male' | 'female';
