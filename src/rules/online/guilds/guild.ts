/** Guilds of players: valid names, ranks, and what each rank may do. */

import { isRecord, plainText, textOf } from '../../../core/loose';

/** From the highest down. A rank is an index in this list. */
export const GUILD_RANKS = ['master', 'officer', 'veteran', 'member', 'recruit'] as const;
export const [MASTER, OFFICER, VETERAN] = [0, 1, 2] as const;
export const LOWEST_RANK = GUILD_RANKS.length - 1;
const ALL: readonly number[] = GUILD_RANKS.map((_, rank) => rank);

/** Ranks that may call battles for a Charter, and give one up. */
export const CHARTER_RANKS: readonly number[] = [MASTER, OFFICER];

const RULES: Readonly<Partial<Record<string, (rank: number) => boolean>>> = {
  leads: (rank) => rank <= OFFICER,
  isTrusted: (rank) => rank <= VETERAN,
};
const TABLES: Readonly<Partial<Record<string, Readonly<Partial<Record<string, readonly number[]>>>>>> = {
  hoard: { gold: [MASTER, OFFICER], stores: [MASTER, OFFICER] },
};

/** A rule for which ranks may do something. */
export type GuildPower =
  | { readonly any: true }
  | { readonly master: true }
  /** Ranks that may take at least one piece from the vault. */
  | { readonly vault: true }
  | { readonly rule: string }
  | { readonly table: string; readonly power?: string };

/** `grants`: pieces that each rank may take from the vault in a day. */
export function ranksHoldingPower(power: GuildPower, grants: readonly number[] = []): readonly number[] {
  if ('any' in power) return [...ALL];
  if ('master' in power) return [MASTER];
  if ('vault' in power) return ALL.filter((rank) => (grants[rank] ?? 0) > 0);
  if ('rule' in power) return ALL.filter((rank) => RULES[power.rule]?.(rank) === true);
  if (power.table === 'levers') return [...CHARTER_RANKS];
  return [...(TABLES[power.table]?.[power.power ?? ''] ?? [])];
}

/** Actions of members, with the ranks that may do them. */
export const GUILD_DEEDS = {
  give: { any: true },
  takePieces: { vault: true },
  takeGold: { table: 'hoard', power: 'gold' },
  takeStores: { table: 'hoard', power: 'stores' },
  invite: { rule: 'isTrusted' },
  setRanks: { rule: 'leads' },
  callBattles: { table: 'levers' },
  settings: { master: true },
} as const satisfies Readonly<Record<string, GuildPower>>;
export type GuildDeed = keyof typeof GUILD_DEEDS;

export const mayDo = (deed: GuildDeed, rank: number, grants: readonly number[]): boolean =>
  ranksHoldingPower(GUILD_DEEDS[deed], grants).includes(rank);

/** Whether a member may give another one a new rank: both ranks must be below their own. */
export const maySetRank = (own: number, theirs: number, wished: number): boolean =>
  mayDo('setRanks', own, []) && theirs > own && wished > own && wished <= LOWEST_RANK;

// --- Names

export const [MIN_NAME_LENGTH, MAX_NAME_LENGTH] = [3, 30] as const;
export const isGuildName = (name: string): boolean =>
  name.length >= MIN_NAME_LENGTH &&
  name.length <= MAX_NAME_LENGTH &&
  /^[\p{L}\p{N}][\p{L}\p{N} '’-]*$/u.test(name);
export const isGuildTag = (tag: string): boolean => /^[A-Z0-9]{2,4}$/.test(tag);
/** Text of the Guildmaster for all members. */
export const MAX_WORDS_LENGTH = 400;

// --- Property and limits

/** Renown level that a founder needs: about an evening of play. */
export const FOUNDER_RENOWN = 2;
export const MAX_MEMBERS = 60;
export const VAULT_SLOTS = 60;
/** For each material. */
export const MAX_STORED_MATERIAL = 5000;
/** Pieces per day that a rank can be allowed, and the allowance of each rank in a new guild. */
export const MAX_GRANT = 20;
export const FIRST_GRANTS: readonly number[] = [MAX_GRANT, 5, 2, 1, 0];
/** Gold from the treasury. */
export const PRICES = { name: 500, arms: 200, charter: 1000, battle: 300 } as const;
/** Milliseconds between two changes of the name. */
export const RENAME_INTERVAL_MS = 14 * 24 * 3_600_000;

/** The guild of another player. */
export interface GuildBadge {
  readonly id: string;
  readonly name: string;
  readonly tag: string;
}

export function readBadge(raw: unknown): GuildBadge | null {
  if (!isRecord(raw)) return null;
  const [id, name, tag] = [textOf(raw['id']), plainText(raw['name'], MAX_NAME_LENGTH), textOf(raw['tag'])];
  return id !== '' && isGuildTag(tag) ? { id, name, tag } : null;
}
