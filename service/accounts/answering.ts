/** Handles requests: one transaction each, idempotent changes, rate limits. Also runs the background jobs. */

import { createCipheriv, createDecipheriv, createHash, randomBytes } from 'node:crypto';
import postgres from 'postgres';
import { recordOf, textOf, type UnknownRecord } from '../../src/core/loose';
import { readStrict } from '../../src/core/schema';
import { type Bucket, bucketOf, FULL_BUCKET } from '../../src/rules/online/buckets';
import { type RequestName, rowOf } from '../../src/rules/online/requests';
import { type Database, isUnavailable, type Query } from '../database/database';
import { ACCOUNTS } from './accounts';
import { BACKUPS } from './backups';
import { CHARACTERS } from './characters';
import { COMMISSIONS, endCommissions } from './commissions';
import { CHAPTERS } from './guilds/chapters';
import { CHARTERS, tendCharters } from './guilds/charters';
import { HOARD } from './guilds/hoard';
import { GUILDS } from './guilds/members';
import { crownChampions } from './guilds/tourney';
import { LETTERS } from './letters';
import { MARKET } from './market';
import { endAuctions, ORDERS } from './orders';
import { PARTIES } from './parties';
import { RENOWN } from './renown';
import { REPORTS } from './reports';
import { type Answers, type Caller, checkRight, Refusal, type Reply } from './requests';
import { digest } from './secrets';
import { crown, STAKES } from './stakes';
import { STARS } from './stars';
import { TRADES } from './trades';
import { YARDS } from './yards';

const ANSWERS: Answers<RequestName> = {
  ...ACCOUNTS,
  ...CHARACTERS,
  ...BACKUPS,
  ...TRADES,
  ...MARKET,
  ...ORDERS,
  ...COMMISSIONS,
  ...STAKES,
  ...RENOWN,
  ...STARS,
  ...PARTIES,
  ...LETTERS,
  ...REPORTS,
  ...YARDS,
  ...GUILDS,
  ...HOARD,
  ...CHARTERS,
  ...CHAPTERS,
};

/** Bytes of a body. The largest saves have a few megabytes. */
const LONGEST_SAVE = 8 * 1024 * 1024;
const LONGEST = 256 * 1024;
/** Milliseconds that an answer is stored for a repeated request. */
const KEPT = 10 * 60_000;
const JOBS_EVERY = 60_000;

async function deleteExpired(sql: Query, now: number): Promise<void> {
  await sql`delete from answers where at < ${now - KEPT}`;
  // Those that still wait were cancelled long ago: a side waits 20 seconds.
  await sql`delete from trades where at < ${now - KEPT}`;
  await sql`delete from relays where until < now() - interval '1 minute'`;
}

/** Every process runs these once a minute, each in its own transaction. */
const JOBS: Readonly<Record<string, (sql: Query, now: number) => Promise<unknown>>> = {
  endAuctions,
  endCommissions,
  // The title ends with its season, even if no further game is played.
  crown,
  tendCharters,
  crownChampions,
  deleteExpired,
};

/**
 * Limits for all requests of a device and of an address, behind which a whole school may be; for guessed passwords and
 * codes from an address; for new accounts from an address.
 */
const RULES = {
  device: bucketOf(60, 10),
  address: bucketOf(1500, 300),
  guess: bucketOf(10, 1 / 6),
  newcomer: bucketOf(40, 0.5),
} as const;

/** Refusals for violated constraints of the database. */
const BROKEN: Readonly<Partial<Record<string, string>>> = {
  username: 'handleTaken',
  character_origin: 'customsAlready',
  guild_name: 'guildNameTaken',
  guild_tag: 'guildTagTaken',
  guild_members_pkey: 'guildAlready',
  charter_of_guild: 'guildSeat',
};
/** Another transaction came first: a second try succeeds, or finds the stored answer. */
const TRY_AGAIN = ['40001', '40P01'];
const REPEATED = 'answers_pkey';

export const longestBody = (name: RequestName): number => (rowOf(name).holdsSave ? LONGEST_SAVE : LONGEST);

export class Answering {
  readonly #buckets = new Map<string, Bucket>();
  readonly #timer: ReturnType<typeof setInterval>;
  #isAway = false;

