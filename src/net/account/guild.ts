/** Readers for a guild's data from the account service, and for the Charters that guilds hold. */

import {
  intUpTo,
  isRecord,
  numberOf,
  plainText,
  recordOf,
  recordsOf,
  textOf,
  type UnknownRecord,
} from '../../core/loose';
import type { ItemRecord } from '../../rules/items/item';
import { readItemRecord } from '../../rules/items/readItem';
import {
  type BattleSide,
  type BattleState,
  type ChapterRecord,
  type GuildBattleRecord,
  validateChapterRecord,
  validateGuildBattleRecord,
} from '../../rules/online/guilds/battle';
import type { Tourney } from '../../rules/online/guilds/charters';
import { type GuildBadge, LOWEST_RANK, MAX_WORDS_LENGTH, readBadge } from '../../rules/online/guilds/guild';
import { type Arms, readArms } from '../../rules/online/guilds/heraldry';

/**
 * Falls back to 0 where `intUpTo` gives null, so a refused value looks like a real zero. Fields
 * that must tell them apart call `intUpTo` themselves: `seat` keeps the null, and ranks fall back
 * to `LOWEST_RANK`.
 */
const count = (raw: unknown): number => intUpTo(raw, Number.MAX_SAFE_INTEGER) ?? 0;

/** A guild in a list. */
export interface GuildSign extends GuildBadge {
  readonly arms: Arms | null;
}

/**
 * Drops rows without a readable badge, so the result can be shorter than the input and positions
 * no longer match. That is why each sign carries its own `raw` row, from which callers read
 * further fields.
 */
const readSigns = (raw: unknown): readonly (GuildSign & { readonly raw: UnknownRecord })[] =>
  recordsOf(raw).flatMap((one) => {
    // Only the badge decides whether a guild is kept. Unreadable arms become null and the guild
    // stays in the list.
    const badge = readBadge(one);
    return badge ? [{ ...badge, arms: readArms(one['arms']), raw: one }] : [];
  });

export interface GuildMember {
  readonly id: string;
  readonly name: string;
  readonly level: number;
  /**
   * `LOWEST_RANK` is the largest number that `readOwn` lets through, and also its fallback, so an
   * unreadable rank never gives a member more standing.
   */
  readonly rank: number;
  /** When they last played, in Unix time; null for never. */
  readonly seenAt: number | null;
}

export interface GuildPiece {
  readonly id: string;
  readonly item: ItemRecord;
  readonly giver: string;
}

export interface GuildMaterial {
  readonly material: number;
  /**
   * `readOwn` takes this field out as `all`, because a local `count` would hide the reader
   * function of that name.
   */
  readonly count: number;
  /** Brought by the player. */
  readonly own: number;
}

export interface OwnGuild extends GuildSign {
  readonly words: string;
  readonly gold: number;
  readonly grants: readonly number[];
  /** The player's rank. */
  readonly rank: number;
  /** Pieces that the player may still take from the vault today. */
  readonly left: number;
  /** Map id of the town whose Charter it holds. */
  readonly seat: number | null;
  readonly members: readonly GuildMember[];
  /** Characters that ask to join. Empty for members who may not accept them. */
  readonly wishes: readonly Pick<GuildMember, 'id' | 'name' | 'level'>[];
  readonly pieces: readonly GuildPiece[];
  readonly materials: readonly GuildMaterial[];
}

export interface GuildNews {
  readonly guild: OwnGuild | null;
  readonly invitations: readonly GuildSign[];
  readonly guilds: readonly (GuildSign & {
    readonly words: string;
    readonly members: number;
    /** The player has asked to join. */
    readonly asked: boolean;
  })[];
  /** Experience of the player's renown. */
  readonly renown: number;
}

/**
 * Null if no badge can be read. Past that check nothing rejects the guild as a whole: bad fields
 * get defaults, and bad pieces are left out one by one.
 */
