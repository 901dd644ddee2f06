/**
 * Many hostile connections beside a few honest players: the service runs on, and the honest ones lose nothing. CORVEL_MINUTES
 * makes it longer.
 */

import { readFileSync, rmSync } from 'node:fs';
import path from 'node:path';
import { setTimeout as pause } from 'node:timers/promises';
import { afterAll, beforeAll, expect, test, vi } from 'vitest';
import { recordOf } from '../src/core/loose';
import { seededRandom } from '../src/core/random';
import { makeByName } from '../src/rules/items/makeItem';
import { readPoseRow } from '../src/rules/online/frames';
import { ask, LOOK, newPlayer, type Player, temporaryFolder } from '../tools/drive/onlinePlayer';
import { type Hosted, host } from '../tools/online/host';
import { connectTo, type Database } from './database/database';
import { type OwnPostgres, startOwnPostgres } from './database/ownPostgres';
import { Hostile, Spoils } from './testing/hostile';

/**
 * The file starts one service process, with a Postgres of its own unless CORVEL_DATABASE names
 * one, and loads it for MINUTES. Walkers live in pairs of friends and keep their delays, counts
 * and faults in their own fields; the hostile connections add theirs to one shared Spoils, and
 * newcomers enter one after another. The walkers' database rows are read before the load and again
 * after it. When all loops have ended, the figures are printed and then asserted.
 */
const MINUTES = Number(process.env['CORVEL_MINUTES'] ?? 0.4);
/**
 * The default of 0.4 minutes is 24 seconds, and exactly 1 still counts as short: more than a
 * minute is needed for the 200 connections.
 */
const IS_LONG = MINUTES > 1;
/** Hostile connections, their network addresses, and honest players. */
const [HOSTILE, ADDRESSES, HONEST] = [IS_LONG ? 200 : 60, 8, 8];
/**
 * Newcomers take these in turn, and the hostile connections get the same list. The walkers are in
 * the first, land.1.
 */
const ROOMS = ['land.1', 'land.2', 'dungeon.7', 'house.1.2'];
/** Most milliseconds until others see a pose, in 99 of 100 cases. */
const MAX_POSE_MS = 150;
/** The same on a busy machine, and by how much timers are late on a quiet one. */
const [MAX_BUSY_POSE_MS, MAX_LATE_MS] = [5000, 15];
/** Most milliseconds until a new player is in a room, on a busy machine. */
const MAX_JOIN_MS = 30_000;

const folder = temporaryFolder();
/**
 * Filled through `onError` while the service runs; the test demands that it is still empty at the
 * end.
 */
const errors: string[] = [];
let own: OwnPostgres | null = null;
let hosted: Hosted;
let sql: Database;
beforeAll(async () => {
  // Stays null when a database is named, so that `afterAll` stops no server but the one started
  // here.
  if (!process.env['CORVEL_DATABASE']) own = await startOwnPostgres(path.join(folder, 'database'));
  const database = process.env['CORVEL_DATABASE'] ?? own?.url ?? '';
  hosted = await host(folder, ['--database', database], { onError: (text) => errors.push(text) });
  sql = connectTo(database, 1);
});
// The order matters: this file's connection and the service let go of the database before it
// stops, and its data lies in the folder that is deleted last.
afterAll(async () => {
  await sql.end();
  await hosted.stop();
  await own?.stop();
  rmSync(folder, { recursive: true, force: true });
});

/**
 * Sorts a copy and takes the value at floor(count * hundredth / 100). For 200 values and 99 that
 * is index 198, the second greatest; for up to 100 values it is the greatest. An empty list gives
 * 0.
 */
const percentile = (values: readonly number[], hundredth: number): number =>
  [...values].sort((one, other) => one - other)[Math.floor((values.length * hundredth) / 100)] ?? 0;

/** Megabytes that the service uses. Linux only. */
function memoryOf({ process: { pid } }: Hosted): number {
  try {
    // The system states the figure in kB, hence the division. Where /proc does not exist, reading
    // throws and the result is 0. The figure is printed and not asserted.
    return Number(/VmRSS:\s+(\d+)/.exec(readFileSync(`/proc/${pid}/status`, 'utf8'))?.[1]) / 1024;
  } catch {
    return 0;
  }
}

/** An honest player who walks beside a friend, talks and asks the service. */
class Walker {
  /**
   * Milliseconds from the `ts` of a friend's pose until its frame arrived here.
   */
  readonly poseDelays: number[] = [];
  readonly requestDelays: number[] = [];
  readonly faults: string[] = [];
  /**
   * Counts chat lines from the friend alone. The sum over all walkers must equal the sum of
   * `said`.
   */
  heard = 0;
  said = 0;
  player!: Player;
  #friend = '';
  /**
   * The latest `ts` counted so far. It only grows, and 0 means that no pose of the friend has come
   * yet.
   */
  #seenAt = 0;
  longestGap = 0;

