/** Inscriptions on dungeon walls, by their number in the data folder. */
export const INSCRIPTIONS = {
  cell: 1,
  hall: 2,
} as const;
export type Inscription = keyof typeof INSCRIPTIONS;

export const INSCRIPTION_TEXTS: Readonly<Record<Inscription, string>> = {
  cell: 'Forty-one strokes in rows of five, and below them: "They never lock it. They do not need to."',
  hall: 'Carved with care, a long time ago: "Pull, and do not stand beneath."',
};
