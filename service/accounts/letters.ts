/** Letters between characters. They are stored until the reader burns them. */

import { plainText } from '../../src/core/loose';
import { MAX_BODY_LENGTH, MAX_BODY_LINES, MAX_SUBJECT_LENGTH } from '../../src/rules/online/letters';
import { notify } from '../database/database';
import { type Answers, Refusal } from './requests';
import { nameKey, newId } from './secrets';

const MAX_LETTERS = 60;
const [HOUR, PER_HOUR, PER_PLAYER] = [3_600_000, 30, 6];

/** The text of a letter without hidden characters. Refuses if it is too long or empty. */
export function bodyOf(written: string): string {
  const lines = written.replace(/\r\n?/g, '\n').trim().split('\n');
  if (lines.length > MAX_BODY_LINES) throw new Refusal('bodyLines', { max: MAX_BODY_LINES });
  const body = lines.map((line) => plainText(line, MAX_BODY_LENGTH + 1)).join('\n');
  if (body.length > MAX_BODY_LENGTH) throw new Refusal('bodyLong', { max: MAX_BODY_LENGTH });
  if (body.trim() === '') throw new Refusal('noBody');
  return body;
}

export const LETTERS: Answers<'letters' | 'sendLetter' | 'openLetter' | 'burnLetter'> = {
  async letters({ sql, character }) {
    const letters = await sql`
      select id, name, subject, body, at, read from letters where reader = ${character.id} order by at desc`;
    // For moderators, how many players there are reports about.
    const [found] = await sql<{ reported: number }[]>`
      select count(distinct about)::int as reported from reports
      where exists (select from accounts where id = ${character.account} and 'mod' = any(glyphs))`;
    return { letters: [...letters], reported: found?.reported ?? 0 };
  },

  async sendLetter({ sql, character, now }, { to, subject: about, body }) {
    const { id, name, account } = character;
    // Locked, so that parallel letters cannot pass the limits.
    const [writer] = await sql<{ guest: boolean; muted: boolean }[]>`
      select guest, muted_until > ${now} as muted from accounts where id = ${account} for no key update`;
    if (!writer || writer.guest) throw new Refusal('mailNeedsAccount');
    if (writer.muted) throw new Refusal('muted');
    const subject = about.trim();
    if (subject.length > MAX_SUBJECT_LENGTH) throw new Refusal('subjectLong', { max: MAX_SUBJECT_LENGTH });
    const text = bodyOf(body);
    const [reader] = await sql<{ id: string; guest: boolean; letters: number }[]>`
      select characters.id, guest, (select count(*)::int from letters where reader = characters.id) as letters
      from characters join accounts on accounts.id = account
      where characters.key = ${nameKey(to)}`;
    if (!reader) throw new Refusal('noPlayer');
    if (reader.id === id) throw new Refusal('toSelf');
    if (reader.guest) throw new Refusal('readerGuest');
    if (reader.letters >= MAX_LETTERS) throw new Refusal('inboxFull');
    const [sent] = await sql<{ all: number; one: number }[]>`
      select count(*)::int as all, count(*) filter (where reader = ${reader.id})::int as one
      from letters where writer = ${account} and at > ${now - HOUR}`;
    if ((sent?.all ?? 0) >= PER_HOUR || (sent?.one ?? 0) >= PER_PLAYER)
      throw new Refusal('mailRate', { perHour: PER_HOUR, perPlayer: PER_PLAYER });
    const letter = { id: newId(), reader: reader.id, writer: account, name, subject, body: text, at: now };
    await sql`insert into letters ${sql(letter)}`;
    await notify(sql, reader.id, 'letter', { name, subject });
    return {};
  },

  async openLetter({ sql, character }, { letter }) {
    const [known] = await sql`
      update letters set read = true where id = ${letter} and reader = ${character.id} returning id`;
    if (!known) throw new Refusal('noLetter');
    return {};
  },

  async burnLetter({ sql, character }, { letter }) {
    await sql`delete from letters where id = ${letter} and reader = ${character.id}`;
    return {};
  },
};
