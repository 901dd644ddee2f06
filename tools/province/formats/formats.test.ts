import { readFileSync } from 'node:fs';
import { expect, it } from 'vitest';
import { fillIn } from './describe';
import { LAYOUTS } from './layouts';

it('documents the data folder as it is read; if not: npm run province -- --formats', () => {
  const text = readFileSync('docs/data-formats.md', 'utf8');
  expect(text).toBe(fillIn(text, LAYOUTS));
});
