/*
 * Follows money and ownership through the bank, ship and house rules. Most bank cases pass a
 * character and an account through several calls that change both, and compare the results
 * together with what is left in each. The expected arrays are filled from left to right, so the
 * order of calls inside them is part of the test, and swapping entries would change the outcome.
 */
import { describe, expect, it } from 'vitest';
import { makeByName } from '../items/makeItem';
import { testCharacter } from '../testCharacter';
import {
  accountOf,
  type BankAccount,
  borrow,
  buyLetter,
  collectLoans,
  depositLetters,
  payAtBank,
  payReward,
  payWithLetters,
  repay,
  settleEstate,
} from './accounts';
import { grantHouseDeed, type HomeRecord, houseWorth } from './homes';
import { boardOrLeaveShip, purchaseShip } from './ships';

/**
 * 360 days of 1440 minutes, the time after which the loan below falls due.
 */
const YEAR = 360 * 1440;

describe('a bank', () => {
  it('sells letters of credit that other banks accept, for a fee', () => {
    const ada = testCharacter();
    const accounts: BankAccount[] = [];
    const [here, there] = [accountOf(accounts, 1), accountOf(accounts, 2)];
    // A letter of 1000 costs 1010, so 1009 is refused and 1010 empties the account.
    here.accountGold = 1009;
    expect(buyLetter(ada, here, 1000)).toBeNull();
    here.accountGold = 1010;
    buyLetter(ada, here, 1000);
    // This letter belongs to a quest: the deposit brings in 1000, not 1005, and leaves it among
    // the items.
    ada.items.push({ ...makeByName('Letter of Credit'), value: 5, questItem: true });
    expect([depositLetters(ada, there), here.accountGold, there.accountGold]).toEqual([1000, 0, 1000]);
    expect(ada.items).toHaveLength(1);
  });

  it('is paid from an estate, and heirs owe nothing', () => {
    const account = (region: number, accountGold: number, loan: number): BankAccount => ({
      ...{ region, rarezi: false, accountGold, loan },
      loanDue: 1,
      defaulted: true,
    });
    const accounts = [account(1, 50, 80), account(2, 10, 0), account(3, 0, 500)];
    // In the first call the account's 50 goes towards the loan of 80 and the estate adds 30,
    // leaving 70 of 100. The second call spends those 70 on the loan of 500, and the remainder is
    // cancelled.
    expect([settleEstate(accounts.slice(0, 2), 100), settleEstate(accounts, 70)]).toEqual([70, 0]);
    expect(accounts.map(({ accountGold, loan, defaulted }) => [accountGold, loan, defaulted])).toEqual([
      [0, 0, undefined],
      [10, 0, undefined],
      [0, 0, undefined],
    ]);
  });

  it('letters of credit are accepted like gold', () => {
    const ada = testCharacter({ gold: 40 });
    const write = (value: number) => ada.items.push({ ...makeByName('Letter of Credit'), value });
    write(100);
    write(300);
    // Purse and letters hold 440 together. One more than that is refused, and nothing may be taken
    // on the way.
    expect([payWithLetters(ada, 441), ada.gold, ada.items.length]).toEqual([false, 40, 2]);
    expect([payWithLetters(ada, 200), ada.gold, ada.items.length]).toEqual([true, 140, 1]);
  });

  it('keeps the rest of a large letter, which would be too heavy to carry', () => {
    // Both payments use the 40 coins and 1000 from the letter. The rest of 4000 goes into the
    // purse, but 499,000 goes to the account.
    const rests = [5_000, 500_000].map((value) => {
      const ada = testCharacter({ gold: 40, items: [{ ...makeByName('Letter of Credit'), value }] });
      const account = accountOf([], 1);
      expect(payAtBank(ada, account, 1_040)).toBe(0);
      return [ada.gold, account.accountGold];
    });
    expect(rests).toEqual([
      [4_000, 0],
      [0, 499_000],
    ]);
  });

  it('writes all rewards that are too heavy to carry into one letter', () => {
    // The purse is already so heavy that neither reward fits. The second must raise the value of
    // the first letter, 500 + 700, and not add another.
    const ada = testCharacter({ gold: 1_000_000 });
    for (const gold of [500, 700]) payReward(ada, gold);
    expect(ada.items.map(({ name, value }) => [name, value])).toEqual([['Letter of Credit', 1200]]);
  });

  it('gives one loan with ten percent interest, collects an overdue one, and then lends again', () => {
    const ada = testCharacter({ level: 3, gold: 0 });
    const account = accountOf([], 1);
    // At level 3 the limit is 3000, so 3001 is refused.
    expect([borrow(ada, account, 3001, 0), borrow(ada, account, 3000, 0)]).toEqual([false, true]);
    expect([borrow(ada, account, 1, 0), ada.gold, account.loan]).toEqual([false, 3000, 3300]);
    account.accountGold = 50;
    // Repaying takes the 3000 carried and the 50 in the account, so 250 of the 3300 is still owed.
    expect([repay(ada, account, 3100), ada.gold, account.accountGold]).toEqual([3050, 0, 0]);
    // The region is reported once, when the loan falls due. Later calls stay silent but still
    // collect: of the 300 paid in afterwards, 250 is taken, and a new loan is possible again.
    expect([collectLoans([account], YEAR - 1), collectLoans([account], YEAR)]).toEqual([[], [1]]);
    expect([collectLoans([account], YEAR * 2), borrow(ada, account, 1, 0)]).toEqual([[], false]);
    account.accountGold = 300;
    expect([collectLoans([account], YEAR * 3), account.accountGold]).toEqual([[], 50]);
    expect(borrow(ada, account, 1, 0)).toBe(true);
  });

  it('sells a ship for gold from the purse and the account, and never for less than its price', () => {
    const ship = { price: 25_000 };
    let carried = 100;
    const purse = {
      totalGold: () => carried,
      // Returns the part that the purse could not cover, which is then left for the account to
      // pay.
      deductGold: (amount: number) => {
        const paid = Math.min(carried, amount);
        carried -= paid;
        return amount - paid;
      },
    };
    const bought: unknown[] = [];
    const holdings = { add: (one: unknown) => void bought.push(one) };
    // With the 100 carried, this is one gold short of the price. The refused purchase must leave
    // the purse untouched, and the single coin added later makes the sum exact.
    const accounts = [{ ...accountOf([], 1), accountGold: ship.price - 101 }];
    const buy = (one: typeof ship | null) => purchaseShip(accounts, 1, one, holdings, purse).result;
    expect([buy(null), buy(ship), carried, bought]).toEqual(['NONE', 'NOT_ENOUGH_GOLD', 100, []]);
    accounts[0]!.accountGold += 1;
    expect([buy(ship), carried, accounts[0]!.accountGold, bought]).toEqual(['PURCHASED_SHIP', 0, 0, [ship]]);
  });

  it('a ship can be boarded from anywhere, and left to the same place', () => {
    const [here, harbour] = [
      { mapPixel: { x: 3, y: 4 }, at: [10, 0, 20] },
      { x: 9, y: 9 },
    ] as const;
    const aboard = boardOrLeaveShip({ mapPixel: harbour, isAboard: false }, { position: here });
    expect(aboard).toMatchObject({ go: harbour, restore: null, boardShipPosition: here });
    // The result of boarding is passed back in as the stored state, since leaving needs the
    // position saved there. Without one, or without a ship, the answer is null.
    const back = boardOrLeaveShip({ mapPixel: harbour, isAboard: true }, aboard!);
    expect(back).toMatchObject({ go: here.mapPixel, restore: here, boardShipPosition: null });
    expect(boardOrLeaveShip({ mapPixel: null, isAboard: false }, { position: here })).toBeNull();
    expect(boardOrLeaveShip({ mapPixel: harbour, isAboard: true }, {})).toBeNull();
  });

  it('names the house in its deed, and does not buy back houses from another world', () => {
    const homes: HomeRecord[] = [];
    const notes: string[] = [];
    const deed = { buildingKey: 7, mapId: 12, location: 'Daggerfen' };
    const home = grantHouseDeed(homes, 3, deed, {
      regionName: 'The Moors',
      addNote: (text) => notes.push(text),
    });
    expect(notes).toEqual(['Deed to a house in Daggerfen, The Moors.']);
    home.price = 1000;
    expect([houseWorth(home), houseWorth({ ...home, crossed: true })]).toEqual([700, 0]);
    // The region's existing record is updated in place, so references to it stay valid and the
    // list does not grow.
    expect(grantHouseDeed(homes, 3, { ...deed, buildingKey: 8 })).toBe(home);
    expect(homes).toHaveLength(1);
  });
});
