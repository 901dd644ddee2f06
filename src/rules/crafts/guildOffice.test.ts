/*
 * Checks who may post guild orders, when an order is refused, and that silver and goods add up
 * while days pass. Opening an office brings it up to the given day, so the tests let time pass
 * just by opening it with a later one. The office stays in the work record and is changed in place
 * by posting, withdrawing and taking goods. Several tests save and read the record in between and
 * must then open the office again.
 */
import { expect, it } from 'vitest';
import { CLIMATE } from '../../core/codes/places';
import { templateNamed } from '../items/templates';
import { testCharacter } from '../testCharacter';
import {
  budgetOf,
  isOfficerOf,
  ORDER_DAYS,
  type OrderRefusal,
  type OrderWish,
  openOffice,
  postOrder,
  takeFromGuild,
  withdrawOrder,
} from './guildOffice';
import { heldOn, MATERIALS_OF_WORK } from './stores';
import { newWork, readWork, type WorkRecord, writeWork } from './workRecord';
import { isSupplied, paysDefenders } from './writs';

const GUILD = 'FightersGuild';
/**
 * The pay equals the material's worth, so people deliver at the full rate, up to 40% of the units
 * a day.
 */
const index = templateNamed('Oak Plank').index;
const worth = MATERIALS_OF_WORK.get(index)!.worth;
const wish: OrderWish = { kind: 'writ', region: 3, goal: 'stores', index, units: 20, pay: worth };

/** All silver and goods of a guild, including what its open writs hold. */
function wealth(work: WorkRecord, today: number) {
  const { silver, stores, orders } = openOffice(work.offices, GUILD, today);
  // An open order still holds the silver for the units that have not been delivered.
  const held = orders
    .filter(({ state }) => state === 'open')
    .reduce((sum, { units, done, pay }) => sum + (units - done) * pay, 0);
  // Stock counts at its worth. As the pay is the same, a delivered unit only moves value from the
  // held silver to the shelf and the sum stays equal.
  return silver + held + heldOn(stores, index) * worth;
}

it('only high ranks can post orders, and officers only within their budget', () => {
  const ada = testCharacter();
  // Rank 6 is the lowest that makes an officer. Membership uses the guild's key, but `isOfficerOf`
  // compares its displayed name.
  ada.guilds = [{ guild: GUILD, rank: 6, joinedAt: 0 }];
  expect([isOfficerOf(ada, 'Fighters Guild'), isOfficerOf(ada, 'Mages Guild')]).toEqual([true, false]);
  ada.guilds = [{ guild: GUILD, rank: 5, joinedAt: 0 }];
  expect(isOfficerOf(ada, 'Fighters Guild')).toBe(false);
  const office = openOffice({}, GUILD, 10);
  // Null means no limit, for the head. An officer's 250 depends on the fixed roll for the week
  // that began on day 10.
  expect([budgetOf(GUILD, { rank: 9 }, office), budgetOf(GUILD, { rank: 7 }, office)]).toEqual([null, 250]);
});

// A new office has 700 silver. Two units at 150 cost 300, which the treasury can pay but a budget
// of 250 cannot. 201 units exceed the 200 that the guild can store, but pass when they go to the
// camp.
it.each<[Partial<OrderWish>, budget: number | null, OrderRefusal | null]>([
  [{}, null, null],
  [{ units: 5 }, 250, null],
  [{}, 0, 'noBudget'],
  [{ units: 2, pay: 150 }, 250, 'budget'],
  [{ units: 100, pay: 100 }, null, 'treasury'],
  [{ units: 201, pay: 1 }, null, 'stores'],
  [{ units: 201, pay: 1, goal: 'camp' }, null, null],
])('a writ of %j with a budget of %s is refused: %s', (change, budget, why) => {
  const office = openOffice({}, GUILD, 10);
  const { silver } = office;
  expect(postOrder(office, { ...wish, ...change }, budget, 10)).toBe(why);
  // A refused order must not take any silver.
  expect(office.silver < silver).toBe(why === null);
});

it('silver and goods are neither lost nor duplicated by updates, saves and withdrawals', () => {
  let work = newWork();
  postOrder(openOffice(work.offices, GUILD, 10), wish, null, 10);
  const before = wealth(work, 10);
  // Stops on day 16, before the next dues on day 17 would add silver. Each day is saved, so
  // deliveries must neither be repeated nor skipped after reading.
  for (let day = 10; day < 10 + ORDER_DAYS; day++) {
    expect(wealth(work, day)).toBe(before);
    work = readWork(writeWork(work));
  }
  const office = openOffice(work.offices, GUILD, 10 + ORDER_DAYS - 1);
  const brought = heldOn(office.stores, index);
  expect(brought).toBeGreaterThan(0);
  // The first call empties the guild's shelf, so the second finds nothing.
  expect([
    takeFromGuild(office, work.goods.stores, index),
    takeFromGuild(office, work.goods.stores, index),
  ]).toEqual([brought, 0]);
  // Guilds only accept gathered materials, so the same planks cannot be delivered again.
  expect(work.goods.stores.get(index)).toMatchObject({ own: 0, bought: brought });
  postOrder(office, { ...wish, units: 3 }, null, 16);
  const { silver } = office;
  const last = office.orders.at(-1)!;
  // The second withdrawal is refused because the order is no longer open. Otherwise its silver
  // would be returned twice.
  expect([withdrawOrder(office, last), withdrawOrder(office, last)]).toEqual([true, false]);
  expect(office.silver).toBe(silver + 3 * worth);
});

it('returns all the silver of a large writ, also after a save', () => {
  const work = newWork();
  const { silver } = openOffice(work.offices, GUILD, 10);
  // The goal is the camp because 600 units would not fit into the guild's stores. At 1 silver each
  // they leave 100 of the 700.
  postOrder(openOffice(work.offices, GUILD, 10), { ...wish, goal: 'camp', units: 600, pay: 1 }, null, 10);
  const office = openOffice(readWork(writeWork(work)).offices, GUILD, 10);
  expect(office.silver).toBe(silver - 600);
  // No day has passed, so nothing was delivered and all 600 come back.
  withdrawOrder(office, office.orders[0]!);
  expect(office.silver).toBe(silver);
});

it('supplies and defends a region for a week, whether or not the player looks at a board', () => {
  const work = newWork();
  const office = openOffice(work.offices, GUILD, 10);
  // Two units at full pay bring ceil(2 × 0.4 × luck) = 1 a day for any luck above 0, so the writ
  // is filled well before day 16.
  postOrder(office, { ...wish, goal: 'camp', units: 2 }, null, 10);
  // At most one defence counts per day, so 20 cannot be used up within the week and the contract
  // stays open until it expires.
  postOrder(office, { ...wish, kind: 'contract', units: 20, pay: 1 }, null, 10);
  const help = [10, 16, 10 + ORDER_DAYS].map((day) => [
    isSupplied(work, 3, [CLIMATE.Woodlands], day, 'camp'),
    paysDefenders(work, 3, day),
  ]);
  // On day 10 the contract already pays defenders but nothing has been delivered. On day 16 both
  // help, and on day 17 the week is over for both.
  expect(help).toEqual([
    [false, true],
    [true, true],
    [false, false],
  ]);
});
