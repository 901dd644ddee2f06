/*
 * Follows characters through crime, court, banishment and pardon. Each test makes its own
 * character, because the law functions write their results into it and later calls read them back.
 * Game time goes in as plain minutes and court luck as a constant roll, so outcomes repeat.
 */
import { describe, expect, it } from 'vitest';
import { passTime } from '../character/passTime';
import { loadCharacter, writeCharacter } from '../character/savedCharacter';
import { testCharacter } from '../testCharacter';
import {
  banishedFor,
  believedChance,
  buyPardon,
  changeLegalReputation,
  charge,
  hasPromised,
  hearCourt,
  isWanted,
  pardonPrice,
  promiseToLeave,
  sentenceFor,
  settle,
  standingIn,
} from './law';

const DAY = 1440;
const [HERE, ELSEWHERE] = [3, 4];

describe('the law', () => {
  it('only the region of a crime prosecutes it, until a court has judged it', () => {
    const ada = testCharacter();
    expect([charge(ada, HERE, 'Theft'), charge(ada, HERE, 'Sneezing')]).toEqual([true, false]);
    expect([isWanted(ada, HERE, 0), isWanted(ada, ELSEWHERE, 0)]).toEqual([true, false]);
    expect([standingIn(ada, HERE).reputation, sentenceFor(ada, HERE)]).toEqual([-5, { gold: 100, days: 5 }]);
    // A guilty plea leaves 0.6 of the sentence, rounded up: 100 gold becomes 60, and 5 days become
    // 3.
    const verdict = hearCourt(ada, HERE, 'guilty', 0, () => 0);
    expect(verdict).toEqual({ kind: 'guilty', gold: 60, days: 3, banished: false });
    // A player who leaves the game now has served no sentence.
    expect(isWanted(ada, HERE, 0)).toBe(true);
    settle(ada, HERE, verdict, DAY);
    // Grace lasts 120 minutes, so the check at `DAY * 2` shows that the charges are gone, not
    // merely suspended.
    expect([isWanted(ada, HERE, DAY), isWanted(ada, HERE, DAY * 2)]).toEqual([false, false]);
  });

  it('each region forgets what was bad, and only that', () => {
    const ada = testCharacter();
    changeLegalReputation(ada, HERE, -25);
    changeLegalReputation(ada, ELSEWHERE, 10);
    const opinions = (from: number, to: number) => {
      passTime(ada, from * DAY, to * DAY);
      return [HERE, ELSEWHERE].map((region) => standingIn(ada, region).reputation);
    };
    // Both calls age the same character, so their order matters. A point returns every 3 days: 30
    // days lift -25 to -15, and the next 270 offer 90 points, of which 15 are used.
    expect([opinions(0, 30), opinions(30, 300)]).toEqual([
      [-15, 10],
      [0, 10],
    ]);
  });

  it('a heavier charge makes a denial less credible', () => {
    const chance = (crimes: readonly string[]) => {
      const ada = testCharacter();
      for (const crime of crimes) charge(ada, HERE, crime as never);
      // Evens out the reputation that the charges lowered, so that just the days differ, 5 against
      // 15. The write lasts because `charge` has already stored a record for this region.
      Object.assign(standingIn(ada, HERE), { reputation: 0 });
      return believedChance(ada, HERE);
    };
    expect(chance(['Theft'])).toBeGreaterThan(chance(['Theft', 'Theft', 'Theft']));
  });

  it('a denial that fails costs reputation', () => {
    const [believed, doubted] = [testCharacter(), testCharacter()];
    for (const one of [believed, doubted]) charge(one, HERE, 'Theft');
    // The chance stays between 3 and 85 percent, so a roll of 0 is believed and 0.99 is not.
    expect(hearCourt(believed, HERE, 'notGuilty', 0, () => 0).kind).toBe('free');
    expect(hearCourt(doubted, HERE, 'notGuilty', 0, () => 0.99)).toMatchObject({ kind: 'guilty', gold: 100 });
    expect(standingIn(doubted, HERE).reputation).toBeLessThan(standingIn(believed, HERE).reputation);
  });

  it('banishes a character with a bad reputation, until the time is over or a pardon is bought', () => {
    const ada = testCharacter({ gold: 0 });
    changeLegalReputation(ada, HERE, -500);
    charge(ada, HERE, 'Assault');
    settle(
      ada,
      HERE,
      hearCourt(ada, HERE, 'guilty', 0, () => 0),
      0,
    );
    // Reputation stops at -100, below the limit of -70 for banishment. At `DAY` the 120 minutes of
    // grace are over.
    expect([banishedFor(ada, HERE, 0), isWanted(ada, HERE, DAY), banishedFor(ada, HERE, 60 * DAY)]).toEqual([
      60,
      true,
      0,
    ]);
    expect(buyPardon(ada, HERE, DAY)).toBe(false);
    ada.gold = pardonPrice(ada, HERE, DAY);
    expect([buyPardon(ada, HERE, DAY), ada.gold, isWanted(ada, HERE, DAY * 2)]).toEqual([true, 0, false]);
  });

  it('accepts a promise to leave once, and a theft ends the time for it; a second pardon costs double', () => {
    const ada = testCharacter({ gold: 9000 });
    const banish = () => settle(ada, HERE, { kind: 'guilty', gold: 0, days: 0, banished: true }, 0);
    banish();
    promiseToLeave(ada, HERE, DAY);
    expect([isWanted(ada, HERE, DAY + 60), isWanted(ada, HERE, DAY + 121)]).toEqual([false, true]);
    charge(ada, HERE, 'Theft');
    expect([isWanted(ada, HERE, DAY + 60), hasPromised(ada, HERE)]).toEqual([true, true]);
    const first = pardonPrice(ada, HERE, DAY);
    expect(buyPardon(ada, HERE, DAY)).toBe(true);
    expect([ada.gold, hasPromised(ada, HERE)]).toEqual([9000 - first, false]);
    banish();
    const prices = [HERE, ELSEWHERE].map((region) => pardonPrice(ada, region, DAY * 2));
    // The pardon was bought at `DAY`: one day later the price is doubled, 399 days later the 360
    // days for that have passed.
    expect([...prices, pardonPrice(ada, HERE, DAY * 400)]).toEqual([first * 2, first, first]);
  });

  it('saving and loading keeps everything', () => {
    const ada = testCharacter();
    // Gives `legal` a value, so a failed load, which yields undefined, cannot pass as equal.
    charge(ada, HERE, 'Theft');
    const saved = writeCharacter(ada) as Record<string, unknown>;
    expect(loadCharacter(saved)?.legal).toEqual(ada.legal);
  });
});
