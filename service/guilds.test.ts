/**
 * Guilds of players: members are notified, nothing that a guild owns is lost, and its Charter can be won in a
 * battle.
 */

import { expect, test, vi } from 'vitest';
import { recordOf, recordsOf, textOf, type UnknownRecord } from '../src/core/loose';
import { mapIdOf } from '../src/core/units';
import { CROWNS } from '../src/life/sea/crowns';
import { readCharter, readGuildNews } from '../src/net/account/guild';
import { MATERIALS_OF_WORK } from '../src/rules/crafts/stores';
import { GUILDS } from '../src/rules/guilds/guilds';
import { makeByName, makeItem } from '../src/rules/items/makeItem';
import { readItemRecord } from '../src/rules/items/readItem';
import { FIGHT_MS, GATHER_MS } from '../src/rules/online/guilds/battle';
import { COUNCIL, HEAD, MAX_MERIT, MERIT_HOURLY } from '../src/rules/online/guilds/chapters';
import { TOURNEY_PRIZE } from '../src/rules/online/guilds/charters';
import { FIRST_ARMS } from '../src/rules/online/guilds/heraldry';
import { readDeals } from '../src/rules/online/trade';
import { ask, askAsPlayer, LOOK, type Player } from '../tools/drive/onlinePlayer';
import { crownChampions } from './accounts/guilds/tourney';
import { BattleBlows, MAX_BLOWS } from './relay/battleBlows';
import { at, database, join, register, start, trust, until } from './testing/realm';

const [material = 0] = MATERIALS_OF_WORK.keys();
/**
 * A stack of 30, which the first test splits into 10 and 20.
 */
const logs = readItemRecord(makeItem(material, 30))!;
const dagger = readItemRecord(makeByName('Dagger'))!;
/**
 * Counts the guilds founded in this file. It gives each guild a name and a tag of its own, and the
 * battle tests add it to 183,000 so that each of them fights for a different seat.
 */
let founded = 0;

/** A registered player with gold, items and some renown. */
async function comes(name: string, where?: Parameters<typeof join>[1]): Promise<Player> {
  // `where` is the `place` of a service with a shifted clock. Players of one test must share it,
  // or they would live at different times.
  const player = await join(name, where);
  await register(player);
  const { service, character: id } = player;
  await trust(player);
  // 5000 gold is enough for the largest total that a test pays into a treasury, which is twice
  // 2000.
  const save = { info: { stamp: name }, sections: { character: { gold: 5000, items: [logs, dagger] } } };
  await ask(service, 'save', { id, save, seq: 0 });
  await ask(service, 'deeds', { character: id, raids: 1 });
  return player;
}

/**
 * For steps that must succeed. A refusal throws with the request's name and code, so the test
 * stops at the step that failed and not at a later expectation.
 */
async function as(...request: Parameters<typeof askAsPlayer>): Promise<UnknownRecord> {
  const answer = await askAsPlayer(...request);
  if (!answer.ok) throw new Error(`${request[1]}: ${answer.code}`);
  return answer;
}
/**
 * For steps whose refusal is the point: the code, or null if the request was granted.
 */
async function refused(...request: Parameters<typeof askAsPlayer>): Promise<string | null> {
  const answer = await askAsPlayer(...request);
  return answer.ok ? null : answer.code;
}
async function found(player: Player): Promise<string> {
  // Padded to two digits, so the first guild is `Wolves 00` with the tag `W00`, and tags keep the
  // same length up to the hundredth guild.
  const sign = `${founded++}`.padStart(2, '0');
  const news = await as(player, 'foundGuild', { name: `Wolves ${sign}`, tag: `W${sign}`, arms: FIRST_ARMS });
  return readGuildNews(news).guild!.id;
}

