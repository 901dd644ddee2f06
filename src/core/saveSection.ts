/** A save is a record of sections. Each feature registers one and alone knows what is in it. */

export type Json = null | boolean | number | string | readonly Json[] | { readonly [key: string]: Json };

export interface SaveSection {
  /** The section's name in the save; never changes once released. */
  readonly key: string;
  /**
   * Paths of the fields that hold game minutes, for whoever moves a save to another clock.
   * A star stands for every entry of a list or a record: `effects.*.since`.
   */
  readonly timeStamps?: readonly string[];
  write(): Json;
  /** Takes what an older, newer or damaged build wrote (undefined: nothing) and repairs what it finds. */
  load(raw: Json | undefined): void;
}

/** For sections that look into what they are given. */
export const isRecord = (raw: unknown): raw is { readonly [key: string]: Json } =>
  typeof raw === 'object' && raw !== null && !Array.isArray(raw);
