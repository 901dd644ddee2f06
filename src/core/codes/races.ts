/** Races in the order of their texture records. Characters store these keys. */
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
