/** The arena crowd's favour, and what it throws at the fighters. */

export interface Crowd {
  readonly mood?: number;
  /** By fighter's name, from -1 to 1. */
  readonly favour?: Readonly<Record<string, number>>;
}

const MAX_THROWN = 16;

function favourOf({ favour = {} }: Crowd, names: readonly string[]): number {
  // Mean over all names: one without an entry counts as 0 and still dilutes the rest. The divisor
  // of at least 1 makes an empty list give 0 instead of NaN.
  return names.reduce((sum, name) => sum + (favour[name] ?? 0), 0) / Math.max(1, names.length);
}

export function crowdReaction(
  crowd: Crowd,
  side: readonly string[] = [],
  others: readonly string[] = [],
): { readonly flowers: number; readonly refuse: number } {
  const stir = 0.5 + Math.max(0, crowd.mood ?? 0);
  const own = favourOf(crowd, side);
  // The 0.4 lets a side without favour still get some: at mood 0, 0.4 * 10 * 0.5 = 2.
  const flowers = side.length === 0 ? 0 : Math.round(Math.max(0, 0.4 + own) * 10 * stir);
  const refuse = Math.round(Math.max(0, -own) * 10 * stir + Math.max(0, -favourOf(crowd, others)) * 6 * stir);
  return { flowers: Math.min(MAX_THROWN, flowers), refuse: Math.min(MAX_THROWN, refuse) };
}
