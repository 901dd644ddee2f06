/** Several players with the real application, each with their own account at one service. */

import { readlinkSync } from 'node:fs';
import path from 'node:path';
import { createFileStorage } from '../../app/lib/fileStorage';
import { AccountClient } from '../../src/net/account/accountClient';
import { type Deal, readDeals } from '../../src/rules/online/trade';
import type { Hosted } from '../online/host';
import { enterAddress, signIn } from './joining';
import { KeyPlayer } from './keyPlayer';
import { createRandomCharacter, enterWorld } from './newCharacter';
import { fetchOver } from './onlineLine';
import { ask } from './onlinePlayer';

/** Timeout in seconds for the menu to appear, while other games run on the machine. */
const MENU_TIMEOUT_S = 240;

export interface CharacterState {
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
  async openGame(friend: number, byHand = false): Promise<KeyPlayer> {
    const storageRoot = this.storageOf(friend);
    const { invitation } = this.hosted;
    if (!byHand) new AccountClient(createFileStorage(storageRoot)).setAddress(invitation);
    const player = await KeyPlayer.start(
      { dataFolder: path.resolve('build/province'), storageRoot },
      MENU_TIMEOUT_S,
    );
    this.#players.set(friend, player);
    if (byHand) await enterAddress(player, invitation);
    await player.disableRendering();
    return player;
  }

  /** Creates a new character and enters the shared world. */
  async join(friend: number, byHand = false): Promise<KeyPlayer> {
    const player = await this.openGame(friend, byHand);
    await signIn(player);
    await player.choose('New online character');
    await createRandomCharacter(player);
    await enterWorld(player, false);
    return player;
  }

  /** Kills a player's game, so that it neither saves nor says goodbye. */
  async kill(friend: number): Promise<void> {
    // The browser's lock file contains its process id.
    const lock = readlinkSync(path.join(this.storageOf(friend), 'Browser', 'SingletonLock'));
    process.kill(Number(lock.split('-').at(-1)), 'SIGKILL');
    await this.#players.get(friend)?.app.close();
  }

  /** Opens the game again and continues with the existing character. */
  async rejoin(friend: number): Promise<KeyPlayer> {
    const player = await this.openGame(friend);
    const { name } = await this.characterOf(friend);
    await player.chooseFromMenu('Play together');
    await player.waitForText(name);
    await player.choose(name);
    await player.waitForWorld();
    return player;
  }

  /** What the service has stored about a player's character. */
  async characterOf(friend: number): Promise<CharacterState> {
    const service = new AccountClient(createFileStorage(this.storageOf(friend)), fetchOver(this.hosted.cert));
    const [first] = (await ask(service, 'characters'))['characters'] as { id: string; name: string }[];
    const { seq, deals } = await ask(service, 'play', { id: first?.id ?? '' });
    return { name: first?.name ?? '', seq: Number(seq), deals: readDeals(deals) };
  }

  async closeAll(): Promise<void> {
    for (const { app } of this.players) await app.close();
    this.#players.clear();
  }
}

/** Accepts an offer. Offers appear at the edge of the screen, and a key accepts them. */
export async function acceptOffer(player: KeyPlayer, offer: string): Promise<void> {
  await player.waitForTextIn('.offers', offer);
  await player.press('KeyY');
}
