/** A key press meant for the world or for another window must not affect a window. */

import path from 'node:path';
import { afterEach, beforeEach, expect, test } from 'vitest';
import type { Session } from '../../app/runtime/browser/devtools';
import { App, holdKey, pause, press, until, value } from '../drive/app';
import { holdPad, pressPad, takePad } from '../drive/hands';

let app: App;
let page: Session;
beforeEach(async () => {
  app = await App.start({ play: true, dataFolder: path.resolve('build/province'), query: 'lab=windows' });
  const window = await app.window('game');
  await app.loaded(window);
  ({ page } = window);
  await takePad(page);
});
afterEach(() => app.close());

const count = () => value<number>(page, 'document.querySelectorAll(".layer").length');
const focused = () => value<string>(page, 'document.activeElement?.outerHTML ?? ""');
/** Closes all windows. Keys then open windows as in the world. */
const play = () => value(page, 'playBelow()');

test('the button that opens a window does not close it, and the d-pad moves through it', async () => {
  const faults: string[] = [];
  for (const [name, button] of Object.entries(await value<Record<string, number>>(page, 'padButtons()'))) {
    await play();
    await holdPad(page, button, 6);
    if ((await count()) !== 1) faults.push(`${name}: closed by the press that opened it`);
    const before = await focused();
    const seen = new Set([before]);
    for (const arrow of [13, 15, 12, 14]) {
      await pressPad(page, arrow);
      seen.add(await focused());
      if ((await count()) !== 1) faults.push(`${name}: ${arrow} closes it`);
    }
    if (seen.size === 1) faults.push(`${name}: the light stays`);
  }
  expect(faults).toEqual([]);
});

test('a message box that pops up during play only reacts to a new press', async () => {
  const asks = () => value(page, 'askInPlay()');
  const answer = () => value<number | null>(page, 'answered');
  for (const key of ['Space', 'Enter', 'KeyY']) {
    await play();
    await holdKey(page, key, 20, asks);
    expect([key, await answer()]).toEqual([key, null]);
  }
  for (const button of [0, 1, 9]) {
    await play();
    await holdPad(page, button, 50, 'askInPlay()');
    expect([button, await answer()]).toEqual([button, null]);
  }
  await play();
  await value(page, 'writeInChat()');
  await asks();
  for (const key of ['KeyY', 'KeyE', 'KeyS', 'Enter']) await press(page, key);
  expect(await answer()).toBeNull();
  await until(
    'the question to listen',
    async () =>
      (await value<boolean>(page, 'document.querySelector(".layer:not([data-unread])") !== null')) ||
      undefined,
  );
  await press(page, 'KeyY');
  expect(await answer()).toBe(0);
});

test('a held key closes only one window, and buys only once', async () => {
  await value(page, "turnTo('talk')");
  await press(page, 'Enter');
  await until('the services', async () => ((await count()) === 2 ? true : undefined));
  await pause(700);
  await holdKey(page, 'Enter', 20);
  const gold = 'document.querySelector(".layer:not([inert]) footer b").textContent';
  expect(await value(page, gold)).toBe('83 gold');
  // The row that was bought is gone, and the next one has the focus.
  expect(await focused()).toContain('One night');
  await holdKey(page, 'Escape', 20);
  expect(await count()).toBe(1);
});

test('service lists ignore a double press, on opening and after a purchase', async () => {
  const top = '.layer:not([inert])';
  const shown = () => value<string>(page, `document.querySelector('${top}').textContent`);
  await value(page, "turnTo('talk')");
  await until('the talk', async () => ((await count()) === 1 ? true : undefined));
  await value(
    page,
    `(async () => {
      document.querySelector('${top} .topic').click();
      while (!document.querySelector('${top} .row')) await new Promise(requestAnimationFrame);
      document.querySelector('${top} .row').click();
    })()`,
  );
  expect(await shown()).toContain('90 gold');
  await pause(700);
  await value(
    page,
    `document.querySelector('${top} .row')
      .dispatchEvent(new MouseEvent('click', { bubbles: true, detail: 2 }))`,
  );
  expect(await shown()).toContain('90 gold');
  await value(
    page,
    `(async () => {
      const press = () => document.querySelector('${top} .row').click();
      press();
      while (document.querySelector('${top}').textContent.includes('A hot bath'))
        await new Promise(requestAnimationFrame);
      press();
    })()`,
  );
  await until('the purchase', async () => ((await shown()).includes('83 gold') ? true : undefined));
});

test('a double press does not confirm what takes two presses', async () => {
  await value(page, "turnTo('journal')");
  const click = (label: string) =>
    value(
      page,
      `[...document.querySelectorAll('.quest button')].find((one) => one.textContent === '${label}').click()`,
    );
  const text = () => value<string>(page, 'document.querySelector(".quest").textContent');
  const shows = (word: string) => until(word, async () => (await text()).includes(word) || undefined);
  await click('More');
  await shows('Abandon');
  await click('Abandon');
  await shows('Click again');
  await click('Click again');
  await pause(700);
  expect(await text()).toContain('Click again');
  await click('Click again');
  await shows('Abandon');
});

