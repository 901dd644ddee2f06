/** Chapters of the classic guilds: Merit that characters earn, and this week's chairs. */

import {
  CHAIRS,
  COUNCIL,
  guildDisplayName,
  HEAD,
  MERIT_HOURLY,
  MERIT_WEEKS,
} from '../../../src/rules/online/guilds/chapters';
import { weekOf } from '../../../src/rules/online/guilds/charters';
import { type Answers, Refusal } from '../requests';

const HOUR_MS = 3_600_000;

export const CHAPTERS: Answers<'chairs' | 'merit'> = {
  /** Chairs change only with the week, so no notification is needed. */
  async chairs({ sql, now, character }) {
    const week = weekOf(now);
    const chairs = await sql<{ guild: string; place: number }[]>`
      select guild, place::int from (
        select guild, character, row_number() over (partition by guild order by sum(merit) desc, character) as place
        from merits where week >= ${week - MERIT_WEEKS} and week < ${week}
        group by guild, character having bool_or(is_high)
      ) places where character = ${character.id} and place <= ${CHAIRS}`;
    return { chairs: chairs.map(({ guild, place }) => ({ guild, rank: place === 1 ? HEAD : COUNCIL })) };
  },

  /** Like renown, it is reported by the game, so an hour's Merit has a limit. */
  async merit({ sql, now, character }, { guilds }) {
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
    return {};
  },
};
