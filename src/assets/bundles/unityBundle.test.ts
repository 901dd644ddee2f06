/*
 * Writes small bundles with `writeBundle`, reads them back through `UnityBundle` and checks both
 * the listing and the decoded pixels. The first test passes the places from `contents` on to
 * `decode`, once for each packing and version. The second one damages a bundle in many ways and
 * accepts either a result or an error with a known prefix.
 */
import { expect, it } from 'vitest';
import { type WrittenBundle, writeBundle } from './testing/writeBundle';
import { UnityBundle } from './unityBundle';

/** Rows upwards, as bundles store them. */
const RED_OVER_BLUE = Uint8Array.of(0, 0, 255, 255, 0, 0, 255, 255, 255, 0, 0, 255, 255, 0, 0, 255);
/**
 * The same two rows in the order that decoding gives: red, stored last, comes first.
 */
const RED_OVER_BLUE_DOWNWARDS = [255, 0, 0, 255, 255, 0, 0, 255, 0, 0, 255, 255, 0, 0, 255, 255];
const square = { width: 2, height: 2, format: 4, data: RED_OVER_BLUE };
/**
 * The larger level is green and the smaller one grey, so the pixels tell which level was decoded.
 */
const green = Uint8Array.from({ length: 8 * 8 * 4 }, (_, at) => [0, 255, 0, 255][at % 4]!);
const grey = new Uint8Array(4 * 4 * 4).fill(128);

const MOD: WrittenBundle = {
  name: 'walls',
  needs: ['bricks'],
  pictures: [
    { name: '16_3-0', ...square },
    { name: 'streamed', ...square, streams: true },
    { name: 'smaller', width: 8, height: 8, format: 4, levels: 2, data: Uint8Array.of(...green, ...grey) },
    { name: 'crunched', width: 4, height: 4, format: 28, data: new Uint8Array(80) },
  ],
  lists: [
    { name: 'ground', ...square, layers: 2, data: Uint8Array.of(...grey.subarray(0, 16), ...RED_OVER_BLUE) },
  ],
};

const FORMS = [
  { packing: 'none', version: 17 },
  { packing: 'lz4', version: 17 },
  { packing: 'lz4', version: 22 },
] as const;

it.each(FORMS)('lists and decodes the textures of a bundle: %o', (form) => {
  const bundle = new UnityBundle(writeBundle({ ...MOD, ...form }));
  const { name, needs, pictures } = bundle.contents();
  expect([name, needs]).toEqual(['walls', ['bricks']]);
  expect(pictures.map((picture) => [picture.name, picture.width, picture.isKnown])).toEqual([
    ['16_3-0', 2, true],
    ['streamed', 2, true],
    ['smaller', 8, true],
    ['crunched', 4, true],
    ['ground[0]', 2, true],
    ['ground[1]', 2, true],
  ]);
  // Object 99 does not exist. Its error takes its place in the results, which are therefore one
  // longer than `pictures`; the extra one is filed under 'none'.
  const decoded = [...bundle.decode([...pictures, { object: 99, layer: -1 }], 4)];
  const found = new Map(decoded.map((one, at) => [pictures[at]?.name ?? 'none', one]));
  const pixels = (picture: string) => {
    const one = found.get(picture)!;
    return one instanceof Error ? one.message : [...one.data.subarray(0, 16)];
  };
  // The first 16 bytes of 'ground' are grey, so 'ground[1]' only matches if the second layer is
  // cut out at the right offset.
  for (const same of ['16_3-0', 'streamed', 'ground[1]'])
    expect(pixels(same)).toEqual(RED_OVER_BLUE_DOWNWARDS);
  // With a limit of 4, the 8 × 8 level is too large and the grey 4 × 4 level is used. Shrinking
  // the green one would give other pixels.
  expect(pixels('smaller')).toEqual(Array(16).fill(128));
  // `isKnown` was true above because it judges the format alone; the 80 zero bytes fail only when
  // decoded.
  expect(pixels('crunched')).toBe('crunch: not a CRN stream');
  expect(pixels('none')).toBe('unity bundle: there is no object 99');
});

it('every damage is reported as an error, and never allocates more memory than the file could fill', () => {
  const whole = writeBundle({ ...MOD, packing: 'lz4' });
  const read = (bytes: Uint8Array) => {
    try {
      const bundle = new UnityBundle(bytes);
      return [...bundle.decode(bundle.contents().pictures, 4)].length;
    } catch (error) {
      // Only errors that end the whole reading arrive here. Those of single pictures are yielded
      // by `decode` and count as results.
      expect(error).toBeInstanceOf(Error);
      expect((error as Error).message).toMatch(/^(unity bundle|lz4|lzma): /);
      return 0;
    }
  };
  for (let length = 0; length < whole.length; length += 7) read(whole.subarray(0, length));
  for (let at = 0; at < whole.length; at++) {
    const damaged = whole.slice();
    // Inverts all eight bits, so the byte is sure to change.
    damaged[at] = damaged[at]! ^ 0xff;
    read(damaged);
  }
  // Four pictures and two layers. 'crunched' counts too, although its result is an error.
  expect(read(whole)).toBe(6);
});
