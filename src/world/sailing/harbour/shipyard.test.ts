/*
 * Checks the money side of boats: hire that runs out, wages that add up, crews that leave, and
 * what the yard offers. The fleets are plain objects with the few members that the called
 * functions need, and time is a number of minutes, 1440 to a day. Tests of the yard pick a deal by
 * its label and call it as a buyer would, then read the gold and the boat, which are changed in
 * place.
 */
import { expect, test } from 'vitest';
import { GOODS, quoteFor } from '../../../life/sea/goods';
import { HULLS } from '../../../life/sea/hulls';
import { registerModItems } from '../../../rules/items/modItems';
import { testCharacter } from '../../../rules/testCharacter';
import { writeModSetting } from '../../../systems/settings/modSettings';
import { t } from '../../../text/textManager';
import { testWorld } from '../../testWorld';
import { type Boat, launch } from '../boat';
import type { Fleet } from '../fleet';
import { askForWages, cargoWorth, returnHired, wagesOwed, yardDeals } from './shipyard';

test.each([
  ['with a cargo to deliver is lent for another day', 0, [1], 0],
  ["with the player's own cargo is returned, and the cargo is sold", 4, [], 1],
])('a hired boat %s', (_, own, left, paid) => {
  const { name } = GOODS.find(({ kind }) => kind === 'cargo')!;
  // Due at 100 with the clock at 101, so the hire is just over. Of the 4 pieces, `own` 0 leaves 4
  // that belong to others and the boat stays; `own` 4 leaves none and she goes.
  const boats = [{ uid: 1, hull: HULLS[0], due: 100, hold: { [name]: 4 } }] as unknown as Boat[];
  const fleet = {
    boats,
    hasPlayer: () => false,
    ownPieces: (_boat: Boat, good: string) => (good === name ? own : 0),
    remove: (boat: Boat) => boats.splice(boats.indexOf(boat), 1),
  } as unknown as Fleet;
  const world = testWorld({ clock: { ownMinutes: 101 }, player: { gold: 0 } });
  // The second call must change nothing.
  for (let look = 0; look < 2; look++) returnHired(world, fleet);
  expect(boats.map(({ uid }) => uid)).toEqual(left);
  // The new term ends at minute 1541, so the second look finds it still running. With no boats
  // left, this holds trivially.
  expect(boats.every(({ due }) => due === 101 + 1440)).toBe(true);
  expect(Math.sign(world.player.gold)).toBe(paid);
});

/** Her crew was paid on the first day. */
const crewedBoat = (crew: number): Boat => ({
  ...launch(1, HULLS.find((hull) => hull.crew > 0)!, { x: 0, z: 0, yaw: 0 }),
  crew,
  paid: 1440,
});

test('nobody gains by buying goods of an island and leaving them in a hired boat', () => {
  const gains = GOODS.filter(({ kind }) => kind === 'island').flatMap((good) => {
    const ownPieces = (_boat: Boat, name: string) => (name === good.name ? 10 : 0);
    // Ten pieces at the fraction paid for island goods when a boat is sold or returned. No port
    // may ask less for the same ten.
    const paid = cargoWorth({ ownPieces } as unknown as Fleet, crewedBoat(0));
    const ports = Array.from({ length: 100 }, (_, key) => ({ key, isIsland: true }));
    return ports.filter((port) => quoteFor(good, port, port.key, 0).buys * 10 < paid);
  });
  expect(gains).toEqual([]);
});

test('the first sailor is not owed any wages for the time before', () => {
  const boat = crewedBoat(0);
  const fleet = { boats: [boat], distanceTo: () => 0, ownPieces: () => 0, underfoot: () => null };
  // Her `paid` still stands at day 1. Unless hiring into an empty crew moves it to now, the new
  // sailors would be owed for 29 days at once.
  const now = 30 * 1440;
  const world = testWorld({ clock: { ownMinutes: now }, player: { gold: 10_000 } });
  const deals = yardDeals(world, fleet as unknown as Fleet);
  deals.find(({ label }) => label === t('sea.hands'))!.deal(1);
  expect([boat.crew, wagesOwed(boat, now), wagesOwed(boat, now + 1440)]).toEqual([
    expect.any(Number),
    0,
    expect.any(Number),
  ]);
  expect(boat.crew).toBeGreaterThan(0);
  expect(wagesOwed(boat, now + 1440)).toBeGreaterThan(0);
});

