/** Splits texts into the letters that a reader sees: an accent or a joined sign belongs to its letter. */

const segmenter = new Intl.Segmenter();

export const splitGraphemes = (text: string): string[] =>
  Array.from(segmenter.segment(text), ({ segment }) => segment);

export const firstLetter = (text: string): string => splitGraphemes(text)[0] ?? '';
