/** Plays songs, which are stored as notes, by scheduling the notes ahead of time. */

import type { Song, SongEvent } from '../assets/records';
import { packFile } from '../systems/packs/packs';
import { chosenMidiOutput, MidiInstrument, midiChanged } from './midiOutput';
import { hallBefore, type Instrument, type Note, Synthesiser } from './synthesiser';

export interface ChannelState {
  program: number;
  /** 0 to 1. */
  volume: number;
  /** -1 (left) to 1 (right). */
  pan: number;
  /** Semitones. */
  bend: number;
}

const VOLUME_CONTROLLER = 7;
const PAN_CONTROLLER = 10;
const BEND_SEMITONES = 2;

/** Applies events to the state of their channels, and returns the same map. */
export function channelStateFromEvents(
  state: Map<number, ChannelState>,
  events: Iterable<SongEvent | { readonly type: string; readonly channel?: undefined }>,
): Map<number, ChannelState> {
  for (const event of events) {
    if (!('channel' in event) || event.channel === undefined) continue;
    let channel = state.get(event.channel);
    if (!channel) {
      channel = { program: 0, volume: 1, pan: 0, bend: 0 };
      state.set(event.channel, channel);
    }
    if (event.type === 'programChange') channel.program = event.program;
    else if (event.type === 'pitchBend') channel.bend = (event.value / 8192) * BEND_SEMITONES;
    else if (event.type === 'controller') {
      if (event.controller === VOLUME_CONTROLLER) channel.volume = event.value / 127;
      if (event.controller === PAN_CONTROLLER) channel.pan = Math.max(-1, (event.value - 64) / 63);
    }
  }
  return state;
}

const FIRST_TEMPO = 120;
/** Duration in beats of a note without an end. */
const LOST_NOTE_BEATS = 1;

/** Shorter songs are played once: repeating them would schedule endless notes. */
const MIN_ROUND_SECONDS = 0.5;

/**
 * The notes of a song with their times in seconds from its start, repeated endlessly. `pause` gives the seconds of silence
 * after each round. Ends immediately for a song without notes.
 */
export function* notesOf(song: Song, pause: () => number = () => 0): Generator<Note> {
  if (song.lengthInTicks <= 0) return;
  let roundBegins = 0;
  const hasNotes = song.events.some(({ type, tick }) => type === 'noteOn' && tick < song.lengthInTicks);
  while (hasNotes) {
    const channels = new Map<number, ChannelState>();
    let tempo = FIRST_TEMPO;
    let tick = 0;
    let time = roundBegins;
    const secondsFor = (ticks: number) => (ticks / song.ticksPerBeat) * (60 / tempo);
    for (const [index, event] of song.events.entries()) {
      if (event.tick >= song.lengthInTicks) break;
      time += secondsFor(event.tick - tick);
      tick = event.tick;
      if (event.type === 'tempo') tempo = event.beatsPerMinute;
      channelStateFromEvents(channels, [event]);
      if (event.type !== 'noteOn') continue;
      const { channel, note, velocity } = event;
      const { program, volume, pan, bend } = channels.get(channel)!;
      yield {
        channel,
        program,
        note,
        velocity: (velocity / 127) * volume,
        pan,
        bend,
        at: time,
        seconds: Math.max(0.04, secondsFor(endOf(song, index, event) - tick)),
      };
    }
    const ends = time + secondsFor(song.lengthInTicks - tick);
    if (!(ends - roundBegins >= MIN_ROUND_SECONDS)) return;
    roundBegins = ends + pause();
  }
}

function endOf(song: Song, index: number, on: SongEvent & { readonly type: 'noteOn' }): number {
  for (let at = index + 1; at < song.events.length; at++) {
    const event = song.events[at]!;
    if (event.type === 'noteOff' && event.channel === on.channel && event.note === on.note) return event.tick;
  }
  return on.tick + song.ticksPerBeat * LOST_NOTE_BEATS;
}

/** Notes are scheduled this many seconds ahead, because timers of a page in the background run only once per second. */
const AHEAD_S = 1.6;
const WAKE_MS = 250;
const FADE_S = 1.8;
/** Silence before a song. */
const LEAD_S = 1;
/** Seconds before a song on a MIDI device. It has no crossfade, so the previous song must have faded out. */
const MIDI_LEAD_S = FADE_S + 0.2;

/** Silence between two rounds of a song, so that it does not play all day. */
const PAUSE_S = { least: 40, most: 120 } as const;
const pauseSeconds = () => PAUSE_S.least + Math.random() * (PAUSE_S.most - PAUSE_S.least);

/** A song that returns within this time continues where it stopped. */
const RESUME_WITHIN_S = 600;

/** Recordings are usually louder than the synthesiser. */
const RECORDING_LEVEL = 0.6;

/** A recorded song, repeated. */
class Recording {
  readonly #player = new Audio();
  readonly #gain: GainNode;
  #pause: ReturnType<typeof setTimeout> | undefined;

