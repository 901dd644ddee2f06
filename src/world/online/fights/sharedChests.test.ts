/*
 * Several games run in one process, each with its own `SharedChests`, chest and player, joined by
 * a small relay that delivers messages at once. Tests act through `use`, `take` and `enter`, then
 * call `pass` so that changes are found, sent and settled. They then compare what lies in the
 * chests with what the players carry. Nothing is shared between games except messages and the
 * stored state, so equal contents prove that the news arrived.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { Emitter } from '../../../core/emitter';
import { readStrict } from '../../../core/schema';
import type { RareziSessionClient } from '../../../net/relay/sessionClient';
import { makeByName } from '../../../rules/items/makeItem';
import { addItemToList, countOf } from '../../../rules/items/stacks';
import { type MessageKind, messageOf } from '../../../rules/online/messages';
import { testCharacter } from '../../../rules/testCharacter';
import type { ItemPile } from '../../../scenes/foes/itemPiles';
import type { Fights } from '../../fights/fights';
import { testWorld } from '../../testWorld';
import { SharedChests } from './sharedChests';
import type { SharedFights } from './sharedFights';
import { StoredPlace } from './storedPlace';

/**
 * The mock below is moved above the imports, so the object that it reads must be hoisted too.
 */
const windows = vi.hoisted(() => ({ open: false }));
vi.mock('../../../ui/parts/windowStack', () => ({ anyWindowOpen: () => windows.open }));

// Only `performance` is faked, as the timeouts of the chests are measured with it. `Date` stays
// real and just goes into the ids of changes.
beforeEach(() => void vi.useFakeTimers({ toFake: ['performance'] }));
afterEach(() => void vi.useRealTimers());

interface Game {
  readonly id: string;
  readonly chests: SharedChests;
  readonly chest: ItemPile;
  readonly items: ReturnType<typeof testCharacter>['items'];
  /** Whether the chest's window is open. */
  isOpen: boolean;
  use(): void;
  /** The chest is put there again with new contents, as for a player who comes to a camp. */
  lay(name: string): void;
  /** Comes into the place, or is moved within it. Its chests are there once the result is called. */
  enter(contents: readonly string[], isMoved?: boolean): () => Promise<void>;
  take(count?: number): void;
  receive(kind: MessageKind, from: string, body: unknown): void;
  leaves(id: string): void;
  setConnected(isConnected: boolean): void;
  update(): void;
}