test('a guild accepts members, has its own channel, and gives its goods to the last member', async () => {
  // Cid only joins and never registers, which is why his request to the guild is refused. He stays
  // as the outsider who must not hear its channel.
  const [ann, ben, cid] = [await comes('Ann'), await comes('Ben'), await join('Cid')];
  const guild = await found(ann);
  expect(await refused(cid, 'askGuild', { guild })).toBe('guildsNeedAccount');
  await as(ben, 'askGuild', { guild });
  expect(readGuildNews(await as(ann, 'guild')).guild?.wishes).toMatchObject([{ id: ben.character }]);

  for (const { client } of [ann, ben, cid]) client.enter('land.1', LOOK);
  await until(() => [ann, ben, cid].every(({ client }) => client.status === 'open'));
  // Ben has asked already, so the invitation admits him at once. Without such a wish, the invited
  // player has to answer with `joinGuild`, as in the battle tests.
  await as(ann, 'inviteToGuild', { to: ben.character });
  // Chat starts only when Ben's own client knows of his guild and Cid's client sees him as a
  // member.
  await until(() => ben.client.guildOk && cid.client.peers.get(ben.character)?.guild?.id === guild);
  const heard: string[] = [];
  // Both listeners write into one list, so the number of times a text occurs is the number of
  // players who heard it.
  for (const { client } of [ben, cid]) client.line.on(({ text }) => heard.push(text));
  // Cid's client refuses to send, as he has no guild; Ann's message goes out.
  expect([cid.client.sendChat('?', { ch: 'guild' }), ann.client.sendChat('Hail', { ch: 'guild' })]).toEqual([
    false,
    true,
  ]);
  await until(() => heard.length > 0);
  // The open message comes only after Cid's client has a pose for both others, so that he can hear
  // it too.
  for (const { client } of [ann, ben, cid]) client.move(at(0));
  await until(() => [ann, ben].every((one) => cid.client.peers.get(one.character)?.pose));
  ann.client.sendChat('Hail all');
  // One `Hail` for Ben and two `Hail all` make three. Had Cid heard the guild's channel as well,
  // `Hail` would be in the list twice.
  await until(() => heard.length === 3);
  expect(heard.filter((text) => text === 'Hail')).toHaveLength(1);

  await as(ben, 'payGuild', { gold: 400 });
  await as(ben, 'giveGuild', { item: logs });
  await as(ann, 'giveGuild', { item: dagger });
  // An ordinary member may draw from the stores, but neither pieces from the vault nor gold from
  // the treasury.
  expect(await refused(ben, 'takePiece', { piece: 'dagger' })).toBe('guildVault');
  expect(await refused(ben, 'drawGold', { gold: 1 })).toBe('guildTreasury');
  await as(ben, 'takeStores', { material, count: 10 });
  // The master cannot leave while another member remains without a master. Ann hands her rank to
  // Ben first, and then may go.
  expect(await refused(ann, 'leaveGuild')).toBe('guildMasterLeaves');
  await as(ann, 'setRank', { who: ben.character, rank: 0 });
  await as(ann, 'leaveGuild');
  // Deleted with the character, the guild's goods would be lost.
  expect(await ben.service.ask('delete', { id: ben.character })).toMatchObject({ code: 'guildHolds' });
  // Ben is the last member now, so his leaving ends the guild and all that it still owns comes to
  // him.
  await as(ben, 'leaveGuild');
  const deals = readDeals((await ask(ben.service, 'deals', { id: ben.character }))['deals']);
  const gets = deals.flatMap((deal) =>
    deal.gets.items.map(({ name, stackCount }) => [name, stackCount ?? 1]),
  );
  // Ben paid 400 and gets 400 back, which makes 0. Of his 30 logs he took 10 from the stores
  // earlier, so 20 return at the end, together with the dagger that Ann gave.
  expect(deals.reduce((sum, deal) => sum + deal.gets.gold - deal.gives.gold, 0)).toBe(0);
  expect(gets).toEqual([
    [logs.name, 10],
    [dagger.name, 1],
    [logs.name, 20],
  ]);
});

test('a refused invitation returns a code about the invited player', async () => {
  const [ann, ben, guest] = [await comes('Ann'), await comes('Ben'), await join('Cid')];
  await found(ann);
  await found(ben);
  // Cid has no account and Ben has a guild of his own. The codes must name these reasons, because
  // Ann can only see the refusal.
  const refusals = [guest, ben].map(({ character: to }) => refused(ann, 'inviteToGuild', { to }));
  expect(await Promise.all(refusals)).toEqual(['guildGuest', 'guildTaken']);
});

