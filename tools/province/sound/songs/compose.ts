/** Builds a whole song from a short description: repeated sections, and instruments that join later. */

import type { Song, SongEvent } from '../../../../src/assets/records';
import { DRUM_CHANNEL, type Instrument } from '../../../../src/core/codes/instruments';
import { clamp } from '../../../../src/core/maths/scalar';
import { pick, type RandomSource, seededRandom } from '../../../../src/core/random';
import { PATTERNS, type PatternName, VARIATIONS } from './arrange';
import { counterMelody, melody, type TuneNote, type TuneStyle } from './melody';
import { type Mode, noteOf, PROGRESSIONS } from './scales';

export interface Backing {
  readonly instrument: Instrument;
  readonly pattern: PatternName;
  /** Octaves relative to the song's root. */
  readonly octave: number;
  /** 0 to 127. */
  readonly volume?: number;
  /** Joins in this section. */
  readonly from?: number;
}

export interface WrittenSection {
  /** One chord per bar, for eight bars. */
  readonly chords: readonly number[];
  /** The melody bar by bar: degrees with their lengths in beats. */
  readonly bars: readonly (readonly (readonly [degree: number, length: number])[])[];
}

export interface Style {
  readonly mode: Mode;
  /** MIDI number of the root; 60 is middle C. */
  readonly root: number;
  readonly tempo: number;
  readonly beatsPerBar: 3 | 4;
  readonly pace: TuneStyle['pace'];
  readonly rests?: number;
  readonly lead: Instrument;
  /** Plays the melody when a section is repeated, or a second voice below it. */
  readonly second?: Instrument;
  readonly backing: readonly Backing[];
  readonly drums?: PatternName;
  /** 0 to 127. */
  readonly drumVolume?: number;
  /** Factor of all volumes, so that songs of one mood are equally loud. At most 1.27. */
  readonly volume?: number;
  /** Each letter is a section of eight bars. Equal letters are the same music. Short songs go on with variations. */
  readonly form: string;
  /** Sections written by hand. All others are generated. */
  readonly written?: Readonly<Record<string, WrittenSection>>;
}

const TICKS = 120;
const BARS = 8;
const LEAD = 0;
const SECOND = 1;
const FIRST_BACKING = 2;

interface Sound {
  readonly channel: number;
  readonly note: number;
  readonly velocity: number;
  readonly from: number;
  readonly to: number;
}

interface Section {
  readonly chords: readonly number[];
  readonly lead: readonly TuneNote[];
  readonly second: readonly TuneNote[];
}

export function compose(name: string, style: Style, seed: number): Song {
  const random = seededRandom(seed);
  const events: SongEvent[] = [{ tick: 0, type: 'tempo', beatsPerMinute: style.tempo }];
  const { volume: loudness = 1 } = style;
  const voices: readonly (readonly [channel: number, program: Instrument, volume: number, place: number])[] =
    [
      [LEAD, style.lead, 100, 58],
      [SECOND, style.second ?? style.lead, 96, 84],
      ...style.backing.map(
        (part, index) =>
          [FIRST_BACKING + index, part.instrument, part.volume ?? 78, 40 + index * 22] as const,
      ),
    ];
  for (const [channel, program, volume, place] of voices) {
    events.push({ tick: 0, type: 'programChange', channel, program });
    control(events, channel, 7, Math.round(volume * loudness));
    control(events, channel, 10, place);
  }
  if (style.drums) control(events, DRUM_CHANNEL, 7, Math.round((style.drumVolume ?? 84) * loudness));

  const sounds: Sound[] = [];
  const sections = new Map<string, Section>();
  const passages = passagesOf(style);
  for (const { letter } of passages)
    if (!sections.has(letter)) sections.set(letter, write(style, letter, random));
  const sectionTicks = BARS * style.beatsPerBar * TICKS;
  for (const [place, passage] of passages.entries())
    play(sounds, style, sections.get(passage.letter)!, passage, place, place * sectionTicks, random);
  const lengthInTicks = passages.length * sectionTicks;
  events.push(...keysOf(sounds, lengthInTicks));
  return { name, ticksPerBeat: TICKS, lengthInTicks, events: events.sort((a, b) => a.tick - b.tick) };
}

/** Shortest round in seconds, because the same song plays all day in a town. */
const MIN_ROUND_S = 180;
/** A section that only the later part of a song has. */
const LATE = 'Z';

/** One section as it is played. */
interface Passage {
  readonly letter: string;
  /** How often its tune was played before. */
  readonly before: number;
  /** Otherwise only the accompaniment plays. */
  readonly hasTune: boolean;
  /** With another accompaniment. */
  readonly isVaried: boolean;
  readonly isNearEnd: boolean;
}

