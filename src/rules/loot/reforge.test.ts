/*
 * Runs the reforging works on a steel helm worn by a well-funded test character and checks what
 * they change: affixes, name, gold, essence, pack and attributes. A test builds its items, puts
 * them in the pack through `wearing`, calls a work, and reads the result from the same entity and
 * item objects, which the works alter in place. A work returns null when done, otherwise a refusal
 * word. Fixed seeds keep the random affixes and finds repeatable.
 */
import { expect, it } from 'vitest';
import { seededRandom } from '../../core/random';
import { attributeOf } from '../character/attributes';
import type { Entity } from '../entity';
import { createFoe } from '../foes/createFoe';
import { equipItem } from '../items/equip';
import type { ItemRecord } from '../items/item';
import { makeByName, makeItem } from '../items/makeItem';
import { testCharacter } from '../testCharacter';
import { lootOfFoe } from './lootTables';
import { makeLegendary, rarityName } from './rarity';
import {
  everyMagic,
  forgeOf,
  hone,
  imprint,
  liftLine,
  patternsFor,
  reforgeLine,
  salvage,
  scry,
  setGem,
  takeGem,
} from './reforge';

/**
 * A template index, used both for `makeItem` and as an affix's `gem`. Being 0 it is falsy, so a
 * gem must be detected by its type, not by truthiness.
 */
const RUBY = 0;

/**
 * The value of 400 sets the prices: 10% for a reforge is 40 gold. `fields` comes last, so a given
 * `affixes` list replaces the bear instead of joining it.
 */
const helm = (fields: Partial<ItemRecord> = {}): ItemRecord => ({
  ...makeByName('Steel:Helm'),
  value: 400,
  rarity: 'magic',
  affixes: [{ id: 'bear' }],
  ...fields,
});

/** A rich customer who wears the item. */
function wearing(item: ItemRecord, ...more: ItemRecord[]): Entity {
  const entity = testCharacter({ items: [item, ...more], gold: 5000, forge: { essence: 50, patterns: [] } });
  // Only the first item is worn; the others just lie in the pack.
  equipItem(entity, item);
  return entity;
}

it('a gem replaces the effect of its affix, which returns when the gem is removed', () => {
  const [piece, gem] = [helm({ affixes: [{ id: 'cat' }] }), makeItem(RUBY)];
  const entity = wearing(piece, gem);
  const strengths = () => [attributeOf(entity, 'strength'), attributeOf(entity, 'agility')];
  expect(strengths()).toEqual([50, 53]);
  expect(setGem(entity, piece, 0, gem)).toBeNull();
  expect(strengths()).toEqual([55, 50]);
  expect(entity.items).toEqual([piece]);
  // This second ruby is not in the pack, yet the answer is 'hasGem': the state of the affix is
  // checked before the gem is looked for.
  expect(setGem(entity, piece, 0, makeItem(RUBY))).toBe('hasGem');
  expect(takeGem(entity, piece, 0, 'liftGem')).toBeNull();
  expect(strengths()).toEqual([50, 53]);
  expect(entity.items.map(({ name }) => name)).toContain('Ruby');
});

it('a gem that a quest needs cannot be set', () => {
  const [piece, gem] = [helm({ affixes: [{ id: 'cat' }] }), { ...makeItem(RUBY), questItem: true }];
  const entity = wearing(piece, gem);
  // The refusal comes from the deed itself, before payment, and the gem stays in the pack.
  expect([setGem(entity, piece, 0, gem), entity.items]).toEqual(['noGem', [piece, gem]]);
});

it('reforging replaces an affix and the name, and costs more each time', () => {
  const piece = helm({ name: 'Steel Helm of the Bear' });
  const entity = wearing(piece);
  expect(reforgeLine(entity, piece, 0, seededRandom(1))).toBeNull();
  expect(piece.affixes?.[0]?.id).not.toBe('bear');
  expect(piece.name).not.toContain('Bear');
  // 5000 - 40 gold, and 50 - 1 essence for the first reforge. The next one costs 1 + 1, which
  // leaves 47.
  expect([entity.gold, forgeOf(entity).essence]).toEqual([4960, 49]);
  reforgeLine(entity, piece, 0, seededRandom(2));
  expect(forgeOf(entity).essence).toBe(47);
});

// Refusals have an order: unidentified, then the rule of the work, then gold, then essence. The
// last two rows fail against a price of 40 gold and 1 essence.
it.each<[why: string, fields: Partial<ItemRecord>, gold: number, essence: number, refusal: string]>([
  ['the item is unidentified', { unidentified: true }, 5000, 50, 'unidentified'],
  ['the item is legendary', { rarity: 'legendary' }, 5000, 50, 'fixed'],
  ['no gold', {}, 3, 50, 'gold'],
  ['no essence', {}, 5000, 0, 'essence'],
])('nothing is changed or paid when %s', (_, fields, gold, essence, refusal) => {
  const piece = helm(fields);
  const entity = wearing(piece);
  Object.assign(entity, { gold, forge: { essence, patterns: [] } });
  expect(reforgeLine(entity, piece, 0, Math.random)).toBe(refusal);
  expect([piece.affixes, entity.gold, entity.forge]).toEqual([
    [{ id: 'bear' }],
    gold,
    { essence, patterns: [] },
  ]);
});

