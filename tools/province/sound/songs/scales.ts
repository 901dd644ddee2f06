/** Modes, and common chord progressions for each. */

const MODES = {
  ionian: [0, 2, 4, 5, 7, 9, 11],
  dorian: [0, 2, 3, 5, 7, 9, 10],
  phrygian: [0, 1, 3, 5, 7, 8, 10],
  lydian: [0, 2, 4, 6, 7, 9, 11],
  mixolydian: [0, 2, 4, 5, 7, 9, 10],
  aeolian: [0, 2, 3, 5, 7, 8, 10],
  harmonic: [0, 2, 3, 5, 7, 8, 11],
  /** Southern music: a minor second followed by an augmented one. */
  hijaz: [0, 1, 4, 5, 7, 8, 10],
} as const;
export type Mode = keyof typeof MODES;

/** Four chords each, by degree. The last one leads back to the first. */
export const PROGRESSIONS: Record<Mode, readonly (readonly number[])[]> = {
  ionian: [
    [0, 3, 4, 0],
    [0, 5, 3, 4],
    [0, 4, 5, 3],
    [3, 0, 4, 0],
  ],
  dorian: [
    [0, 3, 0, 6],
    [0, 2, 3, 0],
    [0, 6, 3, 0],
    [2, 6, 0, 4],
  ],
  phrygian: [
    [0, 1, 0, 6],
    [0, 5, 1, 0],
    [0, 1, 2, 1],
  ],
  lydian: [
    [0, 1, 0, 4],
    [0, 4, 1, 0],
    [5, 1, 4, 0],
  ],
  mixolydian: [
    [0, 6, 3, 0],
    [0, 4, 6, 3],
    [0, 3, 6, 0],
  ],
  aeolian: [
    [0, 5, 2, 6],
    [0, 3, 4, 0],
    [0, 6, 5, 4],
    [5, 6, 0, 0],
  ],
  harmonic: [
    [0, 3, 4, 0],
    [0, 5, 3, 4],
    [0, 4, 0, 4],
  ],
  hijaz: [
    [0, 1, 0, 6],
    [0, 3, 1, 0],
    [0, 6, 1, 0],
  ],
};

/** The note of a degree. Degrees above 6 and below 0 are in the next octaves. */
export function noteOf(root: number, mode: Mode, degree: number): number {
  const steps = MODES[mode];
  const octave = Math.floor(degree / 7);
  return root + octave * 12 + steps[degree - octave * 7]!;
}

/** Whether the degree belongs to the triad on `chord`. */
export function inChord(degree: number, chord: number): boolean {
  const apart = (((degree - chord) % 7) + 7) % 7;
  return apart === 0 || apart === 2 || apart === 4;
}
