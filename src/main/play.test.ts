/*
 * Checks the order in which the menu and worlds replace each other, with the world, the menu and
 * the screens around them mocked. The mocks write to one shared log, and a world stays under
 * construction until the test settles it through `building`. The page and the chain of builds in
 * `play.ts` outlive a test, so each test begins from a fresh menu.
 */
import { beforeEach, expect, it, vi } from 'vitest';
import { currentOverhaul } from '../systems/settings/overhauls';
import type { WorldPage, WorldStart } from '../systems/worldStart';
import type { MenuHost } from '../ui/menu/menuActions';
import { play, showMenu } from './play';

/** Worlds being built, and a log of what happened. */
const { log, building, menu } = vi.hoisted(() => ({
  log: [] as string[],
  menu: {} as { host?: MenuHost },
  building: [] as { readonly page: WorldPage; stand(): void; fail(): void }[],
}));

vi.mock('../world/enterWorld', () => ({
  prepareWorld: async () => {},
  enterWorld: (_stage: unknown, { place }: WorldStart, page: WorldPage) =>
    new Promise((resolve, reject) => {
      log.push(`${place} begins`);
      building.push({
        page,
        stand: () => resolve({ end: () => log.push(`${place} ends`) }),
        fail: () => reject(new Error('no ground')),
      });
    }),
}));
vi.mock('../ui/menu/dataPicker', () => ({ ensureDataFolder: async () => true }));
vi.mock('../ui/menu/webglCheck', () => ({ ensureWebGL2: async () => true }));
vi.mock('../ui/menu/loadingScreen', () => ({ showLoading: () => ({ showStage: () => {}, hide: () => {} }) }));
vi.mock('../ui/menu/deathScreen', () => ({ showDeathScreen: () => log.push('death') }));
vi.mock('../ui/menu/enhancedMenu', () => ({
  mountEnhancedMenu: (_root: unknown, host: MenuHost) => {
    menu.host = host;
    log.push('menu');
    return () => log.push('no menu');
  },
}));
vi.mock('../ui/character/enhancedChargen', () => ({
  // `push` returns the new length, which is above zero, so `&& null` yields null: the player gives
  // up.
  mountEnhancedChargen: async () => log.push(`${currentOverhaul()} creation`) && null,
}));
vi.mock('../ui/menu/pauseMenu', () => ({}));
vi.mock('../ui/notify', () => ({ messageBox: async (text: string) => log.push(text) }));

const element = () => ({ style: {}, append: () => {}, remove: () => {} });
vi.stubGlobal('document', { createElement: element, body: element() });
vi.stubGlobal('window', { addEventListener: () => {}, removeEventListener: () => {} });
vi.stubGlobal('location', { search: '' });
vi.stubGlobal('requestIdleCallback', () => {});

const enter = (place: string) => play(() => ({ place }));
const isBuilt = (count: number) => vi.waitFor(() => expect(building).toHaveLength(count));

beforeEach(() => {
  // Ends whatever the last test left on the page. The log is cleared afterwards to drop the
  // entries this makes, and in place, because the mocks hold the same array.
  showMenu();
  log.length = 0;
  building.length = 0;
});

it('a second start while a world loads is ignored, and the next one first ends the current world', async () => {
  const first = enter('a');
  // Both calls start from the menu and wait for the same checks. The first then replaces the page,
  // so this one no longer finds the page it began with and returns true without building.
  const second = enter('b');
  await isBuilt(1);
  building[0]!.stand();
  await Promise.all([first, second]);
  void enter('c');
  await isBuilt(2);
  expect(log).toEqual(['no menu', 'a begins', 'a ends', 'c begins']);
  // Builds run one after another, so one left pending would hold up the worlds of later tests.
  building[1]!.stand();
});

it('a world that is left while it loads is ended once it is built, before the next one begins', async () => {
  const left = enter('a');
  await isBuilt(1);
  building[0]!.page.leave();
  const next = enter('b');
  // Shows that the second start has passed its checks while the first world is still pending.
  await vi.waitFor(() => expect(log.at(-1)).toBe('no menu'));
  building[0]!.stand();
  await left;
  await isBuilt(2);
  building[1]!.stand();
  await next;
  // Events of the ended first world must be ignored.
  building[0]!.page.fallen({ cause: null, heir: null, gold: 0, helper: () => null });
  building[0]!.page.leave();
  expect(log).toEqual(['no menu', 'a begins', 'menu', 'no menu', 'a ends', 'b begins']);
});

it('if the world cannot be built, the menu returns with the reason', async () => {
  vi.spyOn(console, 'error').mockImplementation(() => {});
  const failed = enter('a');
  await isBuilt(1);
  building[0]!.fail();
  expect(await failed).toBe(false);
  expect(log).toEqual(['no menu', 'a begins', 'menu', 'no ground']);
});

it('a classic start that the player cancels leaves the look as it was', async () => {
  const look = currentOverhaul();
  menu.host?.onAction('begin');
  // Creation opens over the menu, which stays mounted, so there is no 'no menu' here.
  await vi.waitFor(() => expect(log).toEqual(['classic creation']));
  await vi.waitFor(() => expect(currentOverhaul()).toBe(look));
});
