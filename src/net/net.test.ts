/*
 * Checks how a character enters and leaves the shared world and how players meet there: conversion
 * of saves, matching of backups, trades, duels, pose playback, market requests, searches and chat.
 * Times are plain numbers handed to the code, so hours pass at once and a limit can be met to the
 * millisecond. The trade tests run two sessions against a link and a service that are simulated in
 * memory. Many tests go on from the state that their earlier steps left, so the order of their
 * statements matters.
 */
import { describe, expect, test } from 'vitest';
import type { UnknownRecord } from '../core/loose';
import type { TimePaths } from '../core/saveSection';
import type { Entity } from '../rules/entity';
import type { ItemRecord } from '../rules/items/item';
import { makeItem } from '../rules/items/makeItem';
import { templateNamed } from '../rules/items/templates';
import { addEffect } from '../rules/magic/activeEffects';
import { clanOf } from '../rules/magic/vampirism';
import { convertSaveForJoin, convertSaveForLeaving } from '../rules/online/convertSaveForJoin';
import { duelHindrance, duellist, sheetOf } from '../rules/online/duel';
import type { Pose } from '../rules/online/frames';
import { type Goods, hasGoods, readGoods, settleDeals } from '../rules/online/trade';
import { testCharacter } from '../rules/testCharacter';
import type { Save } from '../systems/saves/saveSlots';
import { backupKey, matchBackups, nextBackup } from './account/backups';
import { type MarketState, marketRequest, searchListings } from './account/market';
import { chatMatches, parseEventCommand, readChatLine } from './relay/chatCommands';
import { PoseBuffer } from './relay/poseBuffer';
import { type Settlement, TradeSession, type TradeStep } from './relay/tradeSession';

