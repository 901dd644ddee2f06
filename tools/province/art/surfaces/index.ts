/** All surfaces of models, as texture records. */

import type { TextureRecord } from '../../../../src/assets/records';
import type { Surface } from '../../catalogue';
import { computeField, lightField, type Recipe } from '../relief';
import { FLOORS } from './floors';
import { LAIRS } from './lairs';
import { MATERIALS } from './materials';
import { OPENINGS } from './openings';
import { ROOFS } from './roofs';
import { SIGN_PICTURES } from './signs';
import { PIXELS_PER_METRE, REPEAT_METRES, type SurfacePicture } from './surface';
import { UNDERGROUND } from './underground';
import { WALLS } from './walls';

/**
 * If two groups use the same name, the later one replaces the earlier one without an error.
 */
const PICTURES: Readonly<Record<string, SurfacePicture | undefined>> = {
  ...WALLS,
  ...ROOFS,
  ...FLOORS,
  ...OPENINGS,
  ...MATERIALS,
  ...UNDERGROUND,
  ...LAIRS,
  ...SIGN_PICTURES,
};

export function paintSurface(name: Surface): TextureRecord {
  const picture = PICTURES[name];
  if (!picture) throw new Error(`[surfaces] nobody paints ${name}`);
  // A picture without its own size covers one repeat in both directions, and its pixels follow
  // from the metres unless it sets them itself.
  const [worldWidth, worldHeight] = picture.metres ?? [REPEAT_METRES, REPEAT_METRES];
  const [width, height] = picture.pixels ?? [
    Math.round(worldWidth * PIXELS_PER_METRE),
    Math.round(worldHeight * PIXELS_PER_METRE),
  ];
  // The picture itself is passed on as the settings for the lighting, so each frame is lit in the
  // same way.
  const paint = (recipe: Recipe) =>
    lightField(computeField(width, height, picture.wraps ?? true, recipe), picture);
  // With motion, `recipe` is not used. Four frames are painted at 0, 0.25, 0.5 and 0.75; 1 is left
  // out.
  const { motion } = picture;
  return {
    frames: motion
      ? Array.from({ length: motion.frames }, (_, frame) => paint(motion.at(frame / motion.frames)))
      : [paint(picture.recipe)],
    framesPerSecond: motion?.perSecond ?? 0,
    worldWidth,
    worldHeight,
    glows: picture.glows ?? false,
  };
}
