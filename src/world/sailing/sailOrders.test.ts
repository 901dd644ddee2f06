/*
 * Drives SailOrders with a launched boat, a fixed wind and a bare wish object: one test changes
 * the trimming setting midway, the other lets seconds pass and collects the HUD lines.
 */
import { expect, it, onTestFinished } from 'vitest';
import type { HelmWish } from '../../life/sea/handling';
import { HULLS } from '../../life/sea/hulls';
import { writeModSetting } from '../../systems/settings/modSettings';
import { t } from '../../text/textManager';
import { onHudText } from '../../ui/notify';
import { launch } from './boat';
import { SailOrders } from './sailOrders';

it('players who trim the sails themselves from now on need not take the helm again', () => {
  const wish = { trim: null } as HelmWish;
  const orders = new SailOrders(wish, { yaw: 0, speed: 5 });
  const boat = launch(1, HULLS.find(({ sailing }) => sailing > 0)!, { x: 0, z: 0, yaw: 1 });
  orders.begin();
  orders.trim(boat, 1, true);
  expect(wish.trim).toBeNull();
  // `trim` reads this setting on each call, so no second `begin` is needed. From null, the trim
  // starts at the best angle for the wind.
  writeModSetting('comeSailAway', 'SailingAssist.AutoTrimming', false);
  orders.trim(boat, 1, true);
  expect(wish.trim).not.toBeNull();
});

it.each([
  { off: 20, isTold: true },
  { off: 45, isTold: true },
  { off: 53, isTold: false },
  { off: 90, isTold: false },
])(
  'a carrack at $off degrees to the wind shows the message that sails have no drive: $isTold',
  ({ off, isTold }) => {
    const orders = new SailOrders({} as HelmWish, { yaw: Math.PI, speed: 7 });
    const hull = HULLS.find(({ name }) => name === 'Carrack')!;
    const boat = launch(1, hull, { x: 0, z: 0, yaw: (off * Math.PI) / 180 });
    // With both orders given, either sail drawing well enough resets the idle time, so the message
    // needs both to fail.
    orders.begin({ square: true, headsail: true });
    const told: string[] = [];
    onTestFinished(onHudText((line) => told.push(line)));
    // Idle time passes 2.5 s on the third step, from 2 to 3; later steps start beyond the limit,
    // so the line comes once.
    for (let seconds = 0; seconds < 5; seconds++) orders.update(boat, 1);
    expect(told).toEqual(isTold ? [t('sea.inIrons')] : []);
  },
);
