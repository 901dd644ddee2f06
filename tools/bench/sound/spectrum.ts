/** Energy of sounds by frequency. */

import { clamp } from '../../../src/core/maths/scalar';

const SIZE = 4096;

/** A fast Fourier transform in place. */
function transform(real: Float64Array, imaginary: Float64Array): void {
  const { length } = real;
  for (let i = 1, j = 0; i < length; i++) {
    let bit = length >> 1;
    for (; j & bit; bit >>= 1) j ^= bit;
    j ^= bit;
    if (i >= j) continue;
    [real[i], real[j]] = [real[j]!, real[i]!];
    [imaginary[i], imaginary[j]] = [imaginary[j]!, imaginary[i]!];
  }
  for (let size = 2; size <= length; size *= 2) {
    const half = size / 2;
    for (let turn = 0; turn < half; turn++) {
      const angle = (-2 * Math.PI * turn) / size;
      const [cos, sin] = [Math.cos(angle), Math.sin(angle)];
      for (let low = turn; low < length; low += size) {
        const high = low + half;
        const x = real[high]! * cos - imaginary[high]! * sin;
        const y = real[high]! * sin + imaginary[high]! * cos;
        real[high] = real[low]! - x;
        imaginary[high] = imaginary[low]! - y;
        real[low]! += x;
        imaginary[low]! += y;
      }
    }
  }
}

const WINDOW = Float64Array.from({ length: SIZE }, (_, i) => Math.sin((Math.PI * i) / SIZE) ** 2);

/** Energy per bin of `rate / 4096` hertz, over the whole wave. */
export function spectrum(wave: Float32Array): Float64Array {
  const energy = new Float64Array(SIZE / 2);
  for (let start = -SIZE / 2; start < wave.length; start += SIZE / 2) {
    const real = new Float64Array(SIZE);
    for (let i = Math.max(0, -start); i < SIZE && start + i < wave.length; i++)
      real[i] = wave[start + i]! * WINDOW[i]!;
    const imaginary = new Float64Array(SIZE);
    transform(real, imaginary);
    for (let bin = 0; bin < energy.length; bin++) energy[bin]! += real[bin]! ** 2 + imaginary[bin]! ** 2;
  }
  return energy;
}

/** Share of the energy between two frequencies, in per cent. */
export function shareBetween(wave: Float32Array, rate: number, from: number, to = rate): number {
  const energy = spectrum(wave);
  const bin = (hertz: number) => clamp(Math.round((hertz * SIZE) / rate), 0, energy.length);
  const sum = (bins: Float64Array) => bins.reduce((all, one) => all + one, 0);
  return (100 * sum(energy.subarray(bin(from), bin(to)))) / Math.max(1e-12, sum(energy));
}

const BANDS = [80, 160, 315, 630, 1250, 2500, 5000, 10_000];

export interface Recorded {
  readonly samples: Float32Array;
  readonly rate: number;
}

/** Mean difference between the spectra of two sounds in dB, at equal volume. */
export function difference(one: Recorded, other: Recorded): number {
  const levels = ({ samples, rate }: Recorded) =>
    BANDS.slice(1).map((to, index) =>
      Math.max(-40, 10 * Math.log10(shareBetween(samples, rate, BANDS[index]!, to) / 100)),
    );
  const others = levels(other);
  return levels(one).reduce((sum, level, index) => sum + Math.abs(level - others[index]!), 0) / others.length;
}

/** The frequency near `expected` at which a wave is periodic, in cents from it. */
export function centsOff(wave: Float32Array, rate: number, expected: number): number {
  const from = Math.round(rate * 0.05);
  const length = Math.min(wave.length - from, Math.round(rate * 0.5));
  /** Strength of one frequency, by a window that keeps neighbours apart. */
  const strength = (hertz: number): number => {
    let x = 0;
    let y = 0;
    for (let i = 0; i < length; i++) {
      const value = wave[from + i]! * Math.sin((Math.PI * i) / length) ** 2;
      const angle = (2 * Math.PI * hertz * i) / rate;
      x += value * Math.cos(angle);
      y += value * Math.sin(angle);
    }
    return Math.hypot(x, y);
  };
  let best = 0;
  for (const step of [8, 1, 0.1]) {
    const near = Array.from({ length: 17 }, (_, index) => best + (index - 8) * step);
    const strengths = near.map((cents) => strength(expected * 2 ** (cents / 1200)));
    best = near[strengths.indexOf(Math.max(...strengths))]!;
  }
  return best;
}
