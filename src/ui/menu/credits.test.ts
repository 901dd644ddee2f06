/*
 * Compares the packages that ship with the titles in the credits, so a new dependency without a
 * credit fails the test. Credits without a package, such as Node.js, are allowed.
 */
import { expect, it } from 'vitest';
import { shippedPackages } from '../../../scripts/notices.mjs';
import { builtOn } from './credits';

it('the credits name every package that the game ships', () => {
  const plain = (name: string) => name.replace('@fontsource/', '').replace(/\W/g, '').toLowerCase();
  const credited = new Set(builtOn().map(({ title }) => plain(title)));
  // Part of @preact/signals.
  const packages = shippedPackages().filter((name) => name !== '@preact/signals-core');
  // Comparing the leftovers with an empty list makes a failure name the packages that lack a
  // credit.
  expect(packages.filter((name) => !credited.has(plain(name)))).toEqual([]);
});
