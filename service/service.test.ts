/** Players of the shared world with its service and a real database, over real sockets. */

import { expect, test, vi } from 'vitest';
import { recordOf, recordsOf, textOf, type UnknownRecord } from '../src/core/loose';
import { openCharacter, SaveUploader } from '../src/net/account/characters';
import { readListings } from '../src/net/account/market';
import { readParty } from '../src/net/account/party';
import { RareziSessionClient } from '../src/net/relay/sessionClient';
import type { ItemRecord } from '../src/rules/items/item';
import { makeItem } from '../src/rules/items/makeItem';
import { readItemRecord } from '../src/rules/items/readItem';
import { templateNamed } from '../src/rules/items/templates';
import { readAccountRecord } from '../src/rules/online/account';
import { PROTOCOL, type ReceivedLine, type ReceivedRoll } from '../src/rules/online/frames';
import { readLetters } from '../src/rules/online/letters';
import { type Goods, NO_GOODS, readDeals } from '../src/rules/online/trade';
import { readYards } from '../src/rules/online/yards';
import { fetchOver, socketOver } from '../tools/drive/onlineLine';
import { ask, askAsPlayer, LOOK, type Player } from '../tools/drive/onlinePlayer';
import { at, database, join, place, register, running, secondLine, start, until } from './testing/realm';

/**
 * Brings Ann and Ben into one room and returns when each has the other's pose. Ann enters first
 * and is open before Ben follows, which the tests about hosts rely on. Both are then placed at 0,
 * so that later distances can be counted from Ben, who stays there.
 */
async function meet(room = 'land.1', where = place): Promise<[Player, Player]> {
  const [ann, ben] = [await join('Ann', where), await join('Ben', where)];
  ann.client.enter(room, LOOK);
  await until(() => ann.client.status === 'open');
  ben.client.enter(room, LOOK);
  await until(() => ann.client.reachesPeer(ben.character) && ben.client.reachesPeer(ann.character));
  for (const { client } of [ann, ben]) client.move(at(0));
  await until(() => ann.client.peers.get(ben.character)?.pose && ben.client.peers.get(ann.character)?.pose);
  return [ann, ben];
}

test("two players in a room see each other walk, read each other's lines and see the same dice", async () => {
  const [ann, ben] = await meet();
  expect(ben.client.peers.get(ann.character)?.name).toMatch(/^Ann/);
  // The level counts in fights: at most one more than in the last save.
  expect(ben.client.peers.get(ann.character)?.look).toEqual({ ...LOOK, level: 2 });
  // The move is repeated at each poll until Ben's client shows it, so the test does not hang on a
  // single frame.
  await until(() => {
    ann.client.move(at(12, 34));
    return ben.client.peers.get(ann.character)?.pose?.x === 12;
  });

  const lines: ReceivedLine[] = [];
  ben.client.line.on((line) => lines.push(line));
  // The relay's line has the outer spaces cut off and the line break with its space folded into
  // one space. The markup stays as typed, so whoever displays a line must treat it as plain text.
  expect(ann.client.sendChat(' Hail,\n <b>friend</b> ')).toBe(true);
  await until(() => lines.length === 1);
  expect(lines[0]).toMatchObject({ from: ann.character, text: 'Hail, <b>friend</b>' });
  for (const [x, line] of [
    [70, 'too far'],
    [50, 'near'],
  ] as const) {
    // Ben stands at 0 and a line without a channel carries 60 metres, so 70 is out of earshot and
    // 50 is within it. Waiting until Ben sees the new position makes sure that the relay has it
    // before the line is sent.
    await until(() => {
      ann.client.move(at(x));
      return ben.client.peers.get(ann.character)?.pose?.x === x;
    });
    expect(ann.client.sendChat(line)).toBe(true);
  }
  await until(() => lines.length > 1);
  // The line from 70 metres was sent first. If it had been delivered, it would stand here in place
  // of 'near'.
  expect(lines[1]?.text).toBe('near');

  const rolls: ReceivedRoll[] = [];
  for (const { client } of [ann, ben]) client.rolled.on((roll) => rolls.push(roll));
  // Ann is still at 50 metres, within earshot. The relay throws the dice and sends the result to
  // the roller as well, so two equal rolls arrive, each with as many dice as `n` asks for.
  expect(ben.client.sendRoll({ n: 3, m: 6, k: 1 })).toBe(true);
  await until(() => rolls.length === 2);
  expect(rolls[0]).toEqual(rolls[1]);
  expect(rolls[0]?.dice).toHaveLength(3);
});

test('only the host sends the state of a room, and another player follows a host that left or fell silent', async () => {
  const [ann, ben] = await meet('dungeon.7');
  const cid = await join('Cid');
  cid.client.enter('dungeon.7', LOOK);
  await until(() => cid.client.peers.size === 2);
  // Ann was the first in the room, so she is its host. The client itself knows this: `send`
  // returns false for Ben's 'world' frame, and the single frame that arrives below is Ann's.
  expect([ann.client.isHost(), ben.client.isHost()]).toEqual([true, false]);
  const world = { foes: [{ name: 'rat' }], moved: [], whole: true };
  expect(ben.client.send('world', world)).toBe(false);
  const told: unknown[] = [];
  ben.client.on('world', (_from, data) => told.push(data));
  expect(ann.client.send('world', world)).toBe(true);
  await until(() => told.length === 1);
  expect(told).toEqual([world]);
  // Ann's game hangs: her connection is open, but sends nothing. Only Cid's goes on.
  const playing = setInterval(() => cid.client.move(at(Math.random())), 100);
  // Ben came before Cid but sends nothing either, so the role passes over him to the one player
  // who still moves.
  await until(() => cid.client.isHost());
  clearInterval(playing);
  expect(ann.client.isHost()).toBe(false);
  cid.client.leave();
  // Neither of the two remaining players sends anything, so it is open which of them takes over.
  // The comparison holds as soon as exactly one of them is host.
  await until(() => ann.client.isHost() !== ben.client.isHost());
});

test('frames that were delayed and arrive all at once are not refused', async () => {
  const ann = await join('Ann');
  const { service, character } = ann;
  // The client is built by hand because its clock has to be replaced. It sits in the seat of Ann's
  // character, with the token and relay of her session.
  const client = new RareziSessionClient({
    seat: () => service.session && { relay: service.session.relay, token: service.session.token, character },
    openSocket: socketOver(place.cert),
    // Its clock runs so fast that the client's own limits hold nothing back.
    now: () => performance.now() * 1000,
  });
  client.enter('land.11', LOOK);
  await until(() => client.status === 'open');
  const rolls: unknown[] = [];
  client.rolled.on((roll) => rolls.push(roll));
  client.move(at(1));
  // Sixty frames go out in one burst, and the roll is sent last. Its arrival shows that the
  // connection outlived the burst and that the frames behind it are still handled.
  for (let frame = 0; frame < 60; frame++) client.send('foes', { foes: [] });
  client.sendRoll({ n: 1, m: 6, k: 0 });
  await until(() => rolls.length === 1);
  expect(client.trouble).toBeNull();
  client.leave();
});

