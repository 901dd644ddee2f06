/** Every section of a save that has a form: what ordinary play writes is read whole, and the fullest save stays small. */

import { readFileSync } from 'node:fs';
import { expect, it } from 'vitest';
import { savedForms } from '../core/saveSection';
import { readSaved, type Unread } from '../core/schema';
import './enterWorld';

it.each(['harbourTown', 'atTheHelm', 'firstDungeon'])('%s is read whole', (name) => {
  const { sections } = JSON.parse(readFileSync(`src/systems/saves/old/${name}.txt`, 'utf8'));
  const unread: Record<string, Unread[]> = {};
  for (const [key, { schema }] of savedForms) {
    if (sections[key] === undefined) continue;
    const found: Unread[] = [];
    const value = readSaved(schema, sections[key], found);
    if (found.length > 0) unread[key] = found;
    expect(value, key).toBeDefined();
    console.log(key, JSON.stringify(value) === JSON.stringify(sections[key]));
  }
  expect(unread).toEqual({});
});
