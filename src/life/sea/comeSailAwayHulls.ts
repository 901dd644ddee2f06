/** The hulls that boats are built on, by a boat's number: saves and others' games know them by it. */

export const HULL_NAMES = Object.freeze([
  'Rowboat',
  'Large Boat',
  'Small Ship',
  'Large Galley',
  'Carrack',
] as const);

/** Gold that it costs to build her. */
export const HULL_FIGURES: readonly number[] = Object.freeze([4000, 8000, 100000, 200000, 150000]);

/** Kilograms of her timber, when she is taken apart. */
export const HULL_SECOND_FIGURES: readonly number[] = Object.freeze([30, 120, 2400, 48000, 240000]);

/** For whoever has several of a kind. */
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
