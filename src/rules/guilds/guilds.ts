/** Guilds, temples and orders: membership, ranks and services. */

import guildsSource from '../../../data/tables/guilds.csv?raw';
import { MINUTES_PER_DAY } from '../../core/clock';
import { type Cell, list, oneOf, type Row, readTable, text, whole } from '../../core/table';
import { engineText, t, translate } from '../../text/textManager';
import { type Entity, SKILLS, type Skill } from '../entity';
import { reputationWith } from './factions';
import type { Membership } from './membership';

/**
 * Guild services in the order of the menu. `TownServices` carries them out; the text `guild.service.<name>`
 * names each.
 */
export const GUILD_SERVICES = [
  'Healing',
  'CureDisease',
  'Blessing',
  'BuySpells',
  'Identify',
  'Repair',
  'Training',
  'Teleport',
  'BuyPotions',
  'MakePotions',
  'MakeSpells',
  'BuyMagicItems',
  'SellMagicItems',
  'MakeMagicItems',
  'BuySoulTraps',
  'SellStolen',
  'Library',
  'Spymaster',
  'GiftOfArmour',
  'GiftOfHouse',
  'Rooms',
  'DaedraSummoning',
] as const;
export type GuildService = (typeof GUILD_SERVICES)[number];

const service: Cell<{ readonly name: GuildService; readonly rank: number }> = (cell) => {
  const [name = '', rank = ''] = cell.split(':');
  return { name: oneOf(GUILD_SERVICES)(name), rank: whole(rank) };
};

const columns = {
  key: text,
  name: text,
  faction: whole,
  kind: oneOf(['guild', 'divine', 'order']),
  skills: list(oneOf(SKILLS)),
  services: list(service),
  titles: (cell: string): readonly string[] => cell.split(';').map((title) => title.trim()),
  text,
};
export type GuildRow = Row<typeof columns>;

export const GUILDS: readonly GuildRow[] = readTable('guilds', guildsSource, columns);
/** Keys of the guilds of the underworld. */
export const SECRET_GUILDS: readonly string[] = ['ThievesGuild', 'DarkBrotherhood'];

/** Text keys of a guild's name and of its titles. */
export const guildNameKey = ({ text }: GuildRow): string => `chapters.guild.${text}`;
export const titleKey = ({ key }: GuildRow, rank: number): string => `guild.${key}.title${rank}`;

/** A rank's title for this character: many languages have another word for a woman. */
export const rankTitle = (guild: GuildRow, rank: number, { gender }: Pick<Entity, 'gender'>): string =>
  translate(titleKey(guild, rank), guild.titles[rank] ?? '', { sex: gender });

export function membershipIn(character: Entity, guild: string): Membership | null {
  return character.guilds?.find((membership) => membership.guild === guild) ?? null;
}

/**
 * Whether a guild lets a character use a service: its table has the rank that is needed. Only temples train people who
 * do not belong to them.
 */
export function guildServiceAllowed(guild: GuildRow, membership: Membership | null, wanted: string): boolean {
  if (!membership && wanted === 'Training') return guild.kind === 'divine';
  const row = guild.services.find(({ name }) => name === wanted);
  return row !== undefined && (membership?.rank ?? -1) >= row.rank;
}

/** The same for a character in a hall of this guild. */
export const mayUse = (character: Entity, guild: GuildRow, wanted: GuildService): boolean =>
  guildServiceAllowed(guild, membershipIn(character, guild.key), wanted);

/** Skill needed for each rank: by the best guild skill, and less (`SECOND_SKILL_BELOW`) by the second best. */
const SKILL_FOR_RANK = [20, 25, 32, 40, 48, 56, 65, 75, 85, 95] as const;
const REPUTATION_FOR_RANK = [0, 5, 10, 20, 30, 40, 50, 60, 70, 80] as const;
const SECOND_SKILL_BELOW = 12;
/** Game days between two promotions. */
const PROMOTION_DAYS = 7;

/** The values that the best and the second best guild skill need for a rank; null if there is no such rank. */
export function skillsForRank(rank: number): readonly [high: number, low: number] | null {
  const high = SKILL_FOR_RANK[rank];
  return high === undefined ? null : [high, high - SECOND_SKILL_BELOW];
}

/** A requirement for a rank that a character does not meet. */
export interface RankLack {
  readonly what: 'best' | 'more' | 'reputation';
  readonly need: number;
  readonly have: number;
  /** The skill that is closest to it. */
  readonly skill?: Skill;
}