test('a returning player finds a dungeon as the last ones left it, and a stranger finds it fresh', async () => {
  const [ann, ben] = await meet('dungeon.8');
  const left = { foes: [{ name: 'rat', health: 0 }], moved: [], chests: [] };
  // Only the host may store the state of a place: Ann's client accepts the call, and Ben's returns
  // false.
  expect([ann.client.storePlace(left), ben.client.storePlace(left)]).toEqual([true, false]);
  // Enters the dungeon and returns what the relay kept of it for this player, or null if there is
  // nothing for them.
  const comes = async ({ client }: Player): Promise<unknown> => {
    client.enter('dungeon.8', LOOK);
    await until(() => client.status === 'open');
    return client.kept;
  };
  // Ben's game crashes, and Ann leaves before he is back.
  ben.client.leave();
  // Ann waits until her client has seen Ben go. That fixes the order of departure, with the host
  // leaving last and the dungeon empty before Cid comes.
  await until(() => ann.client.peers.size === 0);
  ann.client.leave();
  const cid = await join('Cid');
  expect(await comes(cid)).toBeNull();
  const fresh = { foes: [{ name: 'rat', health: 9 }], moved: [], chests: [] };
  cid.client.storePlace(fresh);
  cid.client.leave();
  // Cid's state was stored later, yet Ben gets the one with the dead rat, since he was there when
  // it was made. Cid in turn gets his own below, so the two versions exist side by side.
  expect(await comes(ben)).toEqual(left);
  ben.client.leave();
  expect(await comes(cid)).toEqual(fresh);
});

test('players across a border see, hear and reach each other, and meet when they cross it', async () => {
  const [ann, ben] = [await join('Ann'), await join('Ben')];
  // The third argument names the rooms across the border. Each player lists the other's room, and
  // the test then treats them as peers although they are in different rooms.
  ben.client.enter('land.2', LOOK, ['land.1']);
  ann.client.enter('land.1', LOOK, ['land.2']);
  await until(() => {
    ann.client.move(at(Math.random()));
    ben.client.move(at(Math.random()));
    const seen = ben.client.peers.get(ann.character)?.pose && ann.client.peers.get(ben.character)?.pose;
    return seen;
  });
  const heard: string[] = [];
  ben.client.line.on(({ text }) => heard.push(text));
  ben.client.on('tradeAsked', (from, { trade }) => heard.push(`${from} ${trade}`));
  ben.client.on('helpsUp', () => heard.push('helped up'));
  ann.client.sendChat('Hail');
  expect(ann.client.send('tradeAsked', { trade: 'a-trade' }, ben.character)).toBe(true);
  expect(ann.client.send('helpsUp', {}, ben.character)).toBe(true);
  await until(() => heard.length === 3);
  // The three messages are of different kinds: a line for those nearby, and two frames addressed
  // to Ben. They arrive in the order in which they were sent.
  expect(heard).toEqual(['Hail', `${ann.character} a-trade`, 'helped up']);
  expect(ann.client.sendLook({ ...LOOK, figure: 'mageMan' })).toBe(true);
  await until(() => ben.client.peers.get(ann.character)?.look?.figure === 'mageMan');
  // Room and neighbour are swapped for Ann, so she is now in the room where Ben has been all
  // along. Both directions are checked, because Ben's client must keep her as a peer although she
  // left the room where it knew her.
  ann.client.enter('land.2', LOOK, ['land.1']);
  await until(() => ann.client.status === 'open' && ann.client.reachesPeer(ben.character));
  expect(ben.client.reachesPeer(ann.character)).toBe(true);
});

test('a player who is suddenly beside another cannot strike them before a moment has passed', async () => {
  const [ann, ben] = await meet('land.6');
  const blows: string[] = [];
  ben.client.on('foeHurt', (_from, { foe }) => blows.push(foe));
  const strike = (foe: string) => ann.client.send('foeHurt', { foe, lost: 1 }, ben.character);
  const seenAt = (x: number) => ben.client.peers.get(ann.character)?.pose?.x === x;
  const goes = (x: number) =>
    until(() => {
      ann.client.move(at(x));
      return seenAt(x);
    });
  // Ann is first seen 50 kilometres away, if the positions are in metres as in the chat, and
  // strikes from there. She then appears at 1 and strikes at once.
  await goes(50_000);
  strike('far away');
  await goes(1);
  strike('too soon');
  // The length of the pause is not written into the test: the strike is repeated until one gets
  // through. Since the first blow that Ben receives is 'later', both earlier strikes were dropped
  // and not merely delayed.
  await until(() => {
    strike('later');
    return blows.length > 0;
  });
  expect(blows[0]).toBe('later');
});

test("deeds raise a character's renown up to an hourly limit, and the room sees it", async () => {
  const [ann, ben] = await meet();
  const tell = (deeds: UnknownRecord) => ask(ann.service, 'deeds', { character: ann.character, ...deeds });
  // Ten foes, a duel and its victory make 85 points together, which is not yet enough for the next
  // level.
  expect(await tell({ felled: 10, duels: 1, duelsWon: 1 })).toMatchObject({
    xp: 85,
    level: 1,
    capped: false,
  });
  // Both a single report and an hour have a limit of counted foes.
  expect(await tell({ felled: 1e6, raids: 1 })).toMatchObject({ xp: 285, level: 2 });
  // The second report brought 285 points. Four gates and one more raid then end at 900, with
  // `capped` telling the game that the hour's limit is reached.
  for (let more = 0; more < 4; more++) await tell({ gates: 1 });
  expect(await tell({ raids: 1 })).toMatchObject({ xp: 900, capped: true });
  // The service has raised the level already, but the room still shows the old one. It changes for
  // Ben only after Ann's client calls `sendRenown`.
  expect(ben.client.renownOf(ann.character)).toBe(1);
  expect(ann.client.sendRenown()).toBe(true);
  await until(() => ben.client.renownOf(ann.character) === 4);
  const record = readAccountRecord(await ask(ann.service, 'record'));
  // The deeds themselves are counted apart from the points: both raids are in the record, the one
  // from the second report and the one that met the limit.
  expect(record).toMatchObject({ deeds: { duels: 1, gates: 4, raids: 2 }, renown: [{ xp: 900 }] });
});

