import { expect, it } from 'vitest';
import type { OverlayPicture } from '../../render/types';
import type { Fights } from '../fights/fights';
import { testWorld } from '../testWorld';
import { drawHorseHead } from './horseHead';

it("the end of the horse's neck is never in view, even if the rider looks straight down", () => {
  const drawn: OverlayPicture[] = [];
  const hands = { shown: true, horseHidden: false } as Fights['weapon'];
  for (const pitch of [-1.5, -0.8, 0, 1.5]) {
    const world = testWorld({
      control: { camera: { pitch } },
      renderer: { drawOverlay: (picture: OverlayPicture) => drawn.push(picture) },
    });
    for (let ridden = 0; ridden < 3; ridden += 0.2) drawHorseHead(world, hands, ridden);
  }
  expect(Math.max(...drawn.map(({ y }) => y))).toBeLessThanOrEqual(0);
});
