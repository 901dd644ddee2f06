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
import { CHARACTERS, remove } from './characters';
import { COMMISSIONS, endCommissions } from './commissions';
import { ESCROW, returnPieces } from './escrow';
import { CHAPTERS } from './guilds/chapters';
import { CHARTERS, runCharters } from './guilds/charters';
import { HOARD } from './guilds/hoard';
import { GUILDS } from './guilds/members';
import { crownChampions } from './guilds/tourney';
import { deleteOldHarvests, HARVESTS } from './harvests';
import { LETTERS } from './letters';
import { MARKET } from './market';
import { endAuctions, ORDERS } from './orders';
import { PARTIES } from './parties';
import { RENOWN } from './renown';
import { REPORTS } from './reports';
import { type Answers, type Caller, checkRight, Refusal, type Reply } from './requests';
import { digest, nameKey } from './secrets';
import { STAKES, updateGrandmaster } from './stakes';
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
  ...ESCROW,
  ...COMMISSIONS,
  ...STAKES,
  ...RENOWN,
  ...STARS,
  ...PARTIES,
  ...LETTERS,
  ...REPORTS,
  ...YARDS,
  ...HARVESTS,
  ...GUILDS,
  ...HOARD,
  ...CHARTERS,
  ...CHAPTERS,
};

/** Bytes of a body. The largest saves have a few megabytes. */
const MAX_SAVE_BYTES = 8 * 1024 * 1024;
const MAX_BODY_BYTES = 256 * 1024;
/** Milliseconds that a reply is stored for a repeated request. */
const REPLY_TTL_MS = 10 * 60_000;
/** Milliseconds after which nobody settles a report any more. */
const REPORT_TTL_MS = 90 * 24 * 3_600_000;
const SAVE_PART_BYTES = 256 * 1024;
const JOBS_INTERVAL_MS = 60_000;
const DAY_MS = 24 * 3_600_000;
const DEVICE_TTL_MS = 90 * DAY_MS;
const MACHINE_TTL_MS = 365 * DAY_MS;
/** A guest who played less than these minutes, all characters together, is deleted after this time away. */
const [GUEST_TTL_MS, GUEST_MINUTES] = [30 * DAY_MS, 60];

/** Guests who never came back, and secrets of devices that are not used any more. */
async function deleteUnused(sql: Query, now: number): Promise<void> {
  // The last secret of an account stays: for a guest there is no other way in.
  await sql`
    delete from devices where seen_at < ${now - DEVICE_TTL_MS} and exists (
      select from devices newer where newer.account = devices.account and newer.seen_at > devices.seen_at)`;
  await sql`delete from machines where seen_at < ${now - MACHINE_TTL_MS}`;
  const guests = await sql<{ id: string }[]>`
    select id from accounts where guest and since < ${now - GUEST_TTL_MS}
      and not exists (select from devices where account = accounts.id and seen_at >= ${now - GUEST_TTL_MS})
      and (select coalesce(sum(minutes_played), 0) from characters where account = accounts.id) < ${GUEST_MINUTES}
    order by id limit 200 for update skip locked`;
  for (const { id } of guests) {
    const own = await sql<{ id: string }[]>`select id from characters where account = ${id} order by id`;
    for (const character of own) await remove({ sql }, character.id);
    await sql`delete from accounts where id = ${id}`;
  }
}

async function deleteExpired(sql: Query, now: number): Promise<void> {
  await sql`delete from answers where at < ${now - REPLY_TTL_MS}`;
  // A trade that still waits is long over: a side waits 20 seconds.
  await sql`delete from trades where at < ${now - REPLY_TTL_MS}`;
  await sql`delete from reports where at < ${now - REPORT_TTL_MS}`;
  await sql`delete from relays where until < now() - interval '1 minute'`;
}

/** Every process runs these once a minute, each in its own transaction. */
const JOBS: Readonly<Record<string, (sql: Query, now: number) => Promise<unknown>>> = {
  endAuctions,
  returnPieces,
  endCommissions,
  // The title ends with its season, even if no rated game is played afterwards.
  crown: updateGrandmaster,
  tendCharters: runCharters,
  crownChampions,
  deleteExpired,
  deleteOldHarvests,
  deleteUnused,
};

