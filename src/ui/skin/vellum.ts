/** The materials of the interface, painted once: vellum, dark leather and the worn edge of a sheet. */

import { seededRandom } from '../../core/random';

const SIZE = 256;
/** Pixels of the edge picture that make one side; the middle repeats with this period. */
const EDGE = 48;

type Colour = readonly [red: number, green: number, blue: number];

/** Smooth noise from 0 to 1 that repeats after the tile's width. */
function tilingNoise(random: () => number, cells: number): (x: number, y: number) => number {
  const grid = Float32Array.from({ length: cells * cells }, random);
  const smooth = (t: number) => t * t * (3 - 2 * t);
  return (x, y) => {
    const [gx, gy] = [(x / SIZE) * cells, (y / SIZE) * cells];
    const [x0, y0] = [Math.floor(gx), Math.floor(gy)];
    const at = (cx: number, cy: number) => grid[(cy % cells) * cells + (cx % cells)]!;
    const [tx, ty] = [smooth(gx - x0), smooth(gy - y0)];
    const top = at(x0, y0) * (1 - tx) + at(x0 + 1, y0) * tx;
    const bottom = at(x0, y0 + 1) * (1 - tx) + at(x0 + 1, y0 + 1) * tx;
    return top * (1 - ty) + bottom * ty;
  };
}

function paint(colour: Colour, contrast: number, grain: number, seed: number): string {
  const random = seededRandom(seed);
  const octaves = [4, 9, 21, 64].map((cells, index) => ({
    noise: tilingNoise(random, cells),
    weight: 0.5 ** index,
  }));
  const canvas = document.createElement('canvas');
  canvas.width = SIZE;
  canvas.height = SIZE;
  const context = canvas.getContext('2d')!;
  const image = context.createImageData(SIZE, SIZE);
  for (let y = 0; y < SIZE; y++) {
    for (let x = 0; x < SIZE; x++) {
      let shade = 0;
      for (const { noise, weight } of octaves) shade += (noise(x, y) - 0.5) * weight;
      const light = 1 + shade * contrast + (random() - 0.5) * grain;
      for (let channel = 0; channel < 3; channel++) {
        // Blue gives way first: dark spots are warmer, as on old skin.
        image.data[(y * SIZE + x) * 4 + channel] = colour[channel]! * light ** (1 + channel * 0.35);
      }
      image.data[(y * SIZE + x) * 4 + 3] = 255;
    }
  }
  context.putImageData(image, 0, 0);
  return canvas.toDataURL();
}

/** A mask whose border wavers like the edge of a cut skin; used as a border picture with slices of `EDGE`. */
function wornEdge(seed: number): string {
  const random = seededRandom(seed);
  const waves = [1, 2, 5, 9].map((times) => ({ times, phase: random() * 7, height: 1.5 / times ** 0.7 }));
  const depth = (at: number) =>
    waves.reduce(
      (sum, { times, phase, height }) =>
        sum + height * (1 + Math.sin((at / EDGE) * Math.PI * 2 * times + phase)),
      0,
    );
  const size = EDGE * 3;
  const canvas = document.createElement('canvas');
  canvas.width = size;
  canvas.height = size;
  const context = canvas.getContext('2d')!;
  context.beginPath();
  for (let at = 4; at < size - 4; at++) context.lineTo(at, depth(at));
  for (let at = 4; at < size - 4; at++) context.lineTo(size - depth(at + 17), at);
  for (let at = size - 4; at > 4; at--) context.lineTo(at, size - depth(at + 31));
  for (let at = size - 4; at > 4; at--) context.lineTo(depth(at + 9), at);
  context.fill();
  return canvas.toDataURL();
}

/** Style properties that hold the materials. */
export function materials(): Readonly<Record<string, string>> {
  return {
    '--vellum-skin': `url(${paint([232, 216, 182], 0.16, 0.035, 11)})`,
    '--leather-skin': `url(${paint([40, 30, 26], 0.5, 0.12, 5)})`,
    '--worn-edge': `url(${wornEdge(3)}) ${EDGE} fill / ${EDGE / 4}px / 0 round`,
  };
}
