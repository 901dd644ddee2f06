/** Moderators mute players and read reports, developers start events, and other players can do neither. */

import { expect, test } from 'vitest';
import { recordOf } from '../src/core/loose';
import { readParty } from '../src/net/account/party';
import { readReported } from '../src/rules/online/letters';
import { roomName } from '../src/rules/online/rooms';
import { ask, askAsPlayer, LOOK, type Player } from '../tools/drive/onlinePlayer';
import { appoint } from './accounts/reports';
import { openDatabase } from './database/database';
import { at, databaseUrl, join, place, register, secondLine, start, until } from './testing/realm';

const TOWN = 'land.17';

/** Collects all notices that the relay sends to the player. */
function heard({ client }: Pick<Player, 'client'>): string[] {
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

test('a mute also holds in the party, and ends there', async () => {
  const [mod, loud, mate] = [await named('Mup'), await join('Lup'), await join('Pal')];
  await give('mod', mod);
  for (const player of [mod, loud]) await standsIn(player, 'land.20');
  await askAsPlayer(loud, 'partyInvite', { to: mate.character });
  const { id } = readParty(recordOf(await askAsPlayer(loud, 'party')))!;
  const line = secondLine(loud);
  line.enter(roomName({ kind: 'party', id }), LOOK);
  await until(() => line.status === 'open');
  const [told, toldLoud, toldParty] = [heard(mod), heard(loud), heard({ client: line })];
  const said: string[] = [];
  line.line.on(({ text }) => said.push(text));
  mod.client.mute('Lup', 5);
  await until(() => told.includes('muted Lup'));
  line.sendChat('one', { ch: 'party' });
  await until(() => toldParty.includes('mutedFor'));
  mod.client.mute('Lup', null);
  await until(() => toldLoud.includes('chatAgain'));
  // The party's room may be on another relay, which ends the mute a moment later.
  await until(() => line.sendChat('two', { ch: 'party' }) && said.length > 0);
  expect(said).not.toContain('one');
  line.leave();
});

// macOS has a single loopback address.
test.skipIf(process.platform === 'darwin')(
  'a muted player cannot talk as a new guest, and new guests cannot talk to everybody',
  async () => {
    const [mod, loud, quiet] = [await named('Mob'), await join('Bel', place, '127.0.9.1'), await join('Ria')];
    await give('mod', mod);
    for (const player of [mod, loud, quiet]) await standsIn(player, 'land.18');
    const { place: elsewhere } = await start();
    const other = await join('Belle', elsewhere, '127.0.9.1');
    await standsIn(other, 'land.19');
    const [told, toldQuiet, toldOther] = [heard(mod), heard(quiet), heard(other)];
    mod.client.mute('Bel', 5);
    await until(() => told.includes('muted Bel'));
    // Also on another relay.
    other.client.sendChat('hello');
    await until(() => toldOther.includes('mutedFor'));
    const again = await join('Bell', place, '127.0.9.1');
    await standsIn(again, 'land.18');
    const toldAgain = heard(again);
    again.client.sendChat('hello');
    await until(() => toldAgain.includes('mutedFor'));
    for (const { client } of [mod, quiet]) client.move(at(0));
    const lines: string[] = [];
    mod.client.line.on(({ text }) => lines.push(text));
    quiet.client.sendChat('to the world', { ch: 'world' });
    await until(() => toldQuiet.includes('newGuest'));
    quiet.client.sendChat('to those near');
    await until(() => lines.length > 0);
    expect(lines).toEqual(['to those near']);
    // The mute ends for the guest as well.
    mod.client.mute('Bel', null);
    await until(() => toldAgain.includes('chatAgain') && toldOther.includes('chatAgain'));
  },
);

test('reports about one player are one entry, which only moderators read and settle', async () => {
  const [mod, first, second, pest] = [
    await named('Mia'),
    await join('Paul'),
    await join('Pia'),
    await join('Pest'),
  ];
  await give('mod', mod);
  await standsIn(mod);
  const told = heard(mod);
  const report = ({ service, character }: Player) =>
    service.ask('report', { character, who: pest.character, body: 'He shouts.\n> AAAH' });
  for (const player of [first, second, first, first, first, first, first])
    expect(await report(player)).toMatchObject({ ok: true });
  expect(await report(first)).toMatchObject({ code: 'rate' });
  await until(() => told.includes('report Pest'));
  expect(told.filter((one) => one.startsWith('report'))).toHaveLength(1);
  const box = () => ask(mod.service, 'letters', { character: mod.character });
  expect(await box()).toMatchObject({ letters: [], reported: 1 });
  const [entry] = readReported((await ask(mod.service, 'reports')).reports);
  expect(entry).toMatchObject({ about: pest.character, name: 'Pest', count: 7 });
  expect(entry?.lines[0]?.body).toBe('He shouts.\n> AAAH');
  expect(await first.service.ask('reports')).toMatchObject({ code: 'notModerator' });
  expect(await first.service.ask('settleReports', { who: pest.character })).toMatchObject({
    code: 'notModerator',
  });
  await ask(mod.service, 'settleReports', { who: pest.character });
  expect(await box()).toMatchObject({ reported: 0 });
});

test('a name that nobody has registered cannot become a moderator', async () => {
  await expect(start({ moderators: ['nobody-yet'] })).rejects.toThrow('Nobody has registered as nobody-yet');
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
