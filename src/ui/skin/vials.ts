/** The bars of health, fatigue and magic: glass vials with liquid, built from background layers. */

import { cpuCanvas } from './cpuCanvas';

export type VialName = 'Health' | 'Fatigue' | 'Magic';

/** Positions of a vial's parts in pixels of its image. */
export const VIAL = Object.freeze({ cork: 6, tubeFrom: 28, tubeLen: 32, footFrom: 76, bodyLen: 240 });
const FOOT = 12;
const ROWS = 13;

type Colour = readonly [red: number, green: number, blue: number];
const LIQUIDS: Readonly<Record<VialName, Colour>> = {
  Health: [172, 40, 32],
  Fatigue: [82, 128, 56],
  Magic: [50, 88, 168],
};
const EMPTY: Colour = [30, 24, 28];
const CORK: Colour = [150, 102, 58];
const OUTLINE: Colour = [12, 8, 12];

/** Brightness of each row of the tube: a highlight at the top, a reflection from below. */
const TUBE_LIGHT = [0, 0.75, 1.25, 1.9, 1.35, 1.08, 1, 0.94, 0.84, 0.74, 0.72, 0.9, 0];

/** Half the vial's height at a distance from its corked end: cork, neck, shoulder, tube. */
function reach(x: number): number {
  if (x < VIAL.cork) return x < 1 ? 2 : 3;
  if (x < 10) return 2;
  return Math.min(6, 2 + (x - 10) ** 0.62 * 0.9);
}

function paintPart(
  width: number,
  from: (x: number) => number,
  colour: Colour,
  foot: boolean,
): HTMLCanvasElement {
  const context = cpuCanvas(width, ROWS);
  const middle = (ROWS - 1) / 2;
  for (let x = 0; x < width; x++) {
    const along = from(x);
    const half = foot ? Math.sqrt(Math.max(0, 1 - (x / width) ** 2.6)) * 6 : reach(along);
    for (let y = 0; y < ROWS; y++) {
      const out = Math.abs(y - middle);
      if (out > half + 0.4) continue;
      const edge = out > half - 0.6 || (!foot && along < 1) || (foot && x === width - 1);
      const light = TUBE_LIGHT[Math.round(middle + ((y - middle) * 6) / Math.max(half, 1))] ?? 1;
      const [red, green, blue] = edge ? OUTLINE : along < VIAL.cork && !foot ? CORK : colour;
      // Above 1 the highlight mixes in the lamp's colour.
      const [deep, glass] = edge
        ? [1, 0]
        : [Math.min(1, Math.max(0.55, light)), Math.max(0, light - 1) * 0.55];
      const mix = (own: number, lamp: number) => own * deep * (1 - glass) + lamp * glass;
      context.fillStyle = `rgb(${mix(red, 255)} ${mix(green, 238)} ${mix(blue, 205)})`;
      context.fillRect(x, y, 1, 1);
    }
  }
  return context.canvas;
}

/** A copy rotated by 180 degrees. */
export function turnedCopy(picture: HTMLCanvasElement): HTMLCanvasElement {
  const context = cpuCanvas(picture.width, picture.height);
  context.imageSmoothingEnabled = false;
  context.translate(picture.width, picture.height);
  context.rotate(Math.PI);
  context.drawImage(picture, 0, 0);
  return context.canvas;
}

interface VialPictures {
  readonly head: string;
  readonly body: string;
  readonly foot: string;
}

const painted = new Map<string, VialPictures>();

function pictures(name: VialName, empty: boolean, up: boolean): VialPictures {
  const key = `vial${name}${up ? 'Up' : ''}${empty ? 'Empty' : ''}`;
  let found = painted.get(key);
  if (!found) {
    const colour = empty ? EMPTY : LIQUIDS[name];
    const parts = {
      head: paintPart(VIAL.tubeFrom, (x) => x, colour, false),
      body: paintPart(VIAL.tubeLen, () => VIAL.tubeFrom, colour, false),
      foot: paintPart(FOOT, () => VIAL.tubeFrom, colour, true),
    };
    // Mirrored instead of rotated, so that the light still comes from above.
    const url = (picture: HTMLCanvasElement) => `url(${(up ? mirrored(picture) : picture).toDataURL()})`;
    found = { head: url(parts.head), body: url(parts.body), foot: url(parts.foot) };
    painted.set(key, found);
  }
  return found;
}

function mirrored(picture: HTMLCanvasElement): HTMLCanvasElement {
  const turned = turnedCopy(picture);
  const context = cpuCanvas(turned.width, turned.height);
  context.scale(1, -1);
  context.drawImage(turned, 0, -turned.height);
  return context.canvas;
}

/**
 * The background layers of a vial with its cork at the left. `unit` is the length of one image pixel. The
 * empty vial fits its own box. The liquid is sized by the whole bar (`100cqw`), so that a shorter box shows
 * the left part of the liquid instead of squeezing it.
 */
export function vialBarLayers(name: VialName, empty = false, unit = 'var(--gq)'): string {
  const { head, body, foot } = pictures(name, empty, false);
  const whole = empty ? '100%' : '100cqw';
  const [start, end] = [`${VIAL.tubeFrom} * ${unit}`, `${FOOT} * ${unit}`];
  return [
    `${head} 0 0 / calc(${start}) 100% no-repeat`,
    `${foot} ${empty ? 'right' : `calc(${whole} - ${end})`} 0 / calc(${end}) 100% no-repeat`,
    `${body} calc(${start} - 1px) 0 / calc(${whole} - ${start} - ${end} + 2px) 100% no-repeat`,
  ].join(', ');
}

/** The same vial with its cork at the right. */
export function vialBarLayersUp(name: VialName, empty = false, unit = 'var(--gq)'): string {
  const { head, body, foot } = pictures(name, empty, true);
  const whole = empty ? '100%' : '100cqw';
  const [start, end] = [`${VIAL.tubeFrom} * ${unit}`, `${FOOT} * ${unit}`];
  return [
    `${foot} 0 0 / calc(${end}) 100% no-repeat`,
    `${head} ${empty ? 'right' : `calc(${whole} - ${start})`} 0 / calc(${start}) 100% no-repeat`,
    `${body} calc(${end} - 1px) 0 / calc(${whole} - ${start} - ${end} + 2px) 100% no-repeat`,
  ].join(', ');
}

/** Paints the bars' images in advance, so that the HUD opens without a delay. */
export function paintVials(): void {
  for (const empty of [true, false]) {
    vialBarLayersUp('Magic', empty);
    vialBarLayers('Health', empty);
    vialBarLayers('Fatigue', empty);
  }
}
