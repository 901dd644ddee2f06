/** The application as players use it: launcher, game window, files and errors. */

import {
  existsSync,
  mkdirSync,
  mkdtempSync,
  readFileSync,
  rmSync,
  symlinkSync,
  writeFileSync,
} from 'node:fs';
import os from 'node:os';
import path from 'node:path';
import { afterEach, expect, test, vi } from 'vitest';
import type { AppWindow } from '../../app/runtime/browser/appWindow';
import { Devtools } from '../../app/runtime/browser/devtools';
import { REQUIRED_KELTH2 } from '../../src/core/shell';
import { App, type AppStart, holdKey, pause, press, until, value } from '../drive/app';

const PROVINCE = path.resolve('build/province');

const open: App[] = [];
async function start(options: AppStart): Promise<App> {
  const app = await App.start(options);
  open.push(app);
  return app;
}
afterEach(async () => {
  vi.unstubAllEnvs();
  vi.restoreAllMocks();
  for (const app of open.splice(0)) await app.close();
});

const text = (window: AppWindow, selector: string) =>
  value<string>(window.page, `document.querySelector(${JSON.stringify(selector)})?.textContent ?? ''`);

/** The shell's dialog over the page, and its buttons. */
const QUESTION = 'document.getElementById("corvel-overlay")?.contentDocument';
const question = (window: AppWindow) =>
  until(
    'a question',
    async () =>
      (await value<string>(window.page, `${QUESTION}?.querySelector('h1')?.textContent ?? ''`).catch(
        () => '',
      )) || undefined,
  );
const buttonOf = (label: string) =>
  `[...(${QUESTION}?.querySelectorAll('button') ?? [])].find((one) => one.textContent === '${label}')`;
const answer = (window: AppWindow, label: string) => value(window.page, `${buttonOf(label)}.click()`);

test('Enter in the launcher starts the game, which finds its data, its storage and its settings', async () => {
  const app = await start({ dataFolder: PROVINCE });
  const launcher = await app.window('launcher');
  await until(
    'Play',
    async () =>
      (await value<boolean>(launcher.page, '!document.querySelector("#play").disabled')) || undefined,
  );
  expect(await text(launcher, '#files')).toContain(PROVINCE);
  // A small screen, or a larger one with everything enlarged.
  await launcher.page.send('Emulation.setDeviceMetricsOverride', {
    width: 640,
    height: 400,
    deviceScaleFactor: 1,
    mobile: false,
  });
  const edge = 'document.querySelector("#play").getBoundingClientRect()';
  expect(await value<boolean>(launcher.page, `${edge}.right <= innerWidth && ${edge}.bottom <= 400`)).toBe(
    true,
  );
  await press(launcher.page, 'Enter');

  const game = await app.window('game');
  await until('the launcher to go', () => launcher.isClosed || undefined);
  await app.loaded(game);
  const { page } = game;
  expect(await value(page, 'fetch("kelth2/Art_pal.COL").then((answer) => answer.status)')).toBe(200);
  // Listing the installed fonts needs a permission, and so does tilting a tablet to aim.
  expect(await value(page, 'queryLocalFonts().then((fonts) => fonts.length)')).toBeGreaterThan(0);
  const tilt = 'navigator.permissions.query({ name: "gyroscope" }).then(({ state }) => state)';
  expect(await value(page, tilt)).toBe('granted');
  await value(page, 'corvelShell.storage.setItem("corvel.save.3", "{}")');
  expect(readFileSync(path.join(app.storageRoot, 'Saves', 'SAVE3', 'SaveData.txt'), 'utf8')).toBe('{}');
  expect(JSON.parse(readFileSync(path.join(app.storageRoot, 'config.json'), 'utf8'))).toMatchObject({
    lastPlayed: '0.1.0',
  });
  expect(app.errors).toEqual([]);
});

