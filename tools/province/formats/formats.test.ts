import { expect, it } from 'vitest';
import { fillIn, formatPages } from './describe';
import { LAYOUTS } from './layouts';

it.each([...formatPages()])(
  '%s shows the layouts as they are read; if not: npm run province -- --formats',
  (_, text) => {
    expect(text).toBe(fillIn(text, LAYOUTS));
  },
);