export async function runJobs(database: Database, now: number): Promise<void> {
  for (const [name, job] of Object.entries(JOBS)) {
    try {
      await database.begin((sql) => job(sql, now));
    } catch (error) {
      // The database is down: the next run tries again.
      if (isUnavailable(error)) return;
      console.error(`[service] job ${name} failed:`, error);
    }
  }
}

/**
 * Request limits: per device, per address (a whole school may share one), for passwords and codes guessed from one
 * address, for one account, or both, for new accounts, and for invitations.
 */
const RULES = {
  device: bucketOf(60, 10),
  address: bucketOf(1500, 300),
  guess: bucketOf(10, 1 / 6),
  accountHere: bucketOf(20, 1 / 6),
  account: bucketOf(100, 1 / 2),
  newcomer: bucketOf(40, 1 / 30),
  invite: bucketOf(60, 1 / 10),
  /** In parts of `SAVE_PART_BYTES`. */
  saves: bucketOf(120, 4),
  savesHere: bucketOf(480, 16),
} as const;

/** Refusal codes for violated constraints of the database. */
const CONSTRAINT_REFUSALS: Readonly<Partial<Record<string, string>>> = {
  username: 'handleTaken',
  character_origin: 'customsAlready',
  guild_name: 'guildNameTaken',
  guild_tag: 'guildTagTaken',
  guild_members_pkey: 'guildAlready',
  charter_of_guild: 'guildSeat',
};
/**
 * Serialization failure and deadlock: another transaction came first. A second try succeeds, or finds the
 * stored reply.
 */
const RETRY_CODES = ['40001', '40P01'];
const SAME_REQUEST = 'answers_pkey';

export const maxBodyBytes = (name: RequestName): number =>
  rowOf(name).holdsSave ? MAX_SAVE_BYTES : MAX_BODY_BYTES;

export class RequestHandler {
  readonly #buckets = new Map<string, Bucket>();
  readonly #timer: ReturnType<typeof setInterval>;
  #isDown = false;

