/** Who makes what of the sample province. */

import * as built from './architecture';
import * as painted from './art';
import type { ArchitectureMaker, PictureMaker, SoundMaker } from './parts';
import * as placeholderArt from './placeholder/art';
import * as placeholderSound from './placeholder/sound';

export const architecture: ArchitectureMaker = built;
export const sound: SoundMaker = placeholderSound;

// What is not painted yet stands there as a plain shape.
const ready = new Set(painted.listPictures().map(({ name }) => name));
export const art: PictureMaker = {
  palette: painted.palette,
  listPictures: () => [
    ...painted.listPictures(),
    ...placeholderArt.listPictures().filter(({ name }) => !ready.has(name)),
  ],
  paint: (file, record) => (ready.has(file) ? painted : placeholderArt).paint(file, record),
};
