/** Plays songs on a MIDI device of the player's instead of with the game's own instruments. */

import { Emitter } from '../core/emitter';
import { readSetting } from '../systems/settings/settings';
import { getPref, watchPref } from '../systems/settings/uiPrefs';
import type { Instrument, Note } from './synthesiser';

const CHANNELS = 16;
const NOTE_OFF = 0x80;
const NOTE_ON = 0x90;
const CONTROLLER = 0xb0;
const PROGRAM = 0xc0;
const BEND = 0xe0;
const VOLUME = 7;
const PAN = 10;
const ALL_SOUND_OFF = 120;
/** Range of the bend message, in semitones each way, as devices have it at first. */
const BEND_SEMITONES = 2;
const FADE_STEPS = 8;

const byte = (value: number): number => Math.min(127, Math.max(0, Math.round(value)));

/** The browser has no access to devices (`away`), or the player or the browser refused it (`denied`). */
export type MidiFault = 'away' | 'denied';

/** The chosen device has changed, or was connected or removed. */
export const midiChanged = new Emitter();
watchPref('midiOutput', () => midiChanged.emit());

let access: Promise<MIDIAccess> | null = null;

async function openAccess(): Promise<MIDIAccess> {
  const midi = await navigator.requestMIDIAccess();
  const isConnected = () => connected(midi).some(({ name }) => name === getPref('midiOutput'));
  let was = isConnected();
  // Also fires when a device is opened for the first note.
  midi.onstatechange = () => {
    const is = isConnected();
    if (is !== was) midiChanged.emit();
    was = is;
  };
  // Notes that are already sent would sound after the page is closed.
  addEventListener('pagehide', () => {
    for (const output of connected(midi)) silence(output);
  });
  return midi;
}

const connected = ({ outputs }: MIDIAccess): readonly MIDIOutput[] =>
  [...outputs.values()].filter(({ state }) => state === 'connected');

function silence(output: MIDIOutput, at?: number): void {
  for (let channel = 0; channel < CHANNELS; channel++)
    output.send([CONTROLLER | channel, ALL_SOUND_OFF, 0], at);
}

/** The connected devices. Browsers may ask the player first. */
export async function midiOutputs(): Promise<readonly MIDIOutput[] | MidiFault> {
  if (!('requestMIDIAccess' in navigator)) return 'away';
  try {
    access ??= openAccess();
    return connected(await access);
  } catch (error) {
    access = null;
    const { name } = error as Partial<DOMException>;
    return name === 'NotAllowedError' || name === 'SecurityError' ? 'denied' : 'away';
  }
}

/** The device that the player has chosen; null for none, or if it is not connected. */
export async function chosenMidiOutput(): Promise<MIDIOutput | null> {
  const chosen = getPref('midiOutput');
  if (chosen === '') return null;
  const outputs = await midiOutputs();
  return typeof outputs === 'string' ? null : (outputs.find(({ name }) => name === chosen) ?? null);
}

/** Devices do not follow the page's volume. */
function volume(): number {
  if (readSetting('Audio', 'SilentInBackground') && !document.hasFocus()) return 0;
  return readSetting('Audio', 'MusicVolume') * readSetting('Audio', 'MasterVolume');
}

export class MidiInstrument implements Instrument {
  /** The last message of each kind and channel: only changes are sent. */
  readonly #sent = new Map<number, number>();

  constructor(
    private readonly context: AudioContext,
    private readonly output: MIDIOutput,
  ) {}

  play({ channel, program, note, velocity, pan, bend, at, seconds }: Note): void {
    const time = performance.now() + (at - this.context.currentTime) * 1000;
    this.#set(PROGRAM | channel, [byte(program)], time);
    this.#set(CONTROLLER | channel, [VOLUME, byte(volume() * 127)], time);
    this.#set(CONTROLLER | channel, [PAN, byte(64 + pan * 63)], time);
    const bent = Math.min(16383, Math.max(0, Math.round(8192 + (bend / BEND_SEMITONES) * 8192)));
    this.#set(BEND | channel, [bent & 127, bent >> 7], time);
    this.output.send([NOTE_ON | channel, byte(note), Math.max(1, byte(velocity * 127))], time);
    this.output.send([NOTE_OFF | channel, byte(note), 0], time + seconds * 1000);
  }

  #set(status: number, data: [first: number, second?: number], time: number): void {
    // The controllers of a channel share their status.
    const kind = (status & 0xf0) === CONTROLLER ? (status << 7) | data[0] : status << 7;
    const value = (data[0] << 7) | (data[1] ?? 0);
    if (this.#sent.get(kind) === value) return;
    this.#sent.set(kind, value);
    this.output.send([status, ...(data as number[])], time);
  }

  fade(to: number, seconds: number): void {
    const now = performance.now();
    const from = volume();
    for (let step = 1; step <= FADE_STEPS; step++) {
      const share = step / FADE_STEPS;
      const level = byte((from + (to - from) * share) * 127);
      for (let channel = 0; channel < CHANNELS; channel++)
        this.output.send([CONTROLLER | channel, VOLUME, level], now + share * seconds * 1000);
    }
    if (to === 0) silence(this.output, now + seconds * 1000);
  }

  /** What was sent ahead ends with the fade. */
  close(): void {}
}
