/*
 * Checks that a surviving raider calls its fallen friend by a drawn first name: a death goes
 * through a real Barks, and the text is read from the mocked hudText.
 */
import { expect, test, vi } from 'vitest';
import { FOE } from '../../core/codes/foes';
import { Emitter } from '../../core/emitter';
import { createFoe } from '../../rules/foes/createFoe';
import { testFight } from '../../scenes/foes/testFights';
import { hudText } from '../../ui/notify';
import type { Fights } from '../fights/fights';
import { testWorld } from '../testWorld';
import { Barks } from './barks';

vi.mock('../../ui/notify', () => ({ hudText: vi.fn() }));

test('raiders call a fallen friend by a name, not "Rogue"', () => {
  const { stage } = testFight();
  // Both have the owner 'raid' and stand 2 m apart, within the 30 m in which Barks looks for a
  // friend.
  const [fallen] = [1, 3].map((z) =>
    stage.add(createFoe(FOE.Rogue, 3, stage.random), { feet: [0, 0, z], yaw: 0, owner: 'raid' }),
  );
  const played = new Emitter<[seconds: number]>();
  const world = testWorld({ played, body: { pos: [0, 0, 0] }, sharesLand: false });
  const fights = { stage, fallen: new Emitter(), foeName: () => 'Rogue' };
  const barks = new Barks(world, fights as unknown as Fights);
  // Silence is counted from 0 and a line needs 5 s of it, so without this the death would draw no
  // line.
  played.emit(10);
  world.events.foeDied.emit(fallen!, false, null);
  expect(vi.mocked(hudText).mock.lastCall?.[0]).toMatch(
    /^Rogue: (They got (?!Rogue)\w+!|(?!Rogue)\w+ is down!)$/,
  );
  barks.end();
});