describe('converting a save for the shared world and back', () => {
  const save = {
    format: 1,
    info: { stamp: 'a' },
    sections: {
      clock: { minutes: 1000.5 },
      character: { effects: [{ since: 900 }, { since: 0 }], name: 'Ann' },
      chests: { a: 400, b: 500 },
      family: { asked: 2, wedding: null },
      roads: { market: 950 },
      people: { bob: [1, 'known'], cat: [0, 'known'] },
    },
  } as unknown as Save;
  // Fields are grouped by unit and by the clock they follow. Days shift by whole days instead of
  // minutes, and the two world groups also take account of the time that the world ran ahead of
  // the player. In a path, a star stands for every entry and a number for a place in a list.
  const moments = new Map<string, TimePaths>([
    ['clock', { minutes: ['minutes'] }],
    ['character', { minutes: ['effects.*.since'] }],
    ['chests', { minutes: ['*'] }],
    ['family', { days: ['asked', 'wedding'] }],
    ['roads', { worldMinutes: ['*'] }],
    ['people', { worldDays: ['*.0'] }],
  ]);

  // Both clocks count in whole minutes for the shift: 51,000 - 1,000 = 50,000. The player's half
  // minute is therefore still there afterwards, and an effect since 900 becomes one since 50,900.
  // The zeros stay, because they mean that something never happened.
  test('keeps the difference between all times and the clock, and leaves "never" unchanged', () => {
    const joined = convertSaveForJoin(save, 51_000.9, moments);
    expect(joined.sections).toMatchObject({
      clock: { minutes: 51_000.5 },
      character: { effects: [{ since: 50_900 }, { since: 0 }], name: 'Ann' },
      chests: { a: 50_400, b: 50_500 },
      // From day 1 to day 36.
      family: { asked: 37, wedding: null },
      roads: { market: 50_950 },
      people: { bob: [36, 'known'], cat: [0, 'known'] },
      online: { joinFresh: true, worldMinutes: 51_000 },
    });
    // The conversion must work on a copy, since the player goes on using the original save
    // offline.
    expect(save.sections['clock']).toEqual({ minutes: 1000.5 });
    // A save that already has the online section is not shifted a second time, even if the world's
    // clock has moved on to 60,000.
    expect(convertSaveForJoin(joined, 60_000, moments)).toEqual(joined);
    expect(convertSaveForLeaving(joined, moments)).toEqual(save);
  });

  test("keeps times that follow the world's clock relative to that clock, which went on meanwhile", () => {
    // The world stands at 51,060 + 4,320 = 55,380, so the market's time is the present by the
    // world's clock, just as the chest's time is the present by the player's.
    const { sections, ...rest } = convertSaveForJoin(save, 51_000.9, moments);
    // Three days and a night have passed in the world, of which the player has played one hour.
    const lived = {
      ...sections,
      clock: { minutes: 51_060.5 },
      chests: { a: 51_060 },
      roads: { market: 55_380 },
      people: { bob: [38, 'known'] },
      online: { ...(sections['online'] as object), ahead: 4320 },
    };
    // The chest goes back by the shift alone: 51,060 - 50,000 = 1,060. The market also loses the
    // 4,320 minutes ahead: 55,380 - 54,320 = 1,060. Bob was known on day 38 of a world at day 39,
    // one day ago, which is day 0 for a player at day 1.
    const { clock, chests, roads, people } = convertSaveForLeaving(
      { ...rest, sections: lived },
      moments,
    ).sections;
    expect({ clock, chests, roads, people }).toEqual({
      clock: { minutes: 1060.5 },
      chests: { a: 1060 },
      roads: { market: 1060 },
      people: { bob: [0, 'known'] },
    });
  });

  test("uses the shared world's levelling rules, and nobody buys back houses and ships from elsewhere", () => {
    const rich = {
      ...save,
      sections: {
        ...save.sections,
        character: {
          levelingSystem: 'ulmenreach',
          level: 4,
          readyToLevelUp: true,
          currentLevelUpSkillSum: 200,
        },
        holdings: { homes: [{ location: 'Ashford', price: 900 }] },
        boats: { boats: [{ uid: 1, due: null }] },
      },
    } as unknown as Save;
    // The starting sum is worked back from the current one, 200 - 34 = 166, so that the character
    // stays at level 4 with no progress instead of keeping the readiness to level up.
    const joined = convertSaveForJoin(rich, 51_000, moments);
    expect(joined.sections).toMatchObject({
      // The next level is the fifth.
      character: {
        levelingSystem: 'classic',
        levelProgress: 0,
        startingLevelUpSkillSum: 200 - (7 + 8 + 9 + 10),
      },
      holdings: { homes: [{ crossed: true }] },
      boats: { boats: [{ crossed: true }] },
    });
    // The mark is set to false on the way back, not removed, so the home and the boat count as the
    // player's own again.
    expect(convertSaveForLeaving(joined, moments).sections).toMatchObject({
      holdings: { homes: [{ crossed: false }] },
      boats: { boats: [{ crossed: false }] },
    });
  });

  // This clan is derived from the time of infection, which the conversion shifts. Without a record
  // of the clan made before the shift, the character would change clans on joining.
  test('a vampire of an older save keeps the clan that followed from a time', () => {
    const racialOverride = { kind: 'vampire', since: 903, fedAt: 900 };
    const old = { ...save, sections: { ...save.sections, character: { racialOverride } } } as unknown as Save;
    const known = new Map([['character', { minutes: ['racialOverride.since'] }]]);
    const joined = convertSaveForJoin(old, 51_000, known).sections['character'] as unknown as Entity;
    expect(clanOf(joined)).toEqual(clanOf({ racialOverride } as unknown as Entity));
    // Proves that the time was really moved; otherwise the equal clans above would show nothing.
    expect(joined.racialOverride?.since).not.toBe(903);
  });

  test('changes nothing without a valid time', () => {
    expect(convertSaveForJoin(save, Number.NaN, moments)).toEqual(save);
  });
});

