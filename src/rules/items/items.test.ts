/*
 * Checks the rules for items from their making to their wearing: stacking, condition, equipping,
 * reading records from outside, refreshing old records and kinds added by mods. Most tests make a
 * record by name or template, spread it to change a field or two, and pass it to the function
 * under test. Many of those functions change the record or list they are given, so the tests look
 * at the same objects again afterwards. Templates added by a mod go into a shared registry, which
 * is why that test compares counts before and after.
 */
import { describe, expect, it } from 'vitest';
import { seededRandom } from '../../core/random';
import { attributeOf } from '../character/attributes';
import { testCharacter } from '../testCharacter';
import { drawBook } from './books';
import { initItemCondition, migrateItemConditions, repairFully } from './condition';
import { equipItem, wearRefusal } from './equip';
import { itemDyeColor } from './equipRules';
import { SLOT } from './equipSlots';
import type { ItemRecord } from './item';
import { makeArmour, makeArrows, makeArtifact, makeByName, makeItem, makeWeapon } from './makeItem';
import { putAway } from './pack';
import { loadItems, readItemRecord } from './readItem';
import { refreshItems } from './refreshItems';
import { addItemToList, takeFromList } from './stacks';
import {
  ITEM_TEMPLATES,
  itemWorldTexture,
  registerCustomTemplates,
  templateNamed,
  templateOf,
} from './templates';
import { readySoundOf } from './weapons';

const index = (name: string) => templateNamed(name).index;
/**
 * Makes a new record for each call, since stacking may change the one that is already in the list.
 */
const potion = (fields: Partial<ItemRecord> = {}): ItemRecord => ({
  ...makeItem(83),
  message: 'healing',
  ...fields,
});

describe('a stack', () => {
  // Differences in message, foodStage, equipSlot, questItem or trappedSoulType keep two items
  // apart. A null field counts as a missing one, and arrows merge despite different conditions.
  // Two equal swords stay apart because their kind does not stack.
  it.each<[string, ItemRecord, ItemRecord, boolean]>([
    ['two potions of a kind', potion(), potion(), true],
    ['potions of two kinds', potion(), potion({ message: 'stamina' }), false],
    ['a fresh and a spoilt loaf', makeByName('Bread'), { ...makeByName('Bread'), foodStage: 2 }, false],
    ['a missing and an empty field', makeArrows(3), { ...makeArrows(4), trappedSoulType: null }, true],
    ['new and found arrows', makeArrows(3), { ...makeArrows(4), currentCondition: 330 }, true],
    ['arrows, one bundle in the hand', makeArrows(3), { ...makeArrows(4), equipSlot: 7 }, false],
    ['two swords', makeByName('Longsword'), makeByName('Longsword'), false],
    ['a quest book and a book', { ...makeItem(200), questItem: true }, makeItem(200), false],
    ['an empty and a full soul trap', makeItem(274), { ...makeItem(274), trappedSoulType: 3 }, false],
  ])('of %s: %#', (_, first, second, merges) => {
    const items = [first];
    addItemToList(items, second);
    expect(items).toHaveLength(merges ? 1 : 2);
  });

  // The pack must end with one entry for each different title among the 100 draws. More entries
  // would mean that copies were not merged, fewer that different books were.
  it('holds all copies of a book', () => {
    const books = Array.from({ length: 100 }, (_, seed) => drawBook(seededRandom(seed)));
    const pack: ItemRecord[] = [];
    for (const book of books) addItemToList(pack, { ...book });
    expect(pack).toHaveLength(new Set(books.map(({ name }) => name)).size);
  });

  // Taking 3 of 10 leaves 7 in the original record. A request for 99 then gets only those 7 and
  // removes the record from the list. An item that is not in the list gives null.
  it('splits, and never gives more than it has', () => {
    const items = [makeArrows(10)];
    expect(takeFromList(items, items[0]!, 3)).toMatchObject({ stackCount: 3 });
    expect(items[0]).toMatchObject({ stackCount: 7 });
    expect(takeFromList(items, items[0]!, 99)).toMatchObject({ stackCount: 7 });
    expect(items).toEqual([]);
    expect(takeFromList(items, makeArrows(1))).toBeNull();
  });
});

