/** What the service believes of a save, and what it does not. */

import { expect, test } from 'vitest';
import { recordOf, textOf } from '../src/core/loose';
import { pick, seededRandom } from '../src/core/random';
import { biogFor } from '../src/rules/character/biography';
import { CLASSES } from '../src/rules/character/classes';
import { createCharacter } from '../src/rules/character/createCharacter';
import { RACES } from '../src/rules/character/races';
import { writeCharacter } from '../src/rules/character/savedCharacter';
import type { ItemRecord } from '../src/rules/items/item';
import { makeByName, makeGold } from '../src/rules/items/makeItem';
import { readItemRecord } from '../src/rules/items/readItem';
import { waresOf } from '../src/rules/online/wanted';
import { worthOf } from '../src/rules/online/worth';
import { ask, askAsPlayer, type Player } from '../tools/drive/onlinePlayer';
import { afterSave, kindsIn, newCredit, ownedInSave } from './accounts/goods';
import { join, trust } from './testing/realm';

/**
 * The changes in `more` are laid over the finished item before it is read, so a test can give an
 * item a value or enchantments that it would not have by itself.
 */
const item = (name: string, more: Partial<ItemRecord> = {}): ItemRecord =>
  readItemRecord({ ...makeByName(name), ...more })!;
/**
 * The random stamp tells the saves of one character apart even if their contents are equal.
 */
const saveOf = (name: string, gold: number, items: readonly ItemRecord[]) => ({
  info: { stamp: `${Math.random()}` },
  sections: { character: { name, gold, items } },
});
const PLAIN = { quality: 0, condition: 0, currency: 'gold' } as const;
/**
 * Each character sells in a region of its own, so offers of different players do not meet. The
 * answer is reduced to a word, which lets a test compare several sales in one array.
 */
const sells = async (player: Player, thing: ItemRecord): Promise<string> => {
  const offer = { region: `r${player.character}`, item: thing, price: 5, currency: 'gold', map: 5 } as const;
  const answer = await askAsPlayer(player, 'sell', offer);
  return answer.ok ? 'ok' : answer.code;
};

test('a new guest can neither spend a fortune nor sell what no smith can make', async () => {
  const ann = await join('Ann');
  // Both broadswords state a value of 1. That must not help: the plain one is refused until the
  // player has more credit, and the one with ten strong enchantments is refused even then.
  const forged = item('Daedric:Broadsword', {
    value: 1,
    enchantments: Array.from({ length: 10 }, () => ({ type: 10, param: 1000 })),
  });
  const cheap = item('Daedric:Broadsword', { value: 1 });
  const save = saveOf('Ann', 250_000, [forged, cheap, item('Dagger')]);
  await ask(ann.service, 'save', { id: ann.character, save, seq: 0 });
  const order = { ...PLAIN, region: 'r1', item: cheap, map: 5, count: 1 };
  // The save claims 250,000 gold, but a price just one above the credit of a new character is
  // already refused. What counts is the credit, not the gold in the save.
  expect(await askAsPlayer(ann, 'order', { ...order, price: newCredit() + 1 })).toMatchObject({
    code: 'realmGold',
  });
  expect(await sells(ann, cheap)).toBe('badHeld');
  await trust(ann, 600_000);
  // The same things are saved again after the credit has grown, now without gold. The broadsword
  // that was `badHeld` before can be sold from here on.
  const poorer = saveOf('Ann', 0, [forged, cheap, item('Dagger')]);
  await ask(ann.service, 'save', { id: ann.character, save: poorer, seq: 1 });
  expect([await sells(ann, cheap), await sells(ann, item('Dagger')), await sells(ann, forged)]).toEqual([
    'ok',
    'ok',
    'badHeld',
  ]);
});

test.each(CLASSES.map((career) => [career.name, career] as const))(
  'a new %s may give away everything that they start with',
  (name, career) => {
    // Biography and equipment depend on chance, so each class is tried with 40 seeds. A seed gives
    // the same character each time, which makes a failure repeatable.
    for (let seed = 0; seed < 40; seed++) {
      const random = seededRandom(seed);
      // One answer is picked for each question, and its effects keep the index of that question.
      // The same `random` then goes on to `createCharacter`, so the order of these two steps
      // decides which character a seed gives.
      const biography = biogFor(career.index).questions.flatMap(({ answers }, question) =>
        pick(random, answers).effects.map((effect) => ({ effect, question })),
      );
      const [race] = RACES;
      const choices = { name, gender: 'male', race: race!, career, face: 0, biography } as const;
      const entity = createCharacter({ ...choices, attributes: career.attributes }, random);
      const save = { sections: { character: writeCharacter(entity) } };
      // Nothing was believed before, so all that the character owns is new and has to fit into the
      // first credit.
      const nothing = { gold: 0, silver: 0, goods: [], bound: null, credit: newCredit() };
      const { gold, goods } = ownedInSave(save);
      const believed = afterSave(nothing, save, [], 0);
      // Gold must match exactly. The goods are compared as sets of kinds, as neither their order
      // nor repeated kinds matter here.
      expect([believed.gold, new Set(believed.goods)]).toEqual([gold, new Set(kindsIn(goods))]);
    }
  },
);

