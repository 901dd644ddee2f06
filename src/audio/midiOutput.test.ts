/*
 * Follows one MIDI device through refusal, choice, two notes and removal, with the browser's MIDI
 * access, clock and events replaced by stubs. The steps share the device's record of messages and
 * the counter of changes, so their order matters.
 */
import { afterEach, expect, it, vi } from 'vitest';
import { setPref } from '../systems/settings/uiPrefs';
import { chosenMidiOutput, MidiInstrument, midiChanged, midiOutputs } from './midiOutput';

const sent: [data: number[], at: number][] = [];
const device = {
  name: 'Organ',
  state: 'connected',
  send: (data: number[], at: number) => sent.push([data, Math.round(at)]),
} as unknown as MIDIOutput;

afterEach(() => vi.unstubAllGlobals());

it('a MIDI device gets the notes at their times, and the state of a channel once', async () => {
  const midi = { outputs: new Map([['1', device]]), onstatechange: () => {} };
  // The first request is refused. A failed access is not kept, so the next call asks again.
  const requestMIDIAccess = vi.fn().mockRejectedValueOnce(new DOMException('', 'NotAllowedError'));
  vi.stubGlobal('navigator', { requestMIDIAccess });
  vi.stubGlobal('performance', { now: () => 5000 });
  vi.stubGlobal('addEventListener', () => {});
  expect(await midiOutputs()).toBe('denied');
  requestMIDIAccess.mockResolvedValue(midi);
  let changes = 0;
  midiChanged.on(() => changes++);
  setPref('midiOutput', 'Organ');
  const output = await chosenMidiOutput();
  expect([output, changes]).toEqual([device, 1]);

  const instrument = new MidiInstrument({ currentTime: 10 } as AudioContext, output!);
  const note = { channel: 2, program: 19, note: 60, velocity: 0.5, pan: 0, bend: 1, at: 10.5, seconds: 2 };
  instrument.play(note);
  const first = sent.splice(0);
  // The note begins 0.5 s after the context's time, so at 5000 + 500 ms, and ends 2 s later.
  // Velocity 0.5 gives 63.5, rounded to 64.
  expect(first.slice(-2)).toEqual([
    [[0x92, 60, 64], 5500],
    [[0x82, 60, 0], 7500],
  ]);
  // A bend of 1 semitone out of 2 is 8192 + 4096 = 12288, sent as low seven bits 0 and high seven
  // bits 96.
  expect(first.slice(0, -2).map(([data]) => data)).toEqual([
    [0xc2, 19],
    [0xb2, 7, 76],
    [0xb2, 10, 64],
    [0xe2, 0, 96],
  ]);
  // Program, volume, pan and bend are unchanged, so only the note's start and end are sent.
  instrument.play({ ...note, at: 11 });
  expect(sent.splice(0)).toHaveLength(2);

  // Unplugged: the songs return to the game's own instruments.
  midi.outputs.clear();
  midi.onstatechange();
  expect([await chosenMidiOutput(), changes]).toEqual([null, 2]);
});