test('renown lights stars, one a level and along their lines, and the service stores them', async () => {
  const ann = await join('Anja');
  const sky = (request: 'stars' | 'lightStar' | 'putOutStars', star = '') =>
    askAsPlayer(ann, request, { star });
  // Without a level to spend, the first star of a line is refused for lack of points. One gate
  // then gives that level, and 'plough2' is refused for another reason: a line has to begin at its
  // first star.
  expect(await sky('lightStar', 'plough1')).toMatchObject({ code: 'firmPoints' });
  await ask(ann.service, 'deeds', { character: ann.character, gates: 1 });
  expect(await sky('lightStar', 'plough2')).toMatchObject({ code: 'firmStart' });
  // Two parallel requests cannot light two stars with one level.
  const lit = await Promise.all(['plough1', 'heron1'].map((star) => sky('lightStar', star)));
  expect(lit.filter(({ ok }) => ok)).toHaveLength(1);
  // Either request may have won, so the check accepts 'plough1' as well as 'heron1' by their last
  // character. The stored list has exactly one entry.
  expect(await sky('stars')).toMatchObject({ renown: 2, stars: [expect.stringMatching(/1$/)] });
  expect(await sky('putOutStars')).toMatchObject({ stars: [] });
  // Putting out stars when none is lit is an error with its own code, not a silent success.
  expect(await sky('putOutStars')).toMatchObject({ code: 'firmRespecEmpty' });
});

test('only three bouts a day count between the same two players, also if reported at once', async () => {
  const [ann, ben] = [await join('Anna'), await join('Benn')];
  for (const player of [ann, ben]) await register(player);
  // Anybody could register opponents who lose on purpose.
  const sql = await database();
  // The minutes are set in the database, as the test cannot play for hours. With 5 minutes on
  // Ann's character the report is answered with 'newcomer'; with 600, bouts between the two begin
  // to count.
  await sql`update characters set minutes_played = 5 where id = ${ann.character}`;
  expect(await askAsPlayer(ben, 'boutLost', { to: ann.character })).toMatchObject({ kept: 'newcomer' });
  await sql`update characters set minutes_played = 600 where id = ${ann.character}`;
  const bout = { character: ann.character, to: ben.character };
  // Eight equal reports run in parallel, so a count that is read first and written later would let
  // more than three through. The answers are sorted because the order in which they succeed is
  // open. The five beyond the limit are still answered with `ok`.
  const told = await Promise.all(Array.from({ length: 8 }, () => ann.service.ask('boutLost', bout)));
  expect(told.map((answer) => answer.ok && answer['kept']).sort()).toEqual([
    ...Array.from({ length: 3 }, () => 'counted'),
    ...Array.from({ length: 5 }, () => 'kept'),
  ]);
});

test('a letter reaches a player who is offline, and a writer can only send a few an hour', async () => {
  const [ann, ben] = [await join('Anna'), await join('Benn')];
  // Letters are addressed by name, and the service may have given the character a name other than
  // the one asked for. The real one is therefore read from Ben's list.
  const [peer] = recordsOf((await ask(ben.service, 'characters'))['characters']);
  const letter = { to: textOf(peer?.['name']), subject: 'Rats', body: 'Two of them.\nBring <b>cheese</b>.' };
  expect(await askAsPlayer(ann, 'sendLetter', letter)).toMatchObject({ code: 'mailNeedsAccount' });
  for (const player of [ann, ben]) await register(player);
  expect(await askAsPlayer(ann, 'sendLetter', { ...letter, to: 'Nobody of that name' })).toMatchObject({
    code: 'noPlayer',
  });
  expect(await askAsPlayer(ann, 'sendLetter', { ...letter, body: ' ' })).toMatchObject({ code: 'noBody' });
  // Of nine letters sent at once, six pass. The three attempts refused above, as a guest, to an
  // unknown name and with an empty body, have not used up any of the six.
  const sent = await Promise.all(Array.from({ length: 9 }, () => askAsPlayer(ann, 'sendLetter', letter)));
  expect(sent.filter(({ ok }) => ok)).toHaveLength(6);
  expect(await askAsPlayer(ann, 'sendLetter', letter)).toMatchObject({ code: 'mailRate' });
  const [first, ...more] = readLetters(recordOf(await askAsPlayer(ben, 'letters'))['letters']);
  // Unlike a chat line, a letter keeps its line break, and its markup is stored as typed.
  expect(first).toMatchObject({ subject: 'Rats', body: letter.body, read: false });
  expect(more).toHaveLength(5);
  // Other players can neither open nor burn it.
  expect(await askAsPlayer(ann, 'openLetter', { letter: first!.id })).toMatchObject({ code: 'noLetter' });
  await askAsPlayer(ann, 'burnLetter', { letter: first!.id });
  // The answer to Ann's attempt to burn the letter is not looked at. What counts is that Ben can
  // still open it.
  expect(await askAsPlayer(ben, 'openLetter', { letter: first!.id })).toMatchObject({ ok: true });
});

test('two leaders who accept the invitations of each other are in one party', async () => {
  const [ann, ben, cid, dan] = await Promise.all(['Ann', 'Ben', 'Cid', 'Dan'].map((name) => join(name)));
  const partyOf = async (player: Player) => readParty(recordOf(await askAsPlayer(player, 'party')));
  for (const [leader, mate] of [
    [ann!, cid!],
    [ben!, dan!],
  ] as const) {
    // Each leader founds a party and a mate joins it by its code, so both parties have two members
    // when the leaders invite each other.
    await askAsPlayer(leader, 'partyFound');
    await askAsPlayer(mate, 'partyJoin', { code: (await partyOf(leader))!.code });
  }
  const [anns, bens] = [(await partyOf(ann!))!.id, (await partyOf(ben!))!.id];
  await askAsPlayer(ann!, 'partyInvite', { to: ben!.character });
  await askAsPlayer(ben!, 'partyInvite', { to: ann!.character });
  await Promise.all([
    askAsPlayer(ann!, 'partyJoin', { party: bens }),
    askAsPlayer(ben!, 'partyJoin', { party: anns }),
  ]);
  // If each leader had simply moved into the other's party, they would have changed places and
  // still be apart. The test leaves open whose party remains, as long as both name the same one.
  expect((await partyOf(ann!))!.id).toBe((await partyOf(ben!))!.id);
});

