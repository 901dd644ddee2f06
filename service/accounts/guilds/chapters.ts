/** Chapters of the classic guilds: Merit that characters earn, and this week's chairs. */

import {
  CHAIRS,
  COUNCIL,
  guildDisplayName,
  HEAD,
  MERIT_WEEKS,
} from '../../../src/rules/online/guilds/chapters';
import { weekOf } from '../../../src/rules/online/guilds/charters';
import { type Answers, Refusal } from '../requests';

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

  async merit({ sql, now, character }, { guilds }) {
    for (const { guild, merit, high: isHigh } of guilds) {
      if (guildDisplayName(guild) === null) throw new Refusal('noChapter');
      const row = { week: weekOf(now), guild, character: character.id, merit, isHigh };
      await sql`
        insert into merits ${sql(row)} on conflict (week, guild, character)
        do update set merit = merits.merit + excluded.merit, is_high = excluded.is_high`;
    }
    return {};
  },
};
