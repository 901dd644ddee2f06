/**
 * Light and colours outdoors, from the height of the sun, the moons and the weather. All colours are linear light:
 * the square of the screen's value.
 */

import { MINUTES_PER_DAY } from '../../core/clock';
import { clamp, mix, smoothstep } from '../../core/maths/scalar';
import type { MutableVec3 } from '../../core/units';
import {
  MASSER_MONTH,
  masserDirection,
  moonPhase,
  SECUNDA_MONTH,
  secundaDirection,
  sunDirection,
} from '../../land/weather/heavens';
import type { Air } from '../../land/weather/weather';
import { moonlightOf } from './enhancedSky';

/** Colours for one height of the sun (the sine of its angle). */
interface SkyHour {
  readonly sun: number;
  readonly zenith: readonly number[];
  /** The horizon opposite the sun, and below the sun. */
  readonly away: readonly number[];
  readonly towards: readonly number[];
  readonly sunlight: readonly number[];
  readonly fromAbove: readonly number[];
  readonly fromBelow: readonly number[];
}

/**
 * Rows must stay in ascending order of `sun`, because `set` blends the two rows around the current
 * height. Below -0.3 the first row holds, and above 0.82 the last.
 */
const HOURS: readonly SkyHour[] = [
  {
    sun: -0.3,
    zenith: [0.007, 0.014, 0.045],
    away: [0.032, 0.058, 0.13],
    towards: [0.036, 0.06, 0.132],
    sunlight: [0, 0, 0],
    fromAbove: [0.135, 0.18, 0.31],
    fromBelow: [0.06, 0.078, 0.13],
  },
  {
    sun: -0.16,
    zenith: [0.01, 0.017, 0.055],
    away: [0.045, 0.042, 0.1],
    towards: [0.42, 0.15, 0.11],
    sunlight: [0.02, 0.01, 0.01],
    fromAbove: [0.215, 0.172, 0.225],
    fromBelow: [0.095, 0.074, 0.086],
  },
  {
    sun: -0.03,
    zenith: [0.035, 0.065, 0.19],
    away: [0.13, 0.105, 0.21],
    towards: [0.92, 0.31, 0.1],
    sunlight: [0.4, 0.16, 0.06],
    fromAbove: [0.49, 0.345, 0.33],
    fromBelow: [0.2, 0.13, 0.1],
  },
  {
    sun: 0.06,
    zenith: [0.055, 0.13, 0.36],
    away: [0.29, 0.24, 0.36],
    towards: [1.1, 0.55, 0.2],
    sunlight: [0.95, 0.42, 0.15],
    fromAbove: [0.53, 0.41, 0.38],
    fromBelow: [0.2, 0.14, 0.11],
  },
  {
    sun: 0.2,
    zenith: [0.055, 0.185, 0.54],
    away: [0.36, 0.44, 0.62],
    towards: [0.86, 0.66, 0.43],
    sunlight: [1.24, 0.8, 0.4],
    fromAbove: [0.42, 0.39, 0.42],
    fromBelow: [0.19, 0.165, 0.14],
  },
  {
    sun: 0.48,
    zenith: [0.07, 0.2, 0.54],
    away: [0.38, 0.54, 0.78],
    towards: [0.55, 0.64, 0.76],
    sunlight: [1.02, 0.89, 0.7],
    fromAbove: [0.3, 0.365, 0.49],
    fromBelow: [0.22, 0.2, 0.165],
  },
  {
    sun: 0.82,
    zenith: [0.065, 0.19, 0.53],
    away: [0.37, 0.54, 0.79],
    towards: [0.45, 0.59, 0.79],
    sunlight: [1.02, 0.95, 0.82],
    fromAbove: [0.31, 0.375, 0.5],
    fromBelow: [0.24, 0.22, 0.18],
  },
];

/** How the land's air tints the sky: at the horizon, and overhead. Relative to the horizon's brightness. */
const DUSTY = { horizon: [1.72, 1.46, 1.08], zenith: [0.72, 0.92, 1.1], share: 0.9 } as const;
const MISTY = { horizon: [1.04, 1.12, 1.14], zenith: [0.5, 0.74, 0.98], share: 0.7 } as const;