/** Players in one place. The first is the host; all have the same chest. `lost` names messages that do not arrive. */
function place(names: readonly string[], contents: readonly string[]) {
  // Insertion order decides who is host: the first key is, and removing it makes the next player
  // host.
  const games = new Map<string, Game>();
  const lost = new Set<MessageKind>();
  /** The state of the place at the relay. */
  let stored: unknown = null;
  for (const id of names) {
    const takers = new Map<MessageKind, (from: string, body: never) => void>();
    // Each game builds its own items under the same key, so taking from one chest changes no other
    // chest directly.
    const chest = { key: 'chest', owner: 'chests', items: contents.map(makeByName), position: [0, 0, 0] };
    const player = testCharacter({ items: [] });
    // All players stand where the chest is, so distance never ends a lock here.
    const peers = new Map(
      names.filter((name) => name !== id).map((name) => [name, { id: name, name, feet: [0, 0, 0] }]),
    );
    const peerLeft = new Emitter<[{ id: string }]>();
    const client = {
      id,
      room: 'dungeon',
      status: 'open',
      peers,
      peerLeft,
      peerCame: new Emitter(),
      isHost: () => client.status === 'open' && id === [...games.keys()][0],
      kept: null as unknown,
      // The round trip through JSON leaves a copy that later changes to the items cannot reach.
      storePlace: (state: unknown) => {
        stored = JSON.parse(JSON.stringify(state));
      },
      on: (kind: MessageKind, take: (from: string, body: never) => void) => {
        takers.set(kind, take);
        return () => {};
      },
      send: (kind: MessageKind, body: unknown, to?: string) => {
        if (client.status !== 'open') return false;
        // A lost message still counts as sent, so the sender can notice the loss only by the
        // missing answer.
        if (lost.has(kind)) return true;
        const [host] = games.keys();
        // Without a named receiver, these three kinds go to the host alone and other kinds go to
        // all others. When Ben sends `chestOpened`, only Ann gets it, and her answer arrives
        // before his `send` returns.
        const isToHost = ['chestOpened', 'chestChanged', 'chestClosed'].includes(kind);
        for (const [other, game] of games)
          if (other !== id && (to ?? (isToHost ? host : other)) === other)
            game.receive(kind, id, JSON.parse(JSON.stringify(body)));
        return true;
      },
    };
    const world = testWorld({
      player,
      clock: { worldMinutes: 0 },
      controller: {
        ...{ mode: 'dungeon', scene: {} },
        ...{ left: new Emitter(), leaving: new Emitter(), entered: new Emitter() },
      },
    });
    const piles = { all: [chest], refresh: () => {} };
    const fights = {
      stage: { piles },
      peopled: Promise.resolve(),
      openPile: () => {
        game.isOpen = true;
      },
    } as unknown as Fights;
    const chests = new SharedChests(
      world,
      fights,
      client as unknown as RareziSessionClient,
      ({ key }) => key,
    );
    const foes = { kept: { foes: [], moved: [] }, restore: () => true } as unknown as SharedFights;
    const storedPlace = new StoredPlace(world, client as unknown as RareziSessionClient, foes, chests);
    const game: Game = {
      id,
      chest: chest as unknown as ItemPile,
      items: player.items,
      isOpen: false,
      chests,
      // A guest is told to wait, yet the host's answer may already have opened the window during
      // this call. `||=` keeps that result.
      use: () => {
        const waits = world.loot.guarded.first(game.chest, () => {});
        game.isOpen ||= waits === null;
      },
      lay: (name) => {
        game.chest.items.splice(0, Number.POSITIVE_INFINITY, makeByName(name));
        world.events.laid.emit(game.chest);
      },
      // The order matters: the new promise and the empty list must be in place before `entered` is
      // emitted, because its listeners read them at once. Only a player who really arrives gets
      // the stored state; one who is moved keeps what `kept` held before.
      enter: (contents, isMoved = false) => {
        let load = () => {};
        const peopled = new Promise<void>((resolve) => {
          load = resolve;
        });
        Object.assign(fights, { peopled });
        piles.all = [];
        Object.assign(world.controller, { scene: {} });
        if (!isMoved) client.kept = stored;
        world.controller.entered.emit({} as never);
        // The chest is filled and listed before the promise resolves, so that waiting code finds
        // it. That code was registered first and has run when the test's own `await` continues.
        return () => {
          chest.items.splice(0, Number.POSITIVE_INFINITY, ...contents.map(makeByName));
          piles.all = [chest];
          load();
          return peopled;
        };
      },
      // Takes from the front. Equal items may merge into one stack, so tests add up `countOf`
      // instead of counting entries.
      take: (count = Number.POSITIVE_INFINITY) => {
        for (const item of game.chest.items.splice(0, count)) addItemToList(game.items, item);
      },
      receive: (kind, from, body) => {
        // A body that breaks the message's schema makes the test fail instead of being dropped
        // quietly.
        const valid = readStrict(messageOf(kind).body, body);
        if (valid === undefined) throw new Error(`${kind} is not valid`);
        takers.get(kind)?.(from, valid as never);
      },
      leaves: (other) => {
        peers.delete(other);
        peerLeft.emit({ id: other });
      },
      setConnected: (isConnected) => {
        client.status = isConnected ? 'open' : 'reconnecting';
      },
      update: () => {
        chests.update();
        storedPlace.update();
      },
    };
    games.set(id, game);
  }
  // Steps of 200 ms are longer than the 150 ms between checks, so each step looks for changes;
  // `pass(1)` makes five. The window flag is shared by all games and must be set anew before each
  // update.
  const pass = (seconds: number) => {
    for (let passed = 0; passed < seconds; passed += 0.2) {
      vi.advanceTimersByTime(200);
      for (const game of games.values()) {
        windows.open = game.isOpen;
        game.update();
      }
    }
  };
  const quits = (id: string) => {
    // Removed first, so that the next player is already host when the others hear of it.
    games.delete(id);
    for (const game of games.values()) game.leaves(id);
  };
  return { players: [...games.values()] as [Game, Game, Game], pass, quits, lost };
}

test('what a player took is gone for the others, though the chest was never closed', () => {
  const { players, pass, quits } = place(['ann', 'ben', 'cid'], ['Diamond', 'Dagger']);
  const [ann, ben, cid] = players;
  ben.use();
  ben.take(1);
  pass(120);
  cid.use();
  ann.use();
  expect([ben.isOpen, cid.isOpen, ann.isOpen]).toEqual([true, false, false]);
  quits('ben');
  cid.use();
  // Ben's lock went with him, but the Diamond he took stays gone: Cid gets the host's contents.
  expect([cid.isOpen, cid.chest.items.map(({ name }) => name)]).toEqual([true, ['Iron Dagger']]);
  expect(ann.chest.items).toHaveLength(1);
});

test('all that is taken from a full chest reaches the host, also if messages are lost for long', () => {
  const { players, pass, lost } = place(['ann', 'ben'], Array(40).fill('Dagger'));
  const [ann, ben] = players;
  ben.use();
  lost.add('chestChanged');
  ben.take();
  // The change is sent again about every 1.6 seconds, and each time it is lost. Ann's chest
  // therefore still holds all 40.
  pass(30);
  expect(ann.chest.items).toHaveLength(40);
  lost.clear();
  pass(10);
  expect([ann.chest.items.length, ben.items.reduce((sum, item) => sum + countOf(item), 0)]).toEqual([0, 40]);
});