  /**
   * Must end before `live`, which needs `player`. It wraps the connection's listeners to see each
   * text before the client does, then stores gold and an item, so that the later comparison of
   * rows has something to lose.
   */
  async begin(number: number): Promise<void> {
    this.player = await newPlayer(hosted, `Walker${number}`, `127.0.3.${number + 1}`, {
      over: (open) => (url, ears) =>
        open(url, {
          opened: () => ears.opened(),
          failed: () => ears.failed(),
          closed: () => ears.closed(),
          received: (text) => {
            // The check of the prefix saves parsing other frames twice. Timing comes before the
            // client handles the frame, so that its own work does not count as delay.
            if (text.startsWith('{"t":"poses"')) this.#time(text);
            ears.received(text);
          },
        }),
    });
    const { service, character: id } = this.player;
    const save = { info: {}, sections: { character: { gold: 300, items: [makeByName('Dagger')] } } };
    await ask(service, 'save', { id, seq: 0, save });
  }

  /** Only poses that are new: those of players who stand still are sent again. */
  #time(text: string): void {
    const { rows } = recordOf(JSON.parse(text));
    if (!Array.isArray(rows)) return;
    const pose = rows.map(readPoseRow).find((row) => row?.id === this.#friend)?.pose;
    const sentAt = pose?.ts ?? 0;
    // With `ts` 1000, 1000 and 1050, the second is skipped and the third makes a gap of 50. The
    // first pose sets no gap, as there is nothing to measure from.
    if (sentAt <= this.#seenAt) return;
    if (this.#seenAt > 0) this.longestGap = Math.max(this.longestGap, sentAt - this.#seenAt);
    this.#seenAt = sentAt;
    // Works because both friends live in this process and so share one `performance.now()` clock.
    this.poseDelays.push(performance.now() - sentAt);
  }

  async live(friend: Player, until: number, place: number): Promise<void> {
    const { client, service, character } = this.player;
    this.#friend = friend.character;
    client.enter('land.1', LOOK);
    // The listener for faults is added after this, so that the states passed through while joining
    // are not taken for faults.
    await vi.waitFor(() => expect(client.status).toBe('open'), 10_000);
    client.changed.on(() => {
      // Once `until` has passed, a closing connection is expected and not noted.
      if (performance.now() < until && client.status !== 'open')
        this.faults.push(`${client.status} ${client.trouble}`);
    });
    client.line.on(({ from }) => {
      if (from === friend.character) this.heard++;
    });
    let step = 0;
    // Fifty moves a second on a circle of radius 1, one round in about 2.5 seconds, so that each
    // pose differs from the last. Pairs 0 to 3 circle around x = 50, 55, 60 and 65.
    const walk = setInterval(() => {
      client.move({
        x: 50 + place * 5 + Math.sin(step++ / 20),
        y: 0,
        z: 50 + Math.cos(step / 20),
        a: 0,
        mv: 1,
      });
    }, 20);
    // Gives the friend time to come in as well: a line sent before that would count in `said` but
    // not in `heard`.
    await pause(2500);
    // The last line goes out at least two seconds before `until`, and the pause after it leaves
    // time for it to arrive.
    while (performance.now() < until - 2000) {
      if (client.sendChat(`line ${this.said}`)) this.said++;
      const asked = performance.now();
      const answer = await service.ask('market', { character, region: 'here', view: 'goods' });
      this.requestDelays.push(performance.now() - asked);
      if (!answer.ok) this.faults.push(`market: ${answer.code}`);
      await pause(2000);
    }
    clearInterval(walk);
  }
}

test(
  'hostile clients of all kinds neither stop the service nor disturb honest players',
  async () => {
    // Printed with the figures, so that a run can be started again with the same seed. The hostile
    // connections draw from one generator as they happen to run, so the course may still differ.
    const seed = Number(process.env['CORVEL_SEED'] ?? Date.now() % 1e6);
    const random = seededRandom(seed);
    const walkers = Array.from({ length: HONEST }, () => new Walker());
    await Promise.all(walkers.map((walker, number) => walker.begin(number)));
    const victims = walkers.map(({ player }) => player.character);
    const before = memoryOf(hosted);
    // Run once before and once after the load. The fixed order by id makes the two lists
    // comparable.
    const owned = () => sql`
      select id, account, name, level, gold, silver, goods, seq,
        (select count(*) from deals where character = characters.id) as deals,
        (select party from party_members where character = characters.id) as party
      from characters where id = any(${victims}) order by id`;
    const ownedBefore = [...(await owned())];

    const until = performance.now() + MINUTES * 60_000;
    const late: number[] = [];
    let due = performance.now() + 50;
    const timer = setInterval(() => {
      late.push(Math.max(0, performance.now() - due));
      // Set anew from the present at each tick, so that one late tick does not add to the next: a
      // tick after 62 ms counts as 12 late.
      due = performance.now() + 50;
    }, 50);
    const spoils = new Spoils();
    const hostile = Array.from({ length: HOSTILE }, async (_, number) => {
      const home = process.platform === 'darwin' ? undefined : `127.0.4.${1 + (number % ADDRESSES)}`;
      await pause(number * 20);
      const spite = { place: hosted, random, victims, rooms: ROOMS, home };
      await new Hostile(spite, spoils).run(until, { frames: 8, requests: 1 });
    });
    // `place ^ 1` pairs 0 with 1, 2 with 3 and so on, which needs an even HONEST. `place >> 1` is
    // the number of the pair, so both friends circle the same spot.
    const honest = walkers.map((walker, place) => walker.live(walkers[place ^ 1]!.player, until, place >> 1));
    const [joins, refused]: [number[], string[]] = [[], []];
    // New players come into the places that hostile ones may host.
    const newcomers = (async () => {
      for (let number = 0; performance.now() < until - 5000; number++) {
        const { client } = await newPlayer(hosted, `New${number}`, `127.0.8.${1 + (number % 250)}`);
        const begun = performance.now();
        client.enter(ROOMS[number % ROOMS.length]!, LOOK);
        // A newcomer who does not get in within MAX_JOIN_MS still counts in `joins`, and is also
        // noted in `refused`, which fails the test.
        while (client.status !== 'open' && performance.now() < begun + MAX_JOIN_MS) await pause(10);
        joins.push(performance.now() - begun);
        if (client.status !== 'open') refused.push(`newcomer ${number}: ${client.status} ${client.trouble}`);
        client.leave();
        await pause(3000);
      }
    })();
    await Promise.all([...hostile, ...honest, newcomers]);
    clearInterval(timer);

    const poses = walkers.flatMap(({ poseDelays }) => poseDelays);
    const requests = walkers.flatMap(({ requestDelays }) => requestDelays);
    const [said, heard] = [
      walkers.reduce((sum, one) => sum + one.said, 0),
      walkers.reduce((sum, one) => sum + one.heard, 0),
    ];
    const faults = [...walkers.flatMap((walker) => walker.faults), ...refused];
    const figures = {
      seed,
      minutes: MINUTES,
      connections: spoils.connections,
      frames: spoils.frames,
      refusals: spoils.refusals,
      answers: Object.fromEntries([...spoils.answers].sort(([, one], [, other]) => other - one)),
      poseMs: [50, 99].map((part) => Math.round(percentile(poses, part))),
      longestGapMs: Math.round(Math.max(...walkers.map(({ longestGap }) => longestGap))),
      joinMs: [50, 99].map((part) => Math.round(percentile(joins, part))),
      requestMs: [50, 99].map((part) => Math.round(percentile(requests, part))),
      timerLateMs: Math.round(percentile(late, 99)),
      memoryMb: [before, memoryOf(hosted)].map(Math.round),
      said,
      heard,
      faults,
      errors,
    };
    // Printed before the first assertion, so that a failed run shows its figures too.
    console.log(figures);
    for (const { player } of walkers) player.client.leave();
    expect(errors).toEqual([]);
    // Null as long as the process has not exited.
    expect(hosted.process.exitCode).toBeNull();
    expect(faults).toEqual([]);
    expect([...(await owned())]).toEqual(ownedBefore);
    expect(heard).toBe(said);
    expect(walkers.map(({ player }) => player.client.stats.threw)).toEqual(walkers.map(() => 0));
    expect(spoils.answers.has('server')).toBe(false);
    // On a busy machine, which also delays this test's timers, the figure says little about the service.
    const isQuiet = figures.timerLateMs < MAX_LATE_MS;
    expect(figures.poseMs[1]).toBeLessThan(isQuiet ? MAX_POSE_MS : MAX_BUSY_POSE_MS);
    // After all that, an ordinary request must still be answered.
    await ask(walkers[0]!.player.service, 'characters');
  },
  MINUTES * 60_000 + 120_000,
);
