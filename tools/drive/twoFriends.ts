/**
 * Two friends who play together with real games: Ann leads the party, and Ben joins it. Every step has a name, which is
 * printed as it begins, and a time limit.
 */

import path from 'node:path';
import { MINUTES_PER_DAY } from '../../src/core/clock';
import { SHARED_PACE, worldMinutesAt } from '../../src/rules/online/worldTime';
import { type Hosted, host } from '../online/host';
import { pause, until } from './app';
import { acceptOffer, Friends } from './friends';
import type { KeyPlayer } from './keyPlayer';

const MORNING_HOUR = 8;
const PASSWORD = 'together';
/** Seconds that a step may take on a busy machine. */
const STEP_TIMEOUT_S = 120;

/** What others have said, and the latest news. */
export const CHAT = `document.querySelector('.chat-log')?.textContent ?? ''`;

const clock = (ms: number): string => {
  const seconds = Math.floor(ms / 1000);
  return `${Math.floor(seconds / 60)}:${String(seconds % 60).padStart(2, '0')}`;
};

export class TwoFriends {
  readonly #begun = performance.now();
  #friends: Friends | null = null;
  #meetings = 0;
  #hasPulled = false;
  #players: readonly [KeyPlayer, KeyPlayer] | null = null;
  #names: readonly [string, string] = ['', ''];
  /** Players who have a username. */
  readonly #registered = new Set<KeyPlayer>();

  private constructor(
    private hosted: Hosted,
    private readonly folder: string,
    private readonly aheadMs: number,
  ) {}

  /** Hosts a world in which it is morning: at night gates are locked, and thieves attack beginners in the streets. */
  static async host(folder: string): Promise<TwoFriends> {
    const minutes = MORNING_HOUR * 60 - (worldMinutesAt(Date.now()) % MINUTES_PER_DAY);
    const aheadMs = Math.round((minutes * 60_000) / SHARED_PACE);
    return new TwoFriends(await host(folder, [], { aheadMs }), folder, aheadMs);
  }

  get ann(): KeyPlayer {
    return this.#players![0];
  }

  get ben(): KeyPlayer {
    return this.#players![1];
  }

  get annsName(): string {
    return this.#names[0];
  }

  get bensName(): string {
    return this.#names[1];
  }

  both<T>(deed: (player: KeyPlayer) => Promise<T>): Promise<readonly [T, T]> {
    return Promise.all([deed(this.ann), deed(this.ben)]);
  }

