/** A player without a game: an account, a character and a session, over a line that can be made to fail. */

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
import type { PeerLook } from '../../src/rules/online/looks';
import type { RequestName } from '../../src/rules/online/requests';
import { memoryStorage, type PageStorage } from '../../src/systems/pageStorage';
import type { Hosted, Place } from '../online/host';
import { fetchOver, socketOver } from './onlineLine';

/** What others see of a player who has no game. */
export const LOOK: PeerLook = {
  figure: 'fighterMan',
  beast: null,
  level: 3,
  race: 'Breton',
  career: 'Warrior',
  gender: 'male',
  face: 0,
  worn: [],
  doll: [],
  onMap: false,
};

/** A folder to throw away. The service's database may run as somebody else, who has to get in. */
export function passingFolder(): string {
  const folder = mkdtempSync(path.join(os.tmpdir(), 'corvel-online-'));
  chmodSync(folder, 0o711);
  return folder;
}

/** What goes wrong on the way. */
export interface Trouble {
  /** Requests arrive, and so many answers do not. */
  losesAnswers: number;
  /** Nothing arrives. */
  isDown: boolean;
}

export interface Player {
  readonly storage: PageStorage;
  readonly service: AccountClient;
  readonly trouble: Trouble;
  readonly character: string;
  readonly client: RareziSessionClient;
}

/** Throws when it is refused. */
export async function ask<N extends RequestName>(
  service: AccountClient,
  name: N,
  ...body: Asked<N>
): Promise<Granted<N>> {
  const answer = await service.ask(name, ...body);
  if (!answer.ok) throw new Error(`${name}: ${answer.code}`);
  return answer;
}

/** Asks in the name of the player's character; a refusal is an answer, too. */
export const asks = <N extends OwnRequest>(
  { service, character }: Pick<Player, 'service' | 'character'>,
  name: N,
  body = {} as OwnBody<N>,
): Promise<Answer<N>> => askAs(service, character, name, body);

function unsteady(send: typeof fetch, trouble: Trouble): typeof fetch {
  return async (...request) => {
    if (trouble.isDown) throw new Error('the line is down');
    const answer = await send(...request);
    if (trouble.losesAnswers === 0) return answer;
    trouble.losesAnswers--;
    throw new Error('the answer is lost');
  };
}

export async function newPlayer({ address, cert }: Place, name: string, from?: string): Promise<Player> {
  const storage = memoryStorage([[SERVICE_KEY, address]]);
  const trouble = { losesAnswers: 0, isDown: false };
  const service = new AccountClient(storage, unsteady(fetchOver(cert, from), trouble));
  await ask(service, 'guest');
  const character = textOf(recordOf((await ask(service, 'create', { name }))['character'])['id']);
  await ask(service, 'play', { id: character });
  const client = new RareziSessionClient({
    seat: () => {
      const { session } = service;
      return session && { relay: session.relay, token: session.token, character };
    },
    openSocket: socketOver(cert),
    retryMs: 20,
  });
  return { storage, service, trouble, character, client };
}

/** Lets the game that keeps its things in a folder know the service, and makes a character for it; answers its id. */
export async function settleAt(
  { invitation, cert }: Hosted,
  storageRoot: string,
  name: string,
): Promise<string> {
  const service = new AccountClient(createFileStorage(storageRoot), fetchOver(cert));
  service.setAddress(invitation);
  await ask(service, 'guest');
  return textOf(recordOf((await ask(service, 'create', { name }))['character'])['id']);
}
