/** What stays with a character from day to day, as plain records: its needs, its horse, the law, its enemies. */

/** Hunger, thirst, sleep and weather. */
export interface SurvivalRecord {
  /** Game minute of the last meal. */
  lastAte: number;
  thirst: number;
  wet: number;
  sleepDebt: number;
  /** Game minute of waking up. */
  awakeSince: number;
  exposure: number;
  fed: number;
  drunk: number;
  rotMinutes: number;
  rotDays: number;
  notes: Record<string, unknown>;
}

/** The state of horse and wagon. */
export interface Upkeep {
  /** Game minute of the horse's last oats. */
  fedAt: number;
  /** From 0, a stranger, to 100. */
  bond: number;
  /** From 0, new, to 100, a heap of planks. */
  wear: number;
  /** What its gifts follow from: another horse, another number. */
  horse?: number;
  /** From 0 to 1; once it is blown, it has to rest a while. */
  breath?: number;
  blown?: boolean;
}

/** What a region remembers of a character. */
export interface LegalStanding {
  /** From -100, an outlaw, to 100, a pillar of the land. */
  reputation: number;
  /** Crimes that no court has heard of yet. */
  charges: string[];
}

export interface LairPixel {
  readonly px: number;
  readonly py: number;
}

/** A foe who remembers the character. */
export interface Revenant {
  /** The kind of foe that it is. */
  readonly mobileType: number;
  readonly gender: 'male' | 'female';
  /** Whom it felled. */
  readonly felled: string;
  readonly felledAt: number;
  /** The higher, the sooner it comes out, and the harder it strikes. */
  rank: number;
  /** Game minute from which it may come out. */
  dueAt: number;
  out: boolean;
  /** Milliseconds of the wall clock at which it last came out. */
  outAt: number;
  learned: string[];
  lair: LairPixel | null;
  lairKnown: boolean;
  notice: 'slew' | 'festered' | 'deserted' | null;
  defeated: boolean;
  /** Game minute up to which it has brooded. */
  broodedTo: number;
}