  /** Fails with the step's name, and with what both players see. */
  async step<T>(name: string, deed: () => Promise<T>, seconds = STEP_TIMEOUT_S): Promise<T> {
    console.log(`${clock(performance.now() - this.#begun)}  ${name}`);
    let timer: ReturnType<typeof setTimeout> | undefined;
    const timeout = new Promise<never>((_, reject) => {
      timer = setTimeout(() => reject(new Error(`It took more than ${seconds} s.`)), seconds * 1000);
    });
    try {
      return await Promise.race([deed(), timeout]);
    } catch (error) {
      const describe = async (player: KeyPlayer) =>
        `${await player.describe()} ${await player.read<string>(CHAT).catch(() => '')}`;
      const seen = (this.#players ?? []).map((player) => Promise.race([describe(player), pause(10_000)]));
      const report = [`${name}: ${(error as Error).message}`, ...(await Promise.all(seen))].join('\n');
      console.log(report);
      throw new Error(report, { cause: error });
    } finally {
      clearTimeout(timer);
    }
  }

  /** Both begin in the same cell, and form a party. Does nothing if they have. */
  async meet(): Promise<void> {
    if (this.#players) return;
    const friends = new Friends(this.hosted, path.join(this.folder, `meeting${this.#meetings++}`));
    this.#friends = friends;
    this.#players = await this.step('both begin', () => Promise.all([friends.join(1), friends.join(2)]), 240);
    const [{ name: annsName }, { name: bensName }] = await Promise.all([
      friends.characterOf(1),
      friends.characterOf(2),
    ]);
    this.#names = [annsName, bensName];
    await this.step('Ann invites Ben', async () => {
      await this.chooseFor('Invite to your party');
      await acceptOffer(this.ben, annsName);
      await this.both((player) => player.waitForTextIn('.party', bensName));
    });
  }

  /** Ann turns to Ben, and chooses a row of his card. */
  async chooseFor(row: string): Promise<void> {
    const { ann, bensName } = this;
    await ann.waitForObject('person', bensName);
    if (!(await ann.act('use', 'person', bensName))) throw new Error(`Ann cannot reach ${bensName}.`);
    await ann.waitForWindow(bensName);
    await ann.choose(row);
  }

  /** Opens the grating between the cell and the way out. */
  async pullLever(): Promise<void> {
    if (!(await this.ann.act('use', 'lever'))) throw new Error('Ann cannot reach the lever.');
    this.#hasPulled = true;
  }

  /** Ann writes a line into the chat. */
  async say(line: string): Promise<void> {
    await this.ann.press('Enter');
    await this.ann.type(line);
    await this.ann.press('Enter');
  }

  /** Both go out into the open. */
  async goOutside(): Promise<void> {
    await this.meet();
    if (!this.#hasPulled) await this.step('Ann pulls the lever', () => this.pullLever());
    await this.step('both go outside', () =>
      this.both(async (player) => {
        const { mode } = await player.look();
        if (mode === 'exterior') return;
        const isOut = await player.goThrough(mode === 'dungeon' ? 'Way out' : '', 'exterior');
        if (!isOut) throw new Error('There is no way out.');
      }),
    );
  }

  /** Ann sets out, and Ben comes along. */
  async travel(place: string, isThere: (player: KeyPlayer) => Promise<boolean>): Promise<void> {
    const { ann, ben } = this;
    await this.step(`both travel to ${place}`, async () => {
      const isFree = async () =>
        !(await this.both((player) => player.read('hands.isInBattle()'))).some(Boolean);
      await until('a fight to be over', async () => (await isFree()) || undefined, STEP_TIMEOUT_S);
      await ann.press('KeyV');
      await ann.waitForWindow('Travel Map');
      // The search field is above the list.
      await ann.press('ArrowUp');
      await ann.type(place);
      await ann.press('ArrowDown');
      await ann.press('Enter');
      await ann.choose('Set out');
      await acceptOffer(ben, `Travel to ${place}`);
      await until(
        'the end of the journey',
        async () =>
          (await this.both((player) => isThere(player).catch(() => false))).every(Boolean) || undefined,
        STEP_TIMEOUT_S,
      );
    });
  }

  /** Both are in the streets of this town. */
  async goToTown(town: string): Promise<void> {
    await this.goOutside();
    const isThere = async (player: KeyPlayer) => (await player.look()).place.includes(town);
    if ((await this.both(isThere)).every(Boolean)) return;
    await this.travel(town, isThere);
    // Once the gate is open, both can enter.
    await this.step(`both enter ${town}`, async () => {
      for (const player of [this.ann, this.ben]) await player.enterCity();
    });
  }

  /** A guest chooses a username while playing. */
  async register(player: KeyPlayer): Promise<void> {
    if (this.#registered.has(player)) return;
    await player.press('KeyJ');
    await player.choose('Guild');
    await player.waitForText('Add a username');
    await player.choose('Add a username');
    await player.waitForText('Repeat password');
    for (const text of [this.usernameOf(player), PASSWORD, PASSWORD]) {
      await player.type(text);
      await player.press('Tab');
    }
    await player.choose('I have read and agree to the Terms');
    await player.choose('I have read and agree to the Privacy');
    await player.choose('Add a username');
    await player.waitForText('I have written them down');
    await player.choose('I have written them down');
    await player.waitForWindow('Guild');
    await player.closeWindows();
    this.#registered.add(player);
  }

  /** Another one for each pair of players, as the service keeps the earlier ones. */
  usernameOf(player: KeyPlayer): string {
    return `${player === this.ann ? 'Rosemary' : 'Thymian'}${this.#meetings}`;
  }

  /** Ben's game is killed, so that it neither saves nor says goodbye. He comes back to the party. */
  async killBensGame(meanwhile: () => Promise<void>): Promise<void> {
    await this.#friends!.kill(2);
    await meanwhile();
    const ben = await this.#friends!.rejoin(2);
    if (this.#registered.delete(this.ben)) this.#registered.add(ben);
    this.#players = [this.ann, ben];
    await this.both((player) => player.waitForTextIn('.party', this.annsName));
  }

  /** Stops the service and starts it again at the same address, with more arguments. */
  async restartService(...args: readonly string[]): Promise<void> {
    const { port } = new URL(this.hosted.address);
    await this.hosted.stop();
    const { aheadMs } = this;
    this.hosted = await host(this.hosted.folder, ['--port', port, ...args], { aheadMs });
  }

  get errors(): readonly string[] {
    return (this.#friends?.players ?? []).flatMap(({ app }) => app.errors);
  }

  async closeGames(): Promise<void> {
    this.#players = null;
    this.#hasPulled = false;
    this.#registered.clear();
    await this.#friends?.closeAll();
  }

  async end(): Promise<void> {
    await this.closeGames();
    await this.hosted.stop();
  }
}
