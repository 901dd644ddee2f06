/** Only what the worker threads need. */

import * as painted from './art';
import type { PictureMaker, SoundMaker } from './parts';
import * as played from './sound';

export const art: PictureMaker = painted;
export const sound: SoundMaker = played;
