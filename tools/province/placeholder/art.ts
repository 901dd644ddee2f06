/** Plain colours and shapes that stand in for pictures until they are painted. */

import { texName } from '../../../src/assets/classic/textureFile';
import { type Bitmap, MASK_INDEX, type TextureRecord } from '../../../src/assets/records';
import { FOE } from '../../../src/core/codes/foes';
import { GROUND_SURFACES } from '../../../src/core/codes/ground';
import { CLIMATE } from '../../../src/core/codes/places';
import {
  ANIMALS_ARCHIVE,
  DECOR_ARCHIVE,
  EFFECTS_ARCHIVE,
  FIGURE_POSES,
  FIGURE_SIDES,
  foeArchive,
  GUARD_ARCHIVE,
  groundArchive,
  ITEM_ARCHIVE,
  ITEM_WORLD_ARCHIVE,
  LIGHTS_ARCHIVE,
  LOOT_ARCHIVE,
  MISSILES_ARCHIVE,
  natureArchive,
  PEOPLE_ARCHIVE,
  WALKERS_ARCHIVE,
} from '../../../src/core/codes/textures';
import { ITEM_TEMPLATES } from '../../../src/rules/items/templates';
import {
  ANIMALS,
  DECOR,
  EFFECTS,
  LIGHTS,
  LOOT,
  MISSILES,
  PEOPLE,
  SURFACES,
  surfaceTexture,
  WALKERS,
} from '../catalogue';
import type { PictureFile } from '../parts';

export const palette = {
  rgb: Uint8Array.from({ length: 768 }, (_, at) => {
    const ramp = Math.floor(at / 48);
    const shade = Math.floor((at % 48) / 3) / 15;
    return Math.round(255 * shade * (0.55 + 0.45 * Math.cos(ramp * 0.9 + (at % 3) * 2.1)));
  }),
};

type Shape = 'tile' | 'flat' | 'figure';
const files = new Map<string, { readonly records: number; readonly shape: Shape; readonly metres: number }>();
function add(archive: number, records: number, shape: Shape, metres = 1): void {
  files.set(texName(archive), { records, shape, metres });
}
for (const name of SURFACES) {
  const { textureArchive, textureRecord } = surfaceTexture(name);
  add(textureArchive, textureRecord + 1, 'tile');
}
for (const climate of Object.values(CLIMATE)) {
  for (const season of ['summer', 'winter'] as const) {
    add(groundArchive(climate, season), GROUND_SURFACES.length, 'tile');
    add(natureArchive(climate, season), 32, 'flat', 2);
  }
}
add(LOOT_ARCHIVE, LOOT.length, 'flat', 0.5);
add(DECOR_ARCHIVE, DECOR.length, 'flat');
add(LIGHTS_ARCHIVE, LIGHTS.length, 'flat', 0.5);
add(ANIMALS_ARCHIVE, ANIMALS.length, 'flat');
add(EFFECTS_ARCHIVE, EFFECTS.length, 'flat', 0.5);
add(MISSILES_ARCHIVE, MISSILES.length, 'flat', 0.4);
add(PEOPLE_ARCHIVE, PEOPLE.length, 'flat', 1.8);
add(ITEM_ARCHIVE, ITEM_TEMPLATES.length, 'flat', 0.4);
add(ITEM_WORLD_ARCHIVE, ITEM_TEMPLATES.length, 'flat', 0.4);
const figureRecords = FIGURE_POSES.dead.first + FIGURE_SIDES;
for (const index of WALKERS.keys()) add(WALKERS_ARCHIVE + index, figureRecords, 'figure', 1.8);
add(GUARD_ARCHIVE, figureRecords, 'figure', 1.8);
for (const foe of Object.values(FOE)) add(foeArchive(foe), figureRecords, 'figure', 1.8);

export function listPictures(): readonly PictureFile[] {
  return [...files].map(([name, { records }]) => ({ name, records }));
}

export function paint(file: string, record: number): TextureRecord {
  const { shape, metres } = files.get(file) ?? { shape: 'tile', metres: 1 };
  const ramp = (record * 5 + file.length + file.charCodeAt(file.length - 1)) % 15;
  const frame = shape === 'tile' ? tile(ramp) : blob(ramp);
  return { frames: [frame], framesPerSecond: 1, worldWidth: metres / 2, worldHeight: metres, glows: false };
}

function tile(ramp: number): Bitmap {
  const data = Uint8Array.from({ length: 1024 }, (_, at) => {
    const edge = at % 32 === 0 || at < 32;
    return ramp * 16 + (edge ? 6 : 10);
  });
  return { width: 32, height: 32, data, palette: null };
}

function blob(ramp: number): Bitmap {
  const data = Uint8Array.from({ length: 512 }, (_, at) => {
    const x = ((at % 16) - 7.5) / 7.5;
    const y = (Math.floor(at / 16) - 15.5) / 15.5;
    return x * x + y * y < 1 ? ramp * 16 + 8 + Math.round(-x * 3 - y * 3) : MASK_INDEX;
  });
  return { width: 16, height: 32, data, palette: null };
}
