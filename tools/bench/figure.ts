/**
 * A benchmark result. To add one, export `figures` from a module in `tools/bench/figures`: functions by name that each
 * return a `Figure`. Machines differ, so each result has a yardstick: a simple operation measured in the same run.
 */
export interface Figure {
  readonly value: number;
  /** "ms", "us", "MB", "MB/s", or what is counted. */
  readonly unit: string;
  readonly yardstick: number;
  /** Describes the yardstick, which has the same unit. */
  readonly yardstickIs: string;
  /** What the value belongs to, if it is the worst of many. */
  readonly from?: string;
}

export type Figures = Readonly<Record<string, () => Figure | Promise<Figure>>>;

/** Median of many runs in milliseconds, which ignores warm-up and outliers. */
export function medianMs(runs: number, work: () => void): number {
  return median(runs, work, () => performance.now());
}

/** Like `medianMs`, but in processor time, so that other programs on the machine do not count. */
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
