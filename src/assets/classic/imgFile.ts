/** A single image of the interface, such as a window's background. */

import type { Bitmap } from '../records';
import { BaseImageFile, emptyBitmap } from './baseImageFile';

export class ImgFile extends BaseImageFile {
  getBitmap(): Bitmap {
    return this.getRecord(0).frames[0] ?? emptyBitmap();
  }
}