test('saves are matched with backups by stamp, otherwise by character and slot', () => {
  // Only slot, stamp, time and character matter for matching; the other fields just complete the
  // record.
  const save = (slot: number, stamp: string, savedAt: number, life = 'ann') => ({
    slot,
    info: { stamp, savedAt, life, name: 'Ann', level: 1, place: '', gold: 0, minutes: 0 },
  });
  const backup = (...of: Parameters<typeof save>) => {
    const entry = save(...of);
    return { key: backupKey(entry), info: entry.info, at: 0 };
  };
  // All four saves have the same time, 10, so the times 5 and 20 of the backups alone decide
  // between older and newer.
  const here = [save(1, 'a', 10), save(2, 'b', 10), save(3, 'c', 10), save(4, 'd', 10)];
  // The first was restored into another slot; the backup of the second is older, that of the third newer.
  const there = [backup(9, 'a', 10), backup(2, 'x', 5), backup(3, 'y', 20), backup(4, 'z', 9, 'ben')];
  // An equal stamp wins although the slots are 1 and 9. The fourth backup has the right slot but
  // belongs to another character, so it matches nothing and is listed as elsewhere.
  const rows = matchBackups(here, there);
  expect(rows.here.map(({ state }) => state.kind)).toEqual(['saved', 'wait', 'newer', 'none']);
  expect(rows.elsewhere).toEqual([there[3]]);
  // The slots of the second and third had other saves, of which the backup may be the only copy.
  expect(rows.here.map(nextBackup)).toEqual([
    { key: there[0]!.key, replaces: null },
    { key: there[1]!.key, replaces: there[1] },
    { key: there[2]!.key, replaces: there[2] },
    { key: 'ann 4', replaces: null },
  ]);
  // In slot 0 an older backup is overwritten without being reported as replaced, unlike in slot 2
  // above, where the same difference of times names the old backup.
  const quick = matchBackups([save(0, 'e', 10)], [backup(0, 'x', 5)]).here[0]!;
  expect(nextBackup(quick)).toEqual({ key: 'ann 0', replaces: null });
});

