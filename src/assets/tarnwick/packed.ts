/** Layouts that store mesh data so that it compresses well: as small numbers, with similar bytes next to each other. */

import { clamp } from '../../core/maths/scalar';
import type { Layout } from '../classic/layout';

/**
 * Triangle vertices as distances back from the next unused index. If vertices are numbered in the order of their first
 * use, these are small and mostly 0. All low bytes come first, then all high bytes.
 */
export const cornerList: Layout<Uint16Array> = {
  name: 'count (u32), then low and high bytes of that many steps back',
  minBytes: 4,
  read(from) {
    const count = from.u32();
    const low = from.bytes(count);
    const high = from.bytes(count);
    const corners = new Uint16Array(count);
    let next = 0;
    for (let at = 0; at < count; at++) {
      const corner = (next - low[at]! - high[at]! * 256) & 0xffff;
      corners[at] = corner;
      if (corner >= next) next = corner + 1;
    }
    return corners;
  },
  write(to, corners) {
    let next = 0;
    const steps = Array.from(corners, (corner) => {
      const step = (next - corner) & 0xffff;
      if (corner >= next) next = corner + 1;
      return step;
    });
    to.u32(corners.length);
    for (const step of steps) to.u8(step & 255);
    for (const step of steps) to.u8(step >> 8);
  },
};

/** Unit vectors in two bytes each (octahedral encoding). All first bytes come first. */
export const directionList: Layout<Float32Array> = {
  name: 'count (u32), then that many first and second bytes',
  minBytes: 4,
  read(from) {
    const count = from.u32();
    const across = from.bytes(count);
    const along = from.bytes(count);
    const directions = new Float32Array(count * 3);
    for (let at = 0; at < count; at++) {
      let x = across[at]! / 127.5 - 1;
      let y = along[at]! / 127.5 - 1;
      const z = 1 - Math.abs(x) - Math.abs(y);
      const over = Math.max(0, -z);
      x -= x < 0 ? -over : over;
      y -= y < 0 ? -over : over;
      const size = 1 / Math.hypot(x, y, z);
      directions[at * 3] = x * size;
      directions[at * 3 + 1] = y * size;
      directions[at * 3 + 2] = z * size;
    }
    return directions;
  },
  write(to, directions) {
    const bytes: [number[], number[]] = [[], []];
    for (let at = 0; at < directions.length; at += 3) {
      const [x, y, z] = directions.subarray(at, at + 3) as unknown as [number, number, number];
      const size = Math.abs(x) + Math.abs(y) + Math.abs(z) || 1;
      const folded = (one: number, other: number) =>
        z < 0 ? (1 - Math.abs(other / size)) * (one < 0 ? -1 : 1) : one / size;
      for (const [place, value] of [folded(x, y), folded(y, x)].entries()) {
        bytes[place]!.push(Math.round((clamp(value, -1, 1) + 1) * 127.5));
      }
    }
    to.u32(directions.length / 3);
    for (const byte of bytes.flat()) to.u8(byte);
  },
};