it("a quest's arrow does not stack with others, and a repaired item has full condition", () => {
  const arrows = makeArrows(5);
  const items = [arrows];
  addItemToList(items, { ...makeArrows(1), questItem: true, quest: { uid: 1, symbol: '_arrow_' } });
  // An absent stackCount means 1, so both forms of a single arrow pass.
  expect(items.map(({ stackCount }) => stackCount ?? 1)).toEqual([5, 1]);
  const sword = { ...makeByName('Iron:Longsword'), currentCondition: 1 };
  repairFully(sword);
  expect(sword.currentCondition).toBe(sword.maxCondition);
});

describe('condition', () => {
  // Codes mean different materials for the two groups: 0 is iron for a weapon and leather for
  // armour. Dividing two longswords cancels the condition of their kind and leaves the material's
  // factor, 5/4 for steel against iron. Leather keeps the template's hitPoints as they are.
  it('depends on the material of weapons and armour, except for leather', () => {
    const steel = makeWeapon(index('Longsword'), 1);
    const iron = makeWeapon(index('Longsword'), 0);
    expect(steel.maxCondition! / iron.maxCondition!).toBeCloseTo(5 / 4);
    expect(makeArmour(index('Helm'), 0).maxCondition).toBe(templateOf(index('Helm'))?.hitPoints);
  });

  // A null maxCondition marks a record from before conditions were stored.
  it('is added to the items of an older save', () => {
    const sword = (currentCondition: number) =>
      ({ ...makeByName('Longsword'), maxCondition: null, currentCondition }) as ItemRecord;
    const arrows = { ...makeArrows(5), maxCondition: null } as ItemRecord;
    const frozen = Object.freeze(sword(3));
    // The list may have gaps and records that need nothing, so a null and a complete sword stand
    // among the old ones.
    const items = [sword(0), sword(12), arrows, frozen, null, makeByName('Longsword')];
    expect(migrateItemConditions(items)).toBe(3);
    // The swords' stored 0 and 12 become 60 and 600, while the arrows end with 0.
    expect(items.slice(0, 3).map((item) => item?.currentCondition)).toEqual([60, 600, 0]);
    // Writing to a frozen object throws in a module, so such a record has to come back as the same
    // object, untouched.
    expect(initItemCondition(frozen)).toBe(frozen);
  });
});

describe('wearing an item', () => {
  // equipItem returns what it had to take off. The greatsword needs both hands and pushes out the
  // buckler; the buckler in turn pushes out the greatsword; the dagger then fits beside the
  // buckler and removes nothing.
  it('frees the hands that a weapon needs, and removes the enchantments of what comes off', () => {
    const ada = testCharacter();
    const buckler = { ...makeByName('Buckler'), enchantments: [{ type: 10, param: 10 }] };
    const [greatsword, dagger] = [makeByName('Greatsword'), makeByName('Dagger')];
    ada.items.push(buckler, greatsword, dagger);
    equipItem(ada, buckler);
    // The buckler's power adds 10 to a strength of 50. The sum has to fall back to 50 when the
    // greatsword displaces it.
    expect(attributeOf(ada, 'strength')).toBe(60);
    expect(equipItem(ada, greatsword)).toEqual([buckler]);
    expect(attributeOf(ada, 'strength')).toBe(50);
    expect(equipItem(ada, buckler)).toEqual([greatsword]);
    expect(equipItem(ada, dagger)).toEqual([]);
    expect([dagger.equipSlot, buckler.equipSlot, greatsword.equipSlot]).toEqual([
      SLOT.RightHand,
      SLOT.LeftHand,
      null,
    ]);
  });

  // The first two rings take the free slots and displace nothing. The third replaces the one that
  // was put on first.
  it('fills both slots of a pair before it replaces one', () => {
    const ada = testCharacter();
    const rings = [makeByName('Ring'), makeByName('Ring'), makeByName('Ring')];
    ada.items.push(...rings);
    expect(rings.map((ring) => equipItem(ada, ring))).toEqual([[], [], [rings[0]]]);
  });

  it('is refused if the class forbids it, or the item is broken or not wearable', () => {
    const mage = testCharacter({}, 'breton', 'Mage');
    const broken = { ...makeByName('Dagger'), currentCondition: 0 };
    const things = [
      makeByName('Steel:Helm'),
      makeByName('Leather:Tower Shield'),
      broken,
      makeByName('Bread'),
      potion(),
    ];
    expect(things.map((thing) => wearRefusal(mage, thing))).toEqual([
      'forbidden',
      'forbidden',
      'broken',
      'notWorn',
      'notWorn',
    ]);
  });

  // Wearing is recorded twice, in the character's slots and in the item's equipSlot. Both must be
  // cleared when the item moves to another list, or the slot would still hold something that lies
  // on the ground.
  it('ends when the item leaves the pack', () => {
    const ada = testCharacter();
    const sword = makeByName('Longsword');
    ada.items.push(sword);
    equipItem(ada, sword);
    const ground: ItemRecord[] = [];
    putAway(ada, sword, ground);
    expect([ada.equip.slots[SLOT.RightHand], sword.equipSlot, ground]).toEqual([null, null, [sword]]);
  });
});