/**
 * Requirements that a character does not meet for a rank (0 is a new member); null if there is no such rank.
 */
export function lacksForRank(character: Entity, guild: GuildRow, rank: number): readonly RankLack[] | null {
  const bars = skillsForRank(rank);
  if (!bars) return null;
  const byValue = [...guild.skills].sort((a, b) => character.skills[b] - character.skills[a]);
  const lack = (what: 'best' | 'more', place: number, need: number): RankLack[] => {
    const skill = byValue[place];
    const have = skill ? character.skills[skill] : 0;
    return have >= need ? [] : [{ what, need, have, ...(skill ? { skill } : {}) }];
  };
  const reputation = reputationWith(character, guild.faction);
  const wanted = REPUTATION_FOR_RANK[rank] ?? 0;
  return [
    ...lack('best', 0, bars[0]),
    ...lack('more', 1, bars[1]),
    ...(reputation < wanted ? [{ what: 'reputation', need: wanted, have: reputation } as const] : []),
  ];
}

const isFitForRank = (character: Entity, guild: GuildRow, rank: number): boolean =>
  lacksForRank(character, guild, rank)?.length === 0;

/**
 * Where a character finds work: with their guilds, temples and orders; without any, with the guild that fits their skills
 * best. The Dark Brotherhood recruits on its own, and is never suggested to strangers.
 */
export function guildsWithWork(character: Entity): readonly GuildRow[] {
  const own = GUILDS.filter(({ key }) => membershipIn(character, key));
  if (own.length > 0) return own;
  const prowess = ({ skills }: GuildRow) =>
    skills
      .map((skill) => character.skills[skill])
      .sort((a, b) => b - a)
      .slice(0, 3)
      .reduce((sum, value) => sum + value, 0);
  const open = GUILDS.filter(({ kind, key }) => kind === 'guild' && key !== 'DarkBrotherhood');
  return [open.reduce((best, guild) => (prowess(guild) > prowess(best) ? guild : best))];
}

/** Members may enter guild halls at any hour. */
export function isOwnHall(character: Entity, { factionId }: { readonly factionId: number }): boolean {
  const guild = GUILDS.find(({ faction }) => faction === factionId);
  return guild !== undefined && membershipIn(character, guild.key) !== null;
}

/** Joins a guild; null if the character does not qualify or is a member already. */
export function joinGuild(character: Entity, guild: GuildRow, now: number): Membership | null {
  if (membershipIn(character, guild.key) || !isFitForRank(character, guild, 0)) return null;
  const membership: Membership = { guild: guild.key, rank: 0, joinedAt: now };
  character.guilds = [...(character.guilds ?? []), membership];
  return membership;
}

/** Game days until the guild promotes the member again. */
export const daysToPromotion = ({ promotedAt = -Infinity }: Membership, now: number): number =>
  Math.max(0, Math.ceil(PROMOTION_DAYS - (now - promotedAt) / MINUTES_PER_DAY));

/** Promotes a member who qualifies by one rank, at most to `highest`. Returns the new title, or null. */
export function promote(character: Entity, guild: GuildRow, now: number, highest = Infinity): string | null {
  const membership = membershipIn(character, guild.key);
  if (!membership || membership.rank >= highest || !isFitForRank(character, guild, membership.rank + 1))
    return null;
  if (daysToPromotion(membership, now) > 0) return null;
  membership.rank += 1;
  membership.promotedAt = now;
  return guild.titles[membership.rank] ?? null;
}

/** A character's guilds with their ranks, below a heading. */
export function affiliationRows(character: Entity): readonly (readonly [guild: string, rank: string])[] {
  const memberships = character.guilds ?? [];
  if (memberships.length === 0) return [[engineText('noAffiliations', t('pause.guilds.none')), '']];
  const rankText = (title: string, reputation: number) =>
    engineText('affiliationFormatString', t('pause.guilds.rank', { title, reputation }), title, reputation);
  return [
    [engineText('affiliation', t('pause.guilds.guild')), engineText('rank', t('sea.rank'))],
    ...memberships.map(({ guild, rank, onProbation }) => {
      const row = GUILDS.find(({ key }) => key === guild);
      if (!row) return [guild, rankText('', 0)] as const;
      const usual = rankTitle(row, rank, character);
      const title = onProbation ? t('pause.guilds.probation', { title: usual }) : usual;
      const reputation = reputationWith(character, row.faction);
      return [translate(guildNameKey(row), row.name), rankText(title, reputation)] as const;
    }),
  ];
}