test('one press too many at a crafting station neither starts the next piece nor hides the result', async () => {
  const isAtWork = () => value<boolean>(page, 'document.querySelector(".trial") !== null');
  const text = () => value<string>(page, 'document.querySelector(".window").textContent');
  await value(page, "turnTo('station')");
  await value(page, '[...document.querySelectorAll("[role=tab]")].at(-1).click()');
  await until('the fire', async () => (await text()).includes('Grilled Fish') || undefined);
  await value(page, 'document.querySelector(".workbench .buttons button").click()');
  await until('the pan', async () => (await isAtWork()) || undefined);
  await press(page, 'Space');
  await until('the meal', async () => !(await isAtWork()) || undefined);
  await pause(300);
  await press(page, 'Space');
  await pause(100);
  expect([await isAtWork(), await text()]).toEqual([false, expect.stringContaining('Provisioning XP, with')]);
});

test('what players do most takes two presses at most, and the window names their keys', async () => {
  const shown = (selector: string) => `document.querySelector('.layer:not([inert]) ${selector}')`;
  const deeds: readonly (readonly [window: string, keys: readonly string[], done: string])[] = [
    ['inventory', ['Enter'], `!${shown('.own .item')}.classList.contains('worn')`],
    ['trade', ['Enter', 'KeyR'], `${shown('.notice')}.textContent === 'A pleasure.'`],
    ['talk', ['Enter'], 'document.querySelectorAll(".layer").length === 2'],
    ['travel', ['Enter', 'Enter'], 'document.querySelector(".layer") === null'],
    ['menu', ['Enter'], 'document.querySelector(".layer") === null'],
  ];
  for (const [name, keys, done] of deeds) {
    await play();
    if (name === 'menu') await press(page, 'Escape');
    else await value(page, `turnTo('${name}')`);
    await until(name, async () => (await count()) === 1 || undefined);
    const named = await value<string[]>(
      page,
      `[...document.querySelectorAll('.layer kbd')].map((key) => key.textContent)`,
    );
    expect(named, name).toEqual(expect.arrayContaining(keys.map((key) => key.replace('Key', ''))));
    for (const key of keys) await press(page, key);
    await until(`${name}: ${keys.join(', ')}`, async () => (await value<boolean>(page, done)) || undefined);
  }
});

test('the combat figures beside the pack change with what is worn', async () => {
  await value(page, "turnTo('inventory')");
  const figures = () => value<string>(page, 'document.querySelector(".back .stats")?.textContent ?? ""');
  await value(page, 'document.querySelector(".figure-side .buttons button").click()');
  const before = await until('the figures', async () => (await figures()) || undefined);
  await value(page, 'for (const item of document.querySelectorAll(".own .worn")) item.click()');
  await until('other figures', async () => (await figures()) !== before || undefined);
});

test('a specialisation is marked at once when it is chosen', async () => {
  await value(page, "turnTo('professions')");
  const row = `[...document.querySelectorAll('.row')].find(({ textContent }) => textContent.startsWith('Tailor'))`;
  const text = () => value<string>(page, `${row}?.textContent ?? ''`);
  const before = await until('the specialisations', async () => (await text()) || undefined);
  await value(page, `${row}.click()`);
  await until('the choice', async () => (await text()) !== before || undefined);
});

test('typed text is still there after closing and reopening the window', async () => {
  const field = () => value<string>(page, 'document.querySelector(".layer:not([inert]) textarea").value');
  const write = () => value(page, 'document.querySelector(".layer:not([inert]) footer button").click()');
  await value(page, "turnTo('letters')");
  await write();
  await until('the sheet', async () => ((await count()) === 2 ? true : undefined));
  await value(page, 'document.querySelector(".layer:not([inert]) textarea").focus()');
  for (const key of ['KeyR', 'KeyA', 'KeyT', 'KeyS']) await press(page, key);
  await press(page, 'Escape');
  await until('the letters', async () => ((await count()) === 1 ? true : undefined));
  await write();
  expect(await field()).toBe('rats');

  const name = '.own-class input.field';
  for (const before of ['Wanderer', 'Thief']) {
    await value(page, 'playBelow().then(() => makeOwnClass())');
    await until(
      `the class "${before}"`,
      async () =>
        (await value<string>(page, `document.querySelector('${name}')?.value ?? ''`)) === before || undefined,
    );
    await value(
      page,
      `{ const field = document.querySelector('${name}'); field.value = 'Thief';
        field.dispatchEvent(new Event('input', { bubbles: true })); }`,
    );
  }
});

test('after a letter is sent, the letters window says so', async () => {
  await value(page, "turnTo('letters')");
  await value(page, 'document.querySelector(".layer:not([inert]) footer button").click()');
  await value(page, 'document.querySelector(".layer:not([inert]) [type=submit]").click()');
  const notice = () =>
    value<string>(page, 'document.querySelector(".layer:not([inert]) .notice").textContent');
  await until('the notice', async () => (await notice()).includes('on its way') || undefined);
});

test('a guild is handed over only after a question', async () => {
  // Each page is drawn after the press before.
  const press = (text: string) =>
    until(text, () =>
      value<true | undefined>(
        page,
        `[...document.querySelectorAll('.layer:not([inert]) button')]
          .some((one) => one.textContent.startsWith('${text}') && (one.click(), true)) || undefined`,
      ),
    );
  await value(page, "turnTo('guild')");
  for (const text of ['Members', 'Wilard', 'Make them Guildmaster']) await press(text);
  const text = () => value<string>(page, 'document.querySelector(".layer:not([inert])").textContent');
  await until('the question', async () => (await text()).includes('YesNo') || undefined);
});

test('no window stays open after its world has ended', async () => {
  const left: string[] = [];
  for (const name of await value<string[]>(page, 'windowNames')) {
    await value(page, `turnTo('${name}')`);
    await value(page, 'askInPlay()');
    await play();
    if ((await count()) > 0) left.push(name);
  }
  expect(left).toEqual([]);
});