describe('an item from outside', () => {
  const sword = makeByName('Steel:Longsword');
  // One bad field refuses the whole record; nothing is corrected. The power of 1e9 is far above
  // the limit of 1000 for param. Quest marks, lent gear and a letter's text mean something only to
  // the owner, so they are refused as well.
  it.each<[string, unknown]>([
    ['no record', 'sword'],
    ['an unknown kind', { ...sword, templateIndex: 9999 }],
    ['another group than its kind', { ...sword, group: 'Gems' }],
    ['a value of NaN', { ...sword, value: Number.NaN }],
    ['a value as text', { ...sword, value: '5' }],
    ['a stack of items that do not stack', { ...sword, stackCount: 500 }],
    ['more condition than it can have', { ...sword, currentCondition: 99_999 }],
    ['a power that is too strong', { ...sword, enchantments: [{ type: 10, param: 1e9 }] }],
    ['an unknown power', { ...sword, enchantments: [{ type: 999, param: 1 }] }],
    ['quest things', { ...sword, questItem: true }],
    ['lent arms', { ...sword, lent: 'arms' }],
    ["a letter's text", { ...makeByName('Letter'), letter: 'Come at once.' }],
    ['a sword marked as an artifact', { ...sword, artifact: true }],
  ])('is refused with %s', (_, raw) => {
    expect(readItemRecord(raw)).toBeNull();
  });

  // An equip slot is dropped instead of causing a refusal, and so are unknown fields. The trip
  // through JSON gives the reader a separate object, as outside data would be.
  it('becomes a new record with known fields only', () => {
    const raw = JSON.parse(JSON.stringify({ ...sword, equipSlot: 7, extra: { evil: 1 } }));
    const read = readItemRecord(raw);
    expect(read).toEqual(sword);
  });

  // Loading a save is more lenient than a trade. Of five entries two remain: the sword, whose
  // missing value becomes that of its template without the steel, and the mod's item, unchanged
  // although its kind is not registered here. The null, the record without a kind and the lent
  // sword are dropped.
  it('is repaired if it comes from a save, and kept if its mod is off', () => {
    const modThing = { group: 'UselessItems2', templateIndex: 1604, name: 'Keg', value: 3 };
    const items = loadItems([
      { ...sword, value: null },
      modThing,
      null,
      { name: 'x' },
      { ...sword, lent: true },
    ]);
    expect(items).toEqual([
      sword.value ? { ...sword, value: templateOf(sword.templateIndex)?.value } : {},
      modThing,
    ]);
  });
});

