/*
 * Runs `Mates` for one player with a stubbed party line and relay client, and checks what it sends
 * and what it shows on the HUD. Messages that it sends are collected, and news from the friend is
 * emitted by hand. Each `update(1)` is long enough for both the portraits and the check for
 * changes to come due.
 */
import * as v from 'valibot';
import { expect, test } from 'vitest';
import { Emitter } from '../../../core/emitter';
import type { RareziSessionClient } from '../../../net/relay/sessionClient';
import { MESSAGES } from '../../../rules/online/messages';
import { testCharacter } from '../../../rules/testCharacter';
import { testWorld } from '../../testWorld';
import { Mates } from './mates';
import type { Party } from './party';
import { Presence } from './presence';

/** Ada's game at the western edge of the map, in a party with Ben. */
function partyAtSea() {
  const heard = new Emitter<[from: string, news: unknown]>();
  const sent: unknown[] = [];
  const line = {
    // The kind is ignored: whatever is emitted reaches each listener on this line.
    on: (_kind: string, listen: (from: string, news: unknown) => void) => heard.on(listen),
    peerLeft: new Emitter(),
    peerCame: new Emitter(),
    peers: new Map([['ben', {}]]),
    send: (_kind: string, news: unknown) => sent.push(news),
  };
  const members = [
    { id: 'ada', name: 'Ada', level: 1 },
    { id: 'ben', name: 'Ben', level: 1 },
  ];
  const state = { members, leader: 'ada' };
  const party = { line, state, nameOf: () => 'Ben', isMate: () => true } as unknown as Party;
  // Two map pixels west of column 0, so no valid spot can be made from the position.
  const streamer = {
    current: { x: -2, y: 40 },
    pixelTranslation: (_x: number, _y: number, out: number[]) => out.splice(0, 3, 0, 0, 0),
  };
  const player = testCharacter();
  const world = testWorld({
    player,
    streamer: streamer as never,
    controller: { mode: 'exterior', inner: null },
    body: { pos: [5, 0, 5] },
    placeName: () => '',
  });
  // Without peers in the room there are no poses, so a mark could come only from the received
  // news.
  const client = { room: 'land.999', peers: new Map() } as unknown as RareziSessionClient;
  const mates = new Mates(world, client, party, new Presence(party), 'ada');
  return { heard, sent, player, world, mates };
}

test('a member who sails past the edge of the map keeps their health, and has no mark', () => {
  const { heard, sent, player, world, mates } = partyAtSea();
  player.health = player.maxHealth / 2;
  mates.update(1);
  // Ada's own message, checked against the schema, serves as Ben's news below.
  const news = v.parse(MESSAGES.mate.body, sent[0]);
  expect(news).toMatchObject({ health: 50, spot: null });
  heard.emit('ben', news);
  // Rebuilds the portraits with Ben's news: 50 percent becomes 0.5.
  mates.update(1);
  expect(world.hud.party.all().flat()).toMatchObject([{ name: 'Ada' }, { name: 'Ben', health: 0.5 }]);
  expect(world.hud.mapMarks.all().flat()).toEqual([]);
});

// 1 of 300 is a third of a percent. Rounded to 0 it would read as fallen, so 1 is expected.
test('a member with the last point of much health has not fallen', () => {
  const { sent, player, mates } = partyAtSea();
  Object.assign(player, { health: 1, maxHealth: 300 });
  mates.update(1);
  expect(sent).toMatchObject([{ health: 1 }]);
});
