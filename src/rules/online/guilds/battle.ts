/** Battles between guilds for a town's Charter: their score, their records, and the rewards. */

import { isRecord, plainText } from '../../../core/loose';
import { WORLD_HEIGHT, WORLD_WIDTH } from '../../../core/units';
import { numberText, t } from '../../../text/textManager';
import { isPeerId } from '../frames';

/** Milliseconds between the call and the beginning, and the longest duration of the fight. */
export const [GATHER_MS, FIGHT_MS] = [5 * 60_000, 10 * 60_000] as const;

export type BattleSide = 'attack' | 'defend';

export interface BattleState {
  /** Fighters by character id. Spectators have no side. */
  readonly roll: Readonly<Record<string, { readonly side?: BattleSide | null; readonly down?: boolean }>>;
}

/** One line with the numbers of standing and fallen fighters on each side. */
export function guildBattleTally({ roll }: BattleState, names: Readonly<Record<BattleSide, string>>): string {
  const fighters = Object.values(roll);
  const count = (side: BattleSide) => {
    const own = fighters.filter((fighter) => fighter.side === side);
    const down = own.filter((fighter) => fighter.down === true).length;
    return t('guilds.battle.side', { name: names[side], up: own.length - down, down });
  };
  return `${count('defend')}      ${count('attack')}`;
}

/** A fighter's reward. `spent`: the two guilds have already had theirs this month. */
export type BattleHonours =
  string | { readonly spent: true } | { readonly silver: number; readonly xp: number };

export function guildBattleHonoursText(honours: BattleHonours | null): string {
  if (typeof honours === 'string') return honours;
  if (honours === null) return t('guilds.honour.none');
  if ('spent' in honours) return t('guilds.honour.spent');
  const { silver, xp } = honours;
  return t('guilds.honour.earned', {
    silver: t('prof.silver', { n: silver, coin: 'silver' }),
    xp: numberText(xp),
  });
}

// --- What is written down

const DAY_SECONDS = 86_400;
/** Fields that a record of the other kind has. */
const OF_CHAPTERS = ['s', 'x', 'y', 'c', 'k', 't', 'o', 'd', 'b'];
const OF_BATTLES = ['n', 'k', 't', 'o', 'd', 'b', 'w'];

const isSpan = (from: unknown, to: unknown, most: number): boolean =>
  Number.isSafeInteger(from) &&
  Number.isSafeInteger(to) &&
  (to as number) > (from as number) &&
  (to as number) - (from as number) <= most;

const hasNone = (record: object, keys: readonly string[]) => !keys.some((key) => key in record);
const isWholeBelow = (value: unknown, most: number) =>
  Number.isSafeInteger(value) && (value as number) >= 0 && (value as number) < most;

/** A valid name of a town in a battle's record. */
export const isPlaceName = (name: unknown): name is string =>
  typeof name === 'string' && name.trim() !== '' && name === plainText(name, 60);

/** A past battle. */
export interface GuildBattleRecord {
  /** Both guilds, and the index of the winner. */
  readonly f: readonly [string, string];
  readonly w: 0 | 1;
  /** Name of the town. */
  readonly n: string;
  /** Beginning and end, in Unix seconds. */
  readonly i: number;
  readonly e: number;
}

export function validateGuildBattleRecord(record: unknown): record is GuildBattleRecord {
  if (!isRecord<GuildBattleRecord>(record) || !hasNone(record, OF_CHAPTERS)) return false;
  const { f, w, n, i, e } = record;
  const isPair = Array.isArray(f) && f.length === 2 && f.every(isPeerId) && f[0] !== f[1];
  return isPair && (w === 0 || w === 1) && isPlaceName(n) && isSpan(i, e, DAY_SECONDS);
}

/** A planned battle: when, and where on the map. */
export interface ChapterRecord {
  readonly s: string;
  readonly x: number;
  readonly y: number;
  /** Map id of the town whose Charter it is for. */
  readonly c: number;
  readonly i: number;
  readonly e: number;
}

export function validateChapterRecord(record: unknown): record is ChapterRecord {
  if (!isRecord<ChapterRecord>(record) || !hasNone(record, OF_BATTLES)) return false;
  const { s, x, y, c, i, e } = record;
  const isPlace = isWholeBelow(x, WORLD_WIDTH) && isWholeBelow(y, WORLD_HEIGHT);
  return isPeerId(s) && isPlace && isWholeBelow(c, 2 ** 32) && isSpan(i, e, 2 * DAY_SECONDS);
}
