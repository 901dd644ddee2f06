/** Everything painted for the sample province, as picture files that can be made record by record. */

import { texName } from '../../../src/assets/classic/textureFile';
import type { TextureRecord } from '../../../src/assets/records';
import { GROUND_SURFACES } from '../../../src/core/codes/ground';
import { CLIMATE } from '../../../src/core/codes/places';
import { groundArchive, natureArchive } from '../../../src/core/codes/textures';
import { SURFACES, type Surface, surfaceTexture } from '../catalogue';
import type { PictureFile } from '../parts';
import { paintGround } from './ground';
import { makePalette } from './palette';
import { PLANTS_PER_CLIMATE, paintNature } from './plants/nature';
import { paintSurface } from './surfaces';

export const palette = makePalette();

interface Painting {
  readonly records: number;
  readonly paint: (record: number) => TextureRecord;
}

const paintings = new Map<string, Painting>();

function hang(archive: number, records: number, paint: Painting['paint']): void {
  paintings.set(texName(archive), { records, paint });
}

const surfaceArchives = new Map<number, Surface[]>();
for (const name of SURFACES) {
  const { textureArchive } = surfaceTexture(name);
  surfaceArchives.set(textureArchive, [...(surfaceArchives.get(textureArchive) ?? []), name]);
}
for (const [archive, names] of surfaceArchives) {
  hang(archive, names.length, (record) => paintSurface(names[record]!));
}
for (const climate of Object.values(CLIMATE)) {
  for (const season of ['summer', 'winter'] as const) {
    const paint = (record: number) => paintGround(climate, season, GROUND_SURFACES[record]!);
    hang(groundArchive(climate, season), GROUND_SURFACES.length, paint);
    hang(natureArchive(climate, season), PLANTS_PER_CLIMATE, (record) =>
      paintNature(climate, season, record),
    );
  }
}

export function listPictures(): readonly PictureFile[] {
  return [...paintings].map(([name, { records }]) => ({ name, records }));
}

export function paint(file: string, record: number): TextureRecord {
  const painting = paintings.get(file);
  if (!painting) throw new Error(`[art] nobody paints ${file}`);
  return painting.paint(record);
}
