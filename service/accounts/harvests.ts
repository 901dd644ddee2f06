/** What accounts gather: it proves the ground for precious ore, and counts for the limits of a day. */

import { worldDayAt } from '../../src/rules/online/worldTime';
import type { Query } from '../database/database';
import type { Answers } from './requests';

const WEEK_MS = 7 * 24 * 3_600_000;
/** Players who must have gathered on a ground, each with an account of a week at least. */
const DIGGERS = 3;
/** In a world with fewer such accounts all ground counts as proven, so that two friends find gold. */
const RULE_FROM_ACCOUNTS = 50;
/** Most places in an answer. */
const MAX_GROUNDS = 20_000;

/** The account's harvests of today, by profession, and `great` for those with a limit. */
async function harvestsToday(sql: Query, account: string, now: number) {
  const rows = await sql<{ kind: string; count: number }[]>`
    select kind, count from harvests where account = ${account} and day = ${worldDayAt(now)}`;
  return Object.fromEntries(rows.map(({ kind, count }) => [kind, count]));
}

export const HARVESTS: Answers<'ground' | 'harvest'> = {
  async ground({ sql, account, now }) {
    const old = await sql`
      select from accounts where registered_at <= ${now - WEEK_MS} limit ${RULE_FROM_ACCOUNTS}`;
    const isRuled = old.length === RULE_FROM_ACCOUNTS;
    const grounds = isRuled
      ? await sql<{ ground: number }[]>`select ground from proven_ground limit ${MAX_GROUNDS}`
      : null;
    return {
      proven: grounds?.map(({ ground }) => ground) ?? null,
      today: await harvestsToday(sql, account.id, now),
    };
  },

  async harvest({ sql, character: { account }, now }, { ground, profession, great }) {
    for (const kind of [profession, ...(great ? ['great'] : [])])
      await sql`
        insert into harvests (account, day, kind, count) values (${account}, ${worldDayAt(now)}, ${kind}, 1)
        on conflict (account, day, kind) do update set count = harvests.count + 1`;
    // Guests and new accounts prove nothing: anybody can have any number of them.
    await sql`
      insert into diggers (ground, account)
      select ${ground}, id from accounts where id = ${account} and registered_at <= ${now - WEEK_MS}
        and not exists (select from proven_ground where ground = ${ground})
      on conflict do nothing`;
    const diggers = await sql`select from diggers where ground = ${ground} limit ${DIGGERS}`;
    if (diggers.length === DIGGERS) {
      await sql`insert into proven_ground (ground) values (${ground}) on conflict do nothing`;
      await sql`delete from diggers where ground = ${ground}`;
    }
    return { today: await harvestsToday(sql, account, now) };
  },
};

export const deleteOldHarvests = (sql: Query, now: number): Promise<unknown> =>
  sql`delete from harvests where day < ${worldDayAt(now) - 1}`;
