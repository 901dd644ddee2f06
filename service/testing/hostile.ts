/** A client that sends all kinds of messages and requests: valid, damaged, oversized and at the wrong time. */

import { setTimeout as pause } from 'node:timers/promises';
import { gzipSync } from 'node:zlib';
import { WebSocket } from 'ws';
import { recordOf, textOf } from '../../src/core/loose';
import { pick, type RandomSource } from '../../src/core/random';
import { makeByName } from '../../src/rules/items/makeItem';
import { PROTOCOL } from '../../src/rules/online/frames';
import { FRAMES, type FrameKind } from '../../src/rules/online/messages';
import { REQUESTS, type RequestName, rowOf } from '../../src/rules/online/requests';
import { fetchOver } from '../../tools/drive/onlineLine';
import { LOOK } from '../../tools/drive/onlinePlayer';
import type { Place } from '../../tools/online/host';
import { HOSTILE, Samples, spoil } from './samples';

const KINDS = Object.keys(FRAMES) as FrameKind[];
const NAMES = Object.keys(REQUESTS) as RequestName[];
const SPREAD_M = 200;

/** The largest save that is read: 20 MB of items in a small request. */
const LARGEST = gzipSync(
  JSON.stringify({
    ...{ name: 'Pest', level: 1, origin: 'pest', rid: 'largest', protocol: PROTOCOL },
    save: { sections: { character: { items: Array(90_000).fill(makeByName('Dagger')) } } },
  }),
);

export interface Spite {
  readonly place: Place;
  readonly random: RandomSource;
  /** Ids of players whom the client may name. */
  readonly victims: readonly string[];
  readonly rooms: readonly string[];
  /** Network address. */
  readonly home?: string | undefined;
}

/** What all hostile clients together have sent and got back. */
export class Spoils {
  frames = 0;
  refusals = 0;
  connections = 0;
  /** Numbers of answers to requests, by their code. */
  readonly answers = new Map<string, number>();
}

export class Hostile {
  #token = '';
  #character = '';
  readonly #samples: Samples;
  readonly #send: typeof fetch;

  constructor(
    private readonly spite: Spite,
    private readonly spoils: Spoils,
  ) {
    const { place, random, victims, rooms, home } = spite;
    this.#samples = new Samples(random, [...victims, ...rooms]);
    this.#send = fetchOver(place.cert, home);
  }

  // --- Requests

  async #post(name: RequestName, text: string | Buffer, type = 'application/json'): Promise<object> {
    const response = await this.#send(`${this.spite.place.address}/account/${name}`, {
      method: 'POST',
      headers: { Authorization: `Bearer ${this.#token}`, 'Content-Type': type },
      body: text as BodyInit,
    });
    const answer = recordOf(await response.json());
    const code = answer['ok'] === true ? 'ok' : textOf(answer['code']);
    this.spoils.answers.set(code, (this.spoils.answers.get(code) ?? 0) + 1);
    return answer;
  }

  #ask(name: RequestName, body: object): Promise<object> {
    return this.#post(name, JSON.stringify({ ...body, rid: `${this.spite.random()}`, protocol: PROTOCOL }));
  }

  /** Becomes a new guest with a character. The service may refuse: then it goes on without one. */
  async #begin(): Promise<void> {
    const { session } = recordOf(await this.#ask('guest', {}));
    this.#token = textOf(recordOf(session)['token']);
    const { character } = recordOf(await this.#ask('create', { name: 'Pest' }));
    this.#character = textOf(recordOf(character)['id']);
    await this.#ask('play', { id: this.#character });
  }

  /** One random request. */
  async request(): Promise<void> {
    const { random, victims } = this.spite;
    if (this.#character === '' || random() < 0.005) await this.#begin();
    if (random() < 0.01) await this.#post('bring', LARGEST, 'application/gzip');
    const name = pick(random, NAMES);
    const { body: schema, holdsSave } = rowOf(name);
    const who = random() < 0.9 || victims.length === 0 ? this.#character : pick(random, victims);
    const body = { ...recordOf(this.#samples.valid(schema)), rid: `${random()}`, protocol: PROTOCOL };
    for (const field of ['character', 'id']) if (field in body) Object.assign(body, { [field]: who });
    const spoilt = random() < 0.3 ? spoil(body, random) : body;
    const text = JSON.stringify(spoilt).replace('"@"', pick(random, Object.values(HOSTILE)));
    if (random() < 0.05) await this.#post(name, text.slice(2));
    else if (holdsSave && random() < 0.7) await this.#post(name, gzipSync(text), 'application/gzip');
    else await this.#post(name, text);
  }

  // --- Frames

  #frame(kind = pick(this.spite.random, KINDS)): string {
    const { random, victims, rooms } = this.spite;
    if (random() < 0.01) return pick(random, ['', '[]', '7', '{{{', 'x'.repeat(500_000)]);
    let body = this.#samples.valid(FRAMES[kind].body);
    if (kind === 'join' && random() < 0.9) {
      const [token, character, room] = [this.#token, this.#character, pick(random, rooms)];
      body = { token, character, room, look: LOOK, halo: random() < 0.1 };
    }
    if (kind === 'pose' && random() < 0.9)
      body = { x: random() * SPREAD_M, y: 0, z: random() * SPREAD_M, a: 0, mv: 1 };
    const to = victims.length > 0 ? pick(random, victims) : 'nobody';
    const frame = { t: kind, to, protocol: PROTOCOL, data: body };
    const text = JSON.stringify(random() < 0.05 ? spoil(frame, random) : frame);
    return text.replace('"@"', pick(random, Object.values(HOSTILE)));
  }

  /** Connects and sends frames, `perSecond` on average, until the connection is closed or the time is over. */
  async connect(until: number, perSecond: number): Promise<void> {
    const { place, random, home } = this.spite;
    const { spoils } = this;
    const url = `${place.address.replace('https', 'wss')}/relay`;
    const socket = new WebSocket(url, { ca: place.cert, ...(home ? { localAddress: home } : {}) });
    socket.on('error', () => socket.terminate());
    socket.on('message', (data: Buffer) => {
      if (data.subarray(0, 12).toString() === '{"t":"error"') spoils.refusals++;
    });
    const isOpen = await new Promise<boolean>((resolve) => {
      socket.once('open', () => resolve(true)).once('close', () => resolve(false));
    });
    if (!isOpen) return;
    spoils.connections++;
    if (random() < 0.95) socket.send(this.#frame('join'));
    while (performance.now() < until && socket.readyState === socket.OPEN) {
      // Several at once, as fast as they go, and then none for a while.
      const burst = Math.ceil(random() * 10);
      await pause((burst / perSecond) * 1000 * 2 * random());
      for (let frame = 0; frame < burst && socket.readyState === socket.OPEN; frame++) {
        socket.send(this.#frame(), { binary: random() < 0.01 });
        spoils.frames++;
      }
    }
    socket.terminate();
  }

  /** Sends frames over one connection after the other, and requests beside. */
  async run(
    until: number,
    { frames, requests }: { readonly frames: number; readonly requests: number },
  ): Promise<void> {
    const { random } = this.spite;
    const hold = (work: Promise<void>) => work.catch(() => {});
    const ask = async () => {
      while (performance.now() < until) {
        await hold(this.request());
        await pause((2000 * random()) / requests);
      }
    };
    const talk = async () => {
      while (performance.now() < until) {
        await hold(this.connect(until, frames));
        await pause(1000 * random());
      }
    };
    await hold(this.#begin());
    await Promise.all([ask(), talk()]);
  }
}