test('a party is joined by invitation or code, its members talk from anywhere, and others are kept out', async () => {
  const [ann, ben, cid] = [await join('Ann'), await join('Ben'), await join('Cid')];
  const invited: UnknownRecord[] = [];
  ben.client.notice.on((kind, args) => kind === 'invited' && invited.push(args));
  ben.client.enter('land.2', LOOK);
  // The invitation comes as a notice over the connection, so Ben must be in a room before Ann
  // sends it. The party's id is then taken from that notice.
  await until(() => ben.client.status === 'open');
  expect(await askAsPlayer(ann, 'partyInvite', { to: ben.character })).toMatchObject({ ok: true });
  await until(() => invited.length === 1);
  const party = textOf(invited[0]?.['party']);
  // Cid knows the party's id but was not invited. The id alone does not open the party.
  expect(await askAsPlayer(cid, 'partyJoin', { party })).toMatchObject({ code: 'noInvite' });
  const joined = readParty(recordOf(await askAsPlayer(ben, 'partyJoin', { party })));
  expect(joined).toMatchObject({ id: party, leader: ann.character });
  expect(joined?.members.map(({ id }) => id)).toEqual([ann.character, ben.character]);

  // Party talk runs over a second connection for each player, beside the one for the place where
  // they are. All three write what they receive into `heard`, so 'closed' there is the refusal of
  // Cid's line.
  const [annSays, benHears, cidTries] = [secondLine(ann), secondLine(ben), secondLine(cid)];
  const heard: string[] = [];
  benHears.line.on(({ text, channel }) => heard.push(`${channel} ${text}`));
  for (const line of [annSays, benHears, cidTries]) {
    line.notice.on((kind) => heard.push(kind));
    line.enter(`party.${party}`, LOOK);
  }
  await until(() => annSays.reachesPeer(ben.character) && heard.includes('closed'));
  expect(ben.client.status).toBe('open');
  expect(cidTries.status).not.toBe('open');
  // In the room of a party the relay accepts lines for the channel 'party' alone. Ben's other
  // connection is in a land meanwhile, which does not matter for this line.
  annSays.sendChat('Where are you?', { ch: 'party' });
  await until(() => heard.includes('party Where are you?'));

  // Her own dungeon is open to the party only.
  ben.client.enter(`own.${ann.character}.7`, LOOK);
  cid.client.notice.on((kind) => heard.push(`cid ${kind}`));
  cid.client.enter(`own.${ann.character}.7`, LOOK);
  await until(() => ben.client.status === 'open' && heard.includes('cid closed'));

  ben.client.notice.on((kind) => heard.push(`ben ${kind}`));
  // Leaving and sending somebody away are the same request, told apart by `who`. Ben may not
  // remove Ann, but Ann as leader may remove him.
  expect(await askAsPlayer(ben, 'partyLeave', { who: ann.character })).toMatchObject({ code: 'partyLeader' });
  expect(await askAsPlayer(ann, 'partyLeave', { who: ben.character })).toMatchObject({ ok: true });
  // Removal takes effect at once on both of Ben's connections: his party line closes, and so does
  // the one to Ann's own dungeon, to which he no longer has a right.
  await until(() => benHears.status !== 'open' && heard.includes('ben closed'));
  expect(await askAsPlayer(ben, 'partyJoin', { code: joined!.code })).toMatchObject({ code: 'noInvite' });
  // The code is read again, because the one from before Ben's removal has just been refused. With
  // the new one Cid gets in, and when Ann leaves, the lead passes to him.
  const { code } = readParty(recordOf(await askAsPlayer(ann, 'party')))!;
  expect(await askAsPlayer(cid, 'partyJoin', { code })).toMatchObject({ ok: true });
  await askAsPlayer(ann, 'partyLeave', { who: ann.character });
  expect(readParty(recordOf(await askAsPlayer(cid, 'party')))).toMatchObject({ leader: cid.character });
  for (const line of [annSays, benHears, cidTries]) line.leave();
});

test('a player gets the lines of a joined channel until they leave', async () => {
  const [ann, ben] = [await join('Ann'), await join('Ben')];
  // New guests cannot talk to everybody.
  await register(ann);
  for (const { client } of [ann, ben]) client.enter('land.21', LOOK);
  await until(() => ann.client.reachesPeer(ben.character) && ben.client.reachesPeer(ann.character));
  let joined = 0;
  for (const { client } of [ann, ben]) {
    client.notice.on((kind) => kind === 'joined' && joined++);
    client.joinChannel('trade', true);
  }
  // Ann has to wait for her own 'joined' as well: the relay refuses a line for such a channel from
  // somebody who has not joined it.
  await until(() => joined === 2);
  const heard: string[] = [];
  ben.client.line.on(({ text }) => heard.push(text));
  ann.client.sendChat('Rope!', { ch: 'trade' });
  await until(() => heard.length === 1);
  ben.client.leave();
  // Ann sees Ben gone before he enters again. His membership ends when his last connection leaves
  // its room, and this test does not join the channel a second time.
  await until(() => ann.client.peers.size === 0);
  ben.client.enter('land.21', LOOK);
  await until(() => ben.client.status === 'open');
  ann.client.sendChat('Ropes!', { ch: 'trade' });
  ann.client.sendChat('Bye', { ch: 'world' });
  await until(() => heard.includes('Bye'));
  // 'Bye' goes to the whole world and tells the test when to stop waiting. 'Ropes!' was sent
  // before it and is missing from the list.
  expect(heard).toEqual(['Rope!', 'Bye']);
});

test('what is said to a region is heard in its houses, but in no other region', async () => {
  const players = [await join('Ann'), await join('Ben'), await join('Cid')] as const;
  const [{ client: ann }] = players;
  await register(players[0]);
  const heard = players.map((): string[] => []);
  // Ann and Ben have region 31, though Ben is in a house and therefore in another room. Cid has
  // region 32. The region is set before the client enters its room.
  for (const [at, { client }] of players.entries()) {
    client.region = [31, 31, 32][at]!;
    client.line.on(({ text }) => heard[at]!.push(text));
    client.enter(['land.31', 'house.5.1', 'land.32'][at]!, LOOK);
  }
  await until(() => players.every(({ client }) => client.status === 'open'));
  ann.sendChat('Rain!', { ch: 'region' });
  // Lines of different channels may overtake each other.
  await until(() => heard[0]!.length + heard[1]!.length === 2);
  ann.sendChat('Bye', { ch: 'world' });
  await until(() => heard.every((lines) => lines.includes('Bye')));
  // A line with a region goes to the players of all relays, and the client drops it if the region
  // is not its own. Ann receives her own line too. Waiting for 'Bye' gives Cid's client time to
  // show a wrong line.
  expect(heard).toEqual([['Rain!', 'Bye'], ['Rain!', 'Bye'], ['Bye']]);
});

test('a room is on one of several relays, and moves to another soon after that one is gone', async () => {
  // Ann and Ben are given two different relays but ask for the same room. That they reach each
  // other shows that the room is held in one place, whichever relay a player began with.
  const [one, two] = [await start(), await start()];
  const ann = await join('Ann', one.place);
  const ben = await join('Ben', two.place);
  await register(ann);
  ann.client.enter('land.5', LOOK);
  ben.client.enter('land.5', LOOK);
  await until(() => ann.client.reachesPeer(ben.character) && ben.client.reachesPeer(ann.character));
  // A line for the whole world is received anywhere.
  const cid = await join('Cid');
  cid.client.enter('dungeon.1', LOOK);
  await until(() => cid.client.status === 'open');
  const heard: string[] = [];
  cid.client.line.on(({ text }) => heard.push(text));
  ann.client.sendChat('Anybody there?', { ch: 'world' });
  await until(() => heard.length === 1);

  const notices: string[] = [];
  for (const { client } of [ann, ben]) client.notice.on((kind) => notices.push(kind));
  // Stopping this relay may end the room or leave it where it is, depending on which of the two
  // had it. Ben must end up connected in either case.
  await one.service.stop();
  running.splice(running.indexOf(one.service), 1);
  // Ann's address is gone with it; Ben's is not.
  await until(() => ben.client.status === 'open');
  ann.client.leave();
});

