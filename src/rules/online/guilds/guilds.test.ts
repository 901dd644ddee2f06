/*
 * Pins down the rules of online guilds through plain function calls: who holds a power or may set
 * a rank, which names, arms and records are valid, and how battles, Charters and the tourney are
 * put into words. The table tests for arms and records start from one valid object and spread a
 * small change over it, so a refused row points to the changed part. The shared objects are never
 * altered, so the tests can run in any order.
 */
import { expect, test } from 'vitest';
import {
  guildBattleHonoursText,
  guildBattleTally,
  validateChapterRecord,
  validateGuildBattleRecord,
} from './battle';
import { chapterRanksNote } from './chapters';
import { charterLine, royalTourneyLines, type Seat, weekOf } from './charters';
import { type GuildPower, isGuildName, isGuildTag, maySetRank, ranksHoldingPower } from './guild';
import { areValidArms, FIRST_ARMS } from './heraldry';

test.each<[GuildPower, readonly number[]]>([
  [{ any: true }, [0, 1, 2, 3, 4]],
  [{ master: true }, [0]],
  [{ vault: true }, [0, 2]],
  [{ rule: 'isTrusted' }, [0, 1, 2]],
  [{ rule: 'isKing' }, []],
  [{ table: 'levers' }, [0, 1]],
  [{ table: 'hoard', power: 'gold' }, [0, 1]],
  [{ table: 'hoard', power: 'crown' }, []],
  [{ table: 'nowhere' }, []],
])('%o is held by the ranks %o', (power, ranks) => {
  expect(ranksHoldingPower(power, [20, 0, 3])).toEqual(ranks);
});

// Rank 0 is the highest. In the last case both other ranks are below rank 2 and the change is
// still refused, so a lower number alone is not enough to set ranks.
test('members can only give ranks below their own, to members below their own', () => {
  expect([maySetRank(1, 3, 2), maySetRank(1, 3, 1), maySetRank(1, 1, 2), maySetRank(2, 4, 3)]).toEqual([
    true,
    false,
    false,
    false,
  ]);
});

test('only readable names and tags are valid', () => {
  expect(["Wayrest's Own", 'ab', ' Wolves', 'A<b>'].map(isGuildName)).toEqual([true, false, false, false]);
  expect(['OWL', 'X', 'owl', 'OWLETS'].map(isGuildTag)).toEqual([true, false, false, false]);
});

// Each row changes FIRST_ARMS: azure field, gold border, ivory device, undivided. Ash is barred
// from field and device but not from the border. Sable on azure fails because both are dark. A
// second colour equal to field or border counts only once the field is divided, so the last row
// passes.
test.each([
  [{}, true],
  [{ border: 'azure' }, false],
  [{ border: 'ash' }, true],
  [{ field: 'ash', metal: 'sable' }, false],
  [{ metal: 'sable' }, false],
  [{ division: 'pale', second: 'azure' }, false],
  [{ division: 'pale', second: 'gold' }, false],
  [{ second: 'azure' }, true],
] as const)('arms with %o are valid: %s', (part, lawful) => {
  expect(areValidArms({ ...FIRST_ARMS, ...part })).toBe(lawful);
});

const fought = { f: ['wolves', 'owls'], w: 0, n: 'Ravenfield', i: 1000, e: 1600 };
/**
 * `x`, `c` and `e` sit at their highest accepted values; the rows below go one higher and are
 * refused.
 */
const called = { s: 'battle', x: 999, y: 499, c: 2 ** 32 - 1, i: 0, e: 172_800 };
// A battle may end at most 86,400 after its start: 1000 + 86,400 = 87,400 passes, one more fails.
// `x` in a battle and `w` in a chapter are refused as fields of the other record.
test.each([
  ['battle', {}, true],
  ['battle', { e: 87_400 }, true],
  ['battle', { e: 87_401 }, false],
  ['battle', { e: 1000 }, false],
  ['battle', { w: '1' }, false],
  ['battle', { f: ['owls', 'owls'] }, false],
  ['battle', { x: 1 }, false],
  ['chapter', {}, true],
  ['chapter', { e: 172_801 }, false],
  ['chapter', { c: 2 ** 32 }, false],
  ['chapter', { x: 1000 }, false],
  ['chapter', { w: 0 }, false],
])('the record of a %s with %o is valid: %s', (kind, part, sound) => {
  const isSound =
    kind === 'battle'
      ? validateGuildBattleRecord({ ...fought, ...part })
      : validateChapterRecord({ ...called, ...part });
  expect(isSound).toBe(sound);
});

test('a battle and an Honour are described in one line each', () => {
  // Without `down` a fighter counts as up, and `cid`, who has no side, is counted for neither
  // guild.
  const roll = {
    ann: { side: 'attack' as const, down: true },
    ben: { side: 'defend' as const },
    cid: { side: null, down: true },
  };
  expect(guildBattleTally({ roll }, { attack: 'Wolves', defend: 'Owls' })).toBe(
    'Owls  1 up / 0 down      Wolves  0 up / 1 down',
  );
  expect(guildBattleHonoursText({ silver: 250, xp: 12_345 })).toContain('12,345 Renown');
  expect(guildBattleHonoursText(null)).toMatch(/^No Honours this battle/);
});

test("a town's board names the holder, and a battle until it is over", () => {
  const seat: Seat = { name: 'Ravenfield', tier: 'palace', kingdom: '', holder: null, battle: null };
  expect(charterLine(seat)).toBe('Ravenfield. Its Charter is unheld.');
  expect(charterLine(seat, 'Owls')).toBe('Ravenfield, held by Owls.');
  expect(charterLine({ ...seat, tier: 'crown' }, 'Owls')).toBe(
    'Ravenfield, capital of the Kingdom of Ravenfield, held by Owls.',
  );
  const battle = { i: 100, e: 200 };
  // The battle's times are in seconds but the clock is in milliseconds. The slice drops
  // "Ravenfield, held by Owls.", which is 25 characters long. The start belongs to the battle, the
  // end does not.
  const at = (now: number) => charterLine({ ...seat, battle }, 'Owls', now * 1000).slice(25);
  expect([at(99), at(100), at(200)]).toEqual([
    expect.stringMatching(/^ A battle for it begins at/),
    ' They fight for it now.',
    '',
  ]);
});

test("the tourney's week changes on Sundays at 18:00 UTC, and its ladder lists the winners", () => {
  // Months count from 0, so this is 4 January 2026; one millisecond earlier still belongs to the
  // previous week.
  const sunday = Date.UTC(2026, 0, 4, 18);
  expect(weekOf(sunday) - weekOf(sunday - 1)).toBe(1);
  expect(royalTourneyLines(null)).toEqual([]);
  const [called, row] = royalTourneyLines({ prize: 1500, ladder: [{ name: '', wins: 2, losses: 1 }] });
  expect([called, row]).toEqual([expect.stringContaining(' 1,500 '), '1. Someone - 2 won, 1 lost']);
});

test.each([
  [[], null],
  [['Nobody'], null],
  [['FightersGuild', 'FightersGuild'], /^The Fighters Guild keeps ranks 8 and 9 for its chapters' Masters/],
  [['FightersGuild', 'Stendarr'], /^The Fighters Guild and the Temple of Stendarr keep .* their chapters'/],
])('the note about chairs for %o is %o', (guilds, words) => {
  const note = chapterRanksNote(guilds);
  // A missing note becomes an empty text, which neither pattern matches, so it fails where words
  // are expected.
  expect(words === null ? note === null : words.test(note ?? '')).toBe(true);
});
