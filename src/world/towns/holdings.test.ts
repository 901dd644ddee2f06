/*
 * Drives Holdings in a small test world, where the test itself fires the tick of time and the
 * arrival in a building. The bank cases put accounts straight into the list that Holdings owns and
 * read them back after a tick or through lines(). The chest case checks that a pile left from an
 * earlier visit changes hands when the player enters as the owner.
 */
import { expect, it } from 'vitest';
import { MINUTES_PER_DAY } from '../../core/clock';
import { LOOT_ARCHIVE } from '../../core/codes/textures';
import { Emitter } from '../../core/emitter';
import { ISLANDS } from '../../land/places/placeNames';
import { makeByName } from '../../rules/items/makeItem';
import { standingIn } from '../../rules/law/law';
import { accountOf } from '../../rules/property/accounts';
import { testCharacter } from '../../rules/testCharacter';
import { HOUSEHOLD, IN_FURNITURE } from '../../scenes/foes/itemPiles';
import { testFight } from '../../scenes/foes/testFights';
import type { BuildingSite, Scene } from '../../scenes/scene';
import { t } from '../../text/textManager';
import type { Fights } from '../fights/fights';
import type { Fleet } from '../sailing/fleet';
import { testWorld } from '../testWorld';
import { Holdings } from './holdings';

it('the charge for an overdue loan is dropped once the bank has collected it', () => {
  const player = testCharacter({ legal: { 3: { reputation: 0, charges: ['LoanDefault'] } } });
  const clock = { ownMinutes: 9 * MINUTES_PER_DAY };
  const played = new Emitter<[number]>();
  const data = { maps: { getRegion: () => null } };
  const controller = { entered: new Emitter<[Scene]>() };
  const world = testWorld({ player, clock, played, data, controller, sharesLand: false });
  const holdings = new Holdings(world, {} as Fights, {} as Fleet);
  const account = accountOf(holdings.accounts, 3);
  const inSharedWorld = { region: 4, rarezi: true, accountGold: 500, loan: 100, loanDue: 1 };
  // The world here has sharesLand false, so this account with rarezi true is skipped when loans
  // are collected. Its 500 gold would easily cover the loan of 100, which makes an unchanged loan
  // at the end meaningful.
  holdings.accounts.push(inSharedWorld);
  // The charge can be dropped only for accounts that had already defaulted before the day's
  // collection. The first tick takes 60 of the 100 owed, so 40 remain and the charge stays.
  Object.assign(account, { loan: 100, loanDue: 1, defaulted: true, accountGold: 60 });
  played.emit(1);
  expect([account.loan, standingIn(player, 3).charges]).toEqual([40, ['LoanDefault']]);
  account.accountGold = 60;
  // A second tick on the same day would return early, so the clock has to move on. The bank then
  // takes the last 40 of 60 gold and leaves 20.
  clock.ownMinutes += MINUTES_PER_DAY;
  played.emit(1);
  expect([account.loan, account.accountGold, standingIn(player, 3).charges]).toEqual([0, 20, []]);
  expect(inSharedWorld.loan).toBe(100);
});

it('an account on the islands, which belong to no region, has a name', () => {
  const data = { maps: { getRegion: () => null } };
  const controller = { entered: new Emitter<[Scene]>() };
  const world = testWorld({ data, controller, played: new Emitter(), sharesLand: false });
  const holdings = new Holdings(world, {} as Fights, {} as Fleet);
  // Accounts with neither gold nor a loan get no entry in lines(), so a little gold is needed.
  accountOf(holdings.accounts, ISLANDS).accountGold = 5;
  expect(holdings.lines()[0]?.label).toContain(t('place.islands'));
});

it("chests of a house that was visited before it was bought are the new owner's", () => {
  const { stage } = testFight();
  // Chests are matched by their count from zero, so the first container in the house looks for the
  // key chest0.
  stage.piles.seedPile([makeByName('Torch')], [1, 0, 1], { key: 'chest0', owner: HOUSEHOLD });
  const entered = new Emitter<[Scene]>();
  const chest = { what: { archive: LOOT_ARCHIVE, record: 1 }, position: [1, 0, 1] };
  const inner = { plan: { key: 'in:7:3' }, flats: () => [chest].values() };
  const player = testCharacter();
  const world = testWorld({ player, controller: { entered, inner } as never, played: new Emitter() });
  const holdings = new Holdings(world, { stage } as Fights, {} as Fleet);
  holdings.homes.push({ region: 1, location: '', mapId: 7, buildingKey: 3 });
  const site = { key: 3, location: { mapTableData: { mapId: 7 } } } as BuildingSite;
  entered.emit({ site } as Scene);
  // The old pile is removed once its torch has moved into the list of the house, so a single pile
  // remains.
  const piles = [...stage.piles.all].map(({ owner, items }) => [owner, items[0]?.name]);
  expect(piles).toEqual([[IN_FURNITURE, 'Torch']]);
});