describe('a trade between two players', () => {
  const thing = (name: string) => makeItem(templateNamed(name).index);
  // Replaces whatever the character carried and sets the gold to 100, so later sums start from
  // known amounts.
  const pack = (entity: Entity, ...items: ItemRecord[]) => Object.assign(entity, { items, gold: 100 });
  const goods = (items: readonly ItemRecord[], gold = 0) => readGoods({ items, gold })!;

  // Two sessions that share one clock, one link and one service. Nothing moves by itself: a test
  // changes the state and then calls `pass` to let time go by.
  function pair() {
    let now = 0;
    let open = true;
    const settled: [Goods, Goods][] = [];
    const halves = new Map<string, string>();
    // The service's single verdict for both sides. Once it has left 'waiting' it never changes, so
    // a late commit or withdrawal only learns the result.
    let state: Settlement['state'] = 'waiting';
    const sides: TradeSession[] = [];
    const side = (own: number) =>
      new TradeSession(
        {
          // Looks up the other side at the time of sending, as both must exist first. The trip
          // through JSON gives the receiver its own objects, as a real line would. False tells the
          // session that the message did not go out.
          send: (data) => {
            if (open) sides[1 - own]!.receive(JSON.parse(JSON.stringify(data)) as TradeStep);
            return open;
          },
          commit: async (gives, gets) => {
            if (state !== 'waiting') return { state };
            // Each half is stored in the same order, Ann's goods before Ben's, so the two texts
            // are equal exactly if both sides agreed to the same exchange. Asking again just
            // overwrites the side's own half.
            halves.set(String(own), JSON.stringify(own === 0 ? [gives, gets] : [gets, gives]));
            if (halves.size === 2) state = halves.get('0') === halves.get('1') ? 'committed' : 'cancelled';
            return { state };
          },
          // A withdrawal counts only while a half is missing; after that the answer may well be
          // 'committed'.
          withdraw: async () => {
            if (state === 'waiting') state = 'cancelled';
            return { state };
          },
          settled: (gives, gets) => void settled.push([gives, gets]),
        },
        () => now,
      );
    sides.push(side(0), side(1));
    return {
      ann: sides[0]!,
      ben: sides[1]!,
      settled,
      link: (up: boolean) => {
        open = up;
      },
      // Both sides see the new time before any answer of the service is handled. The three awaits
      // then let the promises of commit and withdraw run through, so phases can be checked right
      // after.
      pass: async (ms: number) => {
        now += ms;
        for (const one of sides) one.update();
        await Promise.resolve();
        await Promise.resolve();
        await Promise.resolve();
      },
    };
  }

  test('exchanges the goods once both have confirmed the same ones', async () => {
    const { ann, ben, settled, pass } = pair();
    ann.offer(goods([thing('Torch')]));
    ben.offer(goods([], 30));
    await pass(10);
    ann.confirm();
    await pass(10);
    // After a change of goods, earlier confirmations are void.
    ben.offer(goods([], 3));
    await pass(10);
    // Ann's own confirmation and Ben's copy of it must both fall, or Ann could be bound to 3 gold
    // after agreeing to 30.
    expect([ann.myConfirm, ben.theirConfirm]).toEqual([false, false]);
    ann.confirm();
    ben.confirm();
    await pass(2000);
    await pass(2000);
    await pass(2000);
    expect([ann.phase, ben.phase]).toEqual(['done', 'done']);
    // Each side reports the deal from its own view: Ann gives no gold and gets 3, Ben the reverse.
    // Which side settles first is left open.
    expect(settled.map(([gives, gets]) => [gives.gold, gets.gold])).toEqual(
      expect.arrayContaining([
        [0, 3],
        [3, 0],
      ]),
    );
  });

  // Once Ann's confirmation is out, Ben may already have committed, so neither can end the trade
  // alone without risking that goods are doubled or lost.
  test('is ended only by the service once a confirmation was sent, with the same result for both', async () => {
    const { ann, ben, settled, pass, link } = pair();
    ann.offer(goods([], 5));
    await pass(10);
    ann.confirm();
    await pass(10);
    ben.confirm();
    // Ben's confirmation never arrives: he waits for the goods, and Ann gives up.
    link(false);
    expect(ben.phase).toBe('committing');
    // Ben has both confirmations and is bound to wait, so his cancelling is refused. Ann lacks
    // his, so hers is taken as a request to the service, and repeating it changes nothing.
    expect(ben.cancel()).toEqual({ ok: false, why: 'online.trade.changing' });
    expect(ann.cancel()).toEqual({ ok: true, pending: true });
    expect(ann.cancel()).toEqual({ ok: true, pending: true });
    // The link stays down, so the two can learn of the common end only from the service.
    for (let second = 0; second < 10; second++) await pass(1000);
    expect([ann.phase, ben.phase]).toEqual(['cancelled', 'cancelled']);
    expect(settled).toEqual([]);
    expect(ann.cancel()).toEqual({ ok: false });
  });

  test('ends for both if one side believes that the other has left', async () => {
    const { ann, ben, pass } = pair();
    ann.offer(goods([], 5));
    ann.confirm();
    await pass(10);
    // Ann's confirmation was sent, so she too needs the service's verdict. The link is up, and Ben
    // learns the reason although he never confirmed.
    ann.abandoned('left');
    for (let second = 0; second < 5; second++) await pass(1000);
    expect([ann.phase, ben.phase, ben.reason]).toEqual(['cancelled', 'cancelled', 'left']);
  });

  // With the link down from the start, the other side cannot have acted on the confirmation. The
  // result therefore has no `pending`, and the phase changes in the same call.
  test('a confirmation that has not been sent yet can be withdrawn at once', async () => {
    const { ann, pass, link } = pair();
    link(false);
    ann.offer(goods([], 5));
    ann.confirm();
    await pass(10);
    expect([ann.cancel(), ann.phase]).toEqual([{ ok: true }, 'cancelled']);
  });

  test('is cancelled if a message cannot be sent for more than six seconds', async () => {
    const { ann, pass, link } = pair();
    link(false);
    ann.offer(goods([], 5));
    // At exactly 6000 ms the trade is still open; it ends at 6001.
    await pass(6000);
    expect(ann.phase).toBe('open');
    await pass(1);
    expect([ann.phase, ann.reason]).toEqual(['cancelled', 'timeout']);
  });

  test('removes what an older inventory still has, and gives the new goods once', () => {
    // One stack of 20, of which 15 are offered, so a part of a stack has to be split off.
    const arrows = { ...thing('Arrow'), stackCount: 20 };
    const bearer = pack(testCharacter(), arrows, { ...thing('Dagger') });
    const offered = goods([{ ...arrows, stackCount: 15 }], 40);
    const purse = { silver: 9 };
    expect(hasGoods(bearer, purse, offered)).toBe(true);
    expect(hasGoods(bearer, purse, { ...offered, silver: 10 })).toBe(false);
    expect(hasGoods(bearer, purse, goods([{ ...arrows, stackCount: 21 }]))).toBe(false);
    const gets = { ...goods([thing('Torch')], 7), silver: 5 };
    // Gold ends at 100 - 40 + 7 = 67 and silver at 9 - 4 + 5 = 10; 20 - 15 leaves 5 arrows.
    settleDeals(bearer, purse, [{ gives: { ...offered, silver: 4 }, gets }]);
    expect([bearer.gold, purse.silver]).toEqual([67, 10]);
    expect(bearer.items.map(({ name, stackCount }) => [name, stackCount ?? 1])).toEqual([
      ['Arrow', 5],
      ['Dagger', 1],
      ['Torch', 1],
    ]);
    // Now 15 arrows are claimed but just 5 are left. The rest of the stack goes without an error,
    // and the torch from the earlier deal stays.
    settleDeals(bearer, purse, [{ gives: offered, gets: goods([]) }]);
    expect(bearer.items.map(({ name }) => name)).toEqual(['Dagger', 'Torch']);
  });

  test('removes a claimed piece that was used since, put away or dropped, and an unworn one first', () => {
    const dagger = thing('Dagger');
    // The copies keep `dagger` itself unchanged, so each claim below names the piece as it was
    // when offered, whatever has happened to the one in the pack.
    const bearer = pack(testCharacter(), { ...dagger, equipSlot: 3 }, { ...dagger });
    const ground: ItemRecord[] = [];
    // Settles the same claim again on each call; every call must take exactly one piece. The
    // ground is handed over as a further list to search.
    const gives = () =>
      settleDeals(bearer, { silver: 0 }, [{ gives: goods([dagger]), gets: goods([]) }], [ground]);
    gives();
    expect(bearer.items.map(({ equipSlot }) => equipSlot)).toEqual([3]);
    // Wear does not hide a piece, nor does wearing it: with no unworn copy left, the one in slot 3
    // goes.
    bearer.items[0]!.currentCondition = 1;
    gives();
    expect(bearer.items).toEqual([]);
    bearer.wagonItems = [{ ...dagger, currentCondition: 1 }];
    gives();
    expect(bearer.wagonItems).toEqual([]);
    bearer.atSmiths = [{ ...dagger, currentCondition: 1, repair: { at: 'smith', name: '', until: 5 } }];
    gives();
    expect(bearer.atSmiths).toEqual([]);
    ground.push({ ...dagger });
    gives();
    expect(ground).toEqual([]);
  });
});