test('a write that fails throws in the page, and one made while leaving is still stored', async () => {
  const app = await start({ play: true, dataFolder: PROVINCE });
  const game = await app.window('game');
  await app.loaded(game);
  writeFileSync(path.join(app.storageRoot, 'Saves'), 'a file where the folder must be');
  const said = await value(
    game.page,
    'try { corvelShell.storage.setItem("corvel.save.1", "x"); "kept" } catch (error) { String(error) }',
  );
  expect(said).toMatch(/ENOTDIR|EEXIST/);

  // Longer than browsers send for a page that is being closed.
  const words = { pagehide: 'here', beforeunload: 'whole'.repeat(60_000) };
  for (const way of ['reload', 'close'] as const) {
    for (const [moment, said] of Object.entries(words)) {
      const keeps = `corvelShell.storage.setItem("${way}.${moment}", ${JSON.stringify(said)})`;
      await value(game.page, `addEventListener("${moment}", () => ${keeps})`);
    }
    await game[way]();
    for (const [moment, said] of Object.entries(words)) {
      const kept = path.join(app.storageRoot, 'Prefs', `${way}.${moment}`);
      await until(`the last words of ${moment} at a ${way}`, () => existsSync(kept) || undefined);
      expect(readFileSync(kept, 'utf8')).toBe(said);
    }
  }
});

test('if the data folder is missing, the launcher says so and accepts another', async () => {
  vi.stubEnv('HOME', path.dirname(PROVINCE));
  const app = await start({ play: true, dataFolder: path.join(PROVINCE, 'gone') });
  const launcher = await app.window('launcher');
  const title = await until('the card', async () => {
    const shown = await text(launcher, '#setup-title');
    return shown.startsWith('Your') ? shown : undefined;
  });
  expect(title).toBe('Your Corvelline folder cannot be reached');

  // The folder picker starts at HOME, which contains the province's folder.
  await value(launcher.page, 'document.querySelector(`#setup-actions button:nth-child(2)`).click()');
  expect(await question(launcher)).toBe('Choose your KELTH2 folder');
  await until(
    'the folders',
    async () => (await value<boolean>(launcher.page, `!!${buttonOf('province')}`)) || undefined,
  );
  await answer(launcher, 'province');
  await answer(launcher, 'Choose this folder');
  await until(
    'Play',
    async () =>
      (await value<boolean>(launcher.page, '!document.querySelector("#play").disabled')) || undefined,
  );
  // A folder beside the application is stored as a relative path, so that the whole copy can be moved.
  expect(JSON.parse(readFileSync(path.join(app.storageRoot, 'config.json'), 'utf8'))).toMatchObject({
    kelth2Path: 'province',
    kelth2IngestClear: true,
  });
});

test('if the search finds several folders, the buttons below them stay in sight', async () => {
  const home = mkdtempSync(path.join(os.tmpdir(), 'corvel-home-'));
  for (const name of ['one', 'two', 'three']) {
    const folder = path.join(home, 'Downloads', `Corvelline ${name}`);
    mkdirSync(folder, { recursive: true });
    for (const file of REQUIRED_KELTH2) writeFileSync(path.join(folder, file), '');
  }
  vi.stubEnv('HOME', home);
  const { page } = await (await start({})).window('launcher');
  await until(
    'the folders',
    async () =>
      (await value<boolean>(page, 'document.querySelectorAll("#found li").length === 3')) || undefined,
  );
  const isInSight = `(() => {
    const { x, y, height } = document.querySelector('#setup-actions').lastElementChild.getBoundingClientRect();
    return document.elementFromPoint(x + 5, y + height - 3)?.parentElement.id;
  })()`;
  expect(await value(page, isInSight)).toBe('setup-actions');
  rmSync(home, { recursive: true });
});

