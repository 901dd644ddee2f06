import { expect, test } from 'vitest';
import { testCharacter } from '../../rules/character/testCharacter';
import { makeByName } from '../../rules/items/makeItem';
import type { FamilyMember } from './family';
import { heirOf } from './heir';

test('an heir begins anew, with what was the parent’s own', () => {
  const parent = { ...testCharacter('Thief'), level: 12, gold: 900 };
  const worn = parent.items.find(({ equipSlot }) => typeof equipSlot === 'number')!;
  parent.items.push({ ...makeByName('Oats'), questItem: true }, { ...makeByName('Torch'), lent: true });
  parent.wagonItems = [makeByName('Lamp Oil')];
  const heir = heirOf(parent, {
    id: 'child1',
    kind: 'child',
    given: 'Anna',
    surname: 'Vale',
    gender: 'female',
    look: 'northWomanA',
    coat: 0,
    born: 41,
    home: null,
  } satisfies FamilyMember);
  expect(heir).toMatchObject({ name: 'Anna Vale', gender: 'female', race: parent.race, level: 1 });
  expect(heir.gold).toBeGreaterThanOrEqual(900);
  const names = heir.items.map(({ name }) => name);
  expect(names).toContain(worn.name);
  expect(names).not.toContain('Oats');
  expect(heir.items.some(({ lent }) => lent)).toBe(false);
  expect(heir.wagonItems?.map(({ name }) => name)).toEqual(['Lamp Oil']);
});
