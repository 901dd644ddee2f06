import { expect, it } from 'vitest';
import { Emitter } from '../../core/emitter';
import { burningLight, kindleAny } from '../../rules/items/lights';
import { makeByName } from '../../rules/items/makeItem';
import { testCharacter } from '../../rules/testCharacter';
import { writeModSetting } from '../../systems/settings/modSettings';
import type { Fights } from '../fights/fights';
import { testWorld } from '../testWorld';
import { HeldTorch } from './heldTorch';

it('a torch that was put away for want of a hand burns again when lights need none any more', () => {
  writeModSetting('handheldTorches', 'Enabled', true);
  const player = testCharacter({ items: [makeByName('Torch')] });
  kindleAny(player);
  const played = new Emitter<[number]>();
  const world = testWorld({
    player,
    played,
    clock: { ownMinutes: 0 },
    body: { isPlayerSwimming: false },
    control: { climber: { hanging: false } },
    controller: { entered: new Emitter() },
  });
  // At a helm, other keys do nothing.
  world.sea.steers.answer('helm', () => true);
  const arm = { drawn: true, phase: 'idle', weapon: makeByName('Iron:Long Bow') };
  const fights = { stage: null, weapon: { arm, rig: { lamp: { sway: {} } } } } as unknown as Fights;
  new HeldTorch(world, fights);
  played.emit(0.1);
  expect(burningLight(player)).toBeNull();
  writeModSetting('handheldTorches', 'Enabled', false);
  played.emit(0.1);
  expect(burningLight(player)).not.toBeNull();
});
