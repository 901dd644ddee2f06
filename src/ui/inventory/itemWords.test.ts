/*
 * Checks the texts for an item's strength and figures against the rules they come from, with items
 * that are easy to get wrong: a worn artifact, a filled soul trap and a torch that has burnt for a
 * while.
 */
import { expect, test } from 'vitest';
import { FOE } from '../../core/codes/foes';
import { armourValueAt, STRUCK_BODY_PARTS } from '../../rules/combat/body';
import { equipItem } from '../../rules/items/equip';
import { makeArtifact, makeByName } from '../../rules/items/makeItem';
import { templateNamed } from '../../rules/items/templates';
import { sellingPrice } from '../../rules/shops/prices';
import { testCharacter } from '../../rules/testCharacter';
import { itemLines, strengthText } from './itemWords';

test('an artifact that is worn like armour shows how much it protects', () => {
  const mail = makeArtifact(templateNamed("Lord's Mail").index);
  const wearer = testCharacter({ items: [mail] });
  equipItem(wearer, mail);
  const armour = armourValueAt(wearer, STRUCK_BODY_PARTS.indexOf('chest'));
  // Without this, a value of zero on both sides would pass the next check.
  expect(armour).toBeGreaterThan(0);
  expect(strengthText(mail)).toBe(String(armour));
  expect(itemLines(mail, wearer)).toContain(`Armour ${armour}`);
});

test('the worth of a soul trap includes the soul that a shop pays for', () => {
  const trap = { ...makeByName('Soul Trap'), trappedSoulType: FOE.AncientLich };
  const owner = testCharacter({ items: [trap] });
  const worth = itemLines(trap, owner).find((line) => line.startsWith('Worth'));
  // Drops everything but the digits before comparing. If there is no such line, the number is NaN
  // and the test fails.
  expect(Number(worth?.replace(/\D/g, ''))).toBeGreaterThan(sellingPrice(owner, trap, 1));
});

test('a partly burnt torch shows the minutes of play that are left, not those of the game clock', () => {
  // 60 on the game clock appear as 5 minutes, so twelve units make one minute of play.
  const torch = { ...makeByName('Torch'), burnsFor: 60 };
  expect(itemLines(torch, testCharacter())).toContain('burns for 5 minutes more');
});