test('the smallest boat can be bought in parts', () => {
  registerModItems(() => true);
  const world = testWorld({ clock: { ownMinutes: 0 }, player: testCharacter({ gold: 10_000 }) });
  const fleet = { boats: [], smallest: HULLS[0], distanceTo: () => 0 } as unknown as Fleet;
  const parts = yardDeals(world, fleet).filter(({ label }) => label.endsWith('in parts'));
  // Takes up every such offer, so the single item and single price below also prove that just one
  // hull is sold in parts.
  for (const { deal } of parts) deal(1);
  expect(world.player.items.map(({ name }) => name)).toEqual(['Boat Parts']);
  expect(world.player.gold).toBe(10_000 - HULLS[0]!.price!);
});

test('an unpaid crew leaves after a month, and nobody signs on until its wages are paid', () => {
  const boat = crewedBoat(6);
  const fleet = {
    boats: [boat],
    steered: null,
    distanceTo: () => 0,
    hasPlayer: () => false,
    ownPieces: () => 0,
    underfoot: () => null,
  };
  const clock = { ownMinutes: 20 * 1440 };
  const world = testWorld({ clock, player: { gold: 10_000 } });
  askForWages(world, fleet as unknown as Fleet, null);
  expect(boat.crew).toBe(6);
  clock.ownMinutes = 1000 * 1440;
  askForWages(world, fleet as unknown as Fleet, null);
  const owed = wagesOwed(boat, clock.ownMinutes);
  // 999 days have passed, but wages stop at 30: 6 sailors at 3 gold a day make 540. The debt moves
  // to `owed` and outlasts the crew.
  expect([boat.crew, owed]).toEqual([0, 6 * 3 * 30]);
  // Lists the deals anew each time, since a deal keeps the crew and debt of the moment it was
  // made.
  const deal = (label: string) =>
    yardDeals(world, fleet as unknown as Fleet).find((one) => one.label === label);
  expect(deal(t('sea.hands'))?.disabled).toBe(true);
  deal(t('sea.wages.gone'))!.deal(1);
  expect([world.player.gold, deal(t('sea.hands'))?.disabled]).toEqual([10_000 - owed, undefined]);
});

test('a crew does not count the days while the player has turned boats off', () => {
  const boat = crewedBoat(6);
  const fleet = { boats: [boat], hasPlayer: () => false };
  const clock = { ownMinutes: 10 * 1440 };
  const world = testWorld({ clock });
  const owed = wagesOwed(boat, clock.ownMinutes);
  const asked = askForWages(world, fleet, null);
  writeModSetting('comeSailAway', 'Enabled', false);
  clock.ownMinutes = 100 * 1440;
  // The 90 days since `asked` are added to `paid`, which moves from day 1 to day 91: 9 days are
  // owed at day 100, as at day 10.
  askForWages(world, fleet, asked);
  writeModSetting('comeSailAway', 'Enabled', true);
  expect([boat.crew, wagesOwed(boat, clock.ownMinutes)]).toEqual([6, owed]);
});

test('the yard tells two boats of one kind apart', () => {
  const boats = [1, 2].map((uid) => launch(uid, HULLS[0]!, { x: 0, z: 0, yaw: 0 }));
  const fleet = { boats, steered: null, distanceTo: () => 0, ownPieces: () => 0, underfoot: () => null };
  const world = testWorld({ clock: { ownMinutes: 0 }, player: { gold: 0 } });
  const sales = yardDeals(world, fleet as unknown as Fleet).filter(({ label }) => label.startsWith('Sell'));
  // Both labels name just the kind of hull, so the sections have to differ.
  expect(new Set(sales.map(({ section }) => section)).size).toBe(2);
});
