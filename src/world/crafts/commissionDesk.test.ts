/*
 * Follows one order from posting on day 1 to collection on day 8, the second part through the
 * combined desk of the shared world. Both desks of townspeople use the same work record, which is
 * what carries the order over.
 */
import { expect, it } from 'vitest';
import { COMMISSIONED, fairPay } from '../../rules/crafts/commissions';
import { newWork } from '../../rules/crafts/workRecord';
import { testCharacter } from '../../rules/testCharacter';
import type { CommissionDesk } from '../../ui/crafts/commissionDesk';
import { townsCrafters, withEarlier } from './commissionDesk';

it('pieces that townspeople have made can be collected in the shared world', async () => {
  const [recipe] = COMMISSIONED;
  const [work, player] = [newWork(), testCharacter()];
  const here = { region: 1, regionName: () => '' };
  // Twice the price, so the order cannot be refused for lack of money.
  work.goods.silver = 2 * fairPay(recipe!, 0);
  const wish = { recipe: recipe!, quality: 0, pay: fairPay(recipe!, 0), crafter: '' };
  await townsCrafters(work, player, { ...here, day: 1 }).post(wish);
  // Offers nothing but look, so collecting succeeds only if the combined desk passes the row to
  // the townspeople.
  const players = { look: async () => [] } as unknown as CommissionDesk;
  const desk = withEarlier(players, townsCrafters(work, player, { ...here, day: 8 }), work);
  const [row] = await desk.look();
  expect(row?.state).toBe('filled');
  const before = player.items.length;
  await desk.collect(row!);
  expect([player.items.length - before, await desk.look()]).toEqual([1, []]);
});