test('a rich character that was brought along may give away small things at once', () => {
  const nothing = { gold: 0, silver: 0, goods: [], bound: null, credit: newCredit() };
  const things = [item('Daedric:Cuirass'), item('Torch')];
  // The cuirass is too much for the first credit, but it must not block the torch or all of the
  // gold.
  const { gold, goods } = afterSave(nothing, saveOf('Ann', 50_000, things), [], 0);
  expect([gold > 0, goods.map(({ name }) => name)]).toEqual([true, ['Torch']]);
});

test('a copied character cannot trade what the first one owns, but can trade what it earns', async () => {
  const [ann, ben] = [await join('Ann'), await join('Ben')];
  const heirloom = item('Steel:Broadsword');
  // Ann's character id in the name keeps this heir apart from those of other runs.
  const name = `Heir ${ann.character}`;
  await trust(ann);
  await ask(ann.service, 'save', { id: ann.character, save: saveOf(name, 100, [heirloom]), seq: 0 });
  const { save } = await ask(ann.service, 'copy', { id: ann.character });
  const copy = { name, origin: 'copy', save: save as object };
  // The copy gets an id of its own under Ben's account. `twin` is Ben with that id, so that later
  // requests act for the copy and not for his first character.
  const id = textOf(recordOf((await ask(ben.service, 'bring', copy))['character'])['id']);
  await ask(ben.service, 'play', { id });
  const twin = { ...ben, character: id };
  await trust(twin);
  const earned = item('Dagger');
  // The copy came with 100 gold and the heirloom. This save has 150 gold and a dagger besides, so
  // only 50 gold and the dagger were earned since.
  await ask(ben.service, 'save', { id, save: saveOf(name, 150, [heirloom, earned]), seq: 0 });
  expect([await sells(twin, heirloom), await sells(twin, earned), await sells(ann, heirloom)]).toEqual([
    'badHeld',
    'ok',
    'ok',
  ]);
  // The limit is exact: 150 - 100 = 50 can be staked, and 51 cannot, although the save holds more.
  expect(await askAsPlayer(twin, 'stake', { gold: 51 })).toMatchObject({ code: 'cardsStakeFailed' });
  expect(await askAsPlayer(twin, 'stake', { gold: 50 })).toMatchObject({ ok: true });
});

test('things on a boat, in furniture, on the ground and in the keeping of the arena are still owned', () => {
  // Each place gets a different item, so a failure shows which place was overlooked.
  const [chest, shown, held, taken] = [item('Dagger'), item('Ring'), item('Torch'), item('Longsword')];
  const [dropped, stored, foes] = [item('Oats'), item('Bandage'), item('Bread')];
  const sections = {
    boats: {
      boats: [
        { chest: [chest, makeGold(70)], deck: { pieces: [{ item: shown, holds: [] }] } },
        { chest: [] },
      ],
    },
    furnishing: { houses: { 'in:1:2': { pieces: [{ item: null, holds: [held] }] } } },
    arena: { term: { held: [taken] } },
    foes: {
      cave: {
        piles: [
          { owner: 'dropped', items: [dropped] },
          { owner: 'stored', items: [stored] },
          { owner: 'chests', items: [foes] },
        ],
      },
    },
  };
  // The bread is absent from the expected goods: a pile owned by `chests` is not the player's,
  // unlike those marked `dropped` or `stored`. The 70 gold lies in the boat's chest and counts as
  // gold, not as goods.
  const { gold, goods } = ownedInSave({ sections });
  expect([gold, new Set(goods)]).toEqual([70, new Set([chest, shown, held, taken, dropped, stored])]);
});

test('every artifact can be given away by a player who has played for long', () => {
  // With a credit this large, worth cannot be the reason for a refusal. An artifact that is not
  // believed fails another check.
  const before = { gold: 0, silver: 0, goods: [], bound: null, credit: Number.MAX_SAFE_INTEGER };
  const kept = waresOf('Artifacts').filter(
    (artifact) => afterSave(before, saveOf('Ann', 0, [artifact]), [], 0).goods.length === 0,
  );
  // Comparing names rather than a count makes a failure list the artifacts concerned.
  expect(kept.map(({ name }) => name)).toEqual([]);
});

test('of two new things that the credit covers singly, one is believed', () => {
  const thing = item('Daedric:Broadsword');
  // Only `made` differs, so this is a second kind of the same worth and not a duplicate of the
  // first.
  const other = { ...thing, made: { by: 'Ann', quality: 1 } };
  // The first thing uses 1 of the 1.5 worths, and the half that is left does not cover the second.
  // The test leaves open which of the two is believed.
  const before = { gold: 0, silver: 0, goods: [], bound: null, credit: worthOf(thing) * 1.5 };
  const { goods } = afterSave(before, saveOf('Ann', 0, [thing, other]), [], 0);
  expect(goods).toHaveLength(1);
});