test('an account plays in one place, and signing out everywhere ends every session', async () => {
  const ann = await join('Ann');
  ann.client.enter('land.1', LOOK);
  await until(() => ann.client.status === 'open');
  // The twin stands for a second device of the same account: Ann's stored session is copied over
  // its own. The service object reads it from the storage, as the equal tokens show.
  const twin = await join('Ann');
  for (const [key, value] of [
    ['corvel.account.session', ann.storage.getItem('corvel.account.session')],
  ] as const)
    twin.storage.setItem(key, value ?? '');
  const { session } = ann.service;
  expect(twin.service.session?.token).toBe(session?.token);
  expect(await twin.service.ask('play', { id: ann.character })).toMatchObject({ ok: true });

  const heard: string[] = [];
  ann.client.changed.on(() => heard.push(`${ann.client.status} ${ann.client.trouble}`));
  const begun = performance.now();
  await ask(ann.service, 'signOut', { everywhere: true });
  // Ann's connection is not asked anything. It has to be closed by the service, with 'auth' as the
  // reason, so that the client does not take it for a broken line. The limit of one second rules
  // out that this happens on some slow regular check.
  await until(() => ann.client.trouble === 'auth' && ann.client.status === 'closed');
  expect(performance.now() - begun).toBeLessThan(1000);
});

test('a client can tell a full relay from one with a wrong clock', async () => {
  // With no places in a room, even the first player is turned away, and the client reports 'busy'.
  const full = await start({ mostInRoom: 0 });
  const ann = await join('Ann', full.place);
  ann.client.enter('land.9', LOOK);
  await until(() => ann.client.trouble === 'busy');
  // The relay's clock is 400 days ahead. The connection still opens, and the client merely notes
  // 'clock' as its trouble, so the two conditions differ in status as well as in name.
  const late = await start({ now: () => Date.now() + 400 * 24 * 3_600_000 });
  const ben = await join('Ben', late.place);
  ben.client.enter('land.10', LOOK);
  await until(() => ben.client.status === 'open' && ben.client.trouble === 'clock');
});

test('a game with another protocol version learns whether it is older or newer than the service', async () => {
  for (const [protocol, code] of [
    [PROTOCOL - 1, 'olderGame'],
    [PROTOCOL + 1, 'newerGame'],
  ] as const) {
    // A bare socket is used because the real client would send its own protocol number. `heard` is
    // declared after it, which works because the callbacks run later, once the constant has its
    // value.
    const socket = socketOver(place.cert)(`${place.address.replace('https', 'wss')}/relay`, {
      opened: () => socket.send(JSON.stringify({ t: 'join', protocol })),
      received: (text) => heard.push(text),
      failed: () => {},
      closed: () => {},
    });
    const heard: string[] = [];
    await until(() => heard.length > 0);
    expect(heard).toEqual([JSON.stringify({ t: 'error', code })]);
    socket.close();
    const body = JSON.stringify({ protocol });
    // The same numbers are then sent over HTTP, where a guest would be made. Both ways in must
    // give the same code, one as an error frame and the other as a refused request.
    const answer = await fetchOver(place.cert)(`${place.address}/account/guest`, { method: 'POST', body });
    expect(await answer.json()).toEqual({ ok: false, code });
  }
});

test('a frame whose handler throws is dropped, and the session stays open', async () => {
  const [ann, ben] = await meet();
  // The error is expected, so the console is silenced as well as watched until `mockRestore`
  // below.
  const errors = vi.spyOn(console, 'error').mockImplementation(() => {});
  const stop = ben.client.on('gateOpened', () => {
    throw new TypeError('no such gate');
  });
  ann.client.send('gateOpened', 'gate.1');
  ann.client.send('gateOpened', 'gate.1');
  // The same frame is sent twice, and both throw. The counter goes to 2, but the console gets one
  // message, so a handler that fails on each frame does not flood it. The client keeps the kind of
  // frame and the error's text.
  await until(() => ben.client.stats.threw === 2);
  expect(errors).toHaveBeenCalledTimes(1);
  expect(ben.client.threw).toMatchObject({ kind: 'gateOpened', text: 'TypeError: no such gate' });
  errors.mockRestore();
  stop();
  expect(ben.client.status).toBe('open');
});

test('a request whose answer is lost counts once', async () => {
  const { service, trouble } = await join('Ann');
  // The service carries out the request, but its answer does not arrive, and `ask` sends it again.
  // Two characters are expected: the one from `join` and Cid. A third would mean that the
  // repetition was carried out as well.
  trouble.lostReplies = 1;
  await ask(service, 'create', { name: 'Cid' });
  expect((await ask(service, 'characters'))['characters']).toHaveLength(2);
});

test('characters with the same name get different numbers, also if one has hidden characters', async () => {
  const { service } = await join('Anselm');
  const named = async (name: string) =>
    recordOf((await ask(service, 'create', { name }))['character'])['name'];
  // The character from `join` already has the name, and case makes no difference, so the next one
  // becomes number II. The hidden character that reverses the direction of text is replaced by a
  // space. That leaves a different name, which needs no number and does not use one up.
  expect([await named('ANSELM'), await named('Ans\u202eelm'), await named('Anselm')]).toEqual([
    'ANSELM II',
    'Ans elm',
    'Anselm III',
  ]);
});

/**
 * Makes a piece from its template and passes it through the reader, which returns the plain record
 * that saves and goods contain. The template must exist, as null is not handled.
 */
const thing = (name: string): ItemRecord => readItemRecord(makeItem(templateNamed(name).index))!;

/** A save in which the character owns these. */
const saveWith = (gold: number, items: readonly ItemRecord[], deals: readonly string[] = []) => ({
  info: { stamp: `${Math.random()}`, level: 4, place: 'Aldwick' },
  sections: { character: { gold, items }, online: { deals } },
});

test('a save is accepted only from the device that plays, based on the last one', async () => {
  const { service, character: id } = await join('Ann');
  // Players may write any characters into their notes.
  const save = { ...saveWith(0, []), notes: ['C:\\u0000', 'nul \u0000', 'half a letter \ud83d'] };
  // `seq` names the save on which this one is based: 0 for none, and the answer gives the number
  // for the next. The copy must come back unchanged, including the NUL and the half surrogate
  // pair, which PostgreSQL does not take as they are.
  expect(await service.ask('save', { id, save, seq: 0 })).toMatchObject({ ok: true, seq: 1 });
  expect(await ask(service, 'copy', { id })).toMatchObject({ save });
  // The same number a second time is refused, since the service is at 1 by now. Ben sends the
  // right number below and is refused all the same, because the character is not his.
  expect(await service.ask('save', { id, save, seq: 0 })).toMatchObject({ ok: false, code: 'seq' });
  const other = await join('Ben');
  expect(await other.service.ask('save', { id, save, seq: 1 })).toMatchObject({ code: 'noRealmCharacter' });
});

