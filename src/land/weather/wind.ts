/** The wind over the land. It blows towards the north-east, veers within hours and comes in gusts. */

/** Where it blows to on most days: clouds, grass and rain follow it. */
export const PREVAILING = { east: 0.8, north: 0.6 } as const;

export interface Wind {
  /** The way it blows to. */
  yaw: number;
  /** Metres a second. */
  speed: number;
}

/** How far it veers to either side, and within how many minutes of the clock. */
const VEERS = 0.55;
const VEERING = [410, 173] as const;
const GUSTS = 0.22;

/** The wind of a moment; `strength` is the air's, `seconds` are real ones. */
export function windAt(minutes: number, strength: number, seconds: number, into: Wind): Wind {
  const [slow, quick] = VEERING;
  const veer =
    Math.sin((minutes / slow) * Math.PI * 2) * 0.65 + Math.sin((minutes / quick) * Math.PI * 2) * 0.35;
  const gust = Math.sin(seconds * 0.31) * 0.6 + Math.sin(seconds * 0.83 + 2) * 0.4;
  into.yaw = Math.atan2(PREVAILING.east, PREVAILING.north) + veer * VEERS;
  into.speed = strength * (1 + gust * GUSTS);
  return into;
}
