/** The menu in the real page: readable in every language and size, and usable by keyboard. */

import { readdirSync } from 'node:fs';
import path from 'node:path';
import { afterEach, expect, test } from 'vitest';
import { App, type AppStart, press, until, value } from '../drive/app';
import { KeyPlayer } from '../drive/keyPlayer';

const PROVINCE = path.resolve('build/province');
/** Width, height and text size. Lengths scale with the screen, so a small and a wide one are enough, and a phone. */
const SIZES = [
  [1024, 640, 1],
  [1024, 640, 1.4],
  [1720, 800, 1],
  [412, 860, 1],
] as const;

/** The other sizes are tried in two of them: German has long words, and Japanese its own letters. */
const LANGUAGES = readdirSync('data/strings')
  .filter((name) => name.endsWith('.csv'))
  .map((name) => name.slice(0, -'.csv'.length));
const languagesFor = (isSmallest: boolean) => (isSmallest ? LANGUAGES : ['de', 'ja']);

let app: App | undefined;
async function start(options: AppStart) {
  app = await App.start({ play: true, dataFolder: PROVINCE, ...options });
  const window = await app.window('game');
  await app.loaded(window);
  return { app, page: window.page };
}
afterEach(async () => {
  await app?.close();
  app = undefined;
});

/** Runs in the page. Returns all texts that are cut off, leave the screen or overlap another one. */
function textFaults(): string[] {
  const top =
    document.querySelector('.layer:not([inert]) :is(.window, .art-window, .told, .quick-wheel)') ??
    document.querySelector('.home, .hud');
  if (!top) return ['nothing is there'];
  const found: string[] = [];
  const texts: { text: string; lines: readonly DOMRect[] }[] = [];
  const walker = document.createTreeWalker(top, NodeFilter.SHOW_TEXT);
  for (let node = walker.nextNode(); node; node = walker.nextNode()) {
    const text = node.textContent!.trim();
    const parent = node.parentElement!;
    const range = document.createRange();
    range.selectNodeContents(node);
    const box = range.getBoundingClientRect();
    let isScrolledAway = false;
    for (let list: HTMLElement | null = parent; list && list !== top; list = list.parentElement) {
      if (!['auto', 'scroll'].includes(getComputedStyle(list).overflowY)) continue;
      const edge = list.getBoundingClientRect();
      isScrolledAway ||= box.top < edge.top || box.bottom > edge.bottom;
    }
    if (!text || box.width === 0 || isScrolledAway || !parent.checkVisibility()) continue;
    const frames = ['button, label', '.window, .art-window, .told, .quick-wheel, .home'];
    const isCut = frames.some((selector) => {
      const frame = parent.closest(selector)?.getBoundingClientRect();
      return frame && (box.left < frame.left - 1 || box.right > frame.right + 1);
    });
    if (isCut || box.right > innerWidth) found.push(`cut: ${text}`);
    // Line by line: the box of a wrapped text includes its neighbours in the paragraph.
    const lines = [...range.getClientRects()];
    const covers = (one: DOMRect, other: DOMRect) => {
      const wide = Math.min(one.right, other.right) - Math.max(one.left, other.left);
      const high = Math.min(one.bottom, other.bottom) - Math.max(one.top, other.top);
      // Boxes of adjacent lines may touch, but not their letters.
      return wide > 2 && high > one.height * 0.3;
    };
    for (const other of texts) {
      if (lines.some((line) => other.lines.some((its) => covers(line, its))))
        found.push(`over each other: ${text} | ${other.text}`);
    }
    texts.push({ text, lines });
  }
  return found;
}

test('no text of a menu page is cut or covered in any language', async () => {
  const { page } = await start({ query: 'lab=menu&saves' });
  // Only the layout matters, so skip painting.
  await value(page, 'document.documentElement.style.visibility = "hidden"');
  const names = await value<string[]>(page, 'windowNames');
  const faults: string[] = [];
  for (const [width, height, textSize] of SIZES) {
    await value(page, `document.documentElement.style.setProperty('--text-size', ${textSize})`);
    await page.send('Emulation.setDeviceMetricsOverride', {
      width,
      height,
      deviceScaleFactor: 1,
      mobile: false,
    });
    for (const language of languagesFor(width === 1024 && textSize === 1)) {
      await value(page, `speak('${language}')`);
      for (const name of names) {
        const drawn = 'new Promise((done) => setTimeout(done, 20))';
        const found = await value<string[]>(page, `turnTo('${name}'), ${drawn}.then(${textFaults})`);
        faults.push(...found.map((fault) => `${name} at ${width} × ${textSize} (${language}): ${fault}`));
      }
    }
  }
  expect(faults).toEqual([]);
}, 300_000);

