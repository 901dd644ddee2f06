/** Moderators mute players and read reports, developers start events, and other players can do neither. */

import { expect, test } from 'vitest';
import { recordsOf } from '../src/core/loose';
import { ask, LOOK, type Player } from '../tools/drive/onlinePlayer';
import { appoint } from './accounts/reports';
import { openDatabase } from './database/database';
import { databaseUrl, join, place, register, start, until } from './testing/realm';

const TOWN = 'land.17';

/** Collects all notices that the relay sends to the player. */
function heard({ client }: Player): string[] {
  const told: string[] = [];
  client.notice.on((kind, args) => told.push([kind, args['kind'] ?? args['name'] ?? ''].join(' ').trim()));
  return told;
}

async function standsIn({ client }: Player, room = TOWN): Promise<void> {
  client.enter(room, LOOK);
  await until(() => client.status === 'open');
}

async function named(name: string, where = place): Promise<Player> {
  const player = await join(name, where);
  await register(player);
  return player;
}

const usernameOf = ({ service }: Player): string => service.session?.name ?? '';

async function give(glyph: 'mod' | 'dev', ...players: readonly Player[]): Promise<void> {
  const sql = await openDatabase(databaseUrl(), 1);
  await appoint(sql, glyph, players.map(usernameOf));
  await sql.end();
}

test('a moderator mutes players online and offline, and both are notified when it ends', async () => {
  let ahead = 0;
  const { place: realm } = await start({ now: () => Date.now() + ahead });
  const [mod, loud, away] = [await named('Moa', realm), await join('Lou', realm), await join('Abe', realm)];
  await give('mod', mod);
  const [told, toldLoud] = [heard(mod), heard(loud)];
  await standsIn(mod);
  await standsIn(loud);
  mod.client.mute('Lou', 5);
  await until(() => told.includes('muted Lou'));
  mod.client.mute('Abe', 5);
  await until(() => told.includes('mutedLater Abe'));
  mod.client.mute('Moa', 5);
  await until(() => told.includes('protected Moa'));
  await standsIn(away);
  const toldAway = heard(away);
  away.client.sendChat('hello');
  await until(() => toldAway.includes('mutedFor'));
  loud.client.mute('Moa', 5);
  await until(() => toldLoud.includes('notModerator Moa'));
  ahead += 5 * 60_000;
  await until(() => toldLoud.includes('chatAgain') && toldAway.includes('chatAgain'));
});

test('a report reaches every moderator as a letter, and a player can only send a few an hour', async () => {
  const [mod, plaintiff, pest] = [await named('Mia'), await join('Paul'), await join('Pest')];
  await give('mod', mod);
  const report = () =>
    plaintiff.service.ask('report', {
      character: plaintiff.character,
      who: pest.character,
      subject: 'Report about Pest',
      body: 'He shouts.\n> AAAH',
    });
  expect((await report()).ok).toBe(true);
  const { letters } = await ask(mod.service, 'letters', { character: mod.character });
  expect(recordsOf(letters)).toMatchObject([{ name: 'Paul', subject: 'Report about Pest', read: false }]);
  for (let more = 0; more < 5; more++) await report();
  expect(await report()).toMatchObject({ code: 'rate' });
});

test('a developer starts an event for all players in the room and all who come, and nobody else can', async () => {
  const [dev, friend, late] = [await named('Dee'), await join('Fae'), await join('Lea')];
  await give('dev', dev);
  const [toldFriend, toldLate] = [heard(friend), heard(late)];
  await standsIn(dev);
  await standsIn(friend);
  friend.client.callEvent('raid');
  await until(() => toldFriend.includes('notDeveloper'));
  dev.client.callEvent('breach');
  await until(() => toldFriend.includes('event breach'));
  await standsIn(late);
  await until(() => toldLate.includes('event breach'));
  dev.client.callEvent('');
  await until(() => toldLate.includes('event'));
});
