/** Side pots: a player who has staked less than others can only win that much from each of them. */

export interface SidePot {
  readonly amount: number;
  /** Seats that can win it, in order. */
  readonly eligible: readonly number[];
}

export function splitSidePots(stakes: readonly number[], folded: readonly boolean[]): SidePot[] {
  const pots: SidePot[] = [];
  let below = 0;
  for (const level of [...new Set(stakes)].filter((stake) => stake > 0).sort((a, b) => a - b)) {
    const amount = stakes.reduce((sum, stake) => sum + Math.max(0, Math.min(stake, level) - below), 0);
    const eligible = stakes.flatMap((stake, seat) => (stake >= level && !folded[seat] ? [seat] : []));
    const last = pots.at(-1);
    if (last && (eligible.length === 0 || eligible.join() === last.eligible.join())) {
      pots[pots.length - 1] = { amount: last.amount + amount, eligible: last.eligible };
    } else pots.push({ amount, eligible });
    below = level;
  }
  return pots;
}
