/** An empty image, for items that are not visible. */

import { MASK_INDEX, type TextureRecord } from '../../../../src/assets/records';

export const NOTHING: TextureRecord = {
  frames: [{ width: 1, height: 1, data: Uint8Array.of(MASK_INDEX), palette: null }],
  framesPerSecond: 0,
  worldWidth: 0.01,
  worldHeight: 0.01,
  glows: false,
};
