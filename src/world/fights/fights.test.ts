import { expect, it } from 'vitest';
import { FOE } from '../../core/codes/foes';
import { Emitter } from '../../core/emitter';
import type { Json } from '../../core/saveSection';
import { createFoe } from '../../rules/foes/createFoe';
import { testCharacter } from '../../rules/testCharacter';
import { writeFoes } from '../../scenes/foes/savedFoes';
import { testFight } from '../../scenes/foes/testFights';
import { testWorld } from '../testWorld';
import { Fights } from './fights';

it('guards do not wait in a palace for a player who was arrested in the street', () => {
  const { stage } = testFight();
  for (const owner of ['watch', 'wanderer'] as const)
    stage.add(createFoe(FOE.Knight, 1, stage.random), { feet: [0, 0, 5], yaw: 0, owner });
  const art = { showArchives: async () => {}, renderer: { hasArchive: () => false } };
  const fights = new Fights(
    testWorld({
      player: testCharacter(),
      controller: { entered: new Emitter(), left: new Emitter(), scene: { stage: { art } } },
      departing: new Emitter(),
      played: new Emitter(),
      drawing: new Emitter(),
      origin: { register: () => () => {} },
    }),
  );
  fights.section.load({ palace: writeFoes(stage, [0, 0, 0], 0) } as unknown as Json);
  fights.dismissWatch();
  const { palace } = fights.section.write() as Record<string, ReturnType<typeof writeFoes>>;
  expect(palace?.foes?.map(({ owner }) => owner)).toEqual(['wanderer']);
});
