/** The arena's ladder: bouts with an entry fee and a purse, in tiers, with a champion at the end of each. */

import * as v from 'valibot';
import arenaSource from '../../../data/tables/arena.csv?raw';
import { count, flag, list, part, readBy, readSaved, type Value } from '../../core/schema';
import { readTable, list as several, whole } from '../../core/table';

export const TIERS = readTable('arena', arenaSource, {
  level: whole,
  fee: whole,
  purse: whole,
  foes: several(whole),
  champion: whole,
});
export type Tier = (typeof TIERS)[number];

/** Wins needed in a tier before its champion fights. */
export const WINS_PER_TIER = 3;
const MAX_SAVED_COUNT = 1_000_000_000;

const FRESH_RECORD = { bouts: 0, wins: 0, losses: 0, champions: 0, gold: 0 };
type ArenaRecord = Record<keyof typeof FRESH_RECORD, number>;

export interface ArenaProgress {
  tier: number;
  /** Bouts of this tier that were won, and that were paid for. */
  won: number;
  paid: number;
  champs: boolean[];
  grand: boolean;
  record: ArenaRecord;
}

export const freshArenaProgress = (): ArenaProgress => ({
  tier: 0,
  won: 0,
  paid: 0,
  champs: TIERS.map(() => false),
  grand: false,
  record: { ...FRESH_RECORD },
});

const COUNT = v.optional(count(MAX_SAVED_COUNT), 0);

export const SAVED_PROGRESS = v.object({
  tier: COUNT,
  won: COUNT,
  paid: COUNT,
  /** By tier: an entry that cannot be read must not move the others. */
  champs: list(
    readBy((raw) => raw === true),
    TIERS.length,
  ),
  grand: flag(),
  record: part({ bouts: COUNT, wins: COUNT, losses: COUNT, champions: COUNT, gold: COUNT }),
});

/** Fits a saved progress to the current ladder. */
export function progressOf(saved: Value<typeof SAVED_PROGRESS>): ArenaProgress {
  const won = Math.min(WINS_PER_TIER, saved.won);
  return {
    ...saved,
    tier: Math.min(TIERS.length - 1, saved.tier),
    won,
    paid: Math.max(won, Math.min(WINS_PER_TIER, saved.paid)),
    champs: TIERS.map((_, at) => saved.champs[at] ?? false),
  };
}

/** The same for the progress that another player sends. */
export const readArenaProgress = (raw: unknown): ArenaProgress =>
  progressOf(readSaved(SAVED_PROGRESS, raw, []) ?? freshArenaProgress());

export interface Bout {
  readonly tier: Tier;
  /** Foe id. */
  readonly foe: number;
  readonly champion: boolean;
  readonly fee: number;
  readonly purse: number;
}

const CHAMPIONS_PURSE = 3;

/** The next bout; null once all champions are beaten. */
export function nextBout({ tier: at, won, paid, grand }: ArenaProgress): Bout | null {
  const tier = TIERS[at];
  if (grand || !tier) return null;
  const champion = won >= WINS_PER_TIER;
  return {
    tier,
    champion,
    foe: champion ? tier.champion : tier.foes[won % tier.foes.length]!,
    fee: champion || paid > won ? 0 : tier.fee,
    purse: champion ? tier.purse * CHAMPIONS_PURSE : tier.purse,
  };
}

/** Pays for the next bout. A bout that was lost can be repeated without paying again. */
export function payBout(progress: ArenaProgress): void {
  if (progress.won < WINS_PER_TIER) progress.paid = Math.max(progress.paid, progress.won + 1);
}

export function endBout(progress: ArenaProgress, bout: Bout, won: boolean): void {
  const { record } = progress;
  record.bouts += 1;
  if (!won) {
    record.losses += 1;
    return;
  }
  record.wins += 1;
  record.gold += bout.purse;
  if (!bout.champion) {
    progress.won = Math.min(WINS_PER_TIER, progress.won + 1);
    return;
  }
  record.champions += 1;
  progress.champs[progress.tier] = true;
  progress.grand = progress.tier === TIERS.length - 1;
  if (progress.grand) return;
  progress.tier += 1;
  progress.won = 0;
  progress.paid = 0;
}