test('a guild notifies players of their admission, a new rank and their dismissal', async () => {
  const [ann, ben] = [await comes('Ann'), await comes('Ben')];
  const guild = await found(ann);
  const name = readGuildNews(await as(ann, 'guild')).guild?.name;
  ben.client.enter('land.1', LOOK);
  await until(() => ben.client.status === 'open');
  const read: unknown[] = [];
  // Notices of the kind `guild` are left out, so that the list holds only those that tell Ben
  // about himself.
  ben.client.notice.on((kind, args) => kind !== 'guild' && read.push([kind, args['name'], args['rank']]));
  const who = ben.character;
  await as(ben, 'askGuild', { guild });
  await as(ann, 'inviteToGuild', { to: who });
  // The rank can be set only after Ben is a member, and his client must have heard of it for the
  // notices to come in this order.
  await until(() => ben.client.guildOk);
  await as(ann, 'setRank', { who, rank: 2 });
  await as(ann, 'sendFromGuild', { who });
  await until(() => read.length === 3);
  // Admission and dismissal carry the guild's name and no rank. The notice of a new rank carries
  // the number and some other name, which is not compared.
  expect(read).toEqual([
    ['guildAccepts', name, undefined],
    ['guildRank', expect.any(String), 2],
    ['guildDismisses', name, undefined],
  ]);
});

test('parallel requests cannot take more pieces from the vault than a day allows', async () => {
  const [ann, ben] = [await comes('Ann'), await comes('Ben')];
  await as(ben, 'askGuild', { guild: await found(ann) });
  await as(ann, 'inviteToGuild', { to: ben.character });
  await as(ann, 'setGrants', { grants: [20, 5, 2, 1, 1] });
  // Two daggers from two givers become two pieces with ids of their own. The parallel requests
  // therefore do not compete for one piece, and only the daily limit can stop the second.
  for (const player of [ann, ben]) await as(player, 'giveGuild', { item: dagger });
  const { pieces } = readGuildNews(await as(ben, 'guild')).guild!;
  const took = await Promise.all(pieces.map(({ id }) => refused(ben, 'takePiece', { piece: id })));
  // Either request may win, so the answers are sorted. Sorting compares them as text, which puts
  // null behind `guildVaultLimit`.
  expect(took.sort()).toEqual(['guildVaultLimit', null]);
});

test('no more Merit than an hour allows, however often it is reported', async () => {
  const ann = await comes('Ann');
  const [{ key: guild } = { key: '' }] = GUILDS;
  // The same guild twelve times in one report, each with the most Merit that an entry may have,
  // and three such reports at once. Neither repeating entries nor parallel requests may lift the
  // sum above `MERIT_HOURLY`.
  const guilds = Array.from({ length: 12 }, () => ({ guild, merit: MAX_MERIT, high: false }));
  await Promise.all([1, 2, 3].map(() => as(ann, 'merit', { guilds })));
  const sql = await database();
  const rows = await sql`select merit from merits where character = ${ann.character}`;
  expect([...rows]).toEqual([{ merit: MERIT_HOURLY }]);
});

