/** Long-term state of a character as plain records: needs, horse and wagon, law, enemies. */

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
  /** Game minute of the horse's last feeding. */
  fedAt: number;
  /** From 0 (a stranger) to 100. */
  bond: number;
  /** From 0 (new) to 100 (destroyed). */
  wear: number;
  /** Seed of the horse's traits. */
  horse?: number;
  /** Stamina from 0 to 1. A horse that is `blown` has to rest before it can gallop again. */
  breath?: number;
  blown?: boolean;
}

/** A character's legal standing in one region. */
export interface LegalStanding {
  /** From -100 (outlaw) to 100 (honoured). */
  reputation: number;
  /** Crimes that no court has judged yet. */
  charges: string[];
}

export interface LairPixel {
  readonly px: number;
  readonly py: number;
}

/** A foe that defeated an ally of the player, or the player, and will come back. */
export interface Revenant {
  /** Foe id. */
  readonly mobileType: number;
  readonly gender: 'male' | 'female';
  /** Name of whom it defeated. */
  readonly felled: string;
  /** The defeated companion was only wounded and is still alive. */
  lives?: boolean;
  readonly felledAt: number;
  /** Higher ranks come out first and strike harder. */
  rank: number;
  /** Game minute from which it may come out. */
  dueAt: number;
  out: boolean;
  /** Wall clock time in milliseconds at which it last came out. */
  outAt: number;
  learned: string[];
  lair: LairPixel | null;
  lairKnown: boolean;
  notice: 'slew' | 'festered' | 'deserted' | null;
  defeated: boolean;
  /** Game minute of its last growth in rank while it stayed away. */
  broodedTo: number;
}
