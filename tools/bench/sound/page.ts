/** Runs in a page of the browser: plays sounds and songs through the game's own nodes, offline. */

import { frequencyOf, patchOf, renderStruck, type Struck } from '../../../src/audio/instruments';
import { limiter, MUSIC_LEVEL } from '../../../src/audio/output';
import { WALL_VOLUME, wallFilter } from '../../../src/audio/room';
import { notesOf } from '../../../src/audio/songPlayer';
import { type Note, STRUCK_RATE, Synthesiser } from '../../../src/audio/synthesiser';
import { DRUM_CHANNEL, INSTRUMENT } from '../../../src/core/codes/instruments';
import { listSounds, makeSong, makeSound } from '../../province/sound';
import { loudestMoment, moments } from '../../province/sound/loudness';
import { loudnessOf } from './loudness';
import { centsOff, shareBetween } from './spectrum';

/** As most computers play. */
const RATE = 48_000;
/** Is enough for whole songs, and faster. */
const SONG_RATE = 32_000;
/** Only the beginning of longer songs is measured. */
const MAX_SECONDS = 125;
const SLICE_S = 1;

const LOW_INSTRUMENTS: readonly number[] = [INSTRUMENT.Cello, INSTRUMENT.Timpani];
const PARTS = ['tune', 'chords', 'low'] as const;

function partOf({ channel, program }: Note): number {
  // The first two channels of the province's songs share the tune.
  if (channel < 2) return 0;
  return channel === DRUM_CHANNEL || LOW_INSTRUMENTS.includes(program) ? 2 : 1;
}

export interface SongFigures {
  readonly seconds: number;
  /** In LUFS, as all others. */
  readonly all: number;
  readonly tune: number;
  readonly chords: number;
  readonly low: number;
  /** Per cent of the energy. */
  readonly below100Hz: number;
}

/** Plays notes and returns both ears of each part. */
async function play(notes: readonly Note[], seconds: number, rate: number): Promise<Float32Array[]> {
  const context = new OfflineAudioContext(PARTS.length * 2, Math.ceil(seconds * rate), rate);
  const merger = context.createChannelMerger(PARTS.length * 2);
  merger.connect(context.destination);
  const synthesisers = PARTS.map((_, index) => {
    const out = context.createGain();
    const ears = context.createChannelSplitter(2);
    out.connect(ears);
    for (const ear of [0, 1]) ears.connect(merger, ear, index * 2 + ear);
    return new Synthesiser(context, out);
  });
  // As in the game, notes are added shortly before they sound: a context with all of them is slow.
  const ahead = [...notes];
  const add = (until: number) => {
    while (ahead[0] && ahead[0].at < until) {
      const note = ahead.shift()!;
      synthesisers[partOf(note)]!.play(note);
    }
  };
  add(SLICE_S * 2);
  for (let at = SLICE_S; at < seconds; at += SLICE_S) {
    void context.suspend(at).then(() => {
      add(at + SLICE_S * 2);
      void context.resume();
    });
  }
  const buffer = await context.startRendering();
  return Array.from({ length: PARTS.length * 2 }, (_, channel) => buffer.getChannelData(channel));
}

function sum(waves: readonly Float32Array[]): Float32Array {
  const all = new Float32Array(waves[0]!.length);
  for (const wave of waves) for (let i = 0; i < all.length; i++) all[i]! += wave[i]!;
  return all;
}

export async function measureSong(name: string): Promise<SongFigures> {
  const song = makeSong(name);
  const tempo = song.events.find((event) => event.type === 'tempo');
  const seconds = (song.lengthInTicks / song.ticksPerBeat / (tempo?.beatsPerMinute ?? 120)) * 60;
  const played = Math.min(seconds, MAX_SECONDS);
  const notes: Note[] = [];
  for (const note of notesOf(song)) {
    if (note.at >= played) break;
    notes.push(note);
  }
  const waves = await play(notes, played, SONG_RATE);
  const ears = [0, 1].map((ear) => sum(waves.filter((_, channel) => channel % 2 === ear)));
  const [tune, chords, low] = PARTS.map((_, part) =>
    loudnessOf(waves.slice(part * 2, part * 2 + 2), SONG_RATE),
  );
  return {
    seconds,
    all: loudnessOf(ears, SONG_RATE),
    tune: tune!,
    chords: chords!,
    low: low!,
    below100Hz: shareBetween(sum(ears), SONG_RATE, 0, 100),
  };
}