// The arrows take the name of their kind again but stay 12, while the sword has a material and so
// keeps the name it was given.
it('refreshing updates plain items and keeps named ones, materials and stacks', () => {
  const arrows = { ...makeArrows(12), name: 'Old Arrow', value: 99 };
  const sword = { ...makeByName('Steel:Longsword'), name: 'Grandmother' };
  const torch = { ...makeByName('Torch'), value: 77 };
  expect(refreshItems([arrows, sword, torch, null])).toBe(2);
  expect([arrows.name, arrows.stackCount, sword.name, torch.value]).toEqual(['Arrow', 12, 'Grandmother', 77]);
  const letter = { ...makeByName('Letter of Credit'), value: 5000 };
  const shirt = {
    ...makeByName('Linen Shirt'),
    name: 'Surcoat',
    value: 771,
    made: { by: 'Ada', quality: 3 },
  };
  const staff = makeArtifact(index('Wabbajack'));
  const old = { ...staff, enchantments: [{ type: 2, param: 56 }] };
  refreshItems([letter, shirt, old]);
  // The letter keeps its 5000 gold, and the shirt's maker mark protects its name and price.
  expect([letter.value, shirt.name, shirt.value]).toEqual([5000, 'Surcoat', 771]);
  // An artifact's powers follow its definition, so the outdated ones in the record are replaced.
  expect(old.enchantments).toEqual(staff.enchantments);
});

it('mods can add kinds after the end of the table, and the last registration counts', () => {
  const base = ITEM_TEMPLATES.length;
  const before = registerCustomTemplates();
  const kind = {
    index: base + 5,
    name: 'Oar',
    baseWeight: 4,
    worldTextureArchive: 212,
    worldTextureRecord: 3,
  };
  // The count grows by one for four entries: index 3 belongs to the built-in table, NaN is no
  // index, and the two oars share an index, where the later one wins.
  expect(
    registerCustomTemplates([{ index: 3 }, { index: Number.NaN }, kind, { ...kind, name: 'Long Oar' }]),
  ).toBe(before + 1);
  expect(templateOf(base + 5)).toMatchObject({
    name: 'Long Oar',
    weight: 4,
    worldTexArchive: 212,
    custom: true,
  });
  expect(templateOf(3)?.custom).toBeUndefined();
  const oar = { group: 'UselessItems2', templateIndex: base + 5, name: 'Oar', value: 1 } as const;
  const shown = (fields: Partial<ItemRecord>) => itemWorldTexture({ ...oar, ...fields });
  // Archive 0 counts as no picture, so the template's pair is used whole and record 9 is ignored.
  // Archive 400 overrides it, but only with a record up to 511; 512 gives null.
  expect(shown({ worldTextureArchive: 0, worldTextureRecord: 9 })).toEqual([212, 3]);
  expect(shown({ worldTextureArchive: 400, worldTextureRecord: 9 })).toEqual([400, 9]);
  expect(shown({ worldTextureArchive: 400, worldTextureRecord: 512 })).toBeNull();
});

// An artifact gives 99 whatever its dyeColor says. Colour 0 guards against treating zero as
// missing, and the helm has no dyeColor set here, so its 13 comes from steel.
it.each<[string, Partial<ItemRecord>, number]>([
  ['an artifact keeps its colours', { ...makeByName('Dagger'), artifact: true, dyeColor: 4 }, 99],
  ['colour 0 is valid', { ...makeByName('Dagger'), dyeColor: 0 }, 0],
  ['steel looks like steel', makeByName('Steel:Helm'), 13],
  ['a shirt without a dye may still be coloured', { ...makeItem(167), dyeColor: 7 }, 7],
])('%s', (_, item, colour) => {
  expect(itemDyeColor(item as ItemRecord)).toBe(colour);
});

// All four weapons are iron, so only their kind can account for the different sounds.
it.each([
  ['Iron:Longsword', 'DrawWeapon'],
  ['Iron:Dagger', 'DaggerReady'],
  ['Iron:Mace', 'EquipMaceOrHammer'],
  ['Iron:Short Bow', 'BowReady'],
])('drawing %s plays %s', (name, sound) => {
  expect(readySoundOf(makeByName(name))).toBe(sound);
});
