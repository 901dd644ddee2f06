/** Messages between the benchmark and its crowd processes. */

export interface CrowdOrder {
  readonly address: string;
  readonly cert: string;
  readonly players: number;
  /** Number of the first player. It determines each player's IP address and room. */
  readonly first: number;
  readonly rooms: number;
  readonly seconds: number;
}

export interface CrowdReport {
  /** Milliseconds from sending a pose to receiving it, for a sample of poses. */
  readonly seen: readonly number[];
}