  constructor(
    file: Blob,
    private readonly context: AudioContext,
    out: AudioNode,
    hasPauses: boolean,
    from: number,
  ) {
    this.#player.src = URL.createObjectURL(file);
    this.#player.loop = !hasPauses;
    this.#player.currentTime = from;
    this.#player.onended = () => {
      this.#pause = setTimeout(() => this.#play(), pauseSeconds() * 1000);
    };
    this.#gain = context.createGain();
    this.#gain.gain.value = RECORDING_LEVEL;
    context.createMediaElementSource(this.#player).connect(this.#gain).connect(out);
    this.#play();
  }

  get seconds(): number {
    return this.#player.currentTime;
  }

  #play(): void {
    this.#player
      .play()
      .catch((error: unknown) => console.warn('[audio] a recorded song does not play:', error));
  }

  fade(): void {
    clearTimeout(this.#pause);
    this.#player.onended = null;
    this.#gain.gain.setTargetAtTime(0, this.context.currentTime, FADE_S / 3);
    setTimeout(() => {
      this.#player.pause();
      URL.revokeObjectURL(this.#player.src);
      this.#gain.disconnect();
    }, FADE_S * 1000);
  }
}

/** The notes that a song has not played yet. */
interface Score {
  readonly notes: Iterator<Note>;
  next: Note | null;
  /** Time of the audio context at which the song began. */
  begun: number;
}

/** Where a song stopped. */
interface Bookmark {
  /** Time of the audio context. */
  readonly at: number;
  readonly score: Score | null;
  /** Position in the player's own recording. */
  readonly seconds: number;
}

export class SongPlayer {
  #song: Song | null = null;
  #instrument: Instrument | null = null;
  #recording: Recording | null = null;
  #timer: ReturnType<typeof setInterval> | undefined;
  #score: Score | null = null;
  readonly #bookmarks = new Map<string, Bookmark>();
  #unsubscribe: (() => void) | undefined;
  /** Increased by each change of song, to discard a song that finishes loading too late. */
  #left = 0;

  constructor(
    private readonly context: AudioContext,
    private readonly out: AudioNode,
  ) {
    // Build the reverb now, so that it does not delay the frame in which the first song starts.
    hallBefore(out);
  }

  get playing(): string | null {
    return this.#song?.name ?? null;
  }

  /** Fades out the current song and starts another; null for silence. `hasPauses` adds silence between its rounds. */
  play(song: Song | null, hasPauses = false): void {
    if (song?.name === this.#song?.name) return;
    this.#leave();
    this.#song = song;
    if (!song) return;
    // Resumes the song on the new device.
    this.#unsubscribe = midiChanged.on(() => {
      this.#leave();
      this.play(song, hasPauses);
    });
    void this.#begin(song, hasPauses);
  }

  /** Uses the player's own recording if there is one. */
  async #begin(song: Song, hasPauses: boolean): Promise<void> {
    const left = this.#left;
    const own = await packFile('music', song.name);
    const device = own ? null : await chosenMidiOutput();
    if (this.#left !== left) return;
    const now = this.context.currentTime;
    // They keep the notes of their songs.
    for (const [name, { at }] of this.#bookmarks)
      if (now - at >= RESUME_WITHIN_S) this.#bookmarks.delete(name);
    const bookmark = this.#bookmarks.get(song.name);
    if (own) {
      this.#recording = new Recording(own, this.context, this.out, hasPauses, bookmark?.seconds ?? 0);
      return;
    }
    this.#instrument = device
      ? new MidiInstrument(this.context, device)
      : new Synthesiser(this.context, this.out);
    const lead = device ? MIDI_LEAD_S : LEAD_S;
    if (bookmark?.score) {
      const { score, at } = bookmark;
      // Continues with the next note, or in the middle of a pause.
      const wait = score.next ? Math.max(0, score.begun + score.next.at - at - AHEAD_S) : 0;
      this.#score = { ...score, begun: now + lead + wait - (score.next?.at ?? 0) };
    } else {
      const notes = notesOf(song, hasPauses ? pauseSeconds : undefined);
      this.#score = { notes, next: notes.next().value ?? null, begun: now + lead };
    }
    this.#timer = setInterval(() => this.#playAhead(), WAKE_MS);
  }

  #leave(): void {
    this.#left++;
    clearInterval(this.#timer);
    this.#unsubscribe?.();
    if (this.#song && (this.#score || this.#recording)) {
      this.#bookmarks.set(this.#song.name, {
        at: this.context.currentTime,
        score: this.#score,
        seconds: this.#recording?.seconds ?? 0,
      });
    }
    this.#score = null;
    this.#recording?.fade();
    this.#recording = null;
    this.#song = null;
    const old = this.#instrument;
    this.#instrument = null;
    if (!old) return;
    old.fade(0, FADE_S);
    setTimeout(() => old.close(), (FADE_S + AHEAD_S) * 1000);
  }

  #playAhead(): void {
    const { currentTime, state } = this.context;
    const score = this.#score;
    if (state !== 'running' || !score) return;
    while (score.next && score.begun + score.next.at < currentTime + AHEAD_S) {
      // After the computer slept, the song continues where it was.
      const late = currentTime - (score.begun + score.next.at);
      if (late > 0.05) score.begun += late + 0.1;
      this.#instrument?.play({ ...score.next, at: score.begun + score.next.at });
      score.next = score.notes.next().value ?? null;
    }
  }

  stop(): void {
    this.play(null);
  }
}
