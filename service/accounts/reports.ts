/** Reports about players: a letter to each moderator, and a line in the log. */

import { plainText } from '../../src/core/loose';
import { MAX_SUBJECT_LENGTH } from '../../src/rules/online/letters';
import { type Database, notify } from '../database/database';
import { bodyOf } from './letters';
import { type Answers, Refusal } from './requests';
import { nameKey, newId } from './secrets';

const [HOUR, PER_HOUR] = [3_600_000, 6];

export const REPORTS: Answers<'report'> = {
  async report({ sql, character, now }, { who, subject: title, body }) {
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
    await sql`insert into reports ${sql({ id: newId(), writer, about: about.id, words, at: now })}`;
    const subject = plainText(title, MAX_SUBJECT_LENGTH);
    // The letter goes to the character that the moderator has played last.
    const moderators = await sql<{ id: string }[]>`
      select distinct on (account) characters.id from characters join accounts on accounts.id = account
      where 'mod' = any(glyphs) order by account, saved_at desc nulls last`;
    for (const { id: reader } of moderators) {
      await sql`insert into letters ${sql({ id: newId(), reader, writer, name, subject, body: words, at: now })}`;
      await notify(sql, reader, 'letter', { name, subject });
    }
    console.log(`[report] ${name} about ${about.name}: ${words.replaceAll('\n', ' / ')}`);
    return {};
  },
};

/** Gives a glyph, and the rights that come with it, to these accounts only: all others lose it. */
export async function appoint(
  database: Database,
  glyph: 'mod' | 'dev',
  usernames: readonly string[],
): Promise<void> {
  const keys = usernames.map(nameKey);
  await database`
    update accounts set glyphs = array_remove(glyphs, ${glyph}), shown = array_remove(shown, ${glyph})
    where ${glyph} = any(glyphs) and (guest or key <> all(${keys}))`;
  await database`
    update accounts set glyphs = array_append(glyphs, ${glyph}), shown = array_append(shown, ${glyph})
    where not guest and key = any(${keys}) and ${glyph} <> all(glyphs)`;
}
