/** Scatters small things over a tileable texture: grass, pebbles, leaves. */

import type { RandomSource } from '../../../src/core/random';
import { wrap } from './noise';
import type { Ramp } from './palette';
import type { Field } from './relief';

/**
 * Calls `put` for about `count` positions with a minimum distance, in random order. The even spread makes the texture's
 * repetition less visible.
 */
export function scatter(
  field: Field,
  count: number,
  random: RandomSource,
  put: (x: number, y: number) => void,
): void {
  const across = Math.max(1, Math.round(Math.sqrt((count * field.width) / field.height)));
  const down = Math.max(1, Math.round(count / across));
  const order = Uint32Array.from({ length: across * down }, (_, at) => at);
  for (let at = order.length - 1; at > 0; at--) {
    const other = Math.floor(random() * (at + 1));
    [order[at], order[other]] = [order[other]!, order[at]!];
  }
  for (const place of order) {
    const x = ((place % across) + random() * 1.4) * (field.width / across);
    const y = (Math.floor(place / across) + random() * 1.4) * (field.height / down);
    put(x, y);
  }
}

/** Sets a pixel if the new height is above the current one. */
function setPixel(field: Field, x: number, y: number, height: number, ramp: Ramp, shade: number): void {
  const at = wrap(Math.round(y), field.height) * field.width + wrap(Math.round(x), field.width);
  if (height < field.ground[at]!) return;
  field.ground[at] = height;
  field.ramps[at] = ramp;
  field.shades[at] = shade;
}

export interface Blades {
  readonly ramp: Ramp;
  readonly tone: number;
  readonly count: number;
  /** Length in pixels. */
  readonly length: number;
  /** How much blades differ in shade and height. Default: 1. */
  readonly contrast?: number;
}

/** Tufts of blades that fan out from a common root, each in its own direction. */
export function scatterBlades(field: Field, blades: Blades, random: RandomSource): void {
  const perTuft = 5;
  const contrast = blades.contrast ?? 1;
  scatter(field, blades.count / perTuft, random, (rootX, rootY) => {
    const lean = random() * Math.PI * 2;
    const tuftTone = blades.tone + (random() - 0.5) * 1.6 * contrast;
    for (let blade = 0; blade < perTuft; blade++) {
      let turn = lean + (random() - 0.5) * 2.4;
      const length = blades.length * (0.6 + random() * 0.7);
      const curl = (random() - 0.5) * 0.22;
      let x = rootX + (random() - 0.5) * 4;
      let y = rootY + (random() - 0.5) * 4;
      const height = 0.6 + random() * 2.4 * contrast;
      for (let step = 0; step < length; step++) {
        const share = step / length;
        const rise = height * (0.35 + share);
        setPixel(field, x, y, rise, blades.ramp, tuftTone + (share - 0.5) * 2.8 * contrast);
        x += Math.cos(turn);
        // Blades that point upwards are slightly longer, as if they leaned towards the viewer.
        y += Math.sin(turn) * 0.9 - 0.1;
        turn += curl;
      }
    }
  });
}

export interface Pebbles {
  readonly ramp: Ramp;
  readonly tone: number;
  readonly count: number;
  readonly radius: number;
  /** 1 is a ball, 0 is flat like a leaf. */
  readonly bulge?: number;
}

export function scatterPebbles(field: Field, pebbles: Pebbles, random: RandomSource): void {
  scatter(field, pebbles.count, random, (x, y) => {
    const radius = pebbles.radius * (0.5 + random() * 0.8);
    const flat = 0.6 + random() * 0.4;
    const turn = random() * Math.PI;
    const tone = pebbles.tone + (random() - 0.5) * 2;
    const reach = Math.ceil(radius) + 1;
    for (let dy = -reach; dy <= reach; dy++) {
      for (let dx = -reach; dx <= reach; dx++) {
        const along = dx * Math.cos(turn) + dy * Math.sin(turn);
        const across = (dy * Math.cos(turn) - dx * Math.sin(turn)) / flat;
        const inside = 1 - (along * along + across * across) / (radius * radius);
        if (inside <= 0) continue;
        const here =
          wrap(Math.round(y + dy), field.height) * field.width + wrap(Math.round(x + dx), field.width);
        const height =
          Math.max(0, field.ground[here]!) * 0.3 + 0.6 + Math.sqrt(inside) * radius * (pebbles.bulge ?? 0.8);
        setPixel(field, x + dx, y + dy, height, pebbles.ramp, tone);
      }
    }
  });
}
