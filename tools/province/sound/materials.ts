/** Sounds of materials that are struck, rubbed or broken. */

import { seededRandom } from '../../../src/core/random';
import {
  type Course,
  clicks,
  decay,
  filter,
  mixed,
  noise,
  points,
  shaped,
  silence,
  swell,
  tone,
  type Wave,
} from './wave';

/** Inharmonic partials of a metal plate or bar. */
const METAL = [1, 1.58, 2.24, 2.92, 4.16, 5.43, 6.79, 8.21];

/**
 * A struck plate or bar: detuned partials under a short hiss. Partials from 10000 Hz up are left
 * out, so a pitch of 2000 keeps the first five. Higher ones decay sooner, the third after `ring /
 * 1.9`, and a lower `brightness` weakens them faster. Each is up to 1.5 % off its pitch, but the
 * same seed gives the same metal.
 */
export function metal(pitch: number, ring: number, brightness = 0.7, seed = 1): Wave {
  const random = seededRandom(seed);
  const partials = METAL.filter((share) => share * pitch < 10000).map((share, n) => ({
    wave: tone(
      ring * 1.1,
      pitch * share * (1 + (random() - 0.5) * 0.03),
      decay(0.0008, ring / (1 + n * 0.45)),
    ),
    loudness: brightness ** n * (0.7 + random() * 0.5),
  }));
  // The click of the blow itself, which doesn't follow the pitch.
  return mixed(...partials, {
    wave: filter(noise(0.03, decay(0.0005, 0.015), seed), 'high', 3000),
    loudness: 0.5,
  });
}

/** A hollow knock. */
export function wood(pitch: number, ring: number, seed = 1): Wave {
  // The pitch starts a quarter too high and settles within 0.02 s. The upper tones decay in a half
  // and a quarter of the time, so the knock grows duller as it fades.
  return mixed(
    tone(ring, points([0, pitch * 1.25], [0.02, pitch]), decay(0.001, ring)),
    { wave: tone(ring, pitch * 2.43, decay(0.001, ring * 0.5)), loudness: 0.45 },
    { wave: tone(ring, pitch * 4.1, decay(0.001, ring * 0.25)), loudness: 0.2 },
    { wave: filter(noise(0.05, decay(0.0008, 0.025), seed), 'band', pitch * 5, 1), loudness: 0.8 },
  );
}

/**
 * A short crack over a falling thump. `weight` divides the frequencies but not the lengths: at 2
 * the noise centres on 1050 Hz and the tone falls from 105 to 60 Hz. It must be above zero.
 */
export function stone(seed = 1, weight = 1): Wave {
  return mixed(
    { wave: filter(noise(0.12, decay(0.0006, 0.045), seed), 'band', 2100 / weight, 1.6), loudness: 1 },
    { wave: tone(0.16, points([0, 210 / weight], [0.05, 120 / weight]), decay(0.001, 0.07)), loudness: 0.7 },
  );
}

/** The impact of a body or a fist. */
export function thud(pitch: number, seconds: number, seed = 1): Wave {
  // The points are in order of time only if `seconds` is more than 0.03.
  return mixed(
    tone(seconds, points([0, pitch * 2], [0.03, pitch], [seconds, pitch * 0.7]), decay(0.002, seconds)),
    {
      wave: filter(noise(seconds, decay(0.001, seconds * 0.4), seed), 'low', pitch * 7),
      loudness: 0.9,
    },
  );
}

/** A swing through the air. */
export function swish(pitch: number, seconds: number, seed = 1): Wave {
  // The pitch peaks at 0.55 of the length, the same fraction that the main noise gets for its
  // swell.
  const sweep = points([0, pitch * 0.5], [seconds * 0.55, pitch * 1.35], [seconds, pitch * 0.6]);
  return mixed(filter(noise(seconds, swell(seconds, 0.55), seed), 'band', sweep, 2.4), {
    wave: filter(noise(seconds, swell(seconds, 0.5), seed + 1), 'band', (time) => sweep(time) * 2.6, 2),
    loudness: 0.35,
  });
}

/** Stick-slip friction with audible jerks: hinges, planks, ropes. */
export function creak(seconds: number, jerks: Course, pitch: number, seed = 1): Wave {
  // `jerks` is the frequency of the saw wave, while `pitch` only places the narrow bands that
  // resonate with it.
  const rubbing = tone(seconds, jerks, swell(seconds, 0.4), 'saw');
  const rough = mixed(rubbing, { wave: noise(seconds, swell(seconds, 0.4), seed), loudness: 0.06 });
  return mixed(
    filter(rough, 'band', pitch, 12),
    { wave: filter(rough, 'band', pitch * 1.73, 14), loudness: 0.8 },
    { wave: filter(rough, 'band', pitch * 3.1, 10), loudness: 0.4 },
  );
}

/** Small pieces that grind against each other. */
export function gravel(seconds: number, perSecond: Course, pitch: number, seed = 1): Wave {
  // Single clicks are far softer than the thuds that they accompany.
  const loudness = swell(seconds, 0.25);
  const pieces = clicks(seconds, perSecond, (time) => 4 * loudness(time), seededRandom(seed));
  return filter(pieces, 'band', pitch, 2.2);
}

/** A drop or bubble: a short rising tone. */
export function drop(pitch: number, seconds = 0.07): Wave {
  return tone(seconds, points([0, pitch * 0.7], [seconds, pitch * 1.5]), decay(0.004, seconds));
}

/**
 * Bubbles over a wash of noise. The exponent crowds them towards the beginning: a draw of 0.25
 * starts at a tenth of the length. None starts after four fifths.
 */
export function water(seconds: number, drops: number, pitch: number, seed = 1): Wave {
  const random = seededRandom(seed);
  const bubbles = Array.from({ length: drops }, () => ({
    wave: drop(pitch * (0.5 + random() * 1.3), 0.03 + random() * 0.06),
    start: random() ** 1.5 * seconds * 0.8,
    loudness: 0.15 + random() * 0.35,
  }));
  return mixed(silence(seconds), ...bubbles, {
    wave: filter(noise(seconds, decay(0.02, seconds), seed), 'band', pitch * 1.6, 0.8),
    loudness: 0.5,
  });
}

/**
 * Roar, flutter and crackle share one loudness course, so they flare up together. Different seeds
 * keep their noises from being copies of each other. The flutter swings between 0.2 and 1.
 */
export function fire(seconds: number, loudness: Course, seed = 1): Wave {
  const roar = filter(noise(seconds, loudness, seed), 'low', 420);
  const crackle = filter(clicks(seconds, 26, loudness, seededRandom(seed + 1)), 'band', 2600, 1.5);
  return mixed(
    { wave: roar, loudness: 1.2 },
    {
      wave: filter(
        shaped(
          noise(seconds, loudness, seed + 2),
          (time) => 0.6 + 0.4 * Math.sin(time * 31 + Math.sin(time * 13) * 3),
        ),
        'band',
        900,
        0.7,
      ),
      loudness: 0.4,
    },
    { wave: crackle, loudness: 3.5 },
  );
}