/** Loudness of each instrument with the same notes: those of the tunes. */
export async function measureInstruments(): Promise<Record<string, number>> {
  const figures: Record<string, number> = {};
  for (const [name, program] of Object.entries(INSTRUMENT)) {
    const notes = Array.from(
      { length: 16 },
      (_, index): Note => ({
        channel: 0,
        program,
        note: 64 + ((index * 7) % 17),
        velocity: 0.5,
        pan: 0,
        bend: 0,
        at: 0.1 + index * 0.5,
        seconds: 0.48,
      }),
    );
    figures[name] = loudnessOf((await play(notes, 8.5, RATE)).slice(0, 2), RATE);
  }
  return figures;
}

const PLUCKED = ['Harpsichord', 'Dulcimer', 'Lute', 'Harp'] as const;

export interface StringFigures {
  readonly centsOff: number;
  /** Per cent of the attack's energy below 100 Hz. */
  readonly thump: number;
  /** Difference in loudness between two recorded notes that are neighbours, in LU. */
  readonly step: number;
}

/** The worst of all plucked strings. */
export function measureStrings(): StringFigures {
  const worst = { centsOff: 0, thump: 0, step: 0 };
  for (const name of PLUCKED) {
    const patch = patchOf(INSTRUMENT[name]) as Struck;
    let before: number | null = null;
    for (let note = 60; note <= 88; note += 4) {
      const wave = renderStruck(patch, note, STRUCK_RATE);
      const loudness = moments([wave], STRUCK_RATE)[0]!;
      worst.centsOff = Math.max(worst.centsOff, Math.abs(centsOff(wave, STRUCK_RATE, frequencyOf(note))));
      worst.thump = Math.max(worst.thump, shareBetween(wave.subarray(0, 4096), STRUCK_RATE, 0, 100));
      if (before !== null) worst.step = Math.max(worst.step, Math.abs(loudness - before));
      before = loudness;
    }
  }
  return worst;
}

/** How much softer a wall makes each sound, in dB. */
export async function measureWall(names: readonly string[]): Promise<Record<string, number>> {
  const figures: Record<string, number> = {};
  for (const { id, name } of listSounds()) {
    if (!names.includes(name)) continue;
    const { samples, samplesPerSecond } = makeSound(id);
    const wave = Float32Array.from(samples, (sample) => sample / 32_768);
    const context = new OfflineAudioContext(
      1,
      Math.ceil((wave.length / samplesPerSecond + 0.1) * RATE),
      RATE,
    );
    const source = context.createBufferSource();
    source.buffer = context.createBuffer(1, wave.length, samplesPerSecond);
    source.buffer.copyToChannel(wave, 0);
    const gain = context.createGain();
    gain.gain.value = WALL_VOLUME;
    source.connect(wallFilter(context)).connect(gain).connect(context.destination);
    source.start();
    const behind = (await context.startRendering()).getChannelData(0);
    figures[name] = loudestMoment(wave, samplesPerSecond) - loudestMoment(behind, RATE);
  }
  return figures;
}

/** The highest sample in dB when a tone is so much too loud. */
export async function measureLimiter(tooLoud: number): Promise<number> {
  const context = new OfflineAudioContext(1, RATE, RATE);
  const tone = context.createOscillator();
  const gain = context.createGain();
  gain.gain.value = 10 ** (tooLoud / 20);
  const [first, last] = limiter(context);
  tone.connect(gain).connect(first);
  last.connect(context.destination);
  tone.start();
  const out = (await context.startRendering()).getChannelData(0);
  return 20 * Math.log10(out.reduce((peak, value) => Math.max(peak, Math.abs(value)), 0));
}

export const musicLevel = (): number => MUSIC_LEVEL;
