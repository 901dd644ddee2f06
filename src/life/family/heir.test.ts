/*
 * Checks what passes to an heir: the belongings and race in `heirOf`, and the family ties in
 * `familyOfHeir`. The family tests hand the game on once or twice and then read each member's
 * relation through `familyTalk`, so they cover the renamed ids together with the links between
 * parents and partners. Relations are listed by given name, since ids change whenever an heir
 * takes over.
 */
import { expect, test } from 'vitest';
import { testCharacter } from '../../rules/character/testCharacter';
import { makeByName } from '../../rules/items/makeItem';
import { type Family, type FamilyMember, PLAYER_ID } from './family';
import { familyTalk } from './familyTalk';
import { familyOfHeir, heirOf, heirsOf } from './heir';
import { withRelations } from './savedFamily';

test("an heir starts as a new character with the parent's belongings", () => {
  // Level 12 must not carry over, while the gold and the levelling system must.
  const parent = { ...testCharacter('Thief'), level: 12, gold: 900, levelingSystem: 'ulmenreach' as const };
  const worn = parent.items.find(({ equipSlot }) => typeof equipSlot === 'number')!;
  // Quest items and lent ones are not the parent's to give, so `mayPartWith` has to keep both from
  // the heir. The wagon below gets a quest item too, as it is filtered separately.
  parent.items.push({ ...makeByName('Oats'), questItem: true }, { ...makeByName('Torch'), lent: true });
  parent.wagonItems = [makeByName('Lamp Oil'), { ...makeByName('Oats'), questItem: true }];
  const own = { ...makeByName('Peasant Blouse'), made: { by: 'Ada', quality: 3 } };
  // The two blouses differ only in `made`. The plain one is dropped as old kit if the heir already
  // wears its like; the sewn one is no longer plain and is handed on.
  parent.items.push(makeByName('Peasant Blouse'), own);
  parent.forge = { essence: 12, patterns: ['owl'] };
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
  // Nobody asks an heir, as they ask new characters.
  expect(heir.levelingSystem).toBe('ulmenreach');
  // The parent's gold is added to what the new character starts with, so 900 is the least.
  expect(heir.gold).toBeGreaterThanOrEqual(900);
  const names = heir.items.map(({ name }) => name);
  expect(names).toContain(worn.name);
  expect(names).not.toContain('Oats');
  // One is the heir's, the other was sewn by the parent.
  expect(heir.items.filter(({ name }) => name === own.name).map(({ made }) => made)).toEqual([
    undefined,
    own.made,
  ]);
  expect(heir.items.some(({ lent }) => lent)).toBe(false);
  expect(heir.wagonItems?.map(({ name }) => name)).toEqual(['Lamp Oil']);
  expect(heir.forge).toEqual({ essence: 12, patterns: ['owl'] });
});

test("an heir's attributes include those of their race", () => {
  const parent = { ...testCharacter('Thief'), race: 'giant' };
  // `member` is declared further down. That works because test callbacks run after the whole
  // module has been loaded.
  const { strength, agility } = heirOf(parent, member('child2')).attributes;
  const plain = parent.career.attributes;
  // Attributes are rolled, so the test sets bounds around the career's values instead of exact
  // numbers.
  expect(strength).toBeGreaterThanOrEqual(plain.strength + 20);
  expect(agility).toBeLessThanOrEqual(plain.agility);
});

/**
 * `born` is 1 because 0 would mean an unknown day of birth.
 */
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
const born = (id: string, parent: string, more: Partial<FamilyMember> = {}) =>
  member(id, { parent, ...more });
const family = (...members: FamilyMember[]): Family => ({ members, bond: null, others: [] });
const ada = member(PLAYER_ID, { kind: 'player', given: 'Ada', home: null });
/**
 * The player's own entry is undefined, as `familyTalk` returns null for them.
 */
const relations = (of: Family, day = 2) =>
  Object.fromEntries(of.members.map(({ id, given }) => [given, familyTalk(of, id, day)?.is]));

