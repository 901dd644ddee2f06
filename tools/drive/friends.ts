/** Several players with the real application, each with their own account at one service. */

import { readlinkSync } from 'node:fs';
import path from 'node:path';
import { createFileStorage } from '../../app/lib/fileStorage';
import { AccountClient } from '../../src/net/account/accountClient';
import { type Deal, readDeals } from '../../src/rules/online/trade';
import type { Hosted } from '../online/host';
import { entersAddress, signsIn } from './joining';
import { KeyPlayer } from './keyPlayer';
import { becomesAnybody, wakes } from './newCharacter';
import { fetchOver } from './onlineLine';
import { ask } from './onlinePlayer';

/** Timeout in seconds for the menu to appear, while other games run on the machine. */
const PATIENCE = 240;

export interface Known {
  readonly name: string;
  /** Number of the last save that the service has. */
  readonly seq: number;
  /** Trades since that save. */
  readonly deals: readonly Deal[];
}

export class Friends {
  readonly #players = new Map<number, KeyPlayer>();

  constructor(
    private readonly hosted: Hosted,
    /** Holds a storage folder for each player. */
    private readonly folder: string,
  ) {}

  storageOf(friend: number): string {
    return path.join(this.folder, `player${friend}`);
  }

  get players(): readonly KeyPlayer[] {
    return [...this.#players.values()];
  }

  /** Opens the game. The service's address is preset, unless `byHand` is set: then it is typed in the menu. */
  async opens(friend: number, byHand = false): Promise<KeyPlayer> {
    const storageRoot = this.storageOf(friend);
    const { invitation } = this.hosted;
    if (!byHand) new AccountClient(createFileStorage(storageRoot)).setAddress(invitation);
    const player = await KeyPlayer.start(
      { dataFolder: path.resolve('build/province'), storageRoot },
      PATIENCE,
    );
    this.#players.set(friend, player);
    if (byHand) await entersAddress(player, invitation);
    await player.playsBlindfold();
    return player;
  }

  /** Creates a new character and enters the shared world. */
  async joins(friend: number, byHand = false): Promise<KeyPlayer> {
    const player = await this.opens(friend, byHand);
    await signsIn(player);
    await player.choose('New online character');
    await becomesAnybody(player);
    await wakes(player, false);
    return player;
  }

  /** Kills a player's game, so that it neither saves nor says goodbye. */
  async kills(friend: number): Promise<void> {
    // The browser's lock file contains its process id.
    const lock = readlinkSync(path.join(this.storageOf(friend), 'Browser', 'SingletonLock'));
    process.kill(Number(lock.split('-').at(-1)), 'SIGKILL');
    await this.#players.get(friend)?.app.close();
  }

  /** Opens the game again and continues with the existing character. */
  async comesBack(friend: number): Promise<KeyPlayer> {
    const player = await this.opens(friend);
    const { name } = await this.known(friend);
    await player.fromMenu('Play together');
    await player.hears(name);
    await player.choose(name);
    await player.inWorld();
    return player;
  }

  /** What the service has stored about a player's character. */
  async known(friend: number): Promise<Known> {
    const service = new AccountClient(createFileStorage(this.storageOf(friend)), fetchOver(this.hosted.cert));
    const [first] = (await ask(service, 'characters'))['characters'] as { id: string; name: string }[];
    const { seq, deals } = await ask(service, 'play', { id: first?.id ?? '' });
    return { name: first?.name ?? '', seq: Number(seq), deals: readDeals(deals) };
  }

  async leave(): Promise<void> {
    for (const { app } of this.players) await app.close();
    this.#players.clear();
  }
}

/** Accepts an offer. Offers appear at the edge of the screen, and a key accepts them. */
export async function agrees(player: KeyPlayer, offer: string): Promise<void> {
  await player.reads('.offers', offer);
  await player.press('KeyY');
}
