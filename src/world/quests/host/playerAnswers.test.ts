import { expect, test } from 'vitest';
import { MINUTES_PER_DAY } from '../../../core/clock';
import { FACTION } from '../../../core/codes/factions';
import { GUILDS } from '../../../rules/guilds/guilds';
import { REVIEW_INTERVAL_DAYS, review } from '../../../rules/guilds/reviews';
import { equipItem } from '../../../rules/items/equip';
import { ITEM_GROUPS } from '../../../rules/items/item';
import { makeByName, makeItem } from '../../../rules/items/makeItem';
import { putAway } from '../../../rules/items/pack';
import { burden } from '../../../rules/items/weight';
import { testCharacter } from '../../../rules/testCharacter';
import { onHudText } from '../../../ui/notify';
import { testWorld } from '../../testWorld';
import { playerAnswers } from './playerAnswers';

const THING = { uid: 1, symbol: '_decanter' };
const found = () => ({ ...makeItem(83), questItem: true, quest: THING });

function carrying(changes: Parameters<typeof testCharacter>[0]) {
  const player = testCharacter(changes);
  return { player, answers: playerAnswers(testWorld({ player, clock: { ownMinutes: 0 } }), () => 0.5) };
}

test('an item that a quest wants left somewhere can be put down, even if the player found it', () => {
  const { player, answers } = carrying({ items: [found()] });
  const leave = () => putAway(player, player.items[0]!, []);
  expect(leave()).toBeNull();
  answers.addToPack(found(), { ...THING, drops: true });
  expect(player.items).toHaveLength(1);
  expect(leave()).not.toBeNull();
});

test('a reward in the wagon belongs to the player after the quest, and joins a stack of its kind', () => {
  const { player, answers } = carrying({ items: [], wagonItems: [makeItem(83), found()] });
  answers.releaseItem(THING);
  expect(player.wagonItems).toEqual([{ ...makeItem(83), stackCount: 2 }]);
});

test('a worn item that is handed over is taken off, and what another quest needs stays', () => {
  const [ring, other] = [makeByName('Ring'), { ...makeByName('Ring'), questItem: true }];
  const { player, answers } = carrying({ items: [other, ring] });
  equipItem(player, ring);
  const kind = [ITEM_GROUPS.indexOf(ring.group), ring.templateIndex] as const;
  expect(answers.countItems(...kind)).toBe(1);
  answers.takeItems(...kind, 2);
  expect(player.items).toEqual([other]);
  expect(player.equip.slots).not.toContain(ring);
});

test('a player can still walk after a reward of a hundred thousand, and spend all of it', () => {
  const { player, answers } = carrying({ gold: 0 });
  for (let chest = 0; chest < 4; chest++) answers.earn(25_000);
  expect([burden(player) <= 1, answers.gold(true)]).toEqual([true, 100_000]);
});

test('a player sees what a quest gives, but not again what they have picked up', () => {
  const { answers } = carrying({ items: [found()] });
  const lines: string[] = [];
  const stop = onHudText((line) => lines.push(line));
  answers.earn(864);
  answers.addToPack(makeByName('Ring'), { uid: 1, symbol: '_ring' });
  answers.addToPack(found(), THING);
  stop();
  expect(lines).toEqual(['Received: 864 gold', 'Received: Ring']);
});

test('a guild that admits a player after a failure does not expel them for it', () => {
  const { player, answers } = carrying({ factionReputation: { [FACTION.DarkBrotherhood]: -100 } });
  const guild = GUILDS.find(({ faction }) => faction === FACTION.DarkBrotherhood)!;
  for (const skill of guild.skills) player.skills[skill] = 40;
  answers.joinGuild('DarkBrotherHood');
  const verdicts = [1, 2].map((times) =>
    review(player, guild, times * REVIEW_INTERVAL_DAYS * MINUTES_PER_DAY),
  );
  expect(verdicts).toEqual([null, null]);
});
