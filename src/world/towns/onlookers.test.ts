/*
 * Checks who counts as a witness within nine metres, with one person three metres from the player.
 * The faked ray returns its full length, which means a clear view, so the result depends only on
 * the invisibility of the player and on whether the person is another player.
 */
import { expect, test } from 'vitest';
import { testCharacter } from '../../rules/testCharacter';
import type { Thing } from '../../scenes/things';
import { testWorld } from '../testWorld';
import { isPlayerSeen } from './onlookers';

const INVISIBLE = { kind: 'invisibility', source: 'spell', name: '', magnitude: 0, minutesLeft: 5 } as const;

test('townspeople see a thief, but not an invisible one, and other players are no witnesses', () => {
  const isSeen = (who: Partial<Thing>, activeEffects: (typeof INVISIBLE)[] = []) => {
    const things = [{ kind: 'person', position: [3, 0, 0], ...who }];
    const collider = { raycast: (_from: unknown, _way: unknown, far: number) => far };
    const world = testWorld({
      player: testCharacter({ activeEffects }),
      body: { eye: [0, 1.6, 0] },
      controller: { scene: { stage: { things, collider } } } as never,
    });
    return isPlayerSeen(world, 9);
  };
  expect([isSeen({}), isSeen({}, [INVISIBLE]), isSeen({ isPlayer: true })]).toEqual([true, false, false]);
});
