/** The scene's origin follows the player every kilometre or so. Nobody may see it, or be left behind. */

import path from 'node:path';
import { afterEach, expect, test } from 'vitest';
import { App } from '../drive/app';

/**
 * Starts a new game for each scene, in which `trial=origin` makes the page do the measuring, and
 * holds the figures it reports against fixed limits. The test itself only chooses the scene and
 * the size of the picture.
 */
let app: App;
afterEach(() => app.close());

test.each([
  { where: 'in a town', query: 'place=square' },
  { where: 'in a fight by lamplight', query: 'place=night&duel=Orc,Giant Rat' },
  { where: 'at sea', query: 'place=harbour&boat=SmallShip&crew=6&out=300&meets=MerryNoose&away=160' },
])(
  '$where nothing looks or stands differently after the origin has moved',
  async ({ query }) => {
    app = await App.start({
      play: true,
      dataFolder: path.resolve('build/province'),
      query: `${query}&trial=origin`,
    });
    const window = await app.window('game');
    // Fixed, because the count of squares below depends on it: 640 by 400 is 256,000 pixels, or
    // 2,560 squares of 100 pixels.
    const size = { width: 640, height: 400, deviceScaleFactor: 1, mobile: false };
    await window.page.send('Emulation.setDeviceMetricsOverride', size);
    const { figures } = await app.loaded(window, 120);
    // Fewer than 8 squares is about 0.3 percent of the picture.
    expect(figures['changed'], 'of 2,560 squares of the picture').toBeLessThan(8);
    expect(figures['moved'], 'metres at once').toBeLessThan(0.01);
    // They live on meanwhile, and some run.
    expect(figures['strayed'], 'metres some seconds later').toBeLessThan(100);
    expect(figures['fromDoor'], 'metres from the door that one comes out of').toBeLessThan(2);
  },
  180_000,
);