test('other players move smoothly between received poses, but not through a pause', () => {
  const trail = new PoseBuffer();
  const out = { x: 0, y: 0, z: 0, a: 0, mv: 0 };
  const pose = (x: number, ts: number): Pose => ({ x, y: 0, z: 0, a: 0, mv: 1, ts });
  // Before the first pose there is nothing to show, which the caller learns from false.
  expect(trail.at(0, out)).toBe(false);
  trail.add(pose(0, 1000), 5000);
  trail.add(pose(1, 1100), 5100);
  // The sender's clock is 4000 behind, so 5230 is 1230 there. The expected middle between the
  // poses of 1000 and 1100 is 1050, which means that playback runs 180 ms late.
  trail.at(5230, out);
  expect(out.x).toBeCloseTo(0.5);
  // Long after the last pose the player stands at it; the movement is not continued by guesswork.
  trail.at(9000, out);
  expect(out.x).toBe(1);
  // A delayed pose and an older one do not change the clock difference.
  trail.add(pose(2, 5000), 9080);
  // This pose arrives after a newer one and is dropped, so 7 never shows up as a position.
  trail.add(pose(7, 4000), 9090);
  // This falls at 4720 on the sender's clock, within the pause from 1100 to 5000. Blending would
  // already give nearly 2, a slow glide through the whole pause.
  trail.at(8900, out);
  expect(out.x).toBe(1);
  // With the difference still at 4000 this is 5010, just past the pose of 5000. Had the delayed
  // pose raised the difference to 4080, it would be 4930 and x still 1.
  trail.at(9190, out);
  expect(out.x).toBe(2);
});