test('in a folder with 200 others, one is chosen by mouse, by path, by keys and by gamepad', async () => {
  const home = mkdtempSync(path.join(os.tmpdir(), 'corvel-home-'));
  for (let number = 1; number < 200; number++) mkdirSync(path.join(home, `folder ${number}`));
  symlinkSync(PROVINCE, path.join(home, 'province'));
  vi.stubEnv('HOME', home);
  const app = await start({ config: { kelth2Path: path.join(home, 'gone') } });
  const launcher = await app.window('launcher');
  const { page } = launcher;
  const focused = () => value<string>(page, `${QUESTION}.activeElement.textContent`);
  /** Whether a click in the middle of the focused control would reach it. */
  const isVisible = () =>
    value<boolean>(
      page,
      `{ const { activeElement: one } = ${QUESTION}; const { x, y, width, height } = one.getBoundingClientRect();
         ${QUESTION}.elementFromPoint(x + width / 2, y + height / 2) === one }`,
    );
  const holdPad = (buttons: readonly number[]) => {
    const pad = `{ connected: true, mapping: 'standard', axes: [0, 0, 0, 0],
      buttons: Array.from({ length: 17 }, (_, id) => ({ pressed: ${JSON.stringify(buttons)}.includes(id) })) }`;
    const { context: contextId } = launcher.overlay as unknown as { context: number };
    const expression = `navigator.getGamepads = () => [${pad}]; 0`;
    return page.send('Runtime.evaluate', { expression, contextId });
  };
  const pressPad = async (button: number) => {
    for (const held of [[button], []]) {
      await holdPad(held);
      await pause(150);
    }
  };
  const ways: Record<string, () => Promise<unknown>> = {
    async mouse() {
      await answer(launcher, 'province');
      await until('the folder', async () => ((await focused()) === 'Choose this folder' ? true : undefined));
      const { x, y } = await value<{ x: number; y: number }>(
        page,
        `(({ x, y, width, height }) => ({ x: x + width / 2, y: y + height / 2 }))(${buttonOf('Choose this folder')}.getBoundingClientRect())`,
      );
      for (const type of ['mousePressed', 'mouseReleased'] as const)
        await page.send('Input.dispatchMouseEvent', { type, x, y, button: 'left', clickCount: 1 });
    },
    async path() {
      const field = `(${QUESTION}).querySelector('input')`;
      await value(page, `${field}.value = ${JSON.stringify(PROVINCE)}`);
      await answer(launcher, 'Choose this folder');
      await until(
        'the pasted path',
        async () => (await text(launcher, '#files')).includes(PROVINCE) || undefined,
      );
    },
    async keys() {
      for (let step = 0; step < 20; step++) await press(page, 'ArrowDown:1');
      expect([await focused(), await isVisible()]).toEqual(['folder 21', true]);
      await press(page, 'KeyP');
      await press(page, 'Enter');
      await until('the folder', async () => ((await focused()) === 'Choose this folder' ? true : undefined));
      await press(page, 'Enter');
    },
    async gamepad() {
      await value(page, `${buttonOf('folder 180')}.focus()`);
      // Held until it reaches the last folder.
      await holdPad([13]);
      await until('province', async () => ((await focused()) === 'province' ? true : undefined), 60);
      await holdPad([]);
      expect(await isVisible()).toBe(true);
      await pressPad(0);
      await until('the folder', async () => ((await focused()) === 'Choose this folder' ? true : undefined));
      await pressPad(0);
    },
  };
  for (const choose of Object.values(ways)) {
    // A folder that is still being checked.
    const isBusy = 'document.body.classList.contains("busy")';
    await until('the launcher', async () => !(await value<boolean>(page, isBusy)) || undefined);
    await value(page, 'document.querySelector("#change-files").focus()');
    // A player who holds Enter for too long opens no folder by it.
    await holdKey(page, 'Enter', 3, async () => {
      await question(launcher);
      await until('the folders', async () => ((await focused()) === 'folder 1' ? true : undefined));
    });
    await press(page, 'ArrowRight');
    expect([await focused(), await isVisible()]).toEqual(['Choose this folder', true]);
    await press(page, 'ArrowUp');
    await value(page, `${buttonOf('folder 1')}.focus()`);
    await choose();
    await until('the dialog to close', async () => (await value<boolean>(page, `!${QUESTION}`)) || undefined);
    await until('the choice', async () => (await text(launcher, '#files')).includes('province') || undefined);
  }
  rmSync(home, { recursive: true });
});

