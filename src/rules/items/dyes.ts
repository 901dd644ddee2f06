/** Colours of cloth and metal. */

export const DYES = {
  Red: 0,
  Blue: 1,
  Green: 2,
  Yellow: 3,
  Purple: 4,
  White: 5,
  Black: 6,
  Brown: 7,
  Grey: 8,
  Teal: 9,
  Leather: 10,
  Chain: 11,
  Iron: 12,
  Steel: 13,
  Silver: 14,
  Elven: 15,
  Dwarven: 16,
  Mithril: 17,
  Adamantium: 18,
  Ebony: 19,
  Orcish: 20,
  Daedric: 21,
  /** The colours of the picture itself. */
  Unchanged: 99,
} as const;
export type DyeName = keyof typeof DYES;

/** The colours that clothes are sold in. */
export const CLOTH_DYES: readonly number[] = [0, 1, 2, 3, 4, 5, 6, 7, 8, 9];
