import { expect, it } from 'vitest';
import { FOE } from '../../core/codes/foes';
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
