/*
 * Checks births, courtship, talk, outings and ages on small families built in memory. The helpers
 * make plain records that a test adjusts, and `couple` returns a fresh family on each call,
 * because `rollChild`, `answerAsk` and `setBond` change the objects they are given. For the same
 * reason the order of calls within a test matters: later expectations rest on the days and favour
 * that earlier calls left behind. Listed draws or a constant stand in for chance.
 */
import { expect, test } from 'vitest';
import { coatOf } from '../towns/coats';
import { ageInFamily, ageOf, anniversary } from './ages';
import { rollChild } from './children';
import { answerAsk, courtshipLine } from './courtship';
import { type Bond, type Family, type FamilyMember, PLAYER_ID, setBond } from './family';
import { familyTalk } from './familyTalk';
import { outingOf } from './outings';

const member = (id: string, kind: FamilyMember['kind']): FamilyMember => ({
  id,
  kind,
  given: 'Anna',
  surname: 'Millford',
  gender: 'female',
  look: 'northWomanA',
  coat: 0,
  born: 0,
  home: null,
});
const bond = (stage: Bond['stage']): Bond => ({
  with: '7.0',
  name: 'Anna',
  stage,
  favour: 0,
  asked: 0,
  wedding: null,
});
const couple = (): Family => ({
  members: [
    { ...member(PLAYER_ID, 'player'), surname: 'Ashwell' },
    { ...member('7.0', 'resident'), partner: PLAYER_ID },
  ],
  bond: bond('wed'),
  others: [],
});
/**
 * Draws are handed out in order, and one more than listed fails the test. A null result without
 * draws thus also shows that no chance was rolled.
 */
const at = (day: number, ...draws: number[]) => ({
  day,
  rng: () => draws.shift() ?? expect.fail('drawn once too often'),
  at: null,
  settings: { race: 'breton' },
});

test('a family gets at most one child per month, and no more than six', () => {
  const family = couple();
  const wife = family.members[1]!;
  // The first call only starts the period at day 100. On day 129 it is one day short of 30.
  expect(rollChild(family, wife, at(100))).toBeNull();
  expect(rollChild(family, wife, at(129))).toBeNull();
  expect(wife.childDay).toBe(100);
  // 95 days hold three full periods but give a single draw, and the period moves on to 100 + 90 =
  // 190, not to 195. A draw of 0.25 is not below the chance.
  expect(rollChild(family, wife, at(195, 0.25))).toBeNull();
  expect(wife.childDay).toBe(190);
  const child = rollChild(family, wife, at(220, 0.24, 0.1, 0.1, 0.1, 0.1, 0.1));
  expect(child).toMatchObject({ minor: true, surname: 'Ashwell', born: 220 });
  for (let more = 0; more < 5; more++)
    family.members.push({ ...member(`c${more}`, 'child'), parent: PLAYER_ID });
  // Day 290 is 70 days after the birth and the family has six children, so nothing is drawn, yet
  // the period still advances by 60 days.
  expect(rollChild(family, wife, at(290))).toBeNull();
  expect(wife.childDay).toBe(280);
  // `partnerOf` needs a bond at stage `wed`, so a betrothed pair gets no chance however many days
  // have passed.
  expect(rollChild({ ...couple(), bond: bond('betrothed') }, wife, at(400))).toBeNull();
});

test('children have the skin of a parent from the south, and clothes of different colours', () => {
  const coatsWith = (race: 'breton' | 'alikri') => {
    const family = couple();
    const wife = { ...family.members[1]!, race, childDay: 0 };
    family.members[1] = wife;
    // The births are 300 days apart, more than the least distance of 270. The constant draw may
    // repeat a name, which is why `newChild` stops looking after 20 tries.
    return [300, 600].map((day) => rollChild(family, wife, { ...at(day), rng: () => 0.1 })?.coat);
  };
  const [fair, dark] = [coatsWith('breton'), coatsWith('alikri')];
  expect(new Set(fair).size).toBe(2);
  // `coatOf` must also accept a coat it has already chosen and give the same dark coat as for the
  // child's number.
  expect(dark).toEqual(fair.map((coat) => coatOf(coat!, true)));
});

