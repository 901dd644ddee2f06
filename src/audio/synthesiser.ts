/** Plays single notes of the songs' instruments. */

import { DRUM_CHANNEL } from '../core/codes/instruments';
import { frequencyOf, type Held, patchOf, renderDrum, renderStruck, type Struck } from './instruments';

/** Samples per second of rendered notes, on all computers: strings fade sooner at a lower rate. */
export const STRUCK_RATE = 44_100;
/** Number of neighbouring notes that use the same rendered sample. */
const NOTES_PER_RECORDING = 4;
/** Ends where the echo is 45 dB below its start. Each second needs some 10 MB. */
const HALL_SECONDS = 1.2;
const HALL_SHARE = 0.35;

export interface Note {
  readonly channel: number;
  readonly program: number;
  readonly note: number;
  /** 0 to 1. */
  readonly velocity: number;
  /** -1 (left) to 1 (right). */
  readonly pan: number;
  /** Semitones. */
  readonly bend: number;
  /** Time of the audio context in seconds. */
  readonly at: number;
  readonly seconds: number;
}

/** Plays the notes of a song. They arrive some time before they sound. */
export interface Instrument {
  play(note: Note): void;
  /** Fades the volume of all notes. */
  fade(to: number, seconds: number): void;
  close(): void;
}

/** Building a reverb takes longer than a frame, so all songs with the same destination share one. */
const halls = new WeakMap<AudioNode, ConvolverNode>();

export function hallBefore(destination: AudioNode): ConvolverNode {
  const known = halls.get(destination);
  if (known) return known;
  const { context } = destination;
  const hall = context.createConvolver();
  hall.buffer = buildEcho(context);
  const wet = context.createGain();
  wet.gain.value = HALL_SHARE;
  hall.connect(wet).connect(destination);
  halls.set(destination, hall);
  return hall;
}

/** Impulse response of a stone room: noise that fades, high frequencies first, different for each ear. */
function buildEcho(context: BaseAudioContext): AudioBuffer {
  const { sampleRate } = context;
  const echo = context.createBuffer(2, Math.floor(sampleRate * HALL_SECONDS), sampleRate);
  for (let ear = 0; ear < 2; ear++) {
    const samples = echo.getChannelData(ear);
    let dull = 0;
    for (let i = 0; i < samples.length; i++) {
      const time = i / sampleRate;
      dull += (Math.random() * 2 - 1 - dull) * Math.max(0.08, 0.75 * Math.exp(-time * 2.2));
      samples[i] = dull * Math.exp(-time * 3.4) * Math.min(1, time * 90);
    }
  }
  return echo;
}

export class Synthesiser implements Instrument {
  readonly #context: BaseAudioContext;
  readonly #out: GainNode;
  readonly #recordings = new Map<string, AudioBuffer>();
  readonly #waves = new Map<Held, PeriodicWave>();

  constructor(context: BaseAudioContext, destination: AudioNode) {
    this.#context = context;
    this.#out = context.createGain();
    this.#out.connect(destination);
    this.#out.connect(hallBefore(destination));
  }

  play(note: Note): void {
    const patch = patchOf(note.program);
    if (note.channel === DRUM_CHANNEL) this.#playRecording(note, this.#drum(note.note), 1, 0.6, false);
    else if (patch.kind === 'held') this.#playHeld(note, patch);
    else this.#playStruck(note, patch);
  }

  #drum(drum: number): AudioBuffer {
    return this.#recording(`drum ${drum}`, () => renderDrum(drum, STRUCK_RATE));
  }

  #recording(name: string, render: () => Float32Array<ArrayBuffer>): AudioBuffer {
    let buffer = this.#recordings.get(name);
    if (!buffer) {
      const samples = render();
      buffer = this.#context.createBuffer(1, samples.length, STRUCK_RATE);
      buffer.copyToChannel(samples, 0);
      this.#recordings.set(name, buffer);
    }
    return buffer;
  }

  #playStruck(note: Note, patch: Struck): void {
    const recorded = Math.round(note.note / NOTES_PER_RECORDING) * NOTES_PER_RECORDING;
    const buffer = this.#recording(`${note.program} ${recorded}`, () =>
      renderStruck(patch, recorded, STRUCK_RATE),
    );
    const pitch = 2 ** ((note.note + note.bend - recorded) / 12);
    this.#playRecording(note, buffer, pitch, patch.volume, true);
  }

  #playRecording(note: Note, buffer: AudioBuffer, pitch: number, volume: number, damped: boolean): void {
    const source = this.#context.createBufferSource();
    source.buffer = buffer;
    source.playbackRate.value = pitch;
    const gain = this.#strip(note, source);
    const level = volume * note.velocity;
    gain.gain.setValueAtTime(level, note.at);
    // A damped string still rings briefly.
    const end = damped ? note.at + note.seconds + 0.35 : note.at + buffer.duration;
    if (damped) gain.gain.setTargetAtTime(0, note.at + note.seconds, 0.12);
    source.start(note.at);
    source.stop(end + 0.2);
  }

  #playHeld(note: Note, patch: Held): void {
    const context = this.#context;
    const frequency = frequencyOf(note.note + note.bend);
    const tone = context.createBiquadFilter();
    tone.type = 'lowpass';
    tone.frequency.value = Math.min(
      12000,
      Math.max(900, frequency * patch.brightness * (0.5 + note.velocity * 0.7)),
    );
    const players = patch.chorus > 0 ? [-patch.chorus, patch.chorus] : [0];
    const end = note.at + note.seconds + patch.release;
    for (const detune of players) {
      const player = context.createOscillator();
      player.setPeriodicWave(this.#wave(patch));
      player.frequency.value = frequency;
      player.detune.value = detune;
      const [depth, rate] = patch.vibrato;
      if (depth > 0) {
        const hand = context.createOscillator();
        const sway = context.createGain();
        hand.frequency.value = rate + detune * 0.01;
        // Vibrato starts only after the note has settled.
        sway.gain.setValueAtTime(0, note.at);
        sway.gain.linearRampToValueAtTime(depth, note.at + 0.45);
        hand.connect(sway).connect(player.detune);
        hand.start(note.at);
        hand.stop(end);
      }
      player.connect(tone);
      player.start(note.at);
      player.stop(end);
    }
    const gain = this.#strip(note, tone);
    const level = (patch.volume * note.velocity) / players.length ** 0.5;
    const risen = note.at + Math.min(patch.attack, note.seconds * 0.7);
    gain.gain.setValueAtTime(0, note.at);
    gain.gain.linearRampToValueAtTime(level, risen);
    gain.gain.setTargetAtTime(level * 0.82, risen, 0.4);
    gain.gain.setTargetAtTime(0, note.at + note.seconds, patch.release / 4);
  }

  #wave(patch: Held): PeriodicWave {
    let wave = this.#waves.get(patch);
    if (!wave) {
      const real = Float32Array.from([0, ...patch.overtones]);
      wave = this.#context.createPeriodicWave(new Float32Array(real.length), real);
      this.#waves.set(patch, wave);
    }
    return wave;
  }

  /** Volume and stereo position of one note. */
  #strip(note: Note, from: AudioNode): GainNode {
    const gain = this.#context.createGain();
    const panner = this.#context.createStereoPanner();
    panner.pan.value = note.pan;
    from.connect(gain).connect(panner).connect(this.#out);
    return gain;
  }

  fade(to: number, seconds: number): void {
    this.#out.gain.setTargetAtTime(to, this.#context.currentTime, seconds / 3);
  }

  close(): void {
    this.#out.disconnect();
  }
}
