/** The interface's materials, painted once: vellum, dark leather, and the worn edge of a sheet. */

import { seededRandom } from '../../core/random';
import { cpuCanvas } from './cpuCanvas';

const SIZE = 256;
/** Pixels of a corner of the edge's image; the middle part repeats with the same length. */
const EDGE = 96;

type Colour = readonly [red: number, green: number, blue: number];

/** Smooth tileable noise from 0 to 1. */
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

type Shade = (x: number, y: number) => readonly [red: number, green: number, blue: number, alpha: number];

function paint(shade: Shade): string {
  const context = cpuCanvas(SIZE, SIZE);
  const image = context.createImageData(SIZE, SIZE);
  for (let y = 0, at = 0; y < SIZE; y++)
    for (let x = 0; x < SIZE; x++, at += 4) image.data.set(shade(x, y), at);
  context.putImageData(image, 0, 0);
  return `url(${context.canvas.toDataURL()})`;
}

/** Fine grain in one colour, drawn at its original size. */
function skin([red, green, blue]: Colour, contrast: number, seed: number): string {
  const random = seededRandom(seed);
  const pores = tilingNoise(random, 90);
  const folds = tilingNoise(random, 14);
  return paint((x, y) => {
    const light = 1 + (pores(x, y) + folds(x, y) * 0.6 + random() * 0.5 - 1.05) * contrast;
    return [red * light, green * light, blue * light, 255];
  });
}

/** A mask with an irregular border, used as a border image with slices of `EDGE`. */
function wornEdge(seed: number): string {
  const random = seededRandom(seed);
  const waves = [1, 2, 5, 11].map((times) => ({ times, phase: random() * 7, height: 2.3 / times ** 0.6 }));
  const depth = (at: number) =>
    waves.reduce(
      (sum, { times, phase, height }) =>
        sum + height * (1 + Math.sin((at / EDGE) * Math.PI * 2 * times + phase)),
      0,
    );
  const size = EDGE * 3;
  const context = cpuCanvas(size, size);
  context.beginPath();
  for (let at = 4; at < size - 4; at++) context.lineTo(at, depth(at));
  for (let at = 4; at < size - 4; at++) context.lineTo(size - depth(at + 17), at);
  for (let at = size - 4; at > 4; at--) context.lineTo(at, size - depth(at + 31));
  for (let at = size - 4; at > 4; at--) context.lineTo(depth(at + 9), at);
  context.fill();
  return context.canvas.toDataURL();
}

/** The materials as CSS properties. */
export function materials(): Readonly<Record<string, string>> {
  return {
    '--vellum-skin': skin([234, 219, 187], 0.05, 11),
    '--leather-skin': skin([38, 28, 25], 0.3, 5),
    '--worn-edge': `url(${wornEdge(3)}) ${EDGE} fill / 2.7rem / 0 round`,
  };
}