test('a save of many megabytes arrives compressed, and one that is too large is refused for that', async () => {
  const { service, character: id } = await join('Ann');
  // One repeated letter shrinks to very little, so the size that matters here is the one after
  // unpacking. The save of 25 megabytes has the right `seq`, which leaves its size as the reason
  // for the refusal, and the copy is still the one of 12.
  const saveOf = (megabytes: number) => ({ info: {}, notes: 'x'.repeat(megabytes * 1024 * 1024) });
  expect(await service.ask('save', { id, save: saveOf(12), seq: 0 })).toMatchObject({ ok: true });
  expect(await service.ask('save', { id, save: saveOf(25), seq: 1 })).toMatchObject({ code: 'saveTooLarge' });
  expect(recordOf((await ask(service, 'copy', { id }))['save'])['notes']).toHaveLength(12 * 1024 * 1024);
});

test('everybody sees the things in a yard, but not what is inside its chests', async () => {
  const [ann, ben] = [await join('Ann'), await join('Ben')];
  const chest = { key: 'chest', position: [4, 0, 9], holds: [{ name: 'Ring', templateIndex: 1 }] };
  const sign = { key: 'sign \u0000', position: [5, 0, 9] };
  // The same chest stands in the house and in the yard. Only the pieces under the yard's key may
  // show up for others, so two are expected and not three.
  const sections = {
    holdings: { homes: [{ mapId: 4071, buildingKey: 3 }] },
    furnishing: { houses: { 'in:4071:3': { pieces: [chest] }, 'yard:4071:3': { pieces: [chest, sign] } } },
  };
  const keeps = (seq: number, kept: UnknownRecord) =>
    ask(ann.service, 'save', { id: ann.character, seq, save: { info: {}, sections: kept } });
  await keeps(0, sections);
  const seen = await ben.service.read('yards/4071');
  expect(readYards(seen)).toMatchObject([
    {
      building: 3,
      owner: expect.stringContaining('Ann'),
      pieces: [{ key: 'chest', holds: [] }, { key: sign.key }],
    },
  ]);
  // The whole answer is searched as text, so the ring would be found in whatever field it slipped
  // through. An emptied `holds` alone would not prove that.
  expect(JSON.stringify(seen)).not.toContain('Ring');
  expect(await ben.service.read('yards/4072')).toEqual({ ok: true, yards: [] });
  // The house was sold.
  await keeps(1, { ...sections, holdings: { homes: [] } });
  expect(readYards(await ben.service.read('yards/4071'))).toEqual([]);
  // The yards are not public to the point of needing no session: after signing out, Ben gets null
  // instead of a list.
  await ben.service.ask('signOut');
  expect(await ben.service.read('yards/4071')).toBeNull();
});

test('backups of a player’s own saves are private, one for each slot, until they are deleted', async () => {
  const [ann, ben] = [await join('Ann'), await join('Ben')];
  expect(await ann.service.ask('backUp', { key: 'ann 3', save: {} })).toMatchObject({
    code: 'savesNeedAccount',
  });
  await register(ann);
  const save = (stamp: string) => ({ format: 1, info: { stamp, savedAt: 5 }, sections: { chests: [stamp] } });
  const listed = async () => (await ask(ann.service, 'backups'))['backups'];
  // Both backups use the same key, so the second replaces the first. The list gives the save's
  // `info` and a time, and the save itself comes with a separate request.
  for (const stamp of ['old', 'new']) await ask(ann.service, 'backUp', { key: 'ann 3', save: save(stamp) });
  expect(await listed()).toEqual([{ key: 'ann 3', info: save('new').info, at: expect.any(Number) }]);
  expect(await ask(ann.service, 'backup', { key: 'ann 3' })).toMatchObject({ save: save('new') });
  expect(await ben.service.ask('backup', { key: 'ann 3' })).toMatchObject({ ok: false, code: 'noData' });
  // Ben uses the very key that Ann used. It names a slot within his own account, so the deletion
  // passes without touching hers.
  await ask(ben.service, 'deleteBackup', { key: 'ann 3' });
  expect(await listed()).toHaveLength(1);
  await ask(ann.service, 'deleteBackup', { key: 'ann 3' });
  expect(await listed()).toEqual([]);
});

test('no save is lost to a broken connection, and none replaces one from another device', async () => {
  const { service, character: id, storage, trouble } = await join('Ann');
  const open = async () => {
    // `openCharacter` returns either the opened character or the refused answer, and only the
    // latter has an `ok` field. Throwing here lets the rest of the test work with an opened one.
    const opened = await openCharacter(service, id, storage);
    if ('ok' in opened) throw new Error(opened.code);
    return opened;
  };
  const lost: string[] = [];
  // Each uploader begins with a fresh opening, as a new session would, and continues from the
  // state in `online`. A save that is given up is noted in `lost` by its code.
  const keeper = async () =>
    new SaveUploader(service, (await open()).online, ({ code }) => lost.push(code), storage);
  const summary = (level: number) => ({ name: 'Ann', level, place: 'Aldwick', gold: 0, minutes: 0 });

  const first = await keeper();
  // The service stores it, but its answer is lost; so is the answer to the retry.
  trouble.lostReplies = 2;
  first.save(summary(2), {});
  await first.settled();
  // The uploader has not seen an answer to its first save, so it cannot be sure whether the
  // service has it. The next save must still be accepted as its successor, not refused as if it
  // came from another device.
  first.save(summary(3), {});
  await first.settled();
  expect((await open()).save?.info.level).toBe(3);

  // The connection breaks before the service gets it: the next session still begins with it.
  trouble.isDown = true;
  first.save(summary(4), {});
  await first.settled();
  first.end();
  trouble.isDown = false;
  expect((await open()).save?.info.level).toBe(4);

  // A player who leaves and comes back at once gets the last save.
  const brief = await keeper();
  brief.save(summary(6), {});
  // Unlike above, nobody waits for the upload here. The session ends with the save possibly still
  // under way, and the next opening must already begin with level 6.
  brief.end();
  const back = await open();
  // The empty list covers everything so far: neither the lost answers nor the break made the
  // uploader give up a save.
  expect([back.save?.info.level, lost]).toEqual([6, []]);

  // The same character was played on another device since: the save here is older now.
  const { seq } = back.online;
  const save = { ...back.save, info: { ...back.save?.info, stamp: 'elsewhere', level: 9 } };
  // This save uses the number that `back` was opened with, so the service moves on while
  // `back.online` stays behind. The uploader built from it below is refused with 'seq' and must
  // not overwrite level 9.
  await ask(service, 'save', { id, save, seq });
  const late = new SaveUploader(service, back.online, ({ code }) => lost.push(code), storage);
  late.save(summary(5), {});
  await late.settled();
  expect(lost).toEqual(['seq']);
  expect((await open()).save?.info.level).toBe(9);
});

