import { expect, it, vi } from 'vitest';
import { foeArchive } from '../../core/codes/textures';
import type { Figure } from '../../render/types';
import { BEAST_FOES } from '../../rules/magic/lycanthropy';
import { testCharacter } from '../../rules/testCharacter';
import type { Fights } from '../fights/fights';
import { testWorld } from '../testWorld';
import { TravelView } from './travelView';

// Beasts have no 3D body.
vi.mock('../character/ownBody', () => ({
  OwnBody: class {
    isLoading = false;
    show = () => false;
    hide() {}
  },
}));

it('shows a werewolf who travels on foot as one', async () => {
  const createFigure = vi.fn((_archive: number) => ({ position: [0, 0, 0] }) as unknown as Figure);
  const collider = { raycast: () => Infinity, groundHeight: () => 0 };
  const stage = { collider, art: { showArchives: async () => {} } };
  const world = testWorld({
    haste: 10,
    player: testCharacter({ racialOverride: { kind: 'werewolf', fedAt: 0, transformed: true } }),
    body: { pos: [0, 0, 0] },
    control: { camera: { position: [0, 0, 0], yaw: 0, pitch: 0 } },
    controller: { scene: { stage } } as never,
    renderer: { createFigure, hasArchive: () => true },
  });
  world.mount.rides.answer('riding', () => false);
  const view = new TravelView(world, {} as Fights);
  view.begin();
  view.follow(0.1);
  await vi.waitFor(() => expect(createFigure).toHaveBeenCalledWith(foeArchive(BEAST_FOES.werewolf)));
});