test('a Charter is bought, fought for, and goes to the side that is left standing', async () => {
  // The service's clock runs `ahead` of the real one, so the hours of a battle pass by raising
  // this number.
  let ahead = 0;
  const { place } = await start({ now: () => Date.now() + ahead });
  const [ann, ben] = [await comes('Ann', place), await comes('Ben', place)];
  const [owls, wolves] = [await found(ann), await found(ben)];
  // Taken after both guilds are founded, so `founded` has grown by two since the last test that
  // used a seat, and no other battle is about this one.
  const seat = 183_000 + founded;
  const here = { seat, town: 'Ravenfield' };
  expect(await refused(ann, 'takeCharter', here)).toBe('guildTreasuryShort');
  for (const player of [ann, ben]) await as(player, 'payGuild', { gold: 2000 });
  // Nobody holds the seat yet, so there is no one to fight.
  expect(await refused(ben, 'callBattle', here)).toBe('seatNotHeld');
  expect(readCharter(await as(ann, 'takeCharter', here)).holder?.id).toBe(owls);
  const { battle } = readCharter(await as(ben, 'callBattle', here));
  // The requests about a battle name it by this value from its record.
  const fight = { battle: battle?.record.s };
  // Ann's 2000 were enough for a Charter, so with this payment the next refusal cannot be for lack
  // of gold.
  await as(ben, 'payGuild', { gold: 2000 });
  // With two Charters after the battle, it could never end.
  expect(await refused(ben, 'takeCharter', { ...here, seat: seat + 1000 })).toBe('guildBattle');
  // Fighters can join only after the time to gather has passed, even those of the guild that holds
  // the seat.
  expect(await refused(ann, 'joinBattle', fight)).toBe('seatNotPledged');
  ahead += GATHER_MS;
  for (const player of [ann, ben]) await as(player, 'joinBattle', fight);
  ann.client.enter('land.1', LOOK);
  await until(() => ann.client.status === 'open');
  const won: unknown[] = [];
  ann.client.notice.on((kind, args) => kind === 'battleOver' && won.push(args['winner']));
  // Ann is the only fighter of her side. Her fall leaves it empty, which ends the battle in the
  // same request.
  const fallen = await as(ann, 'fellInBattle', { ...fight, by: ben.character });
  expect(fallen['battle']).toBeNull();
  await until(() => won.length > 0);
  expect(won).toEqual([readGuildNews(await as(ben, 'guild')).guild?.name]);
  const after = readCharter(await as(ben, 'charter', here));
  expect([after.holder?.id, after.past[0]?.record]).toMatchObject([wolves, { f: [wolves, owls], w: 0 }]);
  expect(readGuildNews(await as(ben, 'guild')).guild?.seat).toBe(seat);
  // The latest deal is the winner's reward: 250 silver and a single item that is not money.
  const [honour] = readDeals((await ask(ben.service, 'deals', { id: ben.character }))['deals']).slice(-1);
  expect(honour?.gets.silver).toBe(250);
  expect(honour?.gets.items.map(({ group }) => group === 'Currency')).toEqual([false]);

  // No fighter comes to the next one: the Charter stays where it is.
  ahead += 2 * 3_600_000;
  // The sides have changed: Ann's guild lost the Charter and now calls the battle against Ben's.
  await as(ann, 'callBattle', here);
  // Gathering and fighting pass in one step, without anyone joining.
  ahead += GATHER_MS + FIGHT_MS;
  expect((await as(ann, 'ownBattle'))['battle']).toBeNull();
  const sql = await database();
  // In order of time, the battle that was fought paid a reward and the one without fighters did
  // not. Both still count as past battles of the seat.
  const paid = await sql`select paid from battles where seat = ${seat} order by begins`;
  expect(paid.map((battle) => battle['paid'])).toEqual([true, false]);
  expect(textOf(recordOf((await as(ann, 'charter', here))['holder'])['id'])).toBe(wolves);
  expect(recordsOf((await as(ann, 'charter', here))['past'])).toHaveLength(2);
});

