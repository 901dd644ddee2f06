/** Accompaniment: basses, broken and held chords, drones, drums. */

import { DRUM } from '../../../../src/core/codes/instruments';
import { inChord } from './scales';

export interface PartNote {
  readonly beat: number;
  readonly length: number;
  /** A degree of the mode or, for drums, the instrument. */
  readonly degree: number;
  readonly velocity: number;
}

/** One bar over a chord. `bar` counts from the start of the section. */
export type Pattern = (chord: number, beats: number, bar: number) => readonly PartNote[];

const note = (beat: number, length: number, degree: number, velocity: number): PartNote => ({
  beat,
  length,
  degree,
  velocity,
});
const each = (beats: number, step: number, make: (beat: number, index: number) => PartNote): PartNote[] =>
  Array.from({ length: Math.round(beats / step) }, (_, index) => make(index * step, index));

export const PATTERNS = {
  /** A broken chord, up and down. */
  harp: (chord, beats) => {
    const path = beats === 3 ? [0, 2, 4, 7, 4, 2] : [0, 2, 4, 7, 9, 7, 4, 2];
    return each(beats, 0.5, (beat, index) =>
      note(beat, 1.2, chord + path[index % path.length]!, index === 0 ? 62 : 48),
    );
  },
  /** A bass note, then the chord above it. */
  strum: (chord, beats) => [
    note(0, 0.9, chord, 66),
    ...Array.from({ length: beats - 1 }, (_, index) => index + 1).flatMap((beat) =>
      [2, 4, 7].map((up) => note(beat + up * 0.006, 0.7, chord + up, 46)),
    ),
  ],
  /** Plucked single notes in a changing pattern. */
  pluck: (chord, beats, bar) =>
    each(beats, 0.5, (beat, index) =>
      note(beat, 0.55, chord + [0, 4, 2, 4, 7, 4, 2, 4][(index + (bar % 2) * 2) % 8]!, index % 2 ? 42 : 56),
    ),
  held: (chord, beats) => [0, 2, 4].map((up) => note(0, beats * 0.98, chord + up, 50)),
  /** Root and fifth, as long as they fit the chord. */
  drone: (chord, beats) => {
    const borne = [0, 4].filter((degree) => inChord(degree, chord));
    return (borne.length ? borne : [chord, chord + 4]).map((degree) => note(0, beats, degree, 50));
  },
  bass: (chord, beats) =>
    beats === 3
      ? [note(0, 2, chord, 66), note(2, 1, chord + 4, 52)]
      : [note(0, 2, chord, 68), note(2, 2, chord + 4, 56)],
  walk: (chord, beats, bar) =>
    each(beats, 1, (beat, index) =>
      note(beat, 0.9, chord + [0, 2, 4, bar % 2 ? 5 : 2][index]!, index ? 56 : 70),
    ),
  pulse: (chord, beats) => each(beats, 0.5, (beat, index) => note(beat, 0.4, chord, index % 2 ? 50 : 72)),
  /** A single low note every four bars. */
  toll: (chord, beats, bar) => (bar % 4 === 0 ? [note(0, beats * 3, chord, 58)] : []),

  frame: (_chord, beats, bar) => [
    note(0, 0.5, DRUM.FrameDrum, 74),
    note(beats === 3 ? 2 : 2.5, 0.5, DRUM.FrameDrum, 48),
    ...(bar % 2 ? [note(beats - 0.5, 0.5, DRUM.FrameDrum, 40)] : []),
  ],
  jig: (_chord, beats, bar) => [
    ...each(beats, 0.5, (beat, index) => note(beat, 0.3, DRUM.Tambourine, index % 2 ? 36 : 56)),
    note(0, 0.5, DRUM.FrameDrum, 78),
    note(beats === 3 ? 1.5 : 2, 0.5, DRUM.FrameDrum, bar % 4 === 3 ? 70 : 56),
  ],
  war: (_chord, beats, bar) => [
    ...[0, 0.75, 1.5, 2, 3, 3.5]
      .filter((beat) => beat < beats)
      .map((beat, index) => note(beat, 0.5, DRUM.BassDrum, index ? 68 : 96)),
    ...(bar % 8 === 0 ? [note(0, 2, DRUM.Cymbal, 64)] : []),
    note(beats - 0.25, 0.25, DRUM.FrameDrum, 60),
  ],
  south: (_chord, beats) => [
    ...[0, 1.5, 2.5]
      .filter((beat) => beat < beats)
      .map((beat) => note(beat, 0.4, DRUM.FrameDrum, beat ? 54 : 78)),
    ...each(beats, 0.5, (beat) => note(beat, 0.2, DRUM.Shaker, 34)),
  ],
  sparse: (_chord, _beats, bar) =>
    bar % 4 === 2 ? [note(0, 1, DRUM.BassDrum, 50), note(0.5, 1, DRUM.BassDrum, 38)] : [],
} satisfies Record<string, Pattern>;
export type PatternName = keyof typeof PATTERNS;

/** What plays instead in the later part of a song. */
export const VARIATIONS: Readonly<Partial<Record<PatternName, PatternName>>> = {
  harp: 'pluck',
  pluck: 'harp',
  strum: 'pluck',
  bass: 'walk',
  walk: 'bass',
};
