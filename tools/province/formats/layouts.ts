/** The layouts in docs/data-formats*.md, by the names used there. */

import { meshLayout } from '../../../src/assets/classic/arch3dFile';
import { pictureLayout } from '../../../src/assets/classic/baseImageFile';
import {
  blockNamesLayout,
  dungeonBlockLayout,
  townBlockLayout,
} from '../../../src/assets/classic/blocksFile';
import { fontLayout } from '../../../src/assets/classic/fntFile';
import type { Form } from '../../../src/assets/classic/layout';
import { placeLayout, planesLayout, regionLayout } from '../../../src/assets/classic/mapsFile';
import { monsterLayout } from '../../../src/assets/classic/monsterFile';
import { songLayout } from '../../../src/assets/classic/songFile';
import { clipLayout } from '../../../src/assets/classic/soundFile';
import { NIF_LAYOUTS } from '../../../src/assets/tarnwick/tarnNifFile';
import { indexLayout } from '../../../src/assets/tarnwick/tarnQbaFile';

/**
 * `fillIn` looks up the name in a page's marker here, so a renamed key must change in the pages
 * too; a name without an entry makes it throw. The marker pattern accepts only letters, digits and
 * underscores, so keys are limited to those. A key is not the printed heading: `describeRecords`
 * takes that from the form's own `name`, and a record inside several layouts gets its table once
 * per page, at the first marker that reaches it.
 */
export const LAYOUTS: Readonly<Record<string, Form>> = {
  mesh: meshLayout,
  picture: pictureLayout,
  blockNames: blockNamesLayout,
  townBlock: townBlockLayout,
  dungeonBlock: dungeonBlockLayout,
  font: fontLayout,
  planes: planesLayout,
  region: regionLayout,
  place: placeLayout,
  monster: monsterLayout,
  clip: clipLayout,
  song: songLayout,
  bodyFiles: indexLayout,
  bodyShape: NIF_LAYOUTS.Shape,
  bodyPoints: NIF_LAYOUTS.NiGeometryData,
  bodySkin: NIF_LAYOUTS.Skin,
  bodyPixels: NIF_LAYOUTS.NiPixelData,
  bodyBone: NIF_LAYOUTS.Bone,
  bodyMovement: NIF_LAYOUTS.Movement,
};