test('an heir meets the parent who handed on the game, and later the grandparent', () => {
  const first = family(
    ada,
    member('7/3.1', { kind: 'resident', given: 'Ben', gender: 'male', partner: PLAYER_ID }),
    born('son', PLAYER_ID, { gender: 'male' }),
    born('daughter', PLAYER_ID),
    born('baby', PLAYER_ID, { minor: true }),
  );
  // The baby is a minor and Ben is a resident, so neither can take over.
  expect(heirsOf(first).map(({ id }) => id)).toEqual(['son', 'daughter']);
  const second = familyOfHeir(first, first.members[2]!, null);
  expect(relations(second)).toEqual({
    son: undefined,
    Ada: 'Your mother',
    Ben: 'Your father',
    daughter: 'Your sister',
    baby: 'Your sister',
  });
  const mother = second.members.find(({ given }) => given === 'Ada')!;
  // The former player had no home of their own on record and gets that of the heir.
  expect(mother).toMatchObject({ retired: true, home: { town: 7, door: 3 } });
  expect(familyTalk(second, mother.id, 2)?.refusal).toMatch(/The road is yours now/);

  second.members.push(born('heir', PLAYER_ID));
  // The new child was added last but comes first: `PLAYER_ID` now means the son, so the daughter
  // is no longer the player's child.
  expect(heirsOf(second).map(({ id }) => id)).toEqual(['heir', 'daughter']);
  // Ada already holds `parent1`, so the son becomes `parent2`. His own `parent` still points to
  // Ada, which makes her the grandmother.
  const third = familyOfHeir(second, second.members.at(-1)!, 90);
  expect(relations(third)).toEqual({
    heir: undefined,
    son: 'Your father',
    Ada: 'Your grandmother',
    Ben: 'Your grandfather',
    daughter: 'Your aunt',
    baby: 'Your aunt',
  });
  expect(third.members.find(({ given }) => given === 'son')).toMatchObject({ died: 90 });
  expect(third.members.find(({ given }) => given === 'Ada')).toMatchObject({ look: 'oldWoman' });
  // Six people, six ids: a clash between two former players would show here.
  expect(new Set(third.members.map(({ id }) => id)).size).toBe(6);
});

test('a sister who goes on stays a sister', () => {
  // The heir is a separate object with the id `son`; `familyOfHeir` matches by id, so the listed
  // son is not kept twice.
  const second = familyOfHeir(
    family(ada, born('son', PLAYER_ID), born('sister', PLAYER_ID)),
    born('son', PLAYER_ID),
    9,
  );
  second.members.push(born('nephew', PLAYER_ID, { gender: 'male' }));
  const third = familyOfHeir(second, second.members.find(({ id }) => id === 'sister')!, null);
  // The son has the helper's default gender, hence `Your sister`. Both share Ada as parent, and
  // the nephew's link follows the son to his new id.
  expect(relations(third)).toMatchObject({ Ada: 'Your mother', son: 'Your sister', nephew: 'Your nephew' });
});

test('families of older saves get their parents and partners', () => {
  const saved = [
    ada,
    member('parent1', { kind: 'resident', given: 'Eve' }),
    member('7/3.1', { kind: 'resident', given: 'Ben', gender: 'male' }),
    member('child2', { given: 'Ida' }),
  ];
  // With `kin` set, Eve and Ben are read as the player's parents. Below, without the mark and
  // without `parent1`, the same Ben is the spouse and Ida the daughter.
  const heirs = family(...withRelations(saved.map((one) => (one === ada ? one : { ...one, kin: true }))));
  expect(relations(heirs)).toMatchObject({ Eve: 'Your mother', Ben: 'Your father', Ida: 'Your sister' });
  const own = family(...withRelations(saved.filter(({ id }) => id !== 'parent1')));
  expect(relations(own)).toMatchObject({ Ben: 'Married to you', Ida: 'Your daughter' });
});

test('an heir with a room of their own leaves the parents at home', () => {
  const home = { town: 7, door: 3 };
  const heir = born('Eve', PLAYER_ID, { home: { town: 7, door: 9 }, visits: home });
  const next = familyOfHeir(family(ada, heir), heir, null);
  // Ada gets door 3, which the heir visits, and not the heir's own room at door 9. As player, Eve
  // then has nobody to visit, so `visits` is removed.
  expect(next.members.find(({ given }) => given === 'Ada')?.home).toEqual(home);
  expect(next.members[0]).not.toHaveProperty('visits');
});
