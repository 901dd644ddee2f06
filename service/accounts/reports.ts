/** Reports about players: a page for moderators, and a line in the log. */

import { type Database, notify } from '../database/database';
import { bodyOf } from './letters';
import { type Account, type Answers, Refusal } from './requests';
import { nameKey, newId } from './secrets';

const [HOUR, PER_HOUR] = [3_600_000, 6];
/** Players on the moderators' page, and reports shown about each. */
const [MAX_ENTRIES, MAX_SHOWN] = [100, 10];

export const REPORTS: Answers<'report' | 'reports' | 'settleReports'> = {
  async report({ sql, character, now }, { who, body }) {
    const { id, name, account: writer } = character;
    // Locked, so that parallel reports cannot pass the limit.
    await sql`select from accounts where id = ${writer} for no key update`;
    const words = bodyOf(body);
    const [about] = await sql<{ id: string; name: string }[]>`
      select id, name from characters where id = ${who} and id <> ${id}`;
    if (!about) throw new Refusal('noPlayer');
    const [sent] = await sql<{ lately: number }[]>`
      select count(*)::int as lately from reports where writer = ${writer} and at > ${now - HOUR}`;
    if ((sent?.lately ?? 0) >= PER_HOUR) throw new Refusal('rate');
    const [known] = await sql`select from reports where about = ${about.id} limit 1`;
    await sql`insert into reports ${sql({ id: newId(), writer, about: about.id, words, at: now })}`;
    // Further reports join the same entry without a notice.
    if (!known) {
      const moderators = await sql<{ id: string }[]>`
        select characters.id from characters join accounts on accounts.id = account where 'mod' = any(glyphs)`;
      for (const { id: moderator } of moderators)
        await notify(sql, moderator, 'report', { name: about.name });
    }
    console.log(`[report] ${name} about ${about.name}: ${words.replaceAll('\n', ' / ')}`);
    return {};
  },

  async reports({ sql, account }) {
    checkModerator(account);
    const reports = await sql`
      select about, characters.name, count, lines from (
        select about, count(*)::int as count, max(at) as last, json_agg(
          json_build_object('name', writer_name, 'body', words, 'at', at) order by at desc
        ) filter (where place <= ${MAX_SHOWN}) as lines
        from (
          select reports.*, accounts.name as writer_name,
            row_number() over (partition by about order by at desc) as place
          from reports left join accounts on accounts.id = writer
        ) numbered group by about
      ) grouped join characters on characters.id = about order by last desc limit ${MAX_ENTRIES}`;
    return { reports: [...reports] };
  },

  async settleReports({ sql, account }, { who }) {
    checkModerator(account);
    await sql`delete from reports where about = ${who}`;
    return {};
  },
};

function checkModerator({ glyphs }: Account): void {
  if (!glyphs.includes('mod')) throw new Refusal('notModerator');
}

/** Gives a glyph, and the rights that come with it, to these accounts only: all others lose it. */
export async function appoint(
  database: Database,
  glyph: 'mod' | 'dev',
  usernames: readonly string[],
): Promise<void> {
  const keys = usernames.map(nameKey);
  const found = await database<{ key: string }[]>`
    select key from accounts where key = any(${keys}) and not guest`;
  const free = usernames.filter((name) => !found.some(({ key }) => key === nameKey(name)));
  // Otherwise the first player to register that name would get the rights at the next start.
  if (free.length > 0)
    throw new Error(
      `Nobody has registered as ${free.join(', ')}. Start without that name, let them register, then start again.`,
    );
  await database`
    update accounts set glyphs = array_remove(glyphs, ${glyph}), shown = array_remove(shown, ${glyph})
    where ${glyph} = any(glyphs) and (guest or key <> all(${keys}))`;
  await database`
    update accounts set glyphs = array_append(glyphs, ${glyph}), shown = array_append(shown, ${glyph})
    where not guest and key = any(${keys}) and ${glyph} <> all(glyphs)`;
}