test('a fighter who never reports their fall is out after many blows by opponents, or once their game is closed', async () => {
  let ahead = 0;
  const { place } = await start({ now: () => Date.now() + ahead });
  const [ann, ben, cid] = [await comes('Ann', place), await comes('Ben', place), await comes('Cid', place)];
  const dan = await comes('Dan', place);
  // Ben's guild is founded as the opponent, but only the id of Ann's is needed later.
  const [owls] = [await found(ann), await found(ben)];
  // Cid and Dan join Ann's guild, but Dan stays out of the battle. He is there to ask about it
  // without being a fighter.
  for (const player of [cid, dan]) {
    await as(ann, 'inviteToGuild', { to: player.character });
    await as(player, 'joinGuild', { guild: owls });
  }
  for (const player of [ann, ben]) await as(player, 'payGuild', { gold: 2000 });
  const here = { seat: 183_000 + founded, town: 'Ravenfield' };
  await as(ann, 'takeCharter', here);
  const fight = { battle: readCharter(await as(ben, 'callBattle', here)).battle?.record.s };
  ahead += GATHER_MS;
  for (const player of [ann, ben, cid]) await as(player, 'joinBattle', fight);
  // Blows are counted directly, without a relay, on the same database and the same shifted clock
  // as the service.
  const blows = new BattleBlows(await database(), () => Date.now() + ahead);
  const strikes = async (from: Player, to: Player) => {
    // Blows come 600 ms apart. After every 40 of them, which is 24 seconds, the three fighters ask
    // for their battle, so none of them seems to have closed the game in the meantime.
    for (let blow = 0; blow < MAX_BLOWS; blow++) {
      ahead += 600;
      blows.count(from.character, to.character);
      if (blow % 40 === 0) for (const player of [ann, ben, cid]) await as(player, 'ownBattle');
    }
  };
  // Ben does the asking, so each use also shows that Ben is still there, while Ann and Cid stay
  // silent.
  const isDown = async ({ character }: Player) =>
    recordOf(recordOf(recordOf((await as(ben, 'ownBattle'))['battle'])['roll'])[character])['down'];
  // Ann and Cid are in the same guild, so her blows do not bring him down. The same number of
  // blows from Ben, an opponent, puts Ann out.
  await strikes(ann, cid);
  await strikes(ben, ann);
  // `count` is not awaited, so the fall may reach the database a little later.
  await vi.waitFor(async () => expect(await isDown(ann)).toBe(true));
  expect(await isDown(cid)).toBe(false);
  // The service was down. A member who does not fight is the first to be back.
  ahead += 70_000;
  // All fighters have been silent for at least 70 seconds, but so was everyone else. The first
  // request after such a gap must not put them out.
  expect((await as(dan, 'ownBattle'))['battle']).not.toBeNull();
  expect(await isDown(cid)).toBe(false);
  ahead += 40_000;
  // Cid has been silent for 110 seconds or more, but only for 40 since requests arrive again, and
  // he still stands.
  expect(await isDown(cid)).toBe(false);
  ahead += 40_000;
  // After 80 seconds Cid is out. Ann is down already, so their side has no one left and the battle
  // is over.
  expect((await as(ben, 'ownBattle'))['battle']).toBeNull();
});

test('a fighter who stands for half of a battle earns an Honour, even if they fall near its end', async () => {
  let ahead = 0;
  const { place } = await start({ now: () => Date.now() + ahead });
  const [ann, ben, cid] = [await comes('Ann', place), await comes('Ben', place), await comes('Cid', place)];
  const [owls] = [await found(ann), await found(ben)];
  const here = { seat: 183_000 + founded, town: 'Ravenfield' };
  await as(ann, 'inviteToGuild', { to: cid.character });
  await as(cid, 'joinGuild', { guild: owls });
  for (const player of [ann, ben]) await as(player, 'payGuild', { gold: 2000 });
  await as(ann, 'takeCharter', here);
  const fight = { battle: readCharter(await as(ben, 'callBattle', here)).battle?.record.s };
  ahead += GATHER_MS;
  for (const player of [ann, ben]) await as(player, 'joinBattle', fight);
  // Twelve steps of 5% are 60% of the battle. Ann and Ben ask at each step, which keeps them from
  // being put out for silence.
  for (let part = 0; part < 12; part++) {
    ahead += FIGHT_MS * 0.05;
    for (const player of [ann, ben]) await as(player, 'ownBattle');
  }
  // Cid joins with 40% left, too late to stand for half. He must come before Ann falls, because
  // her fall would otherwise leave the side empty and end the battle.
  await as(cid, 'joinBattle', fight);
  await as(ann, 'fellInBattle', fight);
  // This goes past the end of the battle, and Ben's request then closes it.
  ahead += FIGHT_MS;
  await as(ben, 'ownBattle');
  const honoured = await Promise.all(
    [ann, ben, cid].map(async ({ service, character }) => {
      const deals = readDeals((await ask(service, 'deals', { id: character }))['deals']);
      // None of the three gets items in any other way in this test, so a deal with items is the
      // Honour.
      return deals.some(({ gets }) => gets.items.length > 0);
    }),
  );
  expect(honoured).toEqual([true, true, false]);
});

