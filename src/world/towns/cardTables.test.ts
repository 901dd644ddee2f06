/*
 * Checks who near a tavern table ends up as company in the card window. The window is replaced by
 * a mock, so the test only asks the world to play cards and reads the company from the argument
 * that the mock was given.
 */
import { expect, test, vi } from 'vitest';
import { Emitter } from '../../core/emitter';
import type { Vec3 } from '../../core/units';
import { testCharacter } from '../../rules/testCharacter';
import type { StandingPerson } from '../../scenes/scene';
import { showCardTable } from '../../ui/cards/cardTableWindow';
import { testWorld } from '../testWorld';
import { CardTables } from './cardTables';
import type { TownTalk } from './townTalk';

// Vitest hoists this call above the imports, so CardTables already gets the mock when it loads.
vi.mock('../../ui/cards/cardTableWindow', () => ({ showCardTable: vi.fn() }));

test('only awake guests on the floor of the table join a game', () => {
  const guest = (name: string, position: Vec3, more: object = {}) =>
    ({ name, position, factionId: 0, nameSeed: 1, ...more }) as unknown as StandingPerson;
  // Ann is 1 m away and joins. Ben has a wake function, Cid is 2.3 m above the table's mark and
  // Dan is 9 m away, beyond the limit of 4.5 m.
  const people = [
    guest('Ann', [1, 0, 0]),
    guest('Ben', [0, 0, 1], { wake: () => {} }),
    guest('Cid', [0, 3, 0]),
    guest('Dan', [9, 0, 0]),
  ];
  // No chairs and no room beside the table: the player stays where they are, and the window is
  // still shown.
  const world = testWorld({
    player: testCharacter(),
    drawing: new Emitter(),
    body: { pos: [0, 0, 0], hasRoom: () => false },
    control: { sitter: { seatPose: () => null } },
    controller: {
      left: new Emitter(),
      inner: { people, stage: { things: [] } },
      scene: { stage: { collider: { raycast: () => 1 }, creatures: { all: [] } } },
    } as never,
    clock: { ownMinutes: 0 },
    sharesLand: false,
    personName: (person: unknown) => (person as { name: string }).name,
    combat: { isPlayerDown: () => false },
  } as never);
  new CardTables(world, { whoIs: () => ({}) } as unknown as TownTalk);
  world.boards.playCards([0, 0.7, 0]);
  expect(vi.mocked(showCardTable).mock.calls[0]?.[0].company.map(({ name }) => name)).toEqual(['Ann']);
});