/**
 * Starting to play returns the deals that the character's save does not contain yet, and this is
 * how the tests look at them.
 */
const dealsOf = async ({ service, character: id }: Player) =>
  readDeals((await ask(service, 'play', { id }))['deals']);

test('a trade is carried out by the service, and each side gets the deal until its save has it', async () => {
  const [ann, ben] = [await join('Ann'), await join('Ben')];
  const trade = `trade-${ann.character}`;
  const sword = { ...NO_GOODS, items: [thing('Dagger')] };
  const gold = { ...NO_GOODS, gold: 50 };
  // The service checks goods against the last saves, so both sides need one before they trade: Ann
  // with the dagger, Ben with 60 gold.
  await ask(ann.service, 'save', { id: ann.character, save: saveWith(0, sword.items), seq: 0 });
  await ask(ben.service, 'save', { id: ben.character, save: saveWith(60, []), seq: 0 });
  // Each side states the trade from its own view, so what one gives is what the other gets. The
  // service carries it out when both statements have arrived.
  const say = (who: Player, other: Player, gives: Goods, gets: Goods, id = trade) =>
    who.service.ask('commitTrade', {
      trade: id,
      character: who.character,
      with: other.character,
      gives,
      gets,
    });
  expect(await say(ann, ben, sword, gold)).toMatchObject({ state: 'waiting' });
  ben.trouble.lostReplies = 2;
  // Both the answer and that of the retry are lost, so Ben's game believes that it is offline. The
  // trade has been carried out nevertheless, and asking again tells him so instead of trading
  // twice.
  expect(await say(ben, ann, gold, sword)).toMatchObject({ ok: false, code: 'offline' });
  expect(await say(ben, ann, gold, sword)).toMatchObject({ state: 'committed' });
  const withdrawn = { trade, character: ann.character, with: ben.character };
  // Withdrawing comes too late. The answer names the state that holds, 'committed', so Ann's game
  // learns that the trade went through.
  expect(await ann.service.ask('cancelTrade', withdrawn)).toMatchObject({ state: 'committed' });
  const cid = await join('Cid');
  expect(
    await cid.service.ask('askTrade', { trade, character: cid.character, with: ann.character }),
  ).toMatchObject({ ok: false });

  expect((await dealsOf(ann)).map(({ id, gets }) => [id, gets.gold])).toEqual([[trade, 50]]);
  // The save lists the trade among its deals, which tells the service that its goods are included.
  // From then on Ann is not given the deal any more, while Ben, who has not saved, still is.
  await ask(ann.service, 'save', { id: ann.character, save: saveWith(50, [], [trade]), seq: 1 });
  expect(await dealsOf(ann)).toEqual([]);
  expect(await dealsOf(ben)).toHaveLength(1);

  // Ann sells the same dagger again, and Ben has ten gold left.
  expect(await say(ann, ben, sword, NO_GOODS, `${trade}-2`)).toMatchObject({ state: 'waiting' });
  // Ann's last save no longer has the dagger, so the trade is cancelled when the second side
  // agrees, not when the first one speaks.
  expect(await say(ben, ann, NO_GOODS, sword, `${trade}-2`)).toMatchObject({ state: 'cancelled' });
  // Ben's save still says 60 gold, but the 50 from the open deal are already spent. Eleven is one
  // more than the ten he really has.
  expect(await say(ben, ann, { ...NO_GOODS, gold: 11 }, NO_GOODS, `${trade}-3`)).toMatchObject({
    state: 'waiting',
  });
  expect(await say(ann, ben, NO_GOODS, { ...NO_GOODS, gold: 11 }, `${trade}-3`)).toMatchObject({
    state: 'cancelled',
  });
});

test('a listed piece is bought once, and its gold is collected once', async () => {
  const [ann, ben, cid] = [await join('Ann'), await join('Ben'), await join('Cid')];
  // The region is named after Ann's character, so its market contains nothing from other tests.
  const region = `r${ann.character}`;
  const item = thing('Dagger');
  const offer = { character: ann.character, region, item, price: 100, currency: 'gold', map: 5 } as const;
  // Ann has not saved yet, so the service does not know that she has the dagger. After the save
  // the same offer is accepted.
  expect(await ann.service.ask('sell', offer)).toMatchObject({ code: 'badHeld' });
  await ask(ann.service, 'save', { id: ann.character, save: saveWith(0, [item]), seq: 0 });
  for (const { service, character: id } of [ben, cid])
    await ask(service, 'save', { id, save: saveWith(100, []), seq: 0 });
  await ask(ann.service, 'sell', offer);
  const deed = { ...offer, item: thing('House Deed') };
  // She does not have the deed either, but the answer names the kind of thing as the reason, not
  // the missing piece.
  expect(await ann.service.ask('sell', deed)).toMatchObject({ code: 'marketNotListable' });
  const page = await ask(ben.service, 'market', {
    character: ben.character,
    region,
    view: 'crafted',
    currency: 'gold',
  });
  const [row] = readListings(page['rows']);
  expect(row).toMatchObject({ price: 100, map: 5, mine: false });
  // A buyer names the price they saw. If it is not the one of the listing, here 90 against 100,
  // the purchase is refused instead of charging another sum.
  const buy = (who: Player, price: number) =>
    who.service.ask('buy', { character: who.character, listing: row!.id, price });
  expect(await buy(ann, 100)).toMatchObject({ code: 'marketOwn' });
  expect(await buy(ben, 90)).toMatchObject({ code: 'marketPriceMoved' });
  // Both buy at the same moment.
  const answers = await Promise.all([buy(ben, 100), buy(cid, 100)]);
  // Exactly one purchase succeeds, and it is open which, hence the sorting. The other buyer learns
  // that the piece is gone.
  expect(answers.map((answer) => (answer.ok ? 'ok' : answer.code)).sort()).toEqual(['marketGone', 'ok']);
  const collect = () => ann.service.ask('collectGold', { character: ann.character, region });
  // Of the price of 100 the seller receives 95. Collecting empties the account of this region, so
  // the second time there is nothing.
  expect(await collect()).toMatchObject({ ok: true, gold: 95 });
  expect(await collect()).toMatchObject({ code: 'marketGoldNone' });
});