function readOwn(raw: UnknownRecord): OwnGuild | null {
  // Wrapped in a list so that the own guild passes the same badge check as listed ones. A dropped
  // row leaves `sign` undefined.
  const [sign] = readSigns([raw]);
  if (!sign) return null;
  // Takes `raw` out, or the spread below would carry the unchecked answer into the result.
  const { raw: _, ...badge } = sign;
  // Bad entries become 0 instead of being dropped, so later ones keep their position: [3, null, 1]
  // is read as [3, 0, 1].
  const grants = Array.isArray(raw['grants']) ? raw['grants'].map(count) : [];
  // The part that members and wishes share. Members add their rank and `seenAt` to it.
  const person = (one: UnknownRecord) => ({
    id: textOf(one['id']),
    name: plainText(one['name'], 60),
    level: count(one['level']),
  });
  // For `seenAt`, `count` gives 0 for an unreadable time and `|| null` turns that into null, so
  // both a zero and a bad value mean never.
  return {
    ...badge,
    words: plainText(raw['words'], MAX_WORDS_LENGTH),
    gold: count(raw['gold']),
    grants,
    rank: intUpTo(raw['rank'], LOWEST_RANK) ?? LOWEST_RANK,
    left: count(raw['left']),
    seat: intUpTo(raw['seat'], Number.MAX_SAFE_INTEGER),
    members: recordsOf(raw['members']).map((one) => ({
      ...person(one),
      rank: intUpTo(one['rank'], LOWEST_RANK) ?? LOWEST_RANK,
      seenAt: count(one['seenAt']) || null,
    })),
    wishes: recordsOf(raw['wishes']).map(person),
    pieces: recordsOf(raw['pieces']).flatMap(({ id, item, giver }) => {
      // A piece whose item cannot be read is left out, so the list may show fewer pieces than the
      // vault holds.
      const piece = readItemRecord(item);
      return piece ? [{ id: textOf(id), item: piece, giver: plainText(giver, 60) }] : [];
    }),
    materials: recordsOf(raw['materials']).map(({ material, count: all, own }) => ({
      material: count(material),
      count: count(all),
      own: count(own),
    })),
  };
}

/**
 * Each part is read on its own: an unreadable own guild still leaves the invitations and the list.
 * `asked` needs a real `true`; a 1 or a text counts as not asked.
 */
export function readGuildNews(answer: UnknownRecord): GuildNews {
  return {
    guild: readOwn(recordOf(answer['guild'])),
    invitations: readSigns(answer['invitations']),
    renown: count(answer['renown']),
    guilds: readSigns(answer['guilds']).map(({ raw, ...sign }) => ({
      ...sign,
      words: plainText(raw['words'], MAX_WORDS_LENGTH),
      members: count(raw['members']),
      asked: raw['asked'] === true,
    })),
  };
}

// --- Charters

export interface GuildBattle extends BattleState {
  readonly record: ChapterRecord;
  /** The two guilds by side. */
  readonly guilds: Readonly<Record<BattleSide, { readonly id: string; readonly name: string }>>;
}

export interface CharterNews {
  readonly holder: GuildSign | null;
  readonly battle: GuildBattle | null;
  /** Past battles, newest first, with the names of both guilds. */
  readonly past: readonly { readonly record: GuildBattleRecord; readonly names: readonly [string, string] }[];
  readonly tourney: Tourney | null;
}

/**
 * Only the record can make the battle null. The guilds and the roll are filled with defaults
 * instead.
 */
export function readGuildBattle(raw: unknown): GuildBattle | null {
  const { record, attack, defend, roll } = recordOf(raw);
  if (!validateChapterRecord(record)) return null;
  const guildOf = (side: unknown) => {
    const { id, name } = recordOf(side);
    return { id: textOf(id), name: plainText(name, 60) };
  };
  // The roll is keyed by fighter id, and the ids are kept. Any side other than 'attack' counts as
  // 'defend', and `down` needs a real `true`: { side: 'x', down: 1 } becomes { side: 'defend',
  // down: false }.
  const fighters = Object.entries(recordOf(roll)).map(([id, fighter]) => {
    const { side, down } = recordOf(fighter);
    return [id, { side: side === 'attack' ? side : ('defend' as const), down: down === true }] as const;
  });
  return {
    record,
    guilds: { attack: guildOf(attack), defend: guildOf(defend) },
    roll: Object.fromEntries(fighters),
  };
}

export function readCharter(answer: UnknownRecord): CharterNews {
  const [holder] = readSigns([answer['holder']]);
  const { tourney } = answer;
  // The holder is copied field by field to keep `raw` out, so a new field of `GuildSign` must be
  // added here too. Past battles stay in the order of the answer; nothing here sorts them.
  return {
    holder: holder ? { id: holder.id, name: holder.name, tag: holder.tag, arms: holder.arms } : null,
    battle: readGuildBattle(answer['battle']),
    past: recordsOf(answer['past']).flatMap(({ record, names }) => {
      // Always yields two names for the pair type: a missing one becomes an empty text, and names
      // after the second are ignored. Only an invalid record drops the battle.
      const [one, other] = Array.isArray(names) ? names.map((name) => plainText(name, 60)) : [];
      return validateGuildBattleRecord(record) ? [{ record, names: [one ?? '', other ?? ''] as const }] : [];
    }),
    tourney: isRecord(tourney)
      ? {
          prize: numberOf(tourney['prize']),
          ladder: recordsOf(tourney['ladder']).map(({ name, wins, losses }) => ({
            name: plainText(name, 60),
            wins: count(wins),
            losses: count(losses),
          })),
        }
      : null,
  };
}
