/*
 * Clips go through `encodeClip`, `SoundFile.write` and a new `SoundFile`, and must come back
 * equal, whatever their samples are like. A record built by hand covers the other path, on which
 * nothing is unpacked.
 */
import { expect, it } from 'vitest';
import { encode, writeRecordFile } from './recordFile';
import { clipLayout, encodeClip, SOUNDS_KIND, SoundFile } from './soundFile';

const rest = { name: 'sound', samplesPerSecond: 22_050, loops: false };
/**
 * The ends of the 16-bit range. A step between them is 65,535, more than a signed 16-bit number
 * holds.
 */
const [low, high] = [-32_768, 32_767];

it.each([
  ['nothing', []],
  ['one sample', [high]],
  ['silence', new Array(700).fill(0)],
  ['the steepest jumps', Array.from({ length: 700 }, (_, i) => (i % 3 === 0 ? high : low))],
  [
    'a slow wave, then noise',
    Array.from({ length: 700 }, (_, i) => (i < 300 ? 9000 * Math.sin(i / 40) : (i * 7919) % 9000)),
  ],
])('samples stay as they are: %s', (_, numbers) => {
  const clip = { ...rest, id: 3, samples: Int16Array.from(numbers as number[]) };
  const file = new SoundFile(SoundFile.write(new Map([[3, encodeClip(clip)]])));
  expect(file.getSound(3)).toEqual(clip);
});

it('reads files of the first version, whose samples are not packed', () => {
  // Two bytes make a sample, low byte first: 1, 0 is 1 and 255, 255 is -1.
  const record = encode(clipLayout, { ...rest, samples: Uint8Array.of(1, 0, 255, 255) });
  const file = new SoundFile(writeRecordFile({ ...SOUNDS_KIND, version: 1 }, new Map([[3, record]])));
  expect(file.getSound(3)?.samples).toEqual(Int16Array.of(1, -1));
});