test('they still do after hours together, although their clocks drift apart', () => {
  const out = { x: 0, y: 0, z: 0, a: 0, mv: 0 };
  // In three hours a pace that is off by 0.00003 adds up to 324 ms, more than the playback delay,
  // in either direction. A clock difference fixed at the start would end in jumps or standstill.
  for (const pace of [0.99997, 1.00003]) {
    const trail = new PoseBuffer();
    let steps: number[] = [];
    for (let now = 0; now < 3 * 3_600_000; now += 100) {
      trail.add({ x: now / 100, y: 0, z: 0, a: 0, mv: 1, ts: now * pace }, now);
      // Four frames per pose, 25 ms apart, while x grows by 1 in 100 ms: each frame must advance
      // 0.25. Only the steps of the last round are kept, when the drift is greatest.
      steps = [0, 25, 50, 75].map((later) => {
        const { x } = out;
        trail.at(now + later, out);
        return out.x - x;
      });
    }
    for (const step of steps) expect(step).toBeCloseTo(0.25);
  }
});

test('a market request contains only the fields that its page needs', () => {
  const board = { region: '17', hubs: [5] };
  // The first three fields are cut off, so only those that depend on the page are compared.
  const asked = (state: Partial<MarketState>) =>
    Object.keys(marketRequest({ view: 'goods', family: '', currency: 'silver', ...state }, board)).slice(3);
  expect(asked({ view: 'mine', pieces: ['a'] })).toEqual(['pieces']);
  expect(asked({ view: 'orders', tier: 2 })).toEqual(['family']);
  expect(asked({ view: 'materials', tier: null, materials: null })).toEqual(['family']);
  // Tier 0 is a real choice and must be sent, whereas null above means that none was made.
  expect(asked({ view: 'materials', tier: 0, currency: 'gold' })).toEqual(['family', 'tier', 'currency']);
});

test('a listing is found if its texts contain every word of the query', () => {
  const row = (owner: string, map: number | null) => ({
    item: makeItem(templateNamed('Dagger').index),
    owner,
    map,
  });
  const rows = [row('Ann', 1), row('Ben Iron', null)];
  const words = { nameOf: ({ name }: ItemRecord) => name, townOf: () => 'Ironfield' };
  // A blank query returns the very same list, not a copy.
  expect(searchListings(rows, '  ', words)).toBe(rows);
  // The words may match in different texts: the first row has Iron in its town, the second in its
  // owner's name, and both have the dagger.
  expect(searchListings(rows, 'IRON dag', words)).toEqual(rows);
  // The second row has no map, so its town is not searched, although `townOf` would give one.
  expect(searchListings(rows, 'field', words)).toEqual([rows[0]]);
  const nameless = () => {
    throw new Error('no name');
  };
  // A row whose item cannot be named is left out, even though its owner matches, and the error
  // does not break the search.
  expect(searchListings(rows, 'ann', { nameOf: nameless })).toEqual([]);
});