  constructor(
    private readonly database: Database,
    private readonly now: () => number,
  ) {
    this.#timer = setInterval(() => {
      const now = this.now();
      for (const [who, { at }] of this.#buckets) if (now - (at ?? 0) > KEPT) this.#buckets.delete(who);
      void this.#runJobs();
    }, JOBS_EVERY);
  }

  async #runJobs(): Promise<void> {
    for (const [name, job] of Object.entries(JOBS)) {
      try {
        await this.database.begin((sql) => job(sql, this.now()));
      } catch (error) {
        // The database is down: the next minute tries again.
        if (isUnavailable(error)) return;
        console.error(`[service] job ${name} failed:`, error);
      }
    }
  }

  /** Counts one more request; false if the limit is reached. */
  #take(rule: keyof typeof RULES, who: string): boolean {
    const key = `${rule} ${who}`;
    const { pass, bucket } = RULES[rule](this.#buckets.get(key) ?? FULL_BUCKET, this.now());
    this.#buckets.set(key, bucket);
    return pass;
  }

  /** Counts the request against all its limits, before its body is read. */
  takeTurn(name: RequestName, device: string, address: string): boolean {
    const { limit } = rowOf(name);
    if (!this.#take('address', address) || (limit && !this.#take(limit, address))) return false;
    return device === '' || this.#take('device', device);
  }

  /** Long bodies are read only from devices that are signed in. */
  async maySend(device: string, length: number): Promise<boolean> {
    if (length <= LONGEST) return true;
    const known = await this.database`select from devices where secret = ${device}`;
    return known.length > 0;
  }

  async answer(name: RequestName, sent: UnknownRecord, caller: Caller): Promise<Reply> {
    const row = rowOf(name);
    const body = readStrict(row.body, sent);
    if (body === undefined) return { ok: false, code: 'badEntry' };
    // `Answers` ties each answer to its row. TypeScript cannot follow a name that is known only now.
    const answerTo = ANSWERS[name] as (call: unknown, body: unknown) => Promise<UnknownRecord>;
    const rid = row.once ? textOf(sent['rid']) : '';
    const memory = rid === '' ? null : new Memory(`${caller.device} ${name} ${rid}`);
    for (let tries = 3; ; tries--) {
      try {
        const answer = await this.database.begin(async (sql): Promise<Reply> => {
          const before = await memory?.recall(sql);
          if (before) return before;
          const call = { ...caller, sql, now: this.now() };
          const found = await checkRight(call, row, recordOf(body));
          const reply: Reply = { ...(await answerTo({ ...call, ...found }, body)), ok: true };
          await memory?.keep(sql, reply, this.now());
          return reply;
        });
        this.#isAway = false;
        return answer;
      } catch (error) {
        if (error instanceof Refusal) return { ok: false, code: error.code, args: error.args };
        const { code = '', constraint_name: broken = '' } =
          error instanceof postgres.PostgresError ? error : {};
        if (tries > 1 && (TRY_AGAIN.includes(code) || broken === REPEATED)) continue;
        const refusal = BROKEN[broken];
        if (refusal !== undefined) return { ok: false, code: refusal };
        if (isUnavailable(error)) {
          if (!this.#isAway)
            console.error('[service] the database cannot be reached; players are asked to wait');
          this.#isAway = true;
          return { ok: false, code: 'maintenance' };
        }
        console.error(`[service] ${name} failed:`, error);
        return { ok: false, code: 'server' };
      }
    }
  }

  end(): void {
    clearInterval(this.#timer);
  }
}

/** The stored answer to one request. It may hold a secret, so it is encrypted with a key made from the request. */
class Memory {
  readonly #id: string;
  readonly #key: Buffer;

  constructor(request: string) {
    this.#id = digest(`id ${request}`);
    this.#key = createHash('sha256').update(`key ${request}`).digest();
  }

  async recall(sql: Query): Promise<Reply | null> {
    const [kept] = await sql<{ reply: Buffer }[]>`select reply from answers where request = ${this.#id}`;
    if (!kept) return null;
    const opened = createDecipheriv('aes-256-gcm', this.#key, kept.reply.subarray(0, 12));
    opened.setAuthTag(kept.reply.subarray(12, 28));
    const text = Buffer.concat([opened.update(kept.reply.subarray(28)), opened.final()]).toString('utf8');
    return JSON.parse(text) as Reply;
  }

  async keep(sql: Query, reply: UnknownRecord, now: number): Promise<void> {
    const salt = randomBytes(12);
    const closed = createCipheriv('aes-256-gcm', this.#key, salt);
    const body = Buffer.concat([closed.update(JSON.stringify(reply), 'utf8'), closed.final()]);
    const kept = Buffer.concat([salt, closed.getAuthTag(), body]);
    await sql`insert into answers (request, reply, at) values (${this.#id}, ${kept}, ${now})`;
  }
}
