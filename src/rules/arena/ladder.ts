/** The arena's ladder: bouts that are paid for and won, tier by tier, a champion at the end of each. */

import arenaSource from '../../../data/tables/arena.csv?raw';
import { isRecord, recordOf } from '../../core/loose';
import { clamp } from '../../core/maths/scalar';
import { list, readTable, whole } from '../../core/table';

export const TIERS = readTable('arena', arenaSource, {
  level: whole,
  fee: whole,
  purse: whole,
  foes: list(whole),
  champion: whole,
});
export type Tier = (typeof TIERS)[number];

/** Bouts of a tier that have to be won before its champion answers. */
export const BOUTS = 3;
const MOST_COUNTED = 1_000_000_000;

const FRESH_RECORD = { bouts: 0, wins: 0, losses: 0, champions: 0, gold: 0 };
type ArenaRecord = Record<keyof typeof FRESH_RECORD, number>;

export interface ArenaProgress {
  tier: number;
  /** Bouts of this tier that were won and paid for. */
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

function within(value: unknown, most: number, otherwise = 0): number {
  return typeof value === 'number' && Number.isFinite(value) ? clamp(Math.floor(value), 0, most) : otherwise;
}

/** Mends what a save tells, field by field; it is never refused. */
export function sanitizeArenaProgress(stored: unknown): ArenaProgress {
  const fresh = freshArenaProgress();
  if (!isRecord(stored)) return fresh;
  const won = within(stored['won'], BOUTS);
  const { champs, record } = stored;
  const counted = recordOf(record);
  return {
    tier: within(stored['tier'], TIERS.length - 1),
    won,
    paid: Math.max(won, within(stored['paid'], BOUTS, won)),
    champs: Array.isArray(champs) ? fresh.champs.map((_, at) => champs[at] === true) : fresh.champs,
    grand: stored['grand'] === true,
    record: Object.fromEntries(
      Object.keys(FRESH_RECORD).map((key) => [key, within(counted[key], MOST_COUNTED)]),
    ) as ArenaRecord,
  };
}

export interface Bout {
  readonly tier: Tier;
  /** The foe by its number. */
  readonly foe: number;
  readonly champion: boolean;
  readonly fee: number;
  readonly purse: number;
}

const CHAMPIONS_PURSE = 3;

/** What waits on the sand; nothing for whoever has beaten everybody. */
export function nextBout({ tier: at, won, paid, grand }: ArenaProgress): Bout | null {
  const tier = TIERS[at];
  if (grand || !tier) return null;
  const champion = won >= BOUTS;
  return {
    tier,
    champion,
    foe: champion ? tier.champion : tier.foes[won % tier.foes.length]!,
    fee: champion || paid > won ? 0 : tier.fee,
    purse: champion ? tier.purse * CHAMPIONS_PURSE : tier.purse,
  };
}

/** One pays once for a bout, however often one has to fight it. */
export function payBout(progress: ArenaProgress): void {
  if (progress.won < BOUTS) progress.paid = Math.max(progress.paid, progress.won + 1);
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
    progress.won = Math.min(BOUTS, progress.won + 1);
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
