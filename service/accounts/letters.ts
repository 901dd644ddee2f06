/** Letters between characters, kept until their reader burns them. */

import { plainText, textOf } from '../../src/core/loose';
import { BODY_MOST, LINES_MOST, SUBJECT_MOST } from '../../src/rules/online/letters';
import { notify } from '../database/database';
import { accountOf, characterOf, type Handlers, played, Refusal } from './requests';
import { nameKey, newId } from './secrets';

const MOST = 60;
const [HOUR, PER_HOUR, PER_PLAYER] = [3_600_000, 30, 6];

/** The lines of a letter, each as plain as a line of the chat. */
export function bodyOf(raw: unknown): string {
  const lines = textOf(raw).replace(/\r\n?/g, '\n').trim().split('\n');
  if (lines.length > LINES_MOST) throw new Refusal('bodyLines', { max: LINES_MOST });
  const body = lines.map((line) => plainText(line, BODY_MOST + 1)).join('\n');
  if (body.length > BODY_MOST) throw new Refusal('bodyLong', { max: BODY_MOST });
  if (body.trim() === '') throw new Refusal('noBody');
  return body;
}

export const LETTERS: Handlers = {
  questions: {
    async letters(call) {
      const { id } = await characterOf(call, call.body['character']);
      const letters = await call.sql`
        select id, name, subject, body, at, read from letters where reader = ${id} order by at desc`;
      return { letters: [...letters] };
    },
  },

  changes: {
    async sendLetter(call) {
      const { sql, body, now } = call;
      const { id, name } = await played(call, body['character']);
      const account = await accountOf(call);
      if (account.guest) throw new Refusal('mailNeedsAccount');
      // One letter after the other, or many at once would get past the limits.
      const [writer] = await sql<{ muted: boolean }[]>`
        select muted_until > ${now} as muted from accounts where id = ${account.id} for no key update`;
      if (writer?.muted) throw new Refusal('muted');
      const subject = plainText(body['subject'], SUBJECT_MOST + 1).trim();
      if (subject.length > SUBJECT_MOST) throw new Refusal('subjectLong', { max: SUBJECT_MOST });
      const text = bodyOf(body['body']);
      const [reader] = await sql<{ id: string; guest: boolean; letters: number }[]>`
        select characters.id, guest, (select count(*)::int from letters where reader = characters.id) as letters
        from characters join accounts on accounts.id = account
        where characters.key = ${nameKey(textOf(body['to']))}`;
      if (!reader) throw new Refusal('noPlayer');
      if (reader.id === id) throw new Refusal('toSelf');
      if (reader.guest) throw new Refusal('readerGuest');
      if (reader.letters >= MOST) throw new Refusal('inboxFull');
      const [sent] = await sql<{ all: number; one: number }[]>`
        select count(*)::int as all, count(*) filter (where reader = ${reader.id})::int as one
        from letters where writer = ${account.id} and at > ${now - HOUR}`;
      if ((sent?.all ?? 0) >= PER_HOUR || (sent?.one ?? 0) >= PER_PLAYER)
        throw new Refusal('mailRate', { perHour: PER_HOUR, perPlayer: PER_PLAYER });
      const letter = {
        id: newId(),
        reader: reader.id,
        writer: account.id,
        name,
        subject,
        body: text,
        at: now,
      };
      await sql`insert into letters ${sql(letter)}`;
      await notify(sql, reader.id, 'letter', { name, subject });
      return {};
    },

    async openLetter(call) {
      const { id } = await played(call, call.body['character']);
      const [letter] = await call.sql`
        update letters set read = true where id = ${textOf(call.body['letter'])} and reader = ${id} returning id`;
      if (!letter) throw new Refusal('noLetter');
      return {};
    },

    async burnLetter(call) {
      const { id } = await played(call, call.body['character']);
      await call.sql`delete from letters where id = ${textOf(call.body['letter'])} and reader = ${id}`;
      return {};
    },
  },
};
