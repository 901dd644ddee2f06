/** Whether a house or a hill stands between the player and the sun. */

import type { MutableVec3 } from '../../core/units';
import { sunDirection } from '../../land/weather/heavens';
import type { Uses } from '../uses';

/** Metres within which they give shade. */
const SHADE_RANGE_M = 150;
const toSun: MutableVec3 = [0, 0, 0];

export function isInShade({ clock, controller, body }: Uses<'body' | 'clock' | 'controller'>): boolean {
  sunDirection(clock.worldMinutes, toSun);
  return controller.scene.stage.collider.raycast(body.eye, toSun, SHADE_RANGE_M) < SHADE_RANGE_M;
}
