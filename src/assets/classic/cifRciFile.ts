/** A set of pictures of the interface by its name: faces, buttons, a weapon's swings. */

import type { Bitmap } from '../records';
import { BaseImageFile, emptyBitmap } from './baseImageFile';

export class CifRciFile extends BaseImageFile {
  getBitmap(record: number, frame = 0): Bitmap {
    return this.getRecord(record).frames[frame] ?? emptyBitmap();
  }
}
