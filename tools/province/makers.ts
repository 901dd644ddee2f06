/** Who makes what of the sample province. */

import type { ArchitectureMaker, PictureMaker, SoundMaker } from './parts';
import * as placeholderArchitecture from './placeholder/architecture';
import * as placeholderArt from './placeholder/art';
import * as placeholderSound from './placeholder/sound';

export const architecture: ArchitectureMaker = placeholderArchitecture;
export const art: PictureMaker = placeholderArt;
export const sound: SoundMaker = placeholderSound;
