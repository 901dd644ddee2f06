import { expect, it } from 'vitest';
import { FOE } from '../../core/codes/foes';
import { createFoe } from '../../rules/foes/createFoe';
import { writeSetting } from '../../systems/settings/settings';
import { testFight } from './testFights';
import { TownWatch } from './townWatch';
import type { Whereabouts } from './wanderers';

it('guards help players who are not wanted, and are removed out of sight after the fight', async () => {
  const fight = testFight();
  const { stage } = fight;
  const watch = new TownWatch(stage);
  const town = { inTown: true, hasWatch: true, level: 3, groundHeight: () => 0, hasShortWay: () => true };
  const where = town as unknown as Whereabouts;
  const guardsWith = async (helps: boolean, wanted = false) => {
    writeSetting('Gameplay', 'TownWatch', helps);
    watch.update(3, () => ({ ...where, wanted }));
    await new Promise((done) => setTimeout(done));
    return stage.foes.filter(({ owner }) => owner === 'watch').length;
  };
  const orc = fight.add(FOE.Orc, 0, 5);
  orc.ai.struckBy(stage.player, 0, stage);
  expect([await guardsWith(false), await guardsWith(true, true), await guardsWith(true)]).toEqual([0, 0, 1]);
  stage.remove(orc);
  expect(await guardsWith(true)).toBe(1);
  fight.player.feet[0] = 200;
  // Also if the player has turned their help off meanwhile.
  expect(await guardsWith(false)).toBe(0);
});

it('all guards who came to help turn on a player who attacks one of them', () => {
  const { stage, player } = testFight();
  const guards = [2, 5].map((z) => {
    const guard = createFoe(FOE.Knight, 3, stage.random);
    return stage.add(guard, { feet: [0, 0, z], yaw: Math.PI, owner: 'watch' });
  });
  for (const { ai } of guards) ai.ourSide = true;
  stage.hit(player, guards[0]!.ai, { weapon: null });
  new TownWatch(stage).update(3, () => ({}) as Whereabouts);
  expect(guards.map(({ ai }) => ai.target)).toEqual([player, player]);
});
