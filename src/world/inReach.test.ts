/*
 * Tests when letters and hunters can reach the player, with one situation per row. Each row names
 * only what differs from a living player in the open, and the test turns that into answers from a
 * test world. Both predicates then run on that same world.
 */
import { expect, it } from 'vitest';
import { testCharacter } from '../rules/testCharacter';
import type { SceneMode } from '../scenes/scene';
import { canBeMet, isInReach } from './inReach';
import { testWorld } from './testWorld';

interface Situation {
  readonly mode?: SceneMode;
  readonly isDown?: boolean;
  readonly swims?: boolean;
  readonly isAboard?: boolean;
  readonly isPrisoner?: boolean;
  readonly fights?: boolean;
  readonly isBeast?: boolean;
}

// The last two columns are the results of isInReach and canBeMet. A house and a fight stop only
// the hunters.
it.each<[where: string, situation: Situation, letters: boolean, hunters: boolean]>([
  ['in the open', {}, true, true],
  ['in a house', { mode: 'interior' }, true, false],
  ['in a dungeon', { mode: 'dungeon' }, false, false],
  ['in a cell', { mode: 'interior', isPrisoner: true }, false, false],
  ['in the water', { swims: true }, false, false],
  ['on a ship at sea', { isAboard: true }, false, false],
  ['in a fight', { fights: true }, true, false],
  ['dead', { isDown: true }, false, false],
  ['in the shape of a beast', { isBeast: true }, false, false],
])('a player %s is reached by letters and met by hunters as expected', (_, situation, letters, hunters) => {
  const { mode = 'exterior', swims = false } = situation;
  // The player is a werewolf in every row, so the other rows also show that the curse alone,
  // untransformed, keeps nobody away.
  const player = testCharacter({
    racialOverride: { kind: 'werewolf', fedAt: 0, transformed: situation.isBeast ?? false },
  });
  const world = testWorld({
    player,
    body: { pos: [0, 0, 0], isPlayerSwimming: swims, groundKey: 'town/3' },
    controller: { mode },
  });
  world.sea.afloat.answer('deck', () => situation.isAboard || null);
  // Null means that nothing bars the player, as isInReach compares the first answer with null.
  world.doors.barredIn.answer('arena', () => (situation.isPrisoner ? 'barred' : null));
  world.combat.isPlayerDown.answer('fights', () => situation.isDown ?? false);
  world.combat.battles.answer('fights', () => (situation.fights ? 1 : null));
  expect([isInReach(world), canBeMet(world)]).toEqual([letters, hunters]);
});
