/*
 * Puts a healthy, a paralysed and a transformed player before two kinds of work, a crafting
 * station and gathering, and expects both to be allowed or both refused. The station window is
 * replaced by a mock, so a call to it shows that the station opened. Gathering is read from
 * `world.hands.atWork()`.
 */
import { expect, test, vi } from 'vitest';
import { Emitter } from '../../core/emitter';
import { GentleHold } from '../../rules/crafts/minigames/gentle';
import { newWork } from '../../rules/crafts/workRecord';
import { addEffect } from '../../rules/magic/activeEffects';
import { createLycanthropyCurse, morphSelf } from '../../rules/magic/lycanthropy';
import { testCharacter } from '../../rules/testCharacter';
import { showStation } from '../../ui/crafts/stationWindow';
import { Gathering } from '../crafts/gathering';
import { Stations } from '../crafts/stations';
import type { Work } from '../crafts/work';
import type { Furnishing } from '../home/furnishing';
import { testWorld } from '../testWorld';

vi.mock('../../ui/crafts/stationWindow', () => ({ showStation: vi.fn() }));
// Has to be a class, so that `new` works on it.
vi.mock('../../ui/crafts/reticleHand', () => ({ ReticleHand: class {} }));

test.each([
  { state: 'healthy', works: true },
  { state: 'paralysed', works: false },
  { state: 'transformed', works: false },
])('a $state player can gather and craft: $works', ({ state, works }) => {
  // The mock is shared by the three cases, and a call left from the healthy one would count for
  // the next.
  vi.mocked(showStation).mockClear();
  const player = testCharacter();
  if (state === 'paralysed')
    addEffect(player, { kind: 'paralyze', source: 'bite', name: '', magnitude: 0, minutesLeft: 1 });
  if (state === 'transformed') {
    createLycanthropyCurse(player, 'werewolf', 0);
    morphSelf(player, 0, true);
  }
  const world = testWorld({
    player,
    controller: { entered: new Emitter(), left: new Emitter(), scene: { site: null } },
    departing: new Emitter(),
    played: new Emitter(),
    townHere: () => null,
  });
  // Nothing keeps the object: creating it is enough to connect it to `world.homes.workAt`.
  new Stations(world, { record: newWork(), today: 0 } as Work, {} as Furnishing);
  world.homes.workAt('anvil');
  new Gathering(world, null as never).begin({
    hand: new GentleHold({ first: '', meanwhile: '' }),
    at: [0, 0, 0],
    up: 0,
    done: () => {},
  });
  // Both results are compared at once, so a failure shows which of the two works broke the rule.
  expect([vi.mocked(showStation).mock.calls.length > 0, world.hands.atWork()]).toEqual([works, works]);
});
