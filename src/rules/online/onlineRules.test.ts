/*
 * Checks the rules of shared play on literal input: what is accepted, what is refused, and how far
 * counts and texts are cut. Several tests walk a table of inputs and wanted results. Times are
 * passed in as arguments, so the rules do not wait on a real clock. The language is shared state,
 * so the test that changes it sets English again at its end.
 */
import { expect, test } from 'vitest';
import { setLanguage } from '../../text/textManager';
import type { SpellEffect } from '../entity';
import { powerType } from '../items/artifacts';
import { makeByName } from '../items/makeItem';
import { effectType } from '../magic/effects';
import { SPELLS } from '../magic/spells';
import { RateLimiter } from './buckets';
import { ARMED, CARRIES_LIGHT, MOVES, moveOf } from './frames';
import { readKindSpell } from './kindSpell';
import { formatEventTime, formatPastTime, lettersNotice, MAX_BODY_LENGTH, reportOn } from './letters';
import { validateItemLook } from './looks';
import { GAME_SENDS } from './messages';
import { parseOwnershipKey } from './ownership';
import { type Deeds, NO_DEEDS, readDeeds, reportOf } from './renown';
import { isValidRoom, parseRoom, roomName } from './rooms';
import { validateSpotRecord } from './spot';
import { MAX_LINE_LENGTH, normalizeChatText, parseDiceExpression } from './talk';
import { nextHourAt, worldMinutesAt } from './worldTime';
import { worthOf } from './worth';

test('dice expressions are parsed', () => {
  // A result holds the number of dice, their sides and the number added. Sides alone mean one die,
  // so '20' gives 1, 20, 0; null marks a refused text.
  const cases: [unknown, number[] | null][] = [
    [undefined, [1, 100, 0]],
    ['  ', [1, 100, 0]],
    ['20', [1, 20, 0]],
    ['d%', [1, 100, 0]],
    ['2D6 + 3', [2, 6, 3]],
    ['3d6-2', [3, 6, -2]],
    ['100d6', null],
    ['d12345', null],
    ['2d6+10000', null],
    ['0d6', null],
    ['d1', null],
    ['abc', null],
  ];
  for (const [text, wanted] of cases) {
    const roll = parseDiceExpression(text);
    expect(roll && [roll.n, roll.m, roll.k], String(text)).toEqual(wanted);
  }
});

test('ownership keys are parsed, and numbers that are too large are refused', () => {
  // 2 ** 53 - 1 is the largest safe integer, so one more is refused. The last two homes fail for
  // one reason each: building 0, then a map above 4294967295.
  const cases: [unknown, unknown][] = [
    ['caravan:ann:c1', { caravan: { owner: 'ann', character: 'c1' } }],
    ['boat:ann:c1:9007199254740991', { owner: 'ann', character: 'c1', boatUid: 2 ** 53 - 1 }],
    ['boat:ann:c1:9007199254740992', null],
    ['home:ann:c1:0:1', { owner: 'ann', character: 'c1', mapId: 0, buildingKey: 1 }],
    ['home:ann:c1:4294967295:0', null],
    ['home:ann:c1:4294967296:1', null],
    [7, null],
  ];
  for (const [key, wanted] of cases) expect(parseOwnershipKey(key), String(key)).toEqual(wanted);
});

test("only helpful effects of another player's spell work, limited to a mage's strength", () => {
  const type = (key: Parameters<typeof effectType>[0]) => effectType(key);
  const spell = (...effects: SpellEffect[]) => ({ name: 'Gift', element: 4, rangeType: 2, icon: 0, effects });
  const heal = { type: type('heal'), magnitudeMin: 5, magnitudeMax: 1e9 };
  // Damage is dropped and the heal stays, its top strength cut from a billion to 100.
  expect(readKindSpell(spell(heal, { type: type('damage') }))?.effects).toEqual([
    { ...heal, magnitudeMax: 100 },
  ]);
  // Once its only effect is dropped, the whole spell is refused, not returned with an empty list.
  for (const key of ['damage', 'paralyze', 'recall', 'shapechange', 'dispel'] as const)
    expect(readKindSpell(spell({ type: type(key) })), key).toBeNull();
  expect(readKindSpell('heal me')).toBeNull();
});

