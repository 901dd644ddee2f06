/*
 * Checks the arena from three sides: what the crowd throws, the ladder of bouts up to the grand
 * championship, and a sentence in the pit. The ladder tests drive one progress object through
 * paying and ending bouts, then store it as JSON and read it back. The pit tests begin a term,
 * which takes the character's belongings into its own keeping, and ask it about calls at times
 * counted in game minutes. Counting a missed call changes the term, so the order of those
 * questions matters.
 */
import { describe, expect, it, test } from 'vitest';
import { MINUTES_PER_DAY } from '../../core/clock';
import { readSaved } from '../../core/schema';
import { CLASSES } from '../character/classes';
import { foeRow } from '../foes/foeTable';
import { hasWagon } from '../items/carry';
import { equipItem } from '../items/equip';
import { SLOT } from '../items/equipSlots';
import { makeByName } from '../items/makeItem';
import { testCharacter } from '../testCharacter';
import { crowdReaction } from './crowd';
import {
  endBout,
  freshArenaProgress,
  nextBout,
  payBout,
  readArenaProgress,
  TIERS,
  WINS_PER_TIER,
} from './ladder';
import { lendPitArms, takeBackLent } from './lentGear';
import {
  beginTerm,
  CALL_MINUTES,
  callMinutesLeft,
  countMissedCall,
  endTerm,
  isServed,
  minutesUntilCall,
  SAVED_TERM,
} from './pit';

// From mood 0 to 1 the flowers rise by 4, but mood 9 with favour 5 gives only 16, so the growth
// does not go on. Negative favour brings refuse instead, and an empty side gets nothing in any
// mood.
test.each([
  { crowd: { mood: 0 }, side: ['you'], flowers: 2, refuse: 0 },
  { crowd: { mood: 1 }, side: ['you'], flowers: 6, refuse: 0 },
  { crowd: { favour: { you: -1 } }, side: ['you'], flowers: 0, refuse: 5 },
  { crowd: { mood: 9, favour: { you: 5 } }, side: ['you'], flowers: 16, refuse: 0 },
  { crowd: { mood: 9 }, side: [], flowers: 0, refuse: 0 },
])('the crowd throws $flowers flowers and $refuse pieces of refuse', ({ crowd, side, flowers, refuse }) => {
  expect(crowdReaction(crowd, side)).toEqual({ flowers, refuse });
});

describe('the arena ladder', () => {
  it('has no champion that is weaker than the creatures before it', () => {
    const levelOf = (foe: number) => foeRow(foe).level;
    // A champion without a positive level in the table would fail against any foe that has one, so
    // its tier is left out.
    const creatures = TIERS.filter(({ champion }) => levelOf(champion) > 0);
    for (const { foes, champion } of creatures)
      expect(levelOf(champion)).toBeGreaterThanOrEqual(Math.max(...foes.map(levelOf)));
  });

  it('leads through all tiers to the grand championship, and a lost bout is repeated without a fee', () => {
    const progress = freshArenaProgress();
    // Each ordinary bout is lost once and then won, while champions are beaten at the first
    // attempt. With 3 wins per tier, that makes 4 wins and 3 losses in each. The loop ends when no
    // bout is left.
    for (let bout = nextBout(progress); bout; bout = nextBout(progress)) {
      if (!bout.champion) {
        expect(bout.fee).toBeGreaterThan(0);
        payBout(progress);
        endBout(progress, bout, false);
        // The payment outlasts the defeat: the same bout comes back, and only its fee has changed.
        expect(nextBout(progress)).toEqual({ ...bout, fee: 0 });
      }
      // Asked again, because `bout` still carries the fee from before the payment.
      endBout(progress, nextBout(progress)!, true);
    }
    const { grand, champs, record } = progress;
    expect([grand, champs.every(Boolean)]).toEqual([true, true]);
    expect([record.wins, record.losses]).toEqual([
      TIERS.length * (WINS_PER_TIER + 1),
      TIERS.length * WINS_PER_TIER,
    ]);
    expect(readArenaProgress(JSON.parse(JSON.stringify(progress)))).toEqual(progress);
  });

  it('is read back with each champion in its own tier, even if one cannot be read', () => {
    // The unreadable entry must become `false` in its place. If it were dropped, the second tier's
    // victory would move to the first.
    expect(readArenaProgress({ champs: ['yes', true] }).champs.slice(0, 2)).toEqual([false, true]);
  });

  // Too many wins are cut to 3, and `paid` is raised to at least `won`, also when it is absent. A
  // tier beyond the end becomes the last one.
  it.each([
    { stored: { won: 5, paid: 1 }, read: { won: 3, paid: 3 } },
    { stored: { won: 2 }, read: { won: 2, paid: 2 } },
    { stored: { tier: 99, grand: 'yes', champs: [1, true] }, read: { tier: TIERS.length - 1, grand: false } },
    { stored: 'nonsense', read: freshArenaProgress() },
  ])('a saved progress of $stored is repaired', ({ stored, read }) => {
    expect(readArenaProgress(stored)).toMatchObject(read);
  });
});

