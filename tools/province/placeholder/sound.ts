/** A short tone and a plain tune that stand in until there are sounds. */

import type { Song, SoundClip } from '../../../src/assets/records';

export function listSounds(): readonly { readonly id: number; readonly name: string }[] {
  return [{ id: 342, name: 'coins_drop' }];
}

export function makeSound(id: number): SoundClip {
  const samplesPerSecond = 22050;
  const samples = Int16Array.from(
    { length: samplesPerSecond / 5 },
    (_, at) => 12000 * Math.sin(at * 0.15) * Math.exp(-at / 900),
  );
  return { id, name: 'coins_drop', samplesPerSecond, samples, loops: false };
}

export function listSongs(): readonly string[] {
  return ['plain'];
}

export function makeSong(name: string): Song {
  const events = [60, 64, 67, 72].flatMap((note, beat) => [
    { tick: beat * 96, type: 'noteOn' as const, channel: 0, note, velocity: 80 },
    { tick: beat * 96 + 90, type: 'noteOff' as const, channel: 0, note },
  ]);
  return { name, ticksPerBeat: 96, lengthInTicks: 384, events };
}
