/*
 * Draws the horse's head through a stubbed renderer and checks how high the picture sits and
 * whether it is drawn at all.
 */
import { expect, it, vi } from 'vitest';
import type { OverlayPicture } from '../../render/types';
import type { Fights } from '../fights/fights';
import { testWorld } from '../testWorld';
import { drawHorseHead } from './horseHead';

const HANDS = { shown: true, horseHidden: false } as Fights['weapon'];

// Looking down pushes the picture up, by 0.525 at pitch -1.5, so the limit at 0 is put to use. The
// distances cover more than one full nod.
it("the end of the horse's neck is never in view, even if the rider looks straight down", () => {
  const drawn: OverlayPicture[] = [];
  for (const pitch of [-1.5, -0.8, 0, 1.5]) {
    const world = testWorld({
      control: { camera: { pitch, yaw: 0 } },
      renderer: { drawOverlay: (picture: OverlayPicture) => drawn.push(picture) },
    });
    for (let ridden = 0; ridden < 3; ridden += 0.2) drawHorseHead(world, HANDS, ridden, null);
  }
  expect(Math.max(...drawn.map(({ y }) => y))).toBeLessThanOrEqual(0);
});

// The wagon heads to 0: the cosine is about 0 to the side, but about -0.95 at the back, below the
// limit of -0.25.
it.each([
  { looks: 'ahead', yaw: 0, heads: 1 },
  { looks: 'aside', yaw: Math.PI / 2, heads: 1 },
  { looks: 'back at the wagon', yaw: Math.PI * 0.9, heads: 0 },
])("a driver who looks $looks sees $heads horse's head", ({ yaw, heads }) => {
  const drawOverlay = vi.fn();
  const world = testWorld({ control: { camera: { pitch: 0, yaw } }, renderer: { drawOverlay } });
  drawHorseHead(world, HANDS, 0, 0);
  expect(drawOverlay).toHaveBeenCalledTimes(heads);
});
