import { expect, it, vi } from 'vitest';
import { Emitter } from '../../core/emitter';
import { makeByName } from '../../rules/items/makeItem';
import { testCharacter } from '../../rules/testCharacter';
import { type RestHost, showRestWindow } from '../../ui/character/restWindow';
import type { Company } from '../company/company';
import type { Arena } from '../fights/arena/arena';
import type { Fights } from '../fights/fights';
import { testWorld } from '../testWorld';
import type { TownLedger } from '../towns/townLedger';
import type { PlayerLife } from './playerLife';
import { Resting } from './resting';

vi.mock('../../ui/character/restWindow', () => ({ showRestWindow: vi.fn() }));
vi.mock('./camp', () => ({
  Camp: class {
    open() {}
  },
}));

it.each([
  ['rest', 1],
  ['loiter', 0],
] as const)('riders who %s get off their horse and into their tent: %d', (kind, times) => {
  const world = testWorld({
    player: testCharacter({ items: [makeByName('Tent')] }),
    clock: { ownMinutes: 0 },
    body: { isPlayerSwimming: false, grounded: true, groundKey: 'road' },
    controller: { mode: 'exterior', entered: new Emitter(), scene: { site: null } },
    townHere: () => null,
  });
  world.sea.leaveHelm.answer('helm', () => false);
  const dismount = vi.fn();
  world.mount.dismount.answer('riding', dismount);
  const life = { needs: {} } as PlayerLife;
  const resting = new Resting(
    world,
    {} as Fights,
    life,
    {} as TownLedger,
    { restRefusal: null } as Company,
    {} as Arena,
  );
  let host: RestHost | null = null;
  vi.mocked(showRestWindow).mockImplementation((given) => {
    host = given;
    return () => {};
  });
  resting.open();
  host!.begin(kind, 8);
  expect(dismount).toHaveBeenCalledTimes(times);
  expect(life.needs.inTent).toBe(times > 0);
});
