/** What the benchmark and its crowds of walkers say to each other. */

export interface CrowdOrder {
  readonly address: string;
  readonly cert: string;
  readonly players: number;
  /** Number of the first one: each has an address and a room by theirs. */
  readonly first: number;
  readonly rooms: number;
  readonly seconds: number;
}

export interface CrowdReport {
  /** Milliseconds from a pose sent to a pose seen, of a sample. */
  readonly seen: readonly number[];
}