describe('a sentence in the pit', () => {
  const noon = MINUTES_PER_DAY * 10 + 12 * 60;

  it('takes away all items and returns them at the end', () => {
    const ada = testCharacter();
    const own = makeByName('Steel:Longsword');
    ada.items = [own];
    equipItem(ada, own);
    const term = beginTerm(ada, 3, noon);
    lendPitArms(ada);
    expect(ada.equip.slots[SLOT.RightHand]).toMatchObject({ lent: 'arms', value: 0 });
    takeBackLent(ada, 'arms');
    // Arms are marked 'arms' and other loans `true`, so taking back the arms must leave only the
    // latter.
    expect(ada.items.every(({ lent }) => lent === true)).toBe(true);
    const careerIndex = CLASSES.findIndex(({ name }) => name === 'Archer');
    // A shortsword is too small for a giant's hand.
    for (const [race, name] of [
      ['breton', 'Iron Shortsword'],
      ['giant', 'Iron Broadsword'],
    ] as const) {
      const archer = testCharacter({ careerIndex, race });
      lendPitArms(archer);
      expect(archer.equip.slots[SLOT.RightHand]).toMatchObject({ name });
    }
    // The term holds the belongings, so they must survive saving too. They come back as new
    // objects, which is why the name is compared below and not the identity.
    const again = readSaved(SAVED_TERM, JSON.parse(JSON.stringify(term)), []);
    expect(endTerm(ada, again!)).toBe(false);
    expect(ada.items).toMatchObject([{ name: own.name }]);
    // Nobody walks home naked.
    expect(ada.equip.slots[SLOT.RightHand]).toBe(ada.items[0]);
  });

  it('leaves the wagon to its owner, whose goods would all come into the cell otherwise', () => {
    const ada = testCharacter({ items: [makeByName('Cart'), makeByName('Torch')] });
    const term = beginTerm(ada, 3, noon);
    // `held` lists what was taken away: the torch is in it, the cart is not.
    expect([hasWagon(ada), term.held.map(({ name }) => name)]).toEqual([true, ['Torch']]);
  });

  it('does not return a shield to an arm that now needs both hands for a sword', () => {
    const ada = testCharacter();
    const [shield, sword] = [makeByName('Buckler'), makeByName('Steel:Greatsword')];
    ada.items = [shield];
    equipItem(ada, shield);
    const term = beginTerm(ada, 3, noon);
    // Found after an escape.
    ada.items = [sword];
    equipItem(ada, sword);
    endTerm(ada, term);
    // The sword fills the right slot and leaves the left one null although it needs both hands. An
    // empty slot alone is therefore no reason to put the shield back; it goes among the items.
    expect([ada.equip.slots[SLOT.RightHand], ada.equip.slots[SLOT.LeftHand]]).toEqual([sword, null]);
    expect(ada.items).toContain(shield);
  });

  it.each([
    { sentenced: 'in the morning', at: noon - 180, first: 180 },
    { sentenced: 'as the call begins', at: noon, first: 0 },
    { sentenced: 'in the afternoon', at: noon + 180, first: MINUTES_PER_DAY - 180 },
  ])(
    'after a sentence $sentenced the first call is at the next noon, and resting ends in time for it',
    ({ at, first }) => {
      const term = beginTerm(testCharacter(), 3, at);
      // In the afternoon, that day's noon has already passed, but it must not count as missed. The
      // next call is then 1440 - 180 = 1260 minutes away.
      expect([countMissedCall(term, at), minutesUntilCall(term, at)]).toEqual([false, first]);
      expect(callMinutesLeft(term, at + first)).toBe(CALL_MINUTES);
    },
  );

  it('has days on which nobody is called, and still enough bouts for freedom', () => {
    const callsIn = (days: number) => {
      const term = beginTerm(testCharacter(), days, noon + 180);
      let calls = 0;
      // Looks at each noon until the term is served. A call lasts 60 minutes, so 61 minutes after
      // a noon without one, nothing may count as missed. Asking only on such days also keeps the
      // term from growing during the count.
      for (let at = noon; !isServed(term, at); at += MINUTES_PER_DAY)
        if (callMinutesLeft(term, at) !== null) calls++;
        else expect(countMissedCall(term, at + 61)).toBe(false);
      return { spare: calls - term.need, off: days - calls };
    };
    const terms = Array.from({ length: 28 }, (_, index) => callsIn(index + 2));
    // The terms last 2 to 29 days. A minimum of exactly 0 means that none has fewer calls than it
    // needs, and that at least one has none to spare.
    expect(Math.min(...terms.map(({ spare }) => spare))).toBe(0);
    expect(terms.at(-1)?.off).toBeGreaterThan(5);
  });

  it('calls at noon, and becomes longer if the call is missed', () => {
    const term = beginTerm(testCharacter(), 2, noon - 60);
    // A minute before noon there is no call yet; 20 minutes after it, 40 of the 60 minutes are
    // left.
    expect([callMinutesLeft(term, noon - 1), callMinutesLeft(term, noon + 20)]).toEqual([null, 40]);
    // The three questions run in this order on the same term. At 30 minutes the call is still
    // open, at 61 it is missed, and at 90 the same call must not be counted twice.
    expect([
      countMissedCall(term, noon + 30),
      countMissedCall(term, noon + 61),
      countMissedCall(term, noon + 90),
    ]).toEqual([false, true, false]);
    // One missed call has raised the sentence from 2 days to 4, so the third noon after the first
    // is still too early for freedom.
    expect(term.days).toBe(4);
    expect([isServed(term, noon + 3 * MINUTES_PER_DAY), isServed(term, noon + 4 * MINUTES_PER_DAY)]).toEqual([
      false,
      true,
    ]);
  });
});
