import { expect, test } from 'vitest';
import { testCharacter } from '../../rules/character/testCharacter';
import { makeByName } from '../../rules/items/makeItem';
import { type Family, type FamilyMember, PLAYER_ID } from './family';
import { familyOfHeir, heirOf, heirsOf } from './heir';

test("an heir starts as a new character with the parent's belongings", () => {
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

test('own children come before siblings, and the former player stays in the family', () => {
  const member = (id: string, more: Partial<FamilyMember> = {}): FamilyMember => ({
    id,
    kind: 'child',
    given: id,
    surname: 'Vale',
    gender: 'female',
    look: 'northWomanA',
    coat: 0,
    born: 1,
    home: { town: 7, door: 3 },
    ...more,
  });
  const family: Family = {
    members: [
      member(PLAYER_ID, { kind: 'player', given: 'Ada', home: null }),
      member('sister', { kin: true }),
      member('son'),
      member('baby', { minor: true }),
    ],
    bond: null,
    others: [],
  };
  const [heir, next] = heirsOf(family);
  expect([heir?.id, next?.id]).toEqual(['son', 'sister']);
  for (const died of [null, 90]) {
    const { members } = familyOfHeir(family, heir!, died);
    const parent = members.find(({ given }) => given === 'Ada');
    expect(parent).toMatchObject({ kind: 'resident', kin: true, home: died === null ? heir!.home : null });
    expect([members.length, parent?.died ?? null]).toEqual([4, died]);
    // The next generation has both.
    const grandchild = member('child9');
    const later = familyOfHeir(
      { members: [...members, grandchild], bond: null, others: [] },
      grandchild,
      200,
    );
    expect(new Set(later.members.map(({ id }) => id)).size).toBe(5);
  }
});