/** The song's form; then an interlude, a new section, and the form again, until the song is long enough. */
function passagesOf({ form, written, tempo, beatsPerBar }: Style): Passage[] {
  const seconds = (BARS * beatsPerBar * 60) / tempo;
  const count = Math.max(form.length, Math.ceil(MIN_ROUND_S / seconds));
  const interlude = form[0]!;
  const more = [interlude, written ? form[1]! : LATE, ...form];
  const letters = Array.from(
    { length: count },
    (_, place) => form[place] ?? more[(place - form.length) % more.length]!,
  );
  const hasTune = (place: number) => place < form.length || (place - form.length) % more.length !== 0;
  return letters.map((letter, place) => ({
    letter,
    before: letters.slice(0, place).filter((other, earlier) => other === letter && hasTune(earlier)).length,
    hasTune: hasTune(place),
    isVaried: place >= form.length,
    isNearEnd: place >= count - 2,
  }));
}

/** A note must end before it is played again, and all notes before the song ends. */
function keysOf(sounds: Sound[], end: number): SongEvent[] {
  const next = new Map<number, number>();
  return sounds
    .sort((a, b) => b.from - a.from)
    .flatMap(({ channel, note, velocity, from, to }): SongEvent[] => {
      const key = channel * 128 + note;
      const until = Math.min(to, (next.get(key) ?? end) - 1);
      if (until <= from) return [];
      next.set(key, from);
      return [
        { tick: from, type: 'noteOn', channel, note, velocity },
        { tick: until, type: 'noteOff', channel, note },
      ];
    });
}

function control(events: SongEvent[], channel: number, controller: number, value: number): void {
  events.push({ tick: 0, type: 'controller', channel, controller, value });
}

function write(style: Style, letter: string, random: RandomSource): Section {
  const written = style.written?.[letter];
  if (written) {
    const lead = written.bars.flatMap((bar, place) => {
      let beat = place * style.beatsPerBar;
      return bar.map(([degree, length], index): TuneNote => {
        beat += length;
        return { beat: beat - length, length, degree, strong: index === 0 };
      });
    });
    return { chords: written.chords, lead, second: counterMelody(lead, written.chords, style.beatsPerBar) };
  }
  const choices = PROGRESSIONS[style.mode];
  const first = pick(random, choices);
  const second = pick(random, choices);
  // An open ending in the middle, and the root at the end.
  const chords = [...first, ...second.slice(0, 3), 0];
  // Later sections are slightly higher.
  const lift = letter === 'A' ? 0 : 2;
  const lead = melody(
    chords,
    {
      beatsPerBar: style.beatsPerBar,
      pace: style.pace,
      range: [lift - 3, lift + 6],
      rests: style.rests ?? 0.06,
    },
    random,
  );
  return { chords, lead, second: counterMelody(lead, chords, style.beatsPerBar) };
}

function play(
  sounds: Sound[],
  style: Style,
  { chords, lead, second }: Section,
  { before, hasTune, isVaried, isNearEnd }: Passage,
  place: number,
  start: number,
  random: RandomSource,
): void {
  const put = (channel: number, beat: number, length: number, note: number, velocity: number): void => {
    // Slightly irregular timing, as if played by hand. The first beat is exact, so that the song can loop.
    const loose = beat === 0 ? 0 : Math.round((random() - 0.5) * 5);
    const from = Math.max(start, Math.round(start + beat * TICKS) + loose);
    const to = Math.max(from + 8, Math.round(start + (beat + length) * TICKS) - 4);
    const loudness = Math.round(clamp(velocity + (random() - 0.5) * 8, 1, 127));
    sounds.push({ channel, note: clamp(note, 12, 115), velocity: loudness, from, to });
  };
  const whole = BARS * style.beatsPerBar;
  // Each phrase is loudest in its middle.
  const swell = (beat: number): number => 9 * Math.sin((beat / whole) * Math.PI);

  // The two instruments take turns with a tune that returns.
  const leadChannel = before % 2 === 1 && style.second !== undefined ? SECOND : LEAD;
  for (const { beat, length, degree, strong } of hasTune ? lead : []) {
    put(
      leadChannel,
      beat,
      length * 0.96,
      noteOf(style.root + 12, style.mode, degree),
      (strong ? 84 : 74) + swell(beat),
    );
  }
  if (hasTune && (before > 0 || isNearEnd)) {
    for (const { beat, length, degree } of second) {
      put(
        leadChannel === LEAD ? SECOND : LEAD,
        beat,
        length,
        noteOf(style.root + 12, style.mode, degree),
        58 + swell(beat),
      );
    }
  }
  for (const [bar, chord] of chords.entries()) {
    for (const [index, part] of style.backing.entries()) {
      if (place < (part.from ?? 0)) continue;
      const pattern = PATTERNS[(isVaried && VARIATIONS[part.pattern]) || part.pattern];
      for (const { beat, length, degree, velocity } of pattern(chord, style.beatsPerBar, bar)) {
        const note = noteOf(style.root + part.octave * 12, style.mode, degree);
        put(FIRST_BACKING + index, bar * style.beatsPerBar + beat, length, note, velocity);
      }
    }
    if (!style.drums || place === 0) continue;
    for (const { beat, length, degree, velocity } of PATTERNS[style.drums](chord, style.beatsPerBar, bar)) {
      put(DRUM_CHANNEL, bar * style.beatsPerBar + beat, length, degree, velocity);
    }
  }
}
