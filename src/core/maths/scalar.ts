/** Functions of single numbers. */

export function clamp(value: number, low: number, high: number): number {
  return Math.min(Math.max(value, low), high);
}

export function mix(a: number, b: number, share: number): number {
  return a + (b - a) * share;
}

/** As `Math.hypot`, which allocates an array on each call: use this one in code that runs every frame. */
export function lengthOf(x: number, z: number): number {
  return Math.sqrt(x * x + z * z);
}

/** 0 below `low`, 1 above `high`, and a smooth curve between. */
export function smoothstep(low: number, high: number, value: number): number {
  const share = clamp((value - low) / (high - low), 0, 1);
  return share * share * (3 - 2 * share);
}

/** Shortest signed turn from one yaw to another, in radians. */
export function yawBetween(from: number, to: number): number {
  const turn = (to - from) % (Math.PI * 2);
  return turn > Math.PI ? turn - Math.PI * 2 : turn < -Math.PI ? turn + Math.PI * 2 : turn;
}

/** The side on which something is, from the signed turn that would face it. */
export function sideOfTurn(turn: number): 'ahead' | 'behind' | 'left' | 'right' {
  if (Math.abs(turn) < Math.PI / 4) return 'ahead';
  if (Math.abs(turn) > (Math.PI * 3) / 4) return 'behind';
  return turn > 0 ? 'right' : 'left';
}
