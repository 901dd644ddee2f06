import { expect, it, vi } from 'vitest';
import { Emitter } from '../../core/emitter';
import { testCharacter } from '../../rules/testCharacter';
import { testFight } from '../../scenes/foes/testFights';
import type { Supplies } from '../crafts/boards';
import type { Fights } from '../fights/fights';
import { testWorld } from '../testWorld';
import { HideoutCamps } from './hideoutCamps';
import type { LandSites } from './landSites';
import type { OpenFires } from './openFires';

it('a camp is cleared when its last bandit is spared, or it could never be', () => {
  const camp = { key: 'wild:5,5', site: { layoutName: 'WOX_BanditCamp_01' } };
  const world = testWorld({
    played: new Emitter(),
    player: testCharacter(),
    clock: { worldMinutes: 0 },
    streamer: { loaded: new Map([['5,5', { wild: camp }]]) as never },
    wildsAreHeld: true,
    data: { maps: { getRegionIndex: () => 1, getClimateIndex: () => 230 } },
  });
  const { stage, add } = testFight();
  const [first, last] = [add(128, 0, 5), add(128, 0, 6)].map((foe) =>
    Object.assign(foe, { owner: 'camp', site: 'wild:5,5' }),
  );
  const fights = { stage, player: stage.player } as unknown as Fights;
  const camps = new HideoutCamps(world, fights, {} as LandSites, {} as Supplies, {} as OpenFires);
  const cleared = vi.fn();
  camps.cleared.on(cleared);
  const spare = (foe: typeof first) => {
    stage.mercy.yield(foe!);
    stage.mercy.judge(foe!, 'spare');
    world.events.foeSpared.emit(foe!);
  };
  spare(first);
  expect(cleared).not.toHaveBeenCalled();
  spare(last);
  expect(cleared).toHaveBeenCalledOnce();
});