test('a page with unsaved progress is only left after the player confirms', async () => {
  const app = await start({ play: true, dataFolder: PROVINCE });
  const game = await app.window('game');
  await app.loaded(game);
  await press(game.page, 'KeyW');
  await value(
    game.page,
    'addEventListener("beforeunload", (event) => event.preventDefault()); document.body.click()',
  );

  // A navigation by the page itself is blocked without a dialog.
  await value(game.page, 'setTimeout(() => location.reload()); 1');
  expect(await value(game.page, `new Promise((done) => setTimeout(() => done(!${QUESTION}), 300))`)).toBe(
    true,
  );

  // The menu closes with the key that opened it, and for the question.
  for (const isOpen of [true, false, true]) {
    await press(game.page, 'F10');
    await until(
      'the menu to open or close',
      async () => (await value<boolean>(game.page, `!!${QUESTION} === ${isOpen}`)) || undefined,
    );
  }
  // A player who sneaks forwards holds Ctrl+W, which would close the window.
  const held = `new KeyboardEvent('keydown', { code: 'KeyW', ctrlKey: true, cancelable: true })`;
  expect(await value(game.page, `${QUESTION}.dispatchEvent(${held})`)).toBe(false);
  game.close();
  expect(await question(game)).toBe('Leave the game?');
  await answer(game, 'Stay');
  await until(
    'the question to go',
    async () => (await value<boolean>(game.page, `!${QUESTION}`)) || undefined,
  );
  expect(game.isClosed).toBe(false);

  // The menu's Exit closes the window from the page.
  await value(game.page, 'window.close()');
  await question(game);
  await answer(game, 'Leave');
  await until('the window to close', () => game.isClosed || undefined);
});

test('with an older browser, which does not report navigations, Reload asks and does not close the game', async () => {
  const { on } = Devtools.prototype;
  vi.spyOn(Devtools.prototype, 'on').mockImplementation(function (this: Devtools, ...[event, ...rest]) {
    if (event !== 'Page.frameStartedNavigating') on.call(this, event, ...rest);
  });
  const app = await start({ play: true, dataFolder: PROVINCE });
  const game = await app.window('game');
  await app.loaded(game);
  await press(game.page, 'KeyW');
  await value(
    game.page,
    'addEventListener("beforeunload", (event) => event.preventDefault()); document.body.click(); globalThis.old = true',
  );
  await press(game.page, 'F10');
  await until('the menu', async () => (await value<boolean>(game.page, `!!${QUESTION}`)) || undefined);
  await value(
    game.page,
    `[...${QUESTION}.querySelectorAll('[role=menuitem]')].find((one) => one.textContent.includes('Reload')).click()`,
  );
  expect(await question(game)).toBe('Leave the game?');
  await answer(game, 'Leave');
  const isNew = () => value<boolean>(game.page, '!globalThis.old').catch(() => false);
  await until('the new page', async () => (await isNew()) || undefined);
  expect(game.isClosed).toBe(false);
});

test('the game page cannot be replaced or opened again with access to the shell', async () => {
  const app = await start({ play: true, dataFolder: PROVINCE });
  const game = await app.window('game');
  await app.loaded(game);
  await value(game.page, 'location.href = "data:text/html,<p>foreign"; 1');
  await value(game.page, 'window.open("ftp://127.0.0.1/"); 1');
  // As the back button of a mouse does.
  await value(game.page, 'history.back(); 1');
  await value(game.page, 'new Promise((done) => setTimeout(done, 300))');
  expect(await value(game.page, 'location.href')).toMatch(/^http:\/\/game\.localhost\/play/);
  const opened = await value(
    game.page,
    '{ const tool = window.open("/play/index.html"); new Promise((done) => setTimeout(() => done(typeof tool.corvelShell), 700)) }',
  );
  expect(opened).toBe('undefined');
});

test('after a crash the player sees when the last save was, and can restart', async () => {
  const app = await start({ play: true, dataFolder: PROVINCE });
  const game = await app.window('game');
  await app.loaded(game);
  await value(game.page, 'corvelShell.storage.setItem("corvel.saveinfo.3", `{"savedAt": 1767225600000}`)');
  game.page.send('Page.crash', {}).catch(() => {});
  const box = await app.window('launcher');
  expect(await question(box)).toBe('The game has stopped');
  expect(await value(box.page, `${QUESTION}.querySelector('p').textContent`)).toContain('2026');
  await answer(box, 'Start again');
  await app.loaded(await app.window('game'));
});

