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
  return median(runs, work, () => performance.now());
}

/** As `medianMs`, by what the processor did for it: on a busy machine other programs do not count. */
export function processorMs(runs: number, work: () => void): number {
  return median(runs, work, () => {
    const { user, system } = process.cpuUsage();
    return (user + system) / 1000;
  });
}

function median(runs: number, work: () => void, clock: () => number): number {
  const times = Array.from({ length: runs }, () => {
    const begun = clock();
    work();
    return clock() - begun;
  });
  return times.sort((a, b) => a - b)[runs >> 1] ?? 0;
}
