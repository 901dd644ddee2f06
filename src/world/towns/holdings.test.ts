import { expect, it } from 'vitest';
import { MINUTES_PER_DAY } from '../../core/clock';
import { Emitter } from '../../core/emitter';
import { standingIn } from '../../rules/law/law';
import { accountOf } from '../../rules/property/accounts';
import { testCharacter } from '../../rules/testCharacter';
import type { Fights } from '../fights/fights';
import type { Fleet } from '../sailing/fleet';
import { testWorld } from '../testWorld';
import { Holdings } from './holdings';

it('the charge for an overdue loan is dropped once the bank has collected it', () => {
  const player = testCharacter({ legal: { 3: { reputation: 0, charges: ['LoanDefault'] } } });
  const clock = { ownMinutes: 9 * MINUTES_PER_DAY };
  const played = new Emitter<[number]>();
  const data = { maps: { getRegion: () => null } };
  const world = testWorld({ player, clock, played, data, controller: { entered: new Emitter() } });
  const holdings = new Holdings(world, {} as Fights, {} as Fleet);
  const account = accountOf(holdings.accounts, 3);
  Object.assign(account, { loan: 100, loanDue: 1, defaulted: true, accountGold: 60 });
  played.emit(1);
  expect([account.loan, standingIn(player, 3).charges]).toEqual([40, ['LoanDefault']]);
  account.accountGold = 60;
  clock.ownMinutes += MINUTES_PER_DAY;
  played.emit(1);
  expect([account.loan, account.accountGold, standingIn(player, 3).charges]).toEqual([0, 20, []]);
});