test('chat lines are read as text or commands', () => {
  // The limits of a mute are inclusive: 10,080 minutes, seven days, pass, while 10,081 and 0 are
  // refused. Names may contain spaces, so the minutes are taken from the last word.
  const cases: [string, unknown][] = [
    ['  ', null],
    ['hail', { do: 'say', text: 'hail', channel: null, emote: false }],
    ['/tr a sword', { do: 'say', text: 'a sword', channel: 'trade', emote: false }],
    ['/rp draws her blade', { do: 'say', text: 'draws her blade', channel: null, emote: true }],
    ['/join guild', { do: 'tell', key: 'net.chat.badJoin', args: { cmd: 'join' } }],
    ['/leave LFG', { do: 'channel', id: 'lfg', on: false }],
    ['/roll 2d6', { do: 'roll', roll: { n: 2, m: 6, k: 0 } }],
    ['/mute Old Ben 10080', { do: 'mute', name: 'Old Ben', minutes: 10_080 }],
    ['/mute Ben 10081', { do: 'tell', key: 'net.mod.muteRange', args: { max: 10_080 } }],
    ['/mute Ben 0', { do: 'tell', key: 'net.mod.muteRange', args: { max: 10_080 } }],
    ['/mute', { do: 'tell', key: 'net.mod.usage', args: {} }],
    ['/trade', { do: 'turnTo', channel: 'trade' }],
    ['/ignore Old Ben', { do: 'ignore', name: 'Old Ben' }],
    ['/toString', { do: 'tell', key: 'chat.unknown', args: { command: 'tostring' } }],
  ];
  // The line is passed as the message, so a failure names its row of the table.
  for (const [line, wish] of cases) expect(readChatLine(line, null), line).toEqual(wish);
  // Null means that the line is another command; a wrong use of this one gives an error instead.
  expect(parseEventCommand('/eventful')).toBeNull();
  expect(parseEventCommand('/EVENT Off')).toEqual({ kind: '' });
  expect(parseEventCommand('/event raid off')).toEqual({ kind: '' });
  for (const wrong of ['/event', '/event raid on now', '/event feast'])
    expect(parseEventCommand(wrong)).toHaveProperty('error');
});

test('search matches have the right positions, even if lower case changes the length of a text', () => {
  // Matches do not overlap: after the one at 0 the search goes on at 2, not at 1.
  expect(chatMatches('aaaa', 'aa')).toEqual([
    [0, 2],
    [2, 4],
  ]);
  // Each İ becomes two units in lower case, so the first match is at 5 in the lowered text but at
  // 3 in the original. Cutting the original shows whether the positions were mapped back.
  const text = 'İİ gold 😀 Gold';
  expect(chatMatches(text, 'gold').map(([from, to]) => text.slice(from, to))).toEqual(['gold', 'Gold']);
  expect(chatMatches('#trade', '#trade')).toEqual([]);
});

describe('a duel', () => {
  test('can begin within ten metres, outdoors, and if the player is not busy', () => {
    const at = (distance: number, outdoors = true, busy = false) =>
      duelHindrance({ outdoors, distance, busy });
    // The limit of ten metres is itself still allowed.
    expect([at(10), at(10.1), at(5, false), at(5, true, true)]).toEqual([null, 'far', 'outdoors', 'notNow']);
  });

  test('limits the values that the other player sends to what a player can have', () => {
    const strong = testCharacter({ level: 7 });
    strong.skills.LongBlade = 90;
    strong.attributes.strength = 50;
    const fortified = {
      kind: 'fortify',
      stat: 'strength',
      source: 'worn:1',
      name: '',
      magnitude: 20,
    } as const;
    addEffect(strong, { ...fortified, minutesLeft: null });
    strong.career = { ...strong.career, name: 'Woodswoman', expertIn: ['Axe'] };
    // The sheet makes the same trip through JSON as on the line. It carries the strength in
    // effect, 50 + 20 = 70, so the copy needs no knowledge of the worn item.
    const told = JSON.parse(JSON.stringify(sheetOf(strong))) as UnknownRecord;
    expect(duellist('Ann', told)).toMatchObject({
      career: { expertIn: ['Axe'] },
      name: 'Ann',
      level: 7,
      isPlayer: false,
      attributes: { strength: 70 },
      skills: { LongBlade: 90 },
    });
    const made = duellist('Ann', {
      level: 1e9,
      attributes: { strength: 1e9 },
      skills: [],
      career: '__proto__',
    });
    // Impossible values are not cut down to the highest allowed but replaced by ordinary ones, so
    // sending huge numbers gains nothing. The wrong types for skills and career do not throw
    // either.
    expect([made.level, made.attributes.strength, made.skills.LongBlade]).toEqual([1, 50, 20]);
  });
});
