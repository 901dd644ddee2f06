/*
 * Compares each documentation page with the same text after `fillIn` has regenerated its tables.
 */
import { expect, it } from 'vitest';
import { fillIn, formatPages } from './describe';
import { LAYOUTS } from './layouts';

it.each([...formatPages()])(
  '%s has the current layouts; if not, run: npm run province -- --formats',
  (_, text) => {
    expect(text).toBe(fillIn(text, LAYOUTS));
  },
);
