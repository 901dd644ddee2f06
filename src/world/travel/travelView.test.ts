/*
 * Checks the travelling view of a transformed werewolf on foot: which figure is created, and where
 * the camera ends up beside a wall. openView builds the world around stubs, calls begin and then a
 * single follow step, and hands back the camera and the figure spy. The collider is the part that
 * each test chooses.
 */
import { expect, it, vi } from 'vitest';
import { foeArchive } from '../../core/codes/textures';
import type { MutableVec3 } from '../../core/units';
import { SolidWorld } from '../../physics/solidWorld';
import type { Figure } from '../../render/types';
import { BEAST_FOES } from '../../rules/magic/lycanthropy';
import { testCharacter } from '../../rules/testCharacter';
import { boxMesh } from '../../scenes/foes/testFights';
import type { Fights } from '../fights/fights';
import { testWorld } from '../testWorld';
import { TravelView } from './travelView';

// Beasts have no 3D body.
vi.mock('../character/ownBody', () => ({
  OwnBody: class {
    /**
     * Vitest hoists the mock above the imports, so the view already gets this class when its
     * module loads.
     */
    isLoading = false;
    show = () => false;
    hide() {}
  },
}));

/** The view of a werewolf who stands at the origin and looks north. */
function openView(collider: { raycast: SolidWorld['raycast']; groundHeight: SolidWorld['groundHeight'] }) {
  const createFigure = vi.fn((_archive: number) => ({ position: [0, 0, 0] }) as unknown as Figure);
  const stage = { collider, art: { showArchives: async () => {} } };
  const camera = { position: [0, 0, 0] as MutableVec3, yaw: 0, pitch: 0 };
  const world = testWorld({
    haste: 10,
    player: testCharacter({ racialOverride: { kind: 'werewolf', fedAt: 0, transformed: true } }),
    body: { pos: [0, 0, 0] },
    control: { camera },
    controller: { scene: { stage } } as never,
    renderer: { createFigure, hasArchive: () => true },
  });
  // Answers the riding query with no, which makes this a journey on foot.
  world.mount.rides.answer('riding', () => false);
  const view = new TravelView(world, {} as Fights);
  view.begin();
  view.follow(0.1);
  return { camera, createFigure };
}

it('shows a werewolf who travels on foot as one', async () => {
  // Rays that hit nothing and level ground keep obstacles out of this test.
  const { createFigure } = openView({ raycast: () => Infinity, groundHeight: () => 0 });
  // Archives are shown asynchronously, so the call is polled for instead of being expected at
  // once.
  await vi.waitFor(() => expect(createFigure).toHaveBeenCalledWith(foeArchive(BEAST_FOES.werewolf)));
});

it('the camera stays outside the houses along a street', () => {
  const street = new SolidWorld();
  const { positions, indices } = boxMesh([0.7, 0, -40], [8, 12, 40]);
  // An identity matrix, which leaves the box where its own coordinates put it.
  street.addMesh('house', positions, indices, [1, 0, 0, 0, 0, 1, 0, 0, 0, 0, 1, 0, 0, 0, 0, 1]);
  const [east, , north] = openView(street).camera.position;
  // The camera must sit to the east of the player yet under 0.5, and more than 2 behind. Comparing
  // three booleans at once shows which bound failed.
  expect([east > 0, east < 0.5, north < -2]).toEqual([true, true, true]);
});
