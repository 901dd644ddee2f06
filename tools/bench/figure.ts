/**
 * A measured figure. Add a module to `tools/bench/figures` that exports `figures`: named functions, each of which answers
 * one. Machines differ, so each figure stands beside a yardstick: something plain, measured in the same run.
 */
export interface Figure {
  readonly value: number;
  /** "ms", "us", "MB", "MB/s", a count. */
  readonly unit: string;
  readonly yardstick: number;
  /** What the yardstick is; in the same unit. */
  readonly yardstickIs: string;
}

export type Figures = Readonly<Record<string, () => Figure | Promise<Figure>>>;

/** The middle one of many runs, in milliseconds: it forgets the warm-up and the hiccups. */
export function medianMs(runs: number, work: () => void): number {
  const times = Array.from({ length: runs }, () => {
    const begun = performance.now();
    work();
    return performance.now() - begun;
  });
  return times.sort((a, b) => a - b)[runs >> 1] ?? 0;
}
