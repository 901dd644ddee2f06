/** What a screen reader finds in the windows, and what it hears. */

import path from 'node:path';
import { afterEach, beforeEach, expect, test } from 'vitest';
import type { Session } from '../../app/runtime/browser/devtools';
import { App, press, until, value } from '../drive/app';

let app: App;
let page: Session;
async function open(lab: string) {
  app = await App.start({
    play: true,
    dataFolder: path.resolve('build/province'),
    query: `lab=${lab}&saves`,
  });
  const window = await app.window('game');
  await app.loaded(window);
  ({ page } = window);
}
beforeEach(() => open('windows'));
afterEach(() => app.close());

/** Roles of what a player can operate, and of windows. */
const NAMED =
  /^(button|checkbox|combobox|dialog|link|searchbox|slider|spinbutton|switch|tab|textbox|menuitem|radio)$/;

test('every control and window has a name', async () => {
  const faults = new Set<string>();
  for (const lab of ['windows', 'menu']) {
    if (lab === 'menu') {
      await app.close();
      await open('menu');
    }
    for (const name of await value<string[]>(page, 'windowNames')) {
      await value(page, `turnTo('${name}'), new Promise((done) => setTimeout(done, 30))`);
      const { nodes } = await page.send('Accessibility.getFullAXTree', {});
      for (const { ignored, role, name: called } of nodes)
        if (!ignored && NAMED.test(role?.value ?? '') && !called?.value.trim())
          faults.add(`${name}: a ${role!.value} without a name`);
    }
  }
  expect([...faults]).toEqual([]);
}, 300_000);

test('prices, refusals and results are announced, also twice in a row', async () => {
  await value(
    page,
    `globalThis.heard = [];
     new MutationObserver(() => {
       const text = document.querySelector('.announcements')?.textContent;
       if (text) heard.push(text);
     }).observe(document.body, { childList: true, subtree: true, characterData: true }); 0`,
  );
  const hears = (text: RegExp, times = 1) =>
    until(String(text), async () => {
      const heard = await value<string[]>(page, 'heard');
      return heard.filter((line) => text.test(line)).length >= times || undefined;
    });
  await value(page, "turnTo('trade')");
  await press(page, 'Enter');
  await hears(/Pay [\d,]+ gold/);
  // More than the customer can pay.
  for (const key of Array.from({ length: 2 }, () => ['ArrowDown', 'Enter']).flat()) await press(page, key);
  for (const times of [1, 2]) {
    await press(page, 'KeyR');
    await hears(/You do not have enough gold/, times);
  }
  // A message box is read out as it opens.
  await value(page, 'askInPlay()');
  await hears(/Your purse, or your life/);
});
