/** The horse's head in the first-person view. */

import { HANDS_VIEW, HANDS_VIEW_ARCHIVE, VIEW_BEYOND } from '../../core/codes/textures';
import type { Fights } from '../fights/fights';
import type { WorldRuntime } from '../worldRuntime';

/** Metres per nod of the head. NOD is its size as a fraction of the view. */
const STRIDE_M = 2.6;
const NOD = 0.022;
const FRAMES = 2;
/** Fraction of the view height by which the head is lowered, so that the player can see over it. */
const LOWERED_BY = 0.1;
/** Cosine of the angle between view and wagon below which a driver who looks back sees the wagon. */
const WAGON_IN_VIEW = -0.25;

/**
 * Draws the neck and ears. They nod with the distance `ridden`, in metres. `wagonYaw` is the heading of a wagon behind
 * the horse, or null.
 */
export function drawHorseHead(
  { renderer, control }: WorldRuntime,
  hands: Fights['weapon'],
  ridden: number,
  wagonYaw: number | null,
): void {
  if (!hands.shown || hands.horseHidden) return;
  const { pitch, yaw } = control.camera;
  if (wagonYaw !== null && Math.cos(yaw - wagonYaw) < WAGON_IN_VIEW) return;
  const step = (ridden / STRIDE_M) * Math.PI * 2;
  const y = Math.sin(step) * NOD + Math.max(0, -pitch) * 0.35 - Math.max(0, pitch) * 0.6;
  renderer.drawOverlay({
    archive: HANDS_VIEW_ARCHIVE,
    record: HANDS_VIEW.saddle,
    frame: Math.floor(ridden / STRIDE_M / 2) % FRAMES,
    x: 0.5 + Math.sin(step / 2) * NOD * 0.4,
    // A higher picture would show the lower end of the neck.
    y: Math.min(0, y - VIEW_BEYOND - LOWERED_BY),
    height: 1 + VIEW_BEYOND * 2,
    mirrored: false,
  });
}
