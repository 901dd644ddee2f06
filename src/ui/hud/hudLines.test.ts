/*
 * Runs `HudLines` on a clock set by hand and a stub page, and checks that only time in which a
 * line can be read counts. The stub records each class name that is added, so `removed` tells when
 * a line starts to go.
 */
import { afterAll, expect, test, vi } from 'vitest';
import { hudText } from '../notify';
import { HudLines } from './hudLines';

const isCovered = vi.hoisted(() => ({ value: false }));
vi.mock('../parts/windowStack', () => ({ anyWindowOpen: () => isCovered.value }));
const removed: string[] = [];
const page = {
  hidden: false,
  createElement: () => {
    const element = { textContent: '', append: () => {}, remove: () => {} };
    return { ...element, classList: { add: (name: string) => removed.push(name) } };
  },
};
vi.stubGlobal('document', page);
afterAll(() => vi.unstubAllGlobals());

test('a message stays until there was time to read it, also after a window, another program or a loading screen', () => {
  let now = 0;
  const lines = new HudLines(() => now);
  const pass = (ms: number, step = 50) => {
    for (const end = now + ms; now < end; lines.update()) now += step;
  };
  hudText('You are ill.');
  isCovered.value = true;
  pass(60_000);
  isCovered.value = false;
  page.hidden = true;
  pass(60_000);
  page.hidden = false;
  // The next place loads.
  pass(20_000, 20_000);
  // The 12 characters need 2600 + 12 * 45 = 3140 ms. The loading step counted as 250, so this
  // makes 2250.
  pass(2000);
  expect(removed).toEqual([]);
  pass(2000);
  expect(removed).toEqual(['gone']);
  lines.end();
});