const MASSER_COLOUR: MutableVec3 = [0.86, 0.62, 0.56];
const SECUNDA_COLOUR: MutableVec3 = [0.62, 0.72, 0.95];

/**
 * `set` overwrites the same arrays each time, so a caller that needs older colours must copy them.
 * Until the first call the colours are black.
 */
export class Daylight {
  readonly sun: MutableVec3 = [0, 1, 0];
  readonly masser: MutableVec3 = [0, -1, 0];
  readonly secunda: MutableVec3 = [0, -1, 0];
  masserPhase = 0;
  secundaPhase = 0;
  /** Direction to the strongest light: the sun, or at night the larger moon. */
  readonly source: MutableVec3 = [0, 1, 0];
  readonly zenith: MutableVec3 = [0, 0, 0];
  readonly away: MutableVec3 = [0, 0, 0];
  readonly towards: MutableVec3 = [0, 0, 0];
  readonly sunlight: MutableVec3 = [0, 0, 0];
  readonly fromAbove: MutableVec3 = [0, 0, 0];
  readonly fromBelow: MutableVec3 = [0, 0, 0];
  /** 0 at night, 1 by day. */
  day = 1;
  /** Brightness of the stars, 0 to 1. */
  stars = 0;

  /**
   * The order matters: first the colours for the sun's height, then the tints of the land, then
   * moonlight, and last the clouds, which so dim the moon as well as the sun. Each step works on
   * the result of the one before.
   */
  set(minutes: number, air: Air): void {
    sunDirection(minutes, this.sun);
    masserDirection(minutes, this.masser);
    secundaDirection(minutes, this.secunda);
    this.masserPhase = moonPhase(minutes, MASSER_MONTH);
    this.secundaPhase = moonPhase(minutes, SECUNDA_MONTH);
    const height = this.sun[1];
    this.day = smoothstep(-0.2, 0.1, height);
    // The edges are reversed, so the stars grow as the sun sinks: none at 0.02, half at -0.1, all
    // at -0.22. Cloud cover above 0.5 dims them, and full cover hides them.
    this.stars = smoothstep(0.02, -0.22, height) * (1 - smoothstep(0.5, 1, air.cloudCover));

    // `findIndex` gives 0 below the first row and -1 above the last. Both become 1, so that there
    // is a row before it; the next statement then picks the last row for a high sun.
    const above = Math.max(
      1,
      HOURS.findIndex((hour) => hour.sun > height),
    );
    const to = HOURS[height >= HOURS.at(-1)!.sun ? HOURS.length - 1 : above]!;
    const from = HOURS[Math.max(0, HOURS.indexOf(to) - 1)]!;
    // At height 0.1 the rows are 0.06 and 0.2, so the share is 0.04 / 0.14, about 0.29. The clamp
    // keeps heights beyond the table at its end rows.
    const share = clamp((height - from.sun) / (to.sun - from.sun || 1), 0, 1);
    for (let i = 0; i < 3; i++) {
      this.zenith[i] = mix(from.zenith[i]!, to.zenith[i]!, share);
      this.away[i] = mix(from.away[i]!, to.away[i]!, share);
      this.towards[i] = mix(from.towards[i]!, to.towards[i]!, share);
      this.sunlight[i] = mix(from.sunlight[i]!, to.sunlight[i]!, share);
      this.fromAbove[i] = mix(from.fromAbove[i]!, to.fromAbove[i]!, share);
      this.fromBelow[i] = mix(from.fromBelow[i]!, to.fromBelow[i]!, share);
    }
    // At night the sky has its own blue in all lands.
    this.#tint(DUSTY, air.dust * this.day);
    this.#tint(MISTY, air.damp * this.day);
    this.source[0] = this.sun[0];
    // After sunset the light still comes from slightly above the horizon, not from below the
    // ground.
    this.source[1] = Math.max(this.sun[1], 0.05);
    this.source[2] = this.sun[2];
    if (height < -0.02) this.#addMoonlight(height);
    this.#cloud(air);
  }

