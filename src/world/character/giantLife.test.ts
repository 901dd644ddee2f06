import { expect, it } from 'vitest';
import { Emitter } from '../../core/emitter';
import { testCharacter } from '../../rules/testCharacter';
import type { Creature } from '../../scenes/people/creatures';
import type { Fights } from '../fights/fights';
import { testWorld } from '../testWorld';
import { GiantLife } from './giantLife';

it.each([
  ['walks through a town', false, 1],
  ['defends the town', true, 0],
])('guards and a giant who %s with a drawn weapon', (_, isFighting, attacks) => {
  const played = new Emitter<[seconds: number]>();
  const guard = { takesArms: () => {} } as Creature;
  const world = testWorld({
    played,
    player: testCharacter({ race: 'giant' }),
    body: { pos: [0, 0, 0] },
    controller: { mode: 'exterior', scene: { stage: { creatures: { near: () => [guard] } } } },
    townHere: () => ({ plan: { location: { mapTableData: { locationType: 0 } } } }),
  });
  world.combat.battles.answer('fights', () => (isFighting ? 1 : null));
  const provoked: Creature[] = [];
  const fights = {
    stage: null,
    weapon: { arm: { drawn: true } },
    provoke: async (creature: Creature) => provoked.push(creature),
  };
  new GiantLife(world, fights as unknown as Fights);
  for (let second = 0; second < 10; second++) played.emit(1);
  expect(provoked).toHaveLength(attacks);
});
