/** Backups of the player's own saves. The service reads only `info`, which the list of backups shows. */

import { recordOf } from '../../src/core/loose';
import { checkStorage, packSave, unpackSave } from './packing';
import { type Answers, Refusal } from './requests';

const MAX_BACKUPS = 60;
/** Characters of JSON in `info`. */
const MAX_INFO_LENGTH = 4000;

export const BACKUPS: Answers<'backups' | 'backup' | 'backUp' | 'deleteBackup'> = {
  async backups({ sql, account }) {
    const backups = await sql`
      select key, info, at from backups where account = ${account.id} order by at desc`;
    return { backups: [...backups] };
  },

  async backup({ sql, account }, { key }) {
    const [backup] = await sql<{ body: Buffer }[]>`
      select body from backups where account = ${account.id} and key = ${key}`;
    if (!backup) throw new Refusal('noData');
    return { save: await unpackSave(backup.body) };
  },

  async backUp({ sql, account: { id, guest }, now }, { key, save }) {
    if (guest) throw new Refusal('savesNeedAccount');
    const info = recordOf(save['info']);
    if (JSON.stringify(info).length > MAX_INFO_LENGTH) throw new Refusal('body');
    const others = await sql`select from backups where account = ${id} and key <> ${key}`;
    if (others.length >= MAX_BACKUPS) throw new Refusal('tooManyBackups', { n: MAX_BACKUPS });
    const packed = await packSave(save);
    await sql`
      insert into backups (account, key, info, at, body)
      values (${id}, ${key}, ${sql.typed.json(info)}, ${now}, ${packed})
      on conflict (account, key) do update set info = excluded.info, at = excluded.at, body = excluded.body`;
    await checkStorage(sql, id, 'tooManySaves');
    return { at: now };
  },

  async deleteBackup({ sql, account }, { key }) {
    await sql`delete from backups where account = ${account.id} and key = ${key}`;
    return {};
  },
};
