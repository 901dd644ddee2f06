/** The wind: mostly towards the north-east, with slow changes of direction and gusts. */

/** The usual direction. Clouds, grass and rain follow it. */
export const PREVAILING = { east: 0.8, north: 0.6 } as const;

export interface Wind {
  /** The direction towards which it blows. */
  yaw: number;
  /** Metres per second. */
  speed: number;
}

/** Maximum change of direction in radians, and its two periods in game minutes. */
const VEERS = 0.55;
const VEERING = [410, 173] as const;
const GUSTS = 0.22;

/** The wind at a time. `strength` is the air's wind, `seconds` are real seconds. */
export function windAt(minutes: number, strength: number, seconds: number, into: Wind): Wind {
  const [slow, quick] = VEERING;
  const veer =
    Math.sin((minutes / slow) * Math.PI * 2) * 0.65 + Math.sin((minutes / quick) * Math.PI * 2) * 0.35;
  const gust = Math.sin(seconds * 0.31) * 0.6 + Math.sin(seconds * 0.83 + 2) * 0.4;
  into.yaw = Math.atan2(PREVAILING.east, PREVAILING.north) + veer * VEERS;
  into.speed = strength * (1 + gust * GUSTS);
  return into;
}
