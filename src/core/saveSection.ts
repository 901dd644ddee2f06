/** A save is a record of sections. Each feature registers one and alone knows what is in it. */

export type Json = null | boolean | number | string | readonly Json[] | { readonly [key: string]: Json };

/**
 * Where a section keeps moments, for whoever moves a save to another clock: paths such as `effects.*.since`, in which a
 * star stands for every entry of a list or a record. A section without any says `{}`.
 */
export interface Moments {
  /** Of the player's own time. */
  readonly minutes?: readonly string[];
  readonly days?: readonly string[];
  /** Of the time that all share. */
  readonly worldMinutes?: readonly string[];
  readonly worldDays?: readonly string[];
}

export interface SaveSection {
  /** The section's name in the save; never changes once released. */
  readonly key: string;
  readonly moments: Moments;
  write(): Json;
  /** Takes what an older, newer or damaged build wrote (undefined: nothing) and repairs what it finds. */
  load(raw: Json | undefined): void;
}
