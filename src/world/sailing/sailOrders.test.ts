import { expect, it } from 'vitest';
import type { HelmWish } from '../../life/sea/handling';
import { HULLS } from '../../life/sea/hulls';
import { writeModSetting } from '../../systems/settings/modSettings';
import { launch } from './boat';
import { SailOrders } from './sailOrders';

it('players who trim the sails themselves from now on need not take the helm again', () => {
  const wish = { trim: null } as HelmWish;
  const orders = new SailOrders(wish, { yaw: 0, speed: 5 });
  const boat = launch(1, HULLS.find(({ sailing }) => sailing > 0)!, { x: 0, z: 0, yaw: 1 });
  orders.begin();
  orders.trim(boat, 1, true);
  expect(wish.trim).toBeNull();
  writeModSetting('comeSailAway', 'SailingAssist.AutoTrimming', false);
  orders.trim(boat, 1, true);
  expect(wish.trim).not.toBeNull();
});
