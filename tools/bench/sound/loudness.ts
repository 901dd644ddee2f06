/** Loudness of long pieces, after the recommendation R128. */

import { moments } from '../../province/sound/loudness';

/** The loudness of moments together, in LUFS. */
function together(all: readonly number[]): number {
  const power = all.reduce((sum, moment) => sum + 10 ** (moment / 10), 0) / Math.max(1, all.length);
  return 10 * Math.log10(Math.max(power, 1e-12));
}

/** Pauses and much softer moments do not count. Channels count together. */
export function loudnessOf(channels: readonly Float32Array[], rate: number): number {
  const heard = moments(channels, rate).filter((moment) => moment > -70);
  const floor = together(heard) - 10;
  return together(heard.filter((moment) => moment > floor));
}