test('each menu command and each shortcut of the shell that fails says why, and the game goes on', async () => {
  const app = await start({ play: true, dataFolder: PROVINCE });
  const game = await app.window('game');
  await app.loaded(game);
  writeFileSync(path.join(app.storageRoot, 'Saves'), 'a file where the folder must be');
  vi.spyOn(app.shell!.runtime, 'pickFolder').mockRejectedValue(new Error('no folders'));
  vi.spyOn(console, 'error').mockImplementation(() => {});
  const { send } = Devtools.prototype;
  // Fail all browser commands except those that the dialog and key presses need.
  vi.spyOn(Devtools.prototype, 'send').mockImplementation(function (this: Devtools, ...request) {
    return /^(Runtime|Input)\./.test(request[0])
      ? send.apply(this, request)
      : Promise.reject(new Error(`[browser] ${request[0]}: refused`));
  });
  const readsWhy = async () => {
    expect(await question(game)).toBe('That did not work');
    const why = await value<string>(game.page, `${QUESTION}.querySelector('p').textContent`);
    await answer(game, 'OK');
    await until(
      'the message to go',
      async () => (await value<boolean>(game.page, `!${QUESTION}`)) || undefined,
    );
    return why;
  };
  const items = `[...(${QUESTION}?.querySelectorAll('[role=menuitem] span:last-of-type') ?? [])]`;
  const openMenu = async () => {
    await press(game.page, 'F10');
    return until('the menu', async () => {
      const names = await value<string[]>(game.page, `${items}.map((one) => one.textContent)`);
      return names.length > 0 ? names : undefined;
    });
  };

  const told: Record<string, string> = {};
  const names = await openMenu();
  await press(game.page, 'Escape');
  // Update checks have answers of their own.
  for (const name of names.filter((one) => !/^Quit|^Check for/.test(one))) {
    await openMenu();
    await value(game.page, `${items}.find((one) => one.textContent === '${name}').click()`);
    told[name] = await readsWhy();
  }
  // Leave the title, which reacts to any key.
  await press(game.page, 'Escape');
  await value(
    game.page,
    'globalThis.heard = []; addEventListener("keydown", ({ code }) => heard.push(code)); 1',
  );
  for (const [name, key] of [
    ['Alt+Enter', `{ code: 'Enter', altKey: true }`],
    ['Ctrl+R', `{ code: 'KeyR', ctrlKey: true }`],
  ] as const) {
    await value(game.page, `dispatchEvent(new KeyboardEvent('keydown', ${key}))`);
    told[name] = await readsWhy();
  }
  expect(await value(game.page, 'heard')).toEqual([]);
  // While the pointer is locked, Ctrl+R belongs to the game: resting while sneaking.
  await value(game.page, 'document.body.requestPointerLock()');
  await value(game.page, `dispatchEvent(new KeyboardEvent('keydown', { code: 'KeyR', ctrlKey: true }))`);
  expect(await value(game.page, 'heard')).toEqual(['KeyR']);
  await value(game.page, 'document.exitPointerLock()');
  expect(told).toEqual({
    'Open Saves Folder': expect.stringMatching(/ENOTDIR|EEXIST/),
    'Locate KELTH2 Folder...': 'no folders',
    Reload: 'Page.reload: refused',
    'Full Screen': 'Browser.getWindowForTarget: refused',
    'Developer Tools': 'Target.openDevTools: refused',
    'Alt+Enter': 'Browser.getWindowForTarget: refused',
    'Ctrl+R': 'Page.reload: refused',
  });
  expect(await value(game.page, '1 + 1')).toBe(2);
});

test('a page that hangs does not prevent the application from closing', async () => {
  const app = await start({ play: true, dataFolder: PROVINCE });
  const game = await app.window('game');
  await app.loaded(game);
  await value(game.page, 'setTimeout(() => { while (true); }, 50); 1');
  app.shell?.runtime.quit();
  await until('the end', () => game.isClosed || undefined, 30);
});
