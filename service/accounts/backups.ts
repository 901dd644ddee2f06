/** Copies of a player's own saves, in case a computer is lost. The service keeps them and never looks into them. */

import { isRecord, plainText, recordOf } from '../../src/core/loose';
import { packSave, unpackSave } from './packing';
import { accountOf, type Handlers, Refusal } from './requests';

const MOST = 60;
/** What a list shows of a save is short. */
const LONGEST_INFO = 4000;

const keyOf = (raw: unknown): string => {
  const key = plainText(raw, 200);
  if (key === '') throw new Refusal('body');
  return key;
};

export const BACKUPS: Handlers = {
  questions: {
    async backups(call) {
      const { id } = await accountOf(call);
      const backups = await call.sql`
        select key, info, at from backups where account = ${id} order by at desc`;
      return { backups: [...backups] };
    },

    async backup(call) {
      const { id } = await accountOf(call);
      const [backup] = await call.sql<{ body: Buffer }[]>`
        select body from backups where account = ${id} and key = ${keyOf(call.body['key'])}`;
      if (!backup) throw new Refusal('noData');
      return { save: await unpackSave(backup.body) };
    },
  },

  changes: {
    async backUp(call) {
      const { sql, body, now } = call;
      const { save } = body;
      const key = keyOf(body['key']);
      if (!isRecord(save)) throw new Refusal('body');
      const info = recordOf(save['info']);
      if (JSON.stringify(info).length > LONGEST_INFO) throw new Refusal('body');
      const { id } = await accountOf(call);
      await sql`select from accounts where id = ${id} for update`;
      const others = await sql`select from backups where account = ${id} and key <> ${key}`;
      if (others.length >= MOST) throw new Refusal('tooManyBackups', { n: MOST });
      const packed = await packSave(save);
      await sql`
        insert into backups (account, key, info, at, body)
        values (${id}, ${key}, ${sql.typed.json(info)}, ${now}, ${packed})
        on conflict (account, key) do update set info = excluded.info, at = excluded.at, body = excluded.body`;
      return { at: now };
    },

    async deleteBackup(call) {
      const { id } = await accountOf(call);
      await call.sql`delete from backups where account = ${id} and key = ${keyOf(call.body['key'])}`;
      return {};
    },
  },
};
