/** A player without a game: account, character and session, over a connection that can be made to fail. */

import { chmodSync, mkdtempSync } from 'node:fs';
import os from 'node:os';
import path from 'node:path';
import { createFileStorage } from '../../app/lib/fileStorage';
import { recordOf, textOf } from '../../src/core/loose';
import { AccountClient, SERVICE_KEY } from '../../src/net/account/accountClient';
import {
  type Answer,
  type Asked,
  askAs,
  type Granted,
  type OwnBody,
  type OwnRequest,
} from '../../src/net/account/accountService';
import { RareziSessionClient } from '../../src/net/relay/sessionClient';
import type { OpenSocket } from '../../src/net/relay/socket';
import type { PeerLook } from '../../src/rules/online/looks';
import type { RequestName } from '../../src/rules/online/requests';
import { memoryStorage, type PageStorage } from '../../src/systems/pageStorage';
import type { Hosted, Place } from '../online/host';
import { fetchOver, socketOver } from './onlineLine';

/** Appearance of such players. */
export const LOOK: PeerLook = {
  figure: 'fighterMan',
  beast: null,
  isPale: false,
  level: 3,
  race: 'Breton',
  career: 'Warrior',
  gender: 'male',
  face: 0,
  worn: [],
  doll: [],
  onMap: false,
};

/** A temporary folder. It must be accessible to other users, because the database may run as one. */
export function temporaryFolder(): string {
  const folder = mkdtempSync(path.join(os.tmpdir(), 'corvel-online-'));
  chmodSync(folder, 0o711);
  return folder;
}

/** Simulated network failures. */
export interface Trouble {
  /** Number of replies to drop. Their requests still reach the service. */
  lostReplies: number;
  /** All requests fail. */
  isDown: boolean;
  /** Nothing can be stored on this device. */
  isDiskFull: boolean;
}

export interface Player {
  readonly storage: PageStorage;
  readonly service: AccountClient;
  readonly trouble: Trouble;
  readonly character: string;
  readonly client: RareziSessionClient;
}

/** Throws if the service refuses. */
export async function ask<N extends RequestName>(
  service: AccountClient,
  name: N,
  ...body: Asked<N>
): Promise<Granted<N>> {
  const answer = await service.ask(name, ...body);
  if (!answer.ok) throw new Error(`${name}: ${answer.code}`);
  return answer;
}

/** Sends a request for the player's character. Returns a refusal instead of throwing. */
export const askAsPlayer = <N extends OwnRequest>(
  { service, character }: Pick<Player, 'service' | 'character'>,
  name: N,
  body = {} as OwnBody<N>,
): Promise<Answer<N>> => askAs(service, character, name, body);

function withTrouble(send: typeof fetch, trouble: Trouble): typeof fetch {
  return async (...request) => {
    if (trouble.isDown) throw new Error('the line is down');
    const answer = await send(...request);
    if (trouble.lostReplies === 0) return answer;
    trouble.lostReplies--;
    throw new Error('the answer is lost');
  };
}

/** `line` stands between the session and the relay. The session then retries as slowly as in the game. */
export async function newPlayer(
  { address, cert }: Place,
  name: string,
  from?: string,
  line?: { readonly over: (open: OpenSocket) => OpenSocket },
): Promise<Player> {
  const trouble = { lostReplies: 0, isDown: false, isDiskFull: false };
  const memory = memoryStorage([[SERVICE_KEY, address]]);
  const storage: PageStorage = {
    ...memory,
    setItem(key, value) {
      if (trouble.isDiskFull) throw new Error('the disk is full');
      memory.setItem(key, value);
    },
  };
  const service = new AccountClient(storage, withTrouble(fetchOver(cert, from), trouble));
  await ask(service, 'guest');
  const character = textOf(recordOf((await ask(service, 'create', { name }))['character'])['id']);
  await ask(service, 'play', { id: character });
  const open = socketOver(cert, from);
  const client = new RareziSessionClient({
    seat: () => {
      const { session } = service;
      return session && { relay: session.relay, token: session.token, character };
    },
    ...(line ? { openSocket: line.over(open) } : { openSocket: open, retryMs: 20 }),
  });
  return { storage, service, trouble, character, client };
}

/**
 * Creates an account and a character for the game that stores its data in `storageRoot`. Returns the character's id.
 */
export async function registerCharacter(
  { invitation, cert }: Hosted,
  storageRoot: string,
  name: string,
): Promise<string> {
  const service = new AccountClient(createFileStorage(storageRoot), fetchOver(cert));
  service.setAddress(invitation);
  await ask(service, 'guest');
  return textOf(recordOf((await ask(service, 'create', { name }))['character'])['id']);
}