test('nothing is there twice if a new host opens the chest that another player has open', () => {
  const { players, pass, quits } = place(['ann', 'ben', 'cid'], ['Diamond', 'Dagger', 'Ruby']);
  const [, ben, cid] = players;
  cid.use();
  quits('ann');
  // The lock was known only to Ann, so Ben as the new host can open the chest although Cid has it
  // open.
  ben.use();
  expect([ben.isOpen, cid.isOpen]).toEqual([true, true]);
  cid.take(1);
  pass(1);
  ben.take();
  pass(3);
  // Cid's window still shows the Dagger and the Ruby that Ben has taken, as a host tells others
  // only on closing. Cid's claims on them are refused and both items are removed again, which
  // leaves him the Diamond.
  cid.take();
  pass(3);
  expect([ben, cid].map(({ items }) => items.map(({ name }) => name))).toEqual([
    ['Iron Dagger', 'Ruby'],
    ['Diamond'],
  ]);
});

test('a chest that a friend has emptied is empty for a player who comes later, also for the host', () => {
  const { players, pass } = place(['ann', 'ben', 'cid'], ['Diamond']);
  const [ann, ben, cid] = players;
  ben.use();
  ben.take();
  pass(3);
  // Ben never closed the chest. Cid knows that it is empty from the host's `chestSettled`, which
  // goes to everyone, and the known empty list replaces the new Ruby.
  for (const late of [ann, cid]) late.lay('Ruby');
  expect([ann.chest.items, cid.chest.items]).toEqual([[], []]);
});

test('a chest that a friend has emptied is empty for a player whose dungeon is loaded only after the news', async () => {
  const { players, pass } = place(['ann', 'ben', 'cid'], ['Diamond']);
  const [, ben, cid] = players;
  const load = cid.enter(['Ruby']);
  ben.use();
  ben.take();
  pass(3);
  await load();
  expect(cid.chest.items).toEqual([]);
});

test('what a player takes without a connection stays theirs, and is gone for the host afterwards', () => {
  const { players, pass } = place(['ann', 'ben'], ['Diamond']);
  const [ann, ben] = players;
  // What the fallen carry differs between the games until somebody looks.
  ben.chest.items.splice(0, 1, ...Array.from({ length: 40 }, () => makeByName('Dagger')));
  ben.setConnected(false);
  ben.use();
  ben.take();
  pass(3);
  expect(ann.chest.items).toHaveLength(1);
  ben.setConnected(true);
  // Ben's change also carries the contents he found. Ann has none on record for this chest, so she
  // adopts his 40 Daggers, applies his claims and ends with nothing; her Diamond is replaced.
  pass(10);
  const carried = ben.items.reduce((sum, item) => sum + countOf(item), 0);
  expect([ann.chest.items, ben.chest.items, carried]).toEqual([[], [], 40]);
});

test('a chest that was half emptied before a guest came is not full again once the guest is host', async () => {
  const { players, pass, quits } = place(['ann', 'ben'], ['Diamond', 'Ruby']);
  const [ann, ben] = players;
  ann.use();
  ann.take(1);
  pass(1);
  // Ann has not closed the chest and a Ruby is left in it, so no message tells Ben about the
  // Diamond. He can learn it only from the stored state.
  await ben.enter(['Diamond'])();
  pass(1);
  quits('ann');
  ben.use();
  expect(ben.chest.items.map(({ name }) => name)).toEqual(['Ruby']);
});

test('a chest that a player has closed and opened again at once stays closed to others', () => {
  const { players, pass } = place(['ann', 'ben', 'cid'], ['Diamond']);
  const [, ben, cid] = players;
  ben.use();
  // The second use sends `chestClosed` before `chestOpened`. In the other order, the host would
  // drop the new lock and let Cid in.
  ben.use();
  pass(1);
  cid.use();
  expect([ben.isOpen, cid.isOpen]).toEqual([true, false]);
});

test('a chest is not full again once the player is moved within the dungeon', async () => {
  const { players, pass } = place(['ann'], ['Diamond', 'Ruby']);
  const [ann] = players;
  for (const isMoved of [false, true]) {
    ann.use();
    ann.take(1);
    pass(1);
    ann.isOpen = false;
    pass(1);
    // In the second round `kept` still lists the Ruby from the first arrival. Restoring it after a
    // mere move would bring back what Ann has just taken.
    await ann.enter(isMoved ? [] : ['Ruby'], isMoved)();
    pass(1);
  }
  expect(ann.chest.items).toEqual([]);
});