it('a pattern is extracted from one item, which is destroyed, and can be added to one other', () => {
  const [giver, taker] = [helm({ affixes: [{ id: 'owl' }] }), helm()];
  const entity = wearing(taker, giver);
  expect(liftLine(entity, giver, 0)).toBeNull();
  expect(entity.items).toEqual([taker]);
  expect(patternsFor(entity, taker)).toEqual(['owl']);
  expect(imprint(entity, taker, 'owl')).toBeNull();
  expect(attributeOf(entity, 'intelligence')).toBe(53);
  // Puts a usable second pattern in the forge, so that only the earlier imprint can be the reason
  // for the refusal.
  forgeOf(entity).patterns.push('cat');
  expect(imprint(entity, taker, 'cat')).toBe('once');
});

it('the name still follows the affixes after another one was added', () => {
  const piece = helm({ name: 'Steel Helm of the Bear' });
  const entity = wearing(piece);
  forgeOf(entity).patterns.push('sturdy');
  expect([imprint(entity, piece, 'sturdy'), piece.name]).toEqual([null, 'Steel Helm of the Bear']);
  // Two rounds, because the name is rewritten only if it matched the affixes before the change.
  // The first must leave a name that the second still recognises.
  for (const seed of [1, 2]) reforgeLine(entity, piece, 0, seededRandom(seed));
  expect(piece.name).toBe(rarityName('Steel Helm', [piece.affixes![0]!]));
});

it('extracting an affix returns the gems of the others, and is refused for quest items', () => {
  // The gem sits on the second affix. Lifting the first is still allowed, since only the chosen
  // affix must be free of a gem.
  const lines = [{ id: 'owl' }, { id: 'cat', gem: RUBY }];
  const [piece, sought] = [helm({ affixes: lines }), helm({ affixes: lines, questItem: true })];
  const entity = wearing(piece, sought);
  expect([liftLine(entity, sought, 0), liftLine(entity, piece, 0)]).toEqual(['fixed', null]);
  expect(entity.items.map(({ name }) => name)).toEqual([sought.name, 'Ruby']);
});

it('salvaging gives essence and returns gems; everything worn or worked on is left out at first', () => {
  const [worn, honed, plain, set] = [helm(), helm(), helm(), helm({ affixes: [{ id: 'cat', gem: RUBY }] })];
  const enchanted = helm({ name: 'Enchanted', enchantments: [{ type: 0, param: 1 }] });
  const entity = wearing(worn, honed, plain, set, enchanted);
  expect(hone(entity, honed)).toBeNull();
  // Read after honing, which has already cost 2 essence.
  const before = forgeOf(entity).essence;
  expect(everyMagic(entity)).toEqual([plain]);
  // `salvage` also takes the helm with the gem, which `everyMagic` leaves out. Each magic item
  // gives 1 essence.
  expect(salvage(entity, [plain, set])).toBe(2);
  expect(forgeOf(entity).essence).toBe(before + 2);
  expect(entity.items.map(({ name }) => name)).toEqual([worn.name, honed.name, enchanted.name, 'Ruby']);
});

it('scrying makes the next legendary item of a foe a missing piece of the set', () => {
  const random = seededRandom(5);
  const piece = makeLegendary(random, { set: 'magpie', place: 0 });
  // Legendary items are made unidentified, and that would refuse the scrying.
  delete piece.unidentified;
  const entity = wearing(piece);
  // Pieces that are not in the pack are not missing.
  entity.wagonItems = [makeLegendary(random, { set: 'magpie', place: 1 })];
  // With places 0 to 2 in the pack, wagon and smith's, only place 3 is left to be foreseen.
  entity.atSmiths = [makeLegendary(random, { set: 'magpie', place: 2 })];
  expect(scry(entity, piece)).toBeNull();
  const { gold } = entity;
  expect([scry(entity, piece), entity.gold]).toEqual(['seen', gold]);
  let legend: ItemRecord | undefined;
  // Legendary finds are rare, so many foes are looted until one turns up.
  for (let tries = 0; tries < 4000 && !legend; tries++)
    legend = lootOfFoe(createFoe(30, 20, random), entity, random, 5).find((item) => item.legendary);
  expect(legend?.legendary).toBe('magpie/3');
  // The find uses up the scrying.
  expect(entity.forge?.kin).toBeUndefined();
});