  #tint({ horizon, zenith, share }: typeof DUSTY | typeof MISTY, amount: number): void {
    if (amount <= 0) return;
    // Both means are taken before the loop, which overwrites the channels they come from. With
    // `away` at 0.38, 0.54, 0.78 the mean is 0.567, so full dust pulls red towards 0.975 and, with
    // a share of 0.9, leaves it at about 0.92.
    const away = (this.away[0] + this.away[1] + this.away[2]) / 3;
    const towards = (this.towards[0] + this.towards[1] + this.towards[2]) / 3;
    for (let i = 0; i < 3; i++) {
      this.away[i] = mix(this.away[i]!, away * horizon[i]!, amount * share);
      // The sunset keeps most of its own colour.
      this.towards[i] = mix(this.towards[i]!, towards * horizon[i]!, amount * share * 0.6);
      this.zenith[i] = mix(this.zenith[i]!, away * zenith[i]!, amount * share * 0.75);
    }
  }

  /**
   * The last argument to `moonlightOf` is a measure of daylight, and as it is not null, `night`
   * has no effect. The moons add nothing until the sun is below about -0.12, and are no longer
   * dimmed from -0.25 down.
   */
  #addMoonlight(sunHeight: number): void {
    const light = moonlightOf(
      {
        dir: this.masser,
        color: MASSER_COLOUR,
        phase: this.masserPhase,
        visibility: smoothstep(-0.05, 0.2, this.masser[1]),
      },
      {
        dir: this.secunda,
        color: SECUNDA_COLOUR,
        phase: this.secundaPhase,
        visibility: smoothstep(-0.05, 0.2, this.secunda[1]),
      },
      true,
      smoothstep(-0.25, 0.2, sunHeight),
    );
    if (!light) return;
    for (let i = 0; i < 3; i++) {
      this.sunlight[i]! += light.color[i]! * light.scale;
      this.fromAbove[i]! += light.ambient[i]!;
    }
    // `scale` is the strength of Masser alone. When that is 0, Secunda only adds to the ambient
    // light, and `source` stays where the sun put it.
    if (light.scale > 0 && sunHeight < -0.06) {
      for (let i = 0; i < 3; i++) this.source[i] = light.dir[i]!;
    }
  }

  /** Clouds take the sun's direct light, and return part of it as grey light from all sides. */
  #cloud(air: Air): void {
    const cover = smoothstep(0.45, 1, air.cloudCover);
    if (cover === 0) return;
    const dim = 1 - air.cloudDarkness * 0.62;
    // Green stands in for brightness. `glow` and `spread` are computed before the loop, since it
    // changes the green values before it gets to blue.
    const glow = (this.away[1] + this.towards[1] + this.zenith[1]) / 3;
    const spread = this.fromAbove[1] * 1.25 + this.sunlight[1] * 0.2;
    for (let i = 0; i < 3; i++) {
      const tint = i === 2 ? 1.1 : i === 0 ? 0.93 : 1;
      const grey = glow * tint * dim * 1.05;
      this.fromAbove[i] = mix(this.fromAbove[i]!, spread * tint * dim, cover);
      this.fromBelow[i]! *= mix(1, 0.85 * dim, cover);
      // Full cover leaves 7% of the direct light.
      this.sunlight[i]! *= 1 - cover * 0.93;
      this.zenith[i] = mix(this.zenith[i]!, grey * 0.72, cover);
      this.away[i] = mix(this.away[i]!, grey * 0.98, cover);
      // The extra 16% of its own colour lets a sunset glow through a closed cover.
      this.towards[i] = mix(this.towards[i]!, grey * 1.02 + this.towards[i]! * 0.16, cover);
    }
  }
}

/** Fraction of windows that are lit: most in the evening, few after midnight, some before dawn. */
export function litWindows(minutes: number): number {
  const hour = (minutes % MINUTES_PER_DAY) / 60;
  const evening = smoothstep(17, 18.6, hour) * (1 - smoothstep(21, 23.8, hour));
  const night = hour > 18 || hour < 5 ? 0.09 : 0;
  const morning = smoothstep(4.6, 5.6, hour) * (1 - smoothstep(6.2, 7, hour));
  // The largest wins, so overlapping times do not add up. At 20:00 the evening gives 0.66; at 5:06
  // the morning is half risen and gives 0.16.
  return Math.max(evening * 0.66, night, morning * 0.32);
}
