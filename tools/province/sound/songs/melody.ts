/**
 * Melodies: a motif of two bars, repeated on another degree, varied, and resolved. Strong beats use notes of the chord,
 * and the others move by steps. After a leap the melody turns back.
 */

import { clamp } from '../../../../src/core/maths/scalar';
import { pick, type RandomSource } from '../../../../src/core/random';
import { inChord } from './scales';

export interface TuneNote {
  /** Beats from the start of the section. */
  readonly beat: number;
  readonly length: number;
  readonly degree: number;
  /** At the start of a bar or of its second half. */
  readonly strong: boolean;
}

export interface TuneStyle {
  readonly beatsPerBar: number;
  /** Determines the lengths of notes. */
  readonly pace: 'slow' | 'walking' | 'lively';
  /** Lowest and highest degree. */
  readonly range: readonly [number, number];
  /** Fraction of bars without melody. */
  readonly rests: number;
}

const RHYTHMS: Record<3 | 4, Record<TuneStyle['pace'], readonly (readonly number[])[]>> = {
  3: {
    slow: [[3], [2, 1], [2, 1]],
    walking: [
      [2, 1],
      [1, 1, 1],
      [1.5, 0.5, 1],
      [1, 2],
    ],
    lively: [
      [1, 0.5, 0.5, 1],
      [1.5, 0.5, 1],
      [0.5, 0.5, 1, 1],
      [1, 1, 0.5, 0.5],
    ],
  },
  4: {
    slow: [[4], [3, 1], [2, 2], [2, 1, 1]],
    walking: [
      [2, 1, 1],
      [1.5, 0.5, 2],
      [1, 1, 2],
      [1, 1, 1, 1],
      [3, 1],
    ],
    lively: [
      [1, 0.5, 0.5, 1, 1],
      [1.5, 0.5, 1, 1],
      [0.5, 0.5, 1, 0.5, 0.5, 1],
      [1, 1, 0.5, 0.5, 1],
    ],
  },
};

/** A melody of eight bars, one chord each. */
export function melody(chords: readonly number[], style: TuneStyle, random: RandomSource): TuneNote[] {
  const { beatsPerBar, pace, range } = style;
  const cells = RHYTHMS[beatsPerBar === 3 ? 3 : 4][pace];
  const motif = [pick(random, cells), pick(random, cells)];
  const turn = pick(random, cells);
  // Direction of each note in the motif. Its repetitions move the same way from another note.
  const contour = Array.from({ length: 12 }, () => pick(random, [1, 1, -1, -1, 2, -2, 0]));
  const notes: TuneNote[] = [];
  let degree = Math.round((range[0] + range[1]) / 2);
  let leapt = 0;
  for (const [bar, chord] of chords.entries()) {
    const last = bar === chords.length - 1;
    const half = bar === chords.length / 2 - 1;
    const rhythm = last
      ? [beatsPerBar]
      : half
        ? [beatsPerBar - 1, 1]
        : bar % 4 === 2
          ? turn
          : motif[bar % 2]!;
    const silent = !last && bar % 4 !== 0 && random() < style.rests;
    let beat = 0;
    for (const [index, length] of rhythm.entries()) {
      const strong = beat === 0 || (beatsPerBar === 4 && beat === 2);
      let move = contour[(bar % 2) * 6 + index]!;
      // After a leap the tune turns back by a step.
      if (leapt) move = -Math.sign(leapt);
      let next = clamp(degree + move, range[0], range[1]);
      if (strong || length >= 2) next = nearestOfChord(next, chord, range, move);
      if (last) next = nearestOfChord(degree, 0, range, -1, true);
      leapt = Math.abs(next - degree) > 2 ? next - degree : 0;
      degree = next;
      if (!silent) notes.push({ beat: bar * beatsPerBar + beat, length, degree, strong });
      beat += length;
    }
  }
  return notes;
}

function nearestOfChord(
  degree: number,
  chord: number,
  range: readonly [number, number],
  lean: number,
  rootOnly = false,
): number {
  for (let off = 0; off < 7; off++) {
    for (const way of lean < 0 ? [-off, off] : [off, -off]) {
      const candidate = degree + way;
      if (candidate < range[0] || candidate > range[1]) continue;
      if (rootOnly ? (((candidate - chord) % 7) + 7) % 7 === 0 : inChord(candidate, chord)) return candidate;
    }
  }
  return degree;
}

/** A slower voice below: it holds while the melody moves and the other way round, in thirds and sixths. */
export function counterMelody(
  lead: readonly TuneNote[],
  chords: readonly number[],
  beatsPerBar: number,
): TuneNote[] {
  let previous = 0;
  return chords.flatMap((chord, bar): TuneNote[] => {
    const above = lead.filter(({ beat }) => beat >= bar * beatsPerBar && beat < (bar + 1) * beatsPerBar);
    const top = above[0]?.degree ?? previous + 2;
    const choices = [top - 2, top - 5, top - 4, top - 7].filter((degree) => inChord(degree, chord));
    const degree = choices.sort((a, b) => Math.abs(a - previous) - Math.abs(b - previous))[0] ?? top - 7;
    previous = degree;
    const start = bar * beatsPerBar;
    if (above.length > 2 || bar % 4 === 3)
      return [{ beat: start, length: beatsPerBar, degree, strong: true }];
    const half = beatsPerBar / 2;
    const passing = inChord(degree + 1, chord) ? degree + 1 : degree - 1;
    return [
      { beat: start, length: half, degree, strong: true },
      { beat: start + half, length: half, degree: passing, strong: false },
    ];
  });
}
