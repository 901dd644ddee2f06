/** Who makes what of the sample province. */

import * as built from './architecture';
import * as painted from './art';
import type { ArchitectureMaker, PictureMaker, SoundMaker } from './parts';
import * as played from './sound';

export const architecture: ArchitectureMaker = built;
export const art: PictureMaker = painted;
export const sound: SoundMaker = played;