test('a guest registers while playing, and stays in the game', async () => {
  const [ann, ben] = [await join('Ann'), await join('Ben')];
  for (const { client } of [ann, ben]) client.enter('land.7', LOOK);
  await until(() => ben.client.peers.has(ann.character));
  const left: string[] = [];
  ben.client.peerLeft.on(({ id }) => left.push(id));
  const { service, character: id } = ann;
  // Registering has to name the revision of the documents that the player agrees to. It is asked
  // for here, since an outdated one is refused.
  const documents = textOf((await ask(service, 'documents')).revision);
  const name = `Ger${Math.floor(Math.random() * 1e9)}`;
  const account = { name, password: 'long enough', terms: true, privacy: true, documents };
  // The digit 0 in place of an o does not get the name past the check for names that look like
  // those of the staff.
  expect(await service.ask('register', { ...account, name: 'M0derator' })).toMatchObject({
    code: 'handleRefused',
  });
  // Saves leave at the same time, with the secret that the device has until then.
  const save = { info: {}, sections: {} };
  // Registration changes the secret of the device, while the two other requests may arrive with
  // the old one. They must succeed whichever comes first, and the next save must fit on theirs.
  const [made, ...saves] = await Promise.all([
    ask(service, 'register', account),
    service.ask('save', { id, save, seq: 0 }),
    service.ask('deeds', { character: id, felled: 1 }),
  ]);
  expect(saves).toMatchObject([{ ok: true }, { ok: true }]);
  expect(await service.ask('save', { id, save, seq: 1 })).toMatchObject({ ok: true });
  // Later messages about the account still reach the connection.
  expect([ann.client.status, left]).toEqual(['open', []]);

  const [code = ''] = made['codes'] as string[];
  const again = () => service.ask('newCodes', { password: 'long enough', code });
  // A code is good for one use. Of two parallel requests with the same one, the first gets new
  // codes and the other 'codesMoved'.
  const answers = await Promise.all([again(), again()]);
  expect(answers.map((answer) => (answer.ok ? 'ok' : answer.code)).sort()).toEqual(['codesMoved', 'ok']);
  // Changing the password leaves this device signed in: the request that follows is answered, and
  // the connection is still open.
  await ask(service, 'changePassword', { old: 'long enough', password: 'longer still' });
  await ask(service, 'record');
  expect(ann.client.status).toBe('open');
});

test('an account can be recovered once with each code, and the old password stops working', async () => {
  const { service, character: id } = await join('Ann');
  const silver = { info: {}, sections: { work: { goods: { silver: 35 } } } };
  await ask(service, 'save', { id, save: silver, seq: 0 });
  const name = `Ger${Math.floor(Math.random() * 1e9)}`;
  const documents = textOf((await ask(service, 'documents')).revision);
  const agreed = { password: 'longenough', terms: true, privacy: true, documents };
  // This hides the imported `register`. It sends the request directly and returns its answer,
  // because the test needs the refusals and, in the end, the recovery codes.
  const register = (body: Partial<typeof agreed> & { readonly name: string }) =>
    service.ask('register', { ...agreed, ...body });
  expect(await service.ask('lamp')).toMatchObject({ code: 'guest' });
  expect(await register({ name: 'a@b.cd' })).toMatchObject({ code: 'handleEmail' });
  expect(await register({ name: "K'thar" })).toMatchObject({ code: 'badHandle' });
  expect(await register({ name, documents: 'older' })).toMatchObject({ code: 'termsStale' });
  const made = await register({ name });
  const [code = ''] = (made as UnknownRecord)['codes'] as string[];
  expect(service.session).toMatchObject({ name, guest: false });
  // The first request reports the lamp as new and the second one does not, yet both succeed.
  // Guests are refused it above, so this has to follow the registration.
  for (const isNew of [true, false]) expect(await service.ask('lamp')).toMatchObject({ ok: true, isNew });
  expect(await service.ask('wear', { title: 'lamp', on: true })).toMatchObject({ title: 'lamp' });
  const record = readAccountRecord(await ask(service, 'record'));
  // The silver comes from the save that was made as a guest, so registering keeps what the
  // character had.
  expect(record).toMatchObject({ silver: 35, registeredAt: expect.any(Number) });
  const { service: another } = await join('Ben');
  // The name is taken regardless of case. The attempt is made from another account, as this one is
  // registered already.
  expect(await another.ask('register', { ...agreed, name: name.toUpperCase() })).toMatchObject({
    code: 'handleTaken',
  });
  const recovery = { name, code, password: 'another-one' };
  // Recovery uses up one code and leaves seven. It also ends the session of this device, so the
  // next request gets 'auth' and the client forgets the session. The same code is refused below.
  expect(await service.ask('recover', recovery)).toMatchObject({ ok: true, left: 7 });
  expect(await service.ask('record')).toMatchObject({ code: 'auth' });
  expect(service.session).toBeNull();
  expect(await service.ask('recover', recovery)).toMatchObject({ code: 'badCode' });
  expect(await service.ask('signIn', { name, password: 'longenough' })).toMatchObject({ code: 'badLogin' });
  // A space after the name, as a keyboard may add, does not prevent signing in.
  const typed = { name: `${name} `, password: 'another-one' };
  expect(await service.ask('signIn', typed)).toMatchObject({ ok: true });
});

test('precious ore needs ground where three older accounts have worked, but only in large worlds', async () => {
  const sql = await database();
  const players = [await join('Ann'), await join('Ben'), await join('Cid'), await join('Dot')];
  for (const player of players) await register(player);
  const weekAgo = Date.now() - 8 * 24 * 3_600_000;
  // Sets the day of registration back by eight days in the database. Dot is left out, so her
  // account stays too young to count.
  const age = async ({ character }: Player) =>
    void (await sql`
      update accounts set registered_at = ${weekAgo}
      where id = (select account from characters where id = ${character})`);
  const [ann, ben, cid, dot] = players as [Player, Player, Player, Player];
  for (const player of [ann, ben, cid]) await age(player);
  const dig = (player: Player) =>
    askAsPlayer(player, 'harvest', { ground: 4071, profession: 'mining', great: false });
  // Dot's account is new, and Ann counts once.
  for (const player of [dot, ann, ann, ben]) await dig(player);
  // Dot's dig does not count and Ann's two count once, so Ann and Ben make 2 for today. `proven`
  // is null as long as the world is too small for the rule.
  expect(await ask(ann.service, 'ground', {})).toMatchObject({ proven: null, today: { mining: 2 } });
  // Makes the world large by copying Ann's account 50 times. Each copy goes through JSON so that
  // its id, name and key can be replaced, which have to differ, while the other columns stay as
  // they are.
  await sql`
    insert into accounts select (jsonb_populate_record(accounts, jsonb_build_object('id', 'old' || n, 'name', 'Old' || n, 'key', 'old' || n))).*
    from accounts, generate_series(1, 50) as n
    where id = (select account from characters where id = ${ann.character})`;
  // The rule is in force now, so `proven` is a list, but it is empty: two accounts have worked the
  // ground. Cid is the third, and with him 4071 appears in it, also for Dot.
  expect(await ask(ann.service, 'ground', {})).toMatchObject({ proven: [] });
  await dig(cid);
  expect(await ask(dot.service, 'ground', {})).toMatchObject({ proven: [4071] });
  // The copies are removed, since the tests share this database and a large world would change
  // what they find.
  await sql`delete from accounts where id like 'old%'`;
});
