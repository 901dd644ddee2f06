/** Videos of the data folder: a picture with many frames. */

import type { TextureRecord } from '../records';
import { BaseImageFile } from './baseImageFile';

/** Plays when the player's character dies. */
export const DEATH_VIDEO = 'ANIM0012.VID';

export class VidFile extends BaseImageFile {
  getVideo(): TextureRecord {
    return this.getRecord(0);
  }
}
