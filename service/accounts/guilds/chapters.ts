/** The classic guilds' chapters: Merit as games tell of it, and who has the chairs for it this week. */

import { recordsOf, textOf, wholeUpTo } from '../../../src/core/loose';
import {
  CHAIRS,
  COUNCIL,
  guildDisplayName,
  HEAD,
  MERIT_MOST,
  MERIT_WEEKS,
} from '../../../src/rules/online/guilds/chapters';
import { weekOf } from '../../../src/rules/online/guilds/charters';
import { characterOf, type Handlers, played, Refusal } from '../requests';

export const CHAPTERS: Handlers = {
  questions: {
    /** They change with the week: nobody has to be told. */
    async chairs(call) {
      const { id } = await characterOf(call, call.body['character']);
      const week = weekOf(call.now);
      const chairs = await call.sql<{ guild: string; place: number }[]>`
        select guild, place::int from (
          select guild, character, row_number() over (partition by guild order by sum(merit) desc, character) as place
          from merits where week >= ${week - MERIT_WEEKS} and week < ${week}
          group by guild, character having bool_or(is_high)
        ) places where character = ${id} and place <= ${CHAIRS}`;
      return { chairs: chairs.map(({ guild, place }) => ({ guild, rank: place === 1 ? HEAD : COUNCIL })) };
    },
  },

  changes: {
    async merit(call) {
      const { sql, body, now } = call;
      const { id: character } = await played(call, body['character']);
      for (const told of recordsOf(body['guilds']).slice(0, 12)) {
        const guild = textOf(told['guild']);
        const merit = wholeUpTo(told['merit'], MERIT_MOST);
        if (guildDisplayName(guild) === null || merit === null) throw new Refusal('noChapter');
        const row = { week: weekOf(now), guild, character, merit, isHigh: told['high'] === true };
        await sql`
          insert into merits ${sql(row)} on conflict (week, guild, character)
          do update set merit = merits.merit + excluded.merit, is_high = excluded.is_high`;
      }
      return {};
    },
  },
};
