/*
 * Drives `CardGames` without a network or a window. Emitters stand for messages and new
 * connections of the relay, small functions for sending and for the account service, and a mocked
 * `showPlayersTable` records the host and the close callback of each window. The tests press
 * buttons through that host, emit events, and then compare the list of sent operations or settled
 * deals.
 */
import { expect, test, vi } from 'vitest';
import { Emitter } from '../../core/emitter';
import type { UnknownRecord } from '../../core/loose';
import type { AccountService } from '../../net/account/accountService';
import type { RareziSessionClient } from '../../net/relay/sessionClient';
import type { Deal } from '../../rules/online/trade';
import type { PlayersTableHost } from '../../ui/cards/playersTable';
import { testWorld } from '../testWorld';
import type { CardTables } from '../towns/cardTables';
import { CardGames } from './cardGames';

/**
 * Hoisted, because vitest moves `vi.mock` above the imports, and its factory needs this array.
 */
const windows = vi.hoisted((): { readonly host: PlayersTableHost; close(): void }[] => []);
vi.mock('../../ui/cards/playersTable', () => ({
  showPlayersTable: (host: PlayersTableHost, close: () => void) => windows.push({ host, close }),
}));

/**
 * The corner of the room is the zero point, so a table at x 3 and z 4 is named with just these
 * numbers, as in 'nimbrel:3:4'.
 */
const tavern = () => testWorld({ controller: { left: new Emitter(), inner: { toScene: () => [0, 0, 0] } } });

test('gold of a game that ended while the connection was lost arrives with the next one', async () => {
  const welcomed = new Emitter();
  const client = { tabled: new Emitter<[UnknownRecord]>(), welcomed, peers: new Map() };
  const waiting = [{ place: 'The Fox', gold: 50 }];
  const home = { id: 'home', gives: { items: [], gold: 0 }, gets: { items: [], gold: 100 } };
  // Used up in order. `begin` takes the first, whose waiting gold makes later connections ask
  // again. The failed second answer keeps that so, and the third brings the deal and leaves
  // nothing waiting.
  const answers = [{ waiting }, { ok: false, code: 'offline' }, { waiting: [], deal: home }];
  const settled: Deal[] = [];
  const games = new CardGames(
    testWorld({ controller: { left: new Emitter() } }),
    client as unknown as RareziSessionClient,
    { ask: async () => ({ ok: true, ...answers.shift() }) } as unknown as AccountService,
    'ann',
    (deal) => settled.push(deal),
    {} as CardTables,
  );
  await games.begin();
  for (let connections = 0; connections < 3; connections++) {
    welcomed.emit();
    // Lets the pending promises of `collect` finish, so that its result counts before the next
    // connection.
    await new Promise((resolve) => setTimeout(resolve));
  }
  expect(settled.map(({ gets }) => gets.gold)).toEqual([100]);
  expect(answers).toEqual([]);
});

test('a player who gets up while the connection is lost does not keep the seat', () => {
  const welcomed = new Emitter();
  const sent: string[] = [];
  let isConnected = true;
  const sendTable = ({ op }: { readonly op: string }) => {
    if (isConnected) sent.push(op);
    // False tells the game that the message was lost, so it must keep the table in mind.
    return isConnected;
  };
  const games = new CardGames(
    tavern(),
    { tabled: new Emitter(), welcomed, peers: new Map(), sendTable } as unknown as RareziSessionClient,
    {} as AccountService,
    'ann',
    () => {},
    {} as CardTables,
  );
  games.sitDown([3, 0, 4], 'gambit');
  isConnected = false;
  // The 'away' fails here. The first new connection sends it again and forgets the table, so the
  // second sends nothing more.
  windows.pop()?.close();
  isConnected = true;
  welcomed.emit();
  welcomed.emit();
  expect(sent).toEqual(['look', 'away']);
});

test('a double-click on the end of a turn does not end the next one', () => {
  const tabled = new Emitter<[UnknownRecord]>();
  const sent: string[] = [];
  const sendTable = ({ op }: { readonly op: string }) => sent.push(op) > 0;
  const games = new CardGames(
    tavern(),
    { tabled, welcomed: new Emitter(), peers: new Map(), sendTable } as unknown as RareziSessionClient,
    {} as AccountService,
    'ann',
    () => {},
    {} as CardTables,
  );
  games.sitDown([3, 0, 4], 'nimbrel');
  const { host } = windows.pop()!;
  host.act({ lays: [] });
  // Falls into the time in which presses are ignored after a request, so only one 'act' goes out.
  host.act({ lays: [] });
  expect(sent).toEqual(['look', 'act']);
  // The state must name the table at which the player sits. For another table the block would
  // stay, and the last press would be lost.
  tabled.emit({ op: 'state', state: { table: 'nimbrel:3:4', seats: [] } });
  host.act({ lays: [] });
  expect(sent).toEqual(['look', 'act', 'act']);
});
