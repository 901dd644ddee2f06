/*
 * Checks `rootOf` against a table of module URLs, with null expected where no root can be derived.
 */
import { expect, it } from 'vitest';
import { rootOf } from './appRoot';

// The greedy match cuts at the last folder: `/a/assets/b/src/c.js` keeps `/a/assets/b/`.
it.each([
  ['corvel://game/assets/x.js', 'corvel://game/'],
  ['http://host/a/src/b/c.ts?v=1#top', 'http://host/a/'],
  ['http://host/a/assets/b/src/c.js', 'http://host/a/assets/b/'],
  ['http://host/a/assets/', 'http://host/a/'],
  ['http://host/a/assets', null],
  ['http://host/myassets/x.js', null],
  ['data:text/javascript,assets/x', null],
  ['no address', null],
])('the root of %s is %s', (address, root) => {
  expect(rootOf(address)).toBe(root);
});