test('an item look keeps its valid fields and a copy of its glow', () => {
  const glow = { colour: [1, 0.5, 0], strength: 0.4, hidden: 'x' };
  const sword = {
    templateIndex: 120,
    group: 'Weapons',
    equipSlot: 26,
    material: 4096,
    dye: 3,
    glow,
    more: 1,
  };
  const look = validateItemLook(sword);
  expect(look).toEqual({
    templateIndex: 120,
    group: 'Weapons',
    equipSlot: 26,
    dye: 3,
    glow: { colour: [1, 0.5, 0], strength: 0.4 },
  });
  // Changes the source after the check: a look that shared the colour array would now show 0.
  glow.colour[0] = 0;
  expect(look?.glow?.colour[0]).toBe(1);
  // A wrong slot refuses the whole look, but a wrong glow, as in the next check, costs only the
  // glow.
  expect(validateItemLook({ ...sword, equipSlot: 27 })).toBeNull();
  expect(validateItemLook({ ...sword, glow: { colour: [1, 2, 0], strength: 1 } })?.glow).toBeUndefined();
});

test('a spot must be on the map, both edges included', () => {
  const spot = (x: unknown, y: unknown, z: unknown) =>
    validateSpotRecord({ s: 'gate', p: 'r.3', c: [x, y, z], q: 1 });
  expect(spot(0, -100_000, 33_554_432)).toEqual({ s: 'gate', p: 'r.3', c: [0, -100_000, 33_554_432] });
  // Each spot has one wrong coordinate: just past an edge, or a number sent as text, which is not
  // converted.
  for (const wrong of [spot(-0.5, 0, 0), spot(0, 100_001, 0), spot(0, 0, 33_554_433), spot('1', 0, 0)])
    expect(wrong).toBeNull();
});

test('every move can be read with flags added', () => {
  // A move's index is its number; both flags are added to it, and `moveOf` must still find the
  // same move.
  expect(MOVES.map((_, move) => moveOf(move + CARRIES_LIGHT + ARMED))).toEqual([...MOVES]);
});

test('room names are parsed back to their rooms, and other texts are refused', () => {
  for (const room of [
    { kind: 'land', region: 17 },
    { kind: 'house', map: 4_294_967_295, building: 12 },
    { kind: 'dungeon', map: 5 },
    { kind: 'instance', map: 5, owner: 'ann-1' },
  ] as const) {
    expect(parseRoom(roomName(room))).toEqual(room);
  }
  // Refused here are a missing name, a missing region, a map one above the highest, a path with
  // slashes, and a value that is no text.
  for (const name of ['', 'land.', 'dungeon.4294967296', 'land.1/../2', null])
    expect(isValidRoom(name)).toBe(false);
});

test('a chat line has one line, no hidden characters, and is not cut within a character', () => {
  // The line break counts as a space, the direction mark and the bell vanish, and the spaces left
  // over become one.
  expect(normalizeChatText('  Hail,\n\u202e friend \u0007 ')).toBe('Hail, friend');
  expect(normalizeChatText(' \u200b ')).toBe('');
  // The emoji takes two UTF-16 units, so the text is one unit too long. Cutting at the limit would
  // leave half of it; it must go whole.
  const long = normalizeChatText(`${'a'.repeat(MAX_LINE_LENGTH - 1)}😀`);
  expect(long).toBe('a'.repeat(MAX_LINE_LENGTH - 1));
});

test('a player who sends chat too fast must wait, and a clock set back does not refill the limit', () => {
  const talk = new RateLimiter(GAME_SENDS);
  const says = (now: number) => talk.take('chat', now);
  // All 20 tries come at the same moment, so nothing refills between them and just 5 pass.
  expect(Array.from({ length: 20 }, () => says(1000)).filter(Boolean)).toHaveLength(5);
  expect([says(0), says(3000)]).toEqual([false, true]);
});

