/*
 * Tries pleas at a locked gate and checks both the answer and whether the gate opened. Honesty
 * depends on town and night, so suitable towns are searched for first.
 */
import { expect, it } from 'vitest';
import { testCharacter } from '../character/testCharacter';
import { answerAtGate, bribeFor, newNight } from './nightWatch';

const player = { ...testCharacter('Thief'), gold: 500 };
const stranger = { player, wanted: false, reputation: 0, atHome: false };
const [HONEST, VENAL] = [1, 2].map((want) => {
  // Ends once a town gives the wanted answer, which requires that the player can afford the bribe.
  // The towns found hold for night 9 alone.
  for (let town = 0; ; town++)
    if (answerAtGate(newNight(9), 'bribe', stranger, town, 0) === (want === 1 ? 'honest' : 'bribed'))
      return town;
}) as [number, number];

it.each([
  ['a story that is believed', {}, 'ask', {}, 0, 'letIn', true],
  ['a story that is not', {}, 'ask', {}, 0.99, 'refused', false],
  ['the same story again', { refused: true }, 'ask', {}, 0, 'refusedBefore', false],
  ['a wanted character', {}, 'ask', { wanted: true }, 0, 'known', false],
  ['a character with a bad reputation', {}, 'ask', { reputation: -5 }, 0, 'shut', false],
  ['a familiar face', { letIn: 2 }, 'ask', {}, 0.99, 'waved', true],
  ['a house owner', {}, 'ask', { atHome: true }, 0.99, 'waved', true],
  ['gold', {}, 'bribe', {}, 0, 'bribed', true],
  ['an empty purse', {}, 'bribe', { player: { ...player, gold: bribeFor(player) - 1 } }, 0, 'noGold', false],
  ['any character after an alarm', { barred: true }, 'bribe', {}, 0, 'barred', false],
] as const)('%s before a locked gate', (_, gate, plea, asker, roll, answer, open) => {
  // A fresh gate for each row, as `answerAtGate` changes the one it gets.
  const night = { ...newNight(9), ...gate };
  expect(answerAtGate(night, plea, { ...stranger, ...asker }, VENAL, roll)).toBe(answer);
  expect(night.open).toBe(open);
});

it('honest guards refuse bribes, but always believe a well-meant request', () => {
  expect(answerAtGate(newNight(9), 'bribe', stranger, HONEST, 0)).toBe('honest');
  // Belief is capped at 0.95, so a roll of 0.99 would fail with a guard who takes bribes.
  expect(answerAtGate(newNight(9), 'ask', stranger, HONEST, 0.99)).toBe('letIn');
});
