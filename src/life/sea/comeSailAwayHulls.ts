/** Hulls by number. Saves and network messages use these numbers. */

export const HULL_NAMES = Object.freeze([
  'Rowboat',
  'Large Boat',
  'Small Ship',
  'Large Galley',
  'Carrack',
] as const);

/** Building price in gold. */
export const HULL_FIGURES: readonly number[] = Object.freeze([4000, 8000, 100000, 200000, 150000]);

/** Weight of the timber in kilograms when the boat is dismantled. */
export const HULL_SECOND_FIGURES: readonly number[] = Object.freeze([30, 120, 2400, 48000, 240000]);

/** Suffixes for several boats of one kind. */
export const ROMAN_NUMERALS: readonly string[] = Object.freeze([
  'I',
  'II',
  'III',
  'IV',
  'V',
  'VI',
  'VII',
  'VIII',
  'IX',
  'X',
]);