test('midnight of the shared world is on the hour', () => {
  // Months count from 0, so 5 is June. `Date.UTC` keeps the moment the same in any time zone.
  const noon = Date.UTC(2026, 5, 3, 14, 30);
  expect((worldMinutesAt(noon) / 60) % 24).toBeCloseTo(12);
  expect((worldMinutesAt(nextHourAt(20, noon)) / 60) % 24).toBeCloseTo(20);
});

test("deeds beyond one report's limit are sent with the next ones, and all count", () => {
  const left = { ...NO_DEEDS, felled: 130, gates: 2 };
  const counted: Deeds[] = [];
  // Felled goes 130, 70, 10, 0 and gates 2, 1, 0. Only what was told is taken off, so the rest
  // waits for the next report.
  for (let report = 0; report < 3; report++) {
    const told = reportOf(left);
    counted.push(readDeeds(told));
    left.felled -= told.felled;
    left.gates -= told.gates;
  }
  expect(counted.map(({ felled, gates }) => [felled, gates])).toEqual([
    [60, 1],
    [60, 1],
    [10, 0],
  ]);
});

test('a report has the newest lines of a player who says much, as far as there is room', () => {
  const said = ['A', 'B', 'C', 'D', 'E', 'F'].map((letter) => letter.repeat(MAX_LINE_LENGTH));
  expect(reportOn('He shouts.', ['Boo', 'BOO'])).toBe('He shouts.\n> Boo\n> BOO');
  // The opening text alone has 380 characters, so six full lines do not fit; the oldest, A, gives
  // way.
  const long = reportOn('He shouts all day. '.repeat(20), said);
  expect([long.includes('> A'), long.includes('> B'), long.endsWith('F')]).toEqual([false, true, true]);
  expect(long.length).toBeLessThanOrEqual(MAX_BODY_LENGTH);
});

test('notices about letters are short, and so are their times', () => {
  const letters = [{ name: 'Ann', subject: 'Rats' }];
  expect(lettersNotice({ kind: 'new', letters })).toBe(
    'A letter from Ann: "Rats". Open Social, then Letters.',
  );
  expect(lettersNotice({ kind: 'new' })).toBe('0 new letters. Open Social, then Letters.');
  expect(lettersNotice({ kind: 'unread', count: 1 })).toBe(
    'You have 1 unread letter. Open Social, then Letters.',
  );
  // Friday 3 July, in local time like the other dates here, so the wanted hours hold in any time
  // zone.
  const now = new Date(2026, 6, 3, 18, 5).getTime();
  // Five days ahead, the weekday is enough; eight days ahead it would be ambiguous, so the date is
  // added.
  const cases: [days: number, wanted: string][] = [
    [0, '18:05'],
    [-1, 'Thursday 18:05'],
    [5, 'Wednesday 18:05'],
    [8, 'Saturday 11 July 18:05'],
  ];
  for (const [days, wanted] of cases)
    expect(formatEventTime(new Date(2026, 6, 3 + days, 18, 5).getTime(), now)).toBe(wanted);
  expect(formatPastTime(new Date(2026, 6, 2, 18, 5).getTime(), now)).toBe('Thursday 18:05');
  const lastMonth = new Date(2026, 5, 12, 18, 5).getTime();
  expect(formatPastTime(lastMonth, now)).toBe('Friday 12 June 18:05');
  // The table is empty, so the Polish day and month cannot come from it.
  setLanguage('pl', { table: new Map() });
  expect(formatPastTime(lastMonth, now)).toBe('piątek, 12 czerwca 18:05');
  setLanguage('en');
});

test.each([
  ['a spell that enchanters sell', 'Spark', true],
  ["the spell of a prince's razor", 'Lucky Cut', false],
])('the service believes in a dagger with %s: %s, %s', (_, name, isBelieved) => {
  const { id } = SPELLS.find((spell) => spell.name === name)!;
  const enchantments = [{ type: powerType('CastWhenStrikes'), param: id }];
  // `worthOf` answers with a number that is not finite for an item the service does not believe
  // in.
  expect(Number.isFinite(worthOf({ ...makeByName('Dagger'), enchantments }))).toBe(isBelieved);
});