  constructor(
    private readonly database: Database,
    private readonly now: () => number,
  ) {
    this.#timer = setInterval(() => {
      const now = this.now();
      for (const [who, { at }] of this.#buckets)
        if (now - (at ?? 0) > REPLY_TTL_MS) this.#buckets.delete(who);
      void runJobs(this.database, now);
    }, JOBS_INTERVAL_MS);
  }

  /** Counts one more request. Returns false if the limit is reached. */
  #take(rule: keyof typeof RULES, who: string): boolean {
    const key = `${rule} ${who}`;
    const { pass, bucket } = RULES[rule](this.#buckets.get(key) ?? FULL_BUCKET, this.now());
    this.#buckets.set(key, bucket);
    return pass;
  }

  /** Counts the request against all its limits, before its body is read. Returns false if one is reached. */
  countRequest(name: RequestName, device: string, address: string): boolean {
    const { limit, holdsSave } = rowOf(name);
    if (!this.#take('address', address) || (limit && !this.#take(limit, address))) return false;
    if (holdsSave && !(this.#take('savesHere', address) && this.#take('saves', device))) return false;
    return device === '' || this.#take('device', device);
  }

  /** Counts the size of a save that was just read. After a large one the next has to wait. */
  countSave(bytes: number, device: string, address: string): void {
    for (const key of [`saves ${device}`, `savesHere ${address}`]) {
      const { tokens, at } = this.#buckets.get(key) ?? FULL_BUCKET;
      this.#buckets.set(key, { tokens: tokens - Math.floor(bytes / SAVE_PART_BYTES), at });
    }
  }

  /** Only devices that are signed in may send long bodies, or packed ones, which may be long when unpacked. */
  async maySendBody(device: string, length: number, isPacked: boolean): Promise<boolean> {
    if (length <= MAX_BODY_BYTES && !isPacked) return true;
    const known = await this.database`select from devices where secret = ${device}`;
    return known.length > 0;
  }

  /**
   * Limits guesses for one account. Strangers must not keep its owner out: their guesses count for their own address, and
   * the limit for all together does not hold for a machine that was signed in before.
   */
  async #mayGuess(account: string, { address, machine }: Caller): Promise<boolean> {
    const key = nameKey(account);
    if (!this.#take('accountHere', `${address} ${key}`)) return false;
    if (this.#take('account', key)) return true;
    const known = await this.database`
      select from machines join accounts on id = account where key = ${key} and not guest and machine = ${machine}`;
    return known.length > 0;
  }

  async answer(name: RequestName, sent: UnknownRecord, from: Omit<Caller, 'machine'>): Promise<Reply> {
    const row = rowOf(name);
    const body = readStrict(row.body, sent);
    if (body === undefined) return { ok: false, code: 'badEntry' };
    const machine = textOf(sent['machine']);
    const caller: Caller = { ...from, machine: machine && digest(machine) };
    const { name: account } = recordOf(body);
    if (row.limit === 'guess' && typeof account === 'string' && !(await this.#mayGuess(account, caller)))
      return { ok: false, code: 'rate' };
    // `Answers` ties each handler to its row. TypeScript cannot follow a name that is known only at run time.
    const answerTo = ANSWERS[name] as (call: unknown, body: unknown) => Promise<UnknownRecord>;
    const rid = row.once ? textOf(sent['rid']) : '';
    const memory = rid === '' ? null : new StoredReply(`${caller.device} ${name} ${rid}`);
    for (let tries = 3; ; tries--) {
      try {
        const answer = await this.database.begin(async (sql): Promise<Reply> => {
          const before = await memory?.read(sql);
          if (before) return before;
          const call = { ...caller, sql, now: this.now() };
          const found = await checkRight(call, row, recordOf(body));
          const reply: Reply = { ...(await answerTo({ ...call, ...found }, body)), ok: true };
          await memory?.write(sql, reply, this.now());
          return reply;
        });
        this.#isDown = false;
        return answer;
      } catch (error) {
        if (error instanceof Refusal) return { ok: false, code: error.code, args: error.args };
        const { code = '', constraint_name: broken = '' } =
          error instanceof postgres.PostgresError ? error : {};
        if (tries > 1 && (RETRY_CODES.includes(code) || broken === SAME_REQUEST)) continue;
        const refusal = CONSTRAINT_REFUSALS[broken];
        if (refusal !== undefined) return { ok: false, code: refusal };
        if (isUnavailable(error)) {
          if (!this.#isDown)
            console.error('[service] the database cannot be reached; players are asked to wait');
          this.#isDown = true;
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

/**
 * The stored reply to one request. It may hold a secret, so it is encrypted with a key made from the request.
 */
class StoredReply {
  readonly #id: string;
  readonly #key: Buffer;

  constructor(request: string) {
    this.#id = digest(`id ${request}`);
    this.#key = createHash('sha256').update(`key ${request}`).digest();
  }

  async read(sql: Query): Promise<Reply | null> {
    const [kept] = await sql<{ reply: Buffer }[]>`select reply from answers where request = ${this.#id}`;
    if (!kept) return null;
    const opened = createDecipheriv('aes-256-gcm', this.#key, kept.reply.subarray(0, 12));
    opened.setAuthTag(kept.reply.subarray(12, 28));
    const text = Buffer.concat([opened.update(kept.reply.subarray(28)), opened.final()]).toString('utf8');
    return JSON.parse(text) as Reply;
  }

  async write(sql: Query, reply: UnknownRecord, now: number): Promise<void> {
    const salt = randomBytes(12);
    const closed = createCipheriv('aes-256-gcm', this.#key, salt);
    const body = Buffer.concat([closed.update(JSON.stringify(reply), 'utf8'), closed.final()]);
    const kept = Buffer.concat([salt, closed.getAuthTag(), body]);
    await sql`insert into answers (request, reply, at) values (${this.#id}, ${kept}, ${now})`;
  }
}