test('the windows of the world are readable in both skins, all sizes and languages, and open within 50 ms', async () => {
  const { page } = await start({ query: 'lab=windows' });
  await page.send('Performance.enable', { timeDomain: 'threadTicks' });
  /** Processor time of the page in milliseconds, so that other programs on the machine do not count. */
  const worked = async () => {
    const { metrics } = await page.send('Performance.getMetrics', {});
    return metrics.find(({ name }) => name === 'TaskDuration')!.value * 1000;
  };
  await value(page, 'document.documentElement.style.visibility = "hidden"');
  const names = await value<string[]>(page, 'windowNames');
  const faults: string[] = [];
  const took = new Map<string, number>();
  for (const skin of ['enhanced', 'classic']) {
    await value(page, `wear('${skin}')`);
    for (const [width, height, letters] of [
      [1024, 640, 1],
      [1280, 800, 1],
      [3840, 2160, 1],
      [960, 544, 1.4],
      [800, 600, 1.4],
      [412, 860, 1],
    ] as const) {
      await value(page, `enlarge(${letters})`);
      const screen = { width, height, deviceScaleFactor: 1, mobile: false };
      await page.send('Emulation.setDeviceMetricsOverride', screen);
      for (const language of languagesFor(width === 1024 && skin === 'enhanced')) {
        await value(page, `speak('${language}')`);
        for (const name of names) {
          const before = await worked();
          const ms = await value<number>(page, `turnTo('${name}')`);
          took.set(name, Math.min(ms, (await worked()) - before, took.get(name) ?? Infinity));
          const drawn = 'new Promise((done) => setTimeout(done, 20))';
          const found = await value<string[]>(page, `${drawn}.then(${textFaults})`);
          faults.push(
            ...found.map((fault) => `${name}, ${skin}, ${width} × ${letters} (${language}): ${fault}`),
          );
        }
      }
    }
  }
  expect(faults).toEqual([]);
  // The fastest of several: the first one also loads images.
  expect([...took].filter(([, ms]) => ms > 50)).toEqual([]);
}, 600_000);

test('the texts over the world do not cover each other, however large they are', async () => {
  const { page } = await start({ query: 'lab=hud' });
  // Most of its letters are outside the compass.
  await value(page, 'document.querySelector(".compass-card").hidden = true');
  const faults: string[] = [];
  for (const [width, height] of [
    [412, 860],
    [640, 480],
    [960, 544],
    [1280, 720],
    [1720, 800],
  ] as const) {
    const screen = { width, height, deviceScaleFactor: 1, mobile: false };
    await page.send('Emulation.setDeviceMetricsOverride', screen);
    for (const scale of [1, 1.6]) {
      await value(page, `document.documentElement.style.setProperty('--hud-scale', ${scale})`);
      const found = await value<string[]>(page, `(${textFaults})()`);
      faults.push(...found.map((fault) => `${width} × ${scale}: ${fault}`));
    }
  }
  expect(faults).toEqual([]);
});

test('a setting changed by keyboard works at once and is kept after a restart', async () => {
  const { app, page } = await start({});
  const focused = () =>
    value<string>(page, 'document.activeElement?.closest(".choosable")?.textContent ?? ""');
  // Skips the title.
  await press(page, 'Escape');
  await until('the first entry', async () => ((await focused()) === 'New Game' ? true : undefined));
  await until('the way to the settings', async () => {
    if ((await focused()) === 'Settings') return true;
    await press(page, 'ArrowDown');
    return undefined;
  });
  await press(page, 'Enter');
  await until('the settings', async () =>
    (await focused()).startsWith('Quality preset') ? true : undefined,
  );
  await press(page, 'ArrowDown');
  await press(page, 'Enter');
  const isOff = () => value<boolean>(page, 'document.activeElement.ariaChecked === "false"');
  await until('the switch to move', async () => (await isOff()) || undefined);
  await press(page, 'Escape');
  await until('the entry again', async () => ((await focused()) === 'Settings' ? true : undefined));
  const stored = () => value<string | null>(page, 'corvelShell.storage.getItem("corvel.settings.v1")');
  await until('the stored setting', async () => (await stored()) ?? undefined);
  expect(JSON.parse((await stored())!)).toEqual({ Video: { VSync: false } });
  expect(app.errors).toEqual([]);
});

test('without WebGL 2 the menu says so, and New Game does not begin a character', async () => {
  const player = await KeyPlayer.start({ dataFolder: PROVINCE });
  app = player.app;
  await player.read(`{
    const { prototype } = HTMLCanvasElement;
    const { getContext } = prototype;
    prototype.getContext = function (kind, ...rest) {
      return kind === 'webgl2' ? null : getContext.call(this, kind, ...rest);
    };
  }`);
  // Skips the title.
  await player.press('Escape');
  await player.waitForWindow('The game cannot be drawn here');
  await player.press('Escape');
  await player.waitForWindow('');
  await player.pressMenuEntry('New Game');
  await player.waitForWindow('The game cannot be drawn here');
  await player.press('Escape');
  await player.waitForWindow('');
});

test("classic inventory and shop: an item's comparison is visible and legible", async () => {
  const { page } = await start({ query: 'lab=windows&skin=classic' });
  const looks = [];
  for (const name of ['inventory', 'trade']) {
    await value(page, `turnTo('${name}')`);
    // A weapon that is not worn.
    await until('the shelf', () => value(page, 'document.querySelectorAll(".slot")[1]?.focus() ?? true'));
    looks.push(
      await until('the comparison', () =>
        value<[boolean, boolean] | null>(
          page,
          `(() => {
            const line = document.querySelector('.paper .comparison li:last-child');
            const [red, green, blue] = line ? getComputedStyle(line).color.match(/\\d+/g).map(Number) : [];
            const { bottom } = document.querySelector('.art-window .paper').getBoundingClientRect();
            return line && [line.getBoundingClientRect().bottom <= bottom, red + green + blue < 300];
          })()`,
        ),
      ),
    );
  }
  expect(looks).toEqual([
    [true, true],
    [true, true],
  ]);
});