test('chairs go to the most Merit, among members of some days on accounts of some age', async () => {
  let ahead = 0;
  const { place } = await start({ now: () => Date.now() + ahead });
  const [old, fresh] = [await comes('Old', place), await comes('Fresh', place)];
  const [{ key: guild }] = GUILDS as [(typeof GUILDS)[number]];
  const week = 7 * 24 * 3_600_000;
  const sql = await database();
  // The test of hourly Merit uses this same guild. Its rows would put other characters on the
  // chairs.
  await sql`delete from merits where guild = ${guild}`;
  // Old declares the membership now, while Fresh is first heard of in this guild two weeks later,
  // with the report of Merit.
  await as(old, 'chairs', { memberOf: [guild] });
  ahead += 2 * week;
  for (const [player, merit] of [
    [old, 5],
    [fresh, 20],
  ] as const)
    await as(player, 'merit', { guilds: [{ guild, merit, high: true }] });
  ahead += week;
  // Without `memberOf` the request leaves the membership as it is, so asking does not reset the
  // days.
  const chairOf = async (player: Player) =>
    recordsOf((await as(player, 'chairs', {}))['chairs'])[0]?.['rank'];
  // In the third week Fresh has more Merit, 20 against 5, but has been a member for one week only.
  // Old is therefore the head, and Fresh has no chair.
  const first = [await chairOf(old), await chairOf(fresh)];
  ahead += week;
  // A week later Fresh has been a member long enough and becomes the head, and Old moves down to
  // the council.
  expect([first, [await chairOf(old), await chairOf(fresh)]]).toEqual([
    [HEAD, undefined],
    [COUNCIL, HEAD],
  ]);
  // Leaving the guild resets the days of membership.
  await as(fresh, 'chairs', { memberOf: [] });
  // The chair is lost at once: the clock has not moved since Fresh held it.
  expect(await chairOf(fresh)).toBeUndefined();
});

test('bouts in a capital make a ladder, and the best of a week gets the prize once', async () => {
  let ahead = 0;
  const { place } = await start({ now: () => Date.now() + ahead });
  const players = [await comes('Ann', place), await comes('Ben', place), await comes('Cid', place)];
  const [ann, ben, cid] = players as [Player, Player, Player];
  const [crown] = CROWNS;
  const seat = mapIdOf(crown!);
  // The loser reports a bout. Ben loses four times and Cid once, but Ann has 4 wins and not 5:
  // Ben's fourth loss to the same player does not count. Cid, with one loss, stands above Ben.
  for (const loser of [ben, ben, ben, ben, cid]) await as(loser, 'boutLost', { to: ann.character, seat });
  // Bouts count only at the seat of a capital.
  expect(await refused(ben, 'boutLost', { to: ann.character, seat: 5 })).toBe('badSeat');
  const ladder = readCharter(await as(ann, 'charter', { seat })).tourney?.ladder ?? [];
  expect(ladder.slice(0, 2)).toMatchObject([{ wins: 4, losses: 0 }, { losses: 1 }]);
  // The prize is given for a week that is over.
  ahead += 7 * 24 * 3_600_000;
  const sql = await database();
  // Run twice, each time in its own transaction, as a repeated job would. The second run must find
  // the prize already given.
  for (let turn = 0; turn < 2; turn++) await sql.begin((inner) => crownChampions(inner, Date.now() + ahead));
  const deals = readDeals((await ask(ann.service, 'deals', { id: ann.character }))['deals']);
  // A single deal with the prize shows that it was paid once.
  expect(deals.map(({ gets }) => gets.silver)).toEqual([TOURNEY_PRIZE]);
  // The title is read from the account's record and not from the deals.
  expect(recordOf((await ask(ann.service, 'record'))['held'])['titles']).toEqual(['champion']);
});