// Tones are cut to whole numbers and held between 0 and 2: -3 becomes 0, 1.7 becomes 1, 9 becomes
// 2, and NaN falls back to 0.
test.each([
  { ask: 'court', tone: -3, says: 'Would you let me court you?' },
  { ask: 'court', tone: 1.7, says: 'I would like to spend some time with you.' },
  { ask: 'propose', tone: 9, says: 'Marry me.' },
  { ask: 'propose', tone: Number.NaN, says: 'Will you do me the honour of marrying me?' },
  { ask: 'wedding', tone: 0, says: 'When shall we be wed?' },
  { ask: 'family', tone: 2, says: 'How is our family?' },
] as const)('asks $ask in tone $tone', ({ ask, tone, says }) => {
  expect(courtshipLine(ask, tone)).toBe(says);
});

test('a proposal needs several days of courtship, and a wedding has a date', () => {
  const ours = bond('courting');
  const ask = (what: 'court' | 'propose' | 'wedding', tone: number, day: number) =>
    answerAsk(ours, what, tone, 0, day).kind;
  // The early proposal leaves `asked` alone, so courting still works on day 1; only that uses up
  // the day.
  expect(ask('propose', 0, 1)).toBe('tooSoon');
  expect(ask('court', 0, 1)).toBe('charmed');
  expect(ask('propose', 0, 1)).toBe('tomorrow');
  expect(ask('court', 2, 2)).toBe('cooled');
  // Favour goes from 2 down to 1 on day 2, then to 3, 5 and 7, which is enough for the proposal on
  // day 6. The wedding is then set for 6 + 7 = 13.
  expect([3, 4, 5].map((day) => ask('court', 0, day))).toEqual(['charmed', 'charmed', 'charmed']);
  expect(ask('propose', 1, 6)).toBe('promised');
  expect(answerAsk(ours, 'wedding', 1, 0, 10)).toEqual({ kind: 'wait', days: 3 });
  expect(ask('wedding', 1, 13)).toBe('wed');
});

test('only members of the household talk as family', () => {
  const family = couple();
  expect(familyTalk(family, 'stranger', 3)).toBeNull();
  expect(familyTalk(family, PLAYER_ID, 3)).toBeNull();
  expect(familyTalk(family, '7.0', 3)).toMatchObject({ name: 'Anna Millford', is: 'Married to you' });
});

test('a person who was courted earlier keeps their favour when the player returns', () => {
  const family: Family = { members: [], bond: null, others: [] };
  const [anna, bea] = [
    { ...bond('courting'), with: '7.0', favour: 4 },
    { ...bond('courting'), with: '7.1', favour: 1 },
  ];
  // The repeated last call must not put the current bond among the others. `setBond` compares
  // objects, so the same ones are passed again.
  for (const one of [anna, bea, anna, anna]) setBond(family, one);
  expect(family).toMatchObject({ bond: { with: '7.0', favour: 4 }, others: [{ with: '7.1', favour: 1 }] });
});

test('couples go to the market by day, and to the inn after dark', () => {
  const bond = { name: 'Ann Fenn', outings: 0 } as Bond;
  const scenesAt = (hour: number) =>
    [0, 1, 2, 3, 4, 5].map((outings) =>
      outingOf({ ...bond, outings }, 0, hour)
        .key.split('.')
        .at(-1),
    );
  expect(scenesAt(12)).toContain('market');
  expect(new Set(scenesAt(5))).toEqual(new Set(['inn', 'supper']));
});

test('children are as old as they look, and everybody has a birthday a year', () => {
  const born = 100;
  // Childhood runs at 18 years in 360 days: 43 days give 2.15, so 2. From day 360 on, a year takes
  // a full calendar year.
  expect([0, 43, 200, 359, 360, 719, 720].map((days) => ageOf({ born }, born + days))).toEqual([
    0, 2, 10, 17, 18, 18, 19,
  ]);
  expect(ageOf({ born: 0 }, 500)).toBeNull();
  const family = couple();
  const [mother] = family.members;
  Object.assign(mother!, { born });
  family.members.push({ ...member('child2', 'child'), parent: PLAYER_ID, born: 460 });
  // The child is 0 and then 18, and a generation adds 20 years. By her own days the mother would
  // be only 18 and 19.
  expect([461, 820].map((day) => ageInFamily(family, mother!, day))).toEqual([20, 38]);
  expect([anniversary(born, 459, 460), anniversary(born, 460, 461)]).toEqual([1, null]);
});
