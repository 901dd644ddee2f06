/** Chapters of the classic guilds: Merit that characters earn, and this week's chairs. */

import {
  CHAIR_ACCOUNT_DAYS,
  CHAIR_MEMBER_DAYS,
  CHAIRS,
  COUNCIL,
  guildDisplayName,
  HEAD,
  MERIT_HOURLY,
  MERIT_WEEKS,
} from '../../../src/rules/online/guilds/chapters';
import { beginOfWeek, weekOf } from '../../../src/rules/online/guilds/charters';
import { type Answers, type Call, Refusal } from '../requests';

const HOUR_MS = 3_600_000;
const DAY_MS = 24 * HOUR_MS;

/** Remembers since when the character belongs to these guilds, and forgets those that it has left. */
async function noteMemberships(
  { sql, now, character }: Call<'player'>,
  guilds: readonly string[],
  hasLeftOthers: boolean,
): Promise<void> {
  if (hasLeftOthers)
    await sql`
      delete from chapter_members where character = ${character.id} and not guild = any(${[...guilds]})`;
  const known = guilds.filter((guild) => guildDisplayName(guild) !== null);
  const rows = [...new Set(known)].map((guild) => ({ character: character.id, guild, since: now }));
  if (rows.length > 0) await sql`insert into chapter_members ${sql(rows)} on conflict do nothing`;
}

export const CHAPTERS: Answers<'chairs' | 'merit'> = {
  /** Chairs change only with the week, so no notification is needed. */
  async chairs(call, { memberOf }) {
    const { sql, now, character } = call;
    if (memberOf) await noteMemberships(call, memberOf, true);
    const week = weekOf(now);
    const turning = beginOfWeek(week);
    const chairs = await sql<{ guild: string; place: number }[]>`
      select guild, place::int from (
        select guild, character, row_number() over (partition by guild order by sum(merit) desc, character) as place
        from merits join chapter_members using (guild, character) join characters on characters.id = character
          join accounts on accounts.id = account
        where week >= ${week - MERIT_WEEKS} and week < ${week}
          and chapter_members.since <= ${turning - CHAIR_MEMBER_DAYS * DAY_MS}
          and accounts.since <= ${turning - CHAIR_ACCOUNT_DAYS * DAY_MS}
        group by guild, character having bool_or(is_high)
      ) places where character = ${character.id} and place <= ${CHAIRS}`;
    return { chairs: chairs.map(({ guild, place }) => ({ guild, rank: place === 1 ? HEAD : COUNCIL })) };
  },

  /** Like renown, it is reported by the game, so an hour's Merit has a limit. */
  async merit(call, { guilds }) {
    const { sql, now, character } = call;
    const hour = Math.floor(now / HOUR_MS);
    // Always locked in the same order, so that two requests cannot deadlock.
    for (const { guild, merit, high: isHigh } of [...guilds].sort((a, b) => (a.guild < b.guild ? -1 : 1))) {
      if (guildDisplayName(guild) === null) throw new Refusal('noChapter');
      const row = { week: weekOf(now), guild, character: character.id, merit, isHigh, hour, earned: merit };
      const earned = sql`case when merits.hour = excluded.hour then merits.earned else 0 end`;
      const added = sql`least(excluded.merit, ${MERIT_HOURLY} - ${earned})`;
      await sql`
        insert into merits ${sql(row)} on conflict (week, guild, character)
        do update set merit = merits.merit + ${added}, earned = ${earned} + ${added}, hour = excluded.hour,
          is_high = excluded.is_high`;
    }
    await noteMemberships(
      call,
      guilds.map(({ guild }) => guild),
      false,
    );
    return {};
  },
};
