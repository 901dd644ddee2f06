import { expect, test, vi } from 'vitest';
import { Emitter } from '../../../core/emitter';
import { CROWNS } from '../../../life/sea/crowns';
import { testWorld } from '../../testWorld';
import type { Fleet } from '../fleet';
import { PrivateerDesk } from './privateerDesk';
import type { SeaPorts } from './seaPorts';

test('attacking a ship is piracy unless a letter of marque covers it, and in the end her crown refuses to serve the player', () => {
  const [crown] = CROWNS;
  const foe = CROWNS.find(({ name }) => name === crown!.foe)!;
  const crime = vi.fn();
  const world = testWorld({
    played: new Emitter(),
    clock: { ownMinutes: 1000 },
    player: { gold: 1000 },
    data: { maps: { getRegionIndex: (x: number) => x } },
  });
  world.events.crime.on(crime);
  const desk = new PrivateerDesk(world, {} as Fleet, {} as SeaPorts);
  desk.recordHarm(foe.name, 'attacked');
  expect(crime.mock.calls).toEqual([['Piracy', foe.x]]);
  desk.buyMarque(crown!);
  desk.recordHarm(foe.name, 'attacked');
  expect(crime).toHaveBeenCalledTimes(1);

  const served = () => desk.perksWith(crown!.name).served;
  expect(served()).toBe(true);
  for (let attacks = 0; attacks < 20; attacks++) desk.recordHarm(crown!.name, 'attacked');
  expect(served()).toBe(false);
});
