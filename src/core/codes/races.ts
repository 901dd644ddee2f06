/** Peoples in the order of their pictures, by the keys that characters carry. */
export const RACE_KEYS = [
  'breton',
  'nord',
  'alikri',
  'sunelf',
  'duskelf',
  'woodelf',
  'argonian',
  'felin',
  'giant',
] as const;
export type RaceKey = (typeof RACE_KEYS)[number];

export const GENDERS = ['male', 'female'] as const;
export type Gender = (typeof GENDERS)[number];
