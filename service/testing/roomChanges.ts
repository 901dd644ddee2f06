/** Players who change rooms at random while their connections are bad. */

import { setTimeout as pause } from 'node:timers/promises';
import { pick, seededRandom } from '../../src/core/random';
import { BadLine } from '../../tools/drive/badLine';
import { LOOK, newPlayer, type Player } from '../../tools/drive/onlinePlayer';
import type { Place } from '../../tools/online/host';

/** Milliseconds in which client and relay must agree again once the connection is well. */
const RECOVERY_MS = 10_000;
const ROOMS = ['land.1', 'land.2', 'house.1.2', 'dungeon.7', 'dungeon.8'];

class Wanderer {
  constructor(
    readonly player: Player,
    private readonly line: BadLine,
    private readonly random: () => number,
    /** Owner of a private dungeon that the player may not enter. */
    private readonly stranger: string,
  ) {
    // As in the game: refused at a private dungeon, the player enters the public one.
    player.client.notice.on((kind) => {
      if (kind === 'closed') this.#enter('dungeon.7');
    });
  }

  #enter(room: string): void {
    const neighbours = room.startsWith('land') ? ['land.3'] : [];
    this.player.client.enter(room, LOOK, neighbours);
  }

  async wander(seconds: number): Promise<void> {
    const { random } = this;
    this.line.isBad = true;
    for (const end = performance.now() + seconds * 1000; performance.now() < end; ) {
      this.#enter(random() < 0.2 ? `own.${this.stranger}.7` : pick(random, ROOMS));
      await pause(random() < 0.5 ? 50 : random() * 4000);
    }
    this.line.isBad = false;
  }

  /** Returns an error, or null if the relay has the player in the room that the client names. */
  async fault(witness: Player): Promise<string | null> {
    const { client, character } = this.player;
    const { status, trouble, room } = client;
    if (status !== 'open') return `${room}: ${status} ${trouble ?? ''}`;
    witness.client.enter(room, LOOK);
    // On a busy machine the witness needs some time.
    for (const end = performance.now() + 15_000; performance.now() < end; ) {
      const isMet = witness.client.room === room && witness.client.status === 'open';
      if (isMet && witness.client.peers.has(character) && client.peers.has(witness.character)) return null;
      await pause(50);
    }
    return `${room}: the relay does not have the player there`;
  }
}

/** Resolves with the faults that were found: none, if all players are where their clients say. */
export async function changeRooms(
  place: Place,
  seed: number,
  {
    players,
    rounds,
    seconds,
  }: { readonly players: number; readonly rounds: number; readonly seconds: number },
  home: (number: number) => string | undefined = () => undefined,
): Promise<readonly string[]> {
  const witness = await newPlayer(place, 'Witness', home(players));
  const wanderers = await Promise.all(
    Array.from({ length: players }, async (_, number) => {
      const random = seededRandom(seed + number);
      const line = new BadLine(random);
      const player = await newPlayer(place, `Wanderer${number}`, home(number), line);
      return new Wanderer(player, line, random, witness.character);
    }),
  );
  const faults: string[] = [];
  for (let round = 0; round < rounds; round++) {
    await Promise.all(wanderers.map((one) => one.wander(seconds)));
    await pause(RECOVERY_MS);
    for (const [number, one] of wanderers.entries()) {
      const fault = await one.fault(witness);
      if (fault) faults.push(`seed ${seed + number}, round ${round}: ${fault}`);
    }
  }
  for (const { client } of [witness, ...wanderers.map(({ player }) => player)]) client.leave();
  return faults;
}
