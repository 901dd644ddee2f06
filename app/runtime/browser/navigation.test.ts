/*
 * Drives a `Navigation` by hand, without a browser, and checks what it concludes from the order of
 * the calls. The tests of objections, addresses and outcomes begin with a page that has already
 * loaded; the last one needs a new object, because it is about the time before the first page
 * arrives.
 */
import { expect, test } from 'vitest';
import { Navigation } from './navigation';

const HOME = 'corvel://game/play/index.html';
const way = (url: string, reload = false) => ({ url, reload });

/** One of our pages, loaded. */
function standing(): Navigation {
  const navigation = new Navigation();
  void navigation.load(HOME);
  navigation.begun(way('http://game'));
  navigation.arrived(true, null);
  navigation.loaded();
  return navigation;
}

// Each case gives the calls made after loading and the reason then expected for the page's
// objection.
test.each<[string, (page: Navigation) => void, ReturnType<Navigation['objected']>]>([
  ['nothing navigates: the window is closing', () => {}, { by: 'closing' }],
  ['the shell reloads', (page) => page.begun(way('a', true)), { by: 'way', way: way('a', true) }],
  [
    'the shell reloads, and an older browser does not report it',
    (page) => void page.reload(),
    { by: 'way', way: way('', true) },
  ],
  [
    'the browser has refused to reload it',
    (page) => {
      // Not awaited, because the promise is settled by a later call such as `stays`.
      void page.reload();
      page.stays();
    },
    { by: 'closing' },
  ],
  [
    'the page navigates, but the browser has not started',
    (page) => page.pageAsked('b'),
    { by: 'way', way: way('b') },
  ],
  [
    'the previous navigation was blocked',
    (page) => {
      // A stopped navigation is forgotten, so a later objection is not blamed on it.
      page.begun(way('c'));
      page.stopped();
    },
    { by: 'closing' },
  ],
  [
    'the player agreed, and the page is being replaced',
    (page) => {
      // The release outweighs the navigation that begins after it, which alone would give `way`.
      page.release();
      page.begun(way('d'));
    },
    { by: 'released' },
  ],
])('a page that objects to unloading when %s', (_, before, why) => {
  const page = standing();
  before(page);
  expect(page.objected()).toEqual(why);
});

test('only addresses loaded by the shell bypass the navigation rules', () => {
  const page = standing();
  expect([page.isHome(HOME), page.isHome('corvel://game/other')]).toEqual([true, false]);
  // Once the page itself has asked to leave, even an address that the shell loaded before no
  // longer counts as home.
  page.pageAsked('http://game');
  page.begun(way('http://game'));
  expect(page.isHome(HOME)).toBe(false);
});

test('loads and reloads report their outcome', async () => {
  const page = standing();
  const reload = page.reload();
  // A refused reload resolves to false, while the failed loads below reject.
  page.stays();
  expect(await reload).toBe(false);
  const loading = page.load(HOME);
  // The load fails because of the address in the second argument, where `standing` passes null.
  page.arrived(true, HOME);
  await expect(loading).rejects.toThrow('could not be loaded');
  const last = page.load(HOME);
  page.ended();
  await expect(last).rejects.toThrow('was closed');
});

test('the start page fires no events, and each document reports its first paint once', () => {
  const page = new Navigation();
  // Nothing has arrived yet, so both reports are turned down.
  expect([page.painted(), page.loaded()]).toEqual([false, false]);
  page.arrived(true, null);
  expect([page.painted(), page.painted(), page.loaded()]).toEqual([true, false, true]);
});
