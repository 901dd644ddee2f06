/** Contact sheets of a data folder, read back from its files. */

import { mkdirSync, readdirSync, readFileSync, writeFileSync } from 'node:fs';
import path from 'node:path';
import { Arch3dFile, MODELS_FILE } from '../../../src/assets/classic/arch3dFile';
import { CORVPalette, PALETTE_FILE } from '../../../src/assets/classic/corvPalette';
import { FntFile } from '../../../src/assets/classic/fntFile';
import { MAPS_FILE, MapsFile } from '../../../src/assets/classic/mapsFile';
import { TextureFile } from '../../../src/assets/classic/textureFile';
import { WOODS_FILE, WoodsWldReader } from '../../../src/assets/classic/woodsFile';
import type { Bitmap } from '../../../src/assets/records';
import { CLIMATE_COUNT, FIRST_CLIMATE } from '../../../src/core/codes/places';
import {
  FIGURE_POSES,
  FIGURE_SIDES,
  foeArchive,
  GUARD_ARCHIVE,
  groundArchive,
  ITEM_ARCHIVE,
  LOOT_ARCHIVE,
  natureArchive,
  WALKERS_ARCHIVE,
} from '../../../src/core/codes/textures';
import { encodePng } from '../art/png';
import { drawSheet, type SheetItem } from '../art/sheet';
import { drawLetters } from './letters';
import { drawMap } from './map';
import { drawModels } from './models';

/**
 * In pixels, for the texture sheets. The letters, the models and the map come with their own
 * widths.
 */
const WIDTH = 1600;

/**
 * One PNG to write: `name` becomes its file name, and the archives between `from` and `to` supply
 * its pictures.
 */
interface Sheet {
  readonly name: string;
  /** First and last texture archive. */
  readonly from: number;
  /**
   * Included in the range, so the items sheet, where both ends are equal, covers a single archive.
   */
  readonly to: number;
  /**
   * Called once for each archive found in the range. The items are joined in ascending order of
   * archive.
   */
  readonly show: (file: TextureFile) => readonly SheetItem[];
}

/**
 * One item per record, showing its first frame. A record without frames stops the whole run,
 * because `frame` throws.
 */
const firstFrames = (file: TextureFile): SheetItem[] =>
  Array.from({ length: file.recordCount }, (_, record) => ({ picture: frame(file, record, 0) }));

/** Repeated, which shows seams. */
const repeated = (file: TextureFile): SheetItem[] =>
  firstFrames(file).map((item) => ({ ...item, repeat: 2 }));

/** Four sides, then walking, striking and dead. */
const poses = (file: TextureFile): SheetItem[] => {
  const { stand, walk, strike, dead } = FIGURE_POSES;
  // An eighth of a turn, counted in records. The standing pictures below are 0, 1, 2 and 4 eighths
  // round; FIGURE_SIDES must be divisible by 8, or the record numbers become fractions.
  const side = FIGURE_SIDES / 8;
  return [
    frame(file, stand.first, 0),
    frame(file, stand.first + side, 0),
    frame(file, stand.first + 2 * side, 0),
    frame(file, stand.first + 4 * side, 0),
    frame(file, walk.first + side, 2),
    frame(file, strike.first, 2),
    frame(file, dead.first, 0),
  ].map((picture) => ({ picture }));
};

/**
 * Neighbouring ranges such as townsfolk, foes and items are bounded by the same constants, so they
 * follow those when they change. An archive that lies in two ranges is drawn on both sheets.
 */
const SHEETS: readonly Sheet[] = [
  { name: 'surfaces', from: 0, to: 99, show: repeated },
  {
    name: 'ground',
    from: 100,
    to: groundArchive(FIRST_CLIMATE + CLIMATE_COUNT - 1, 'winter'),
    show: repeated,
  },
  {
    name: 'plants',
    from: 150,
    to: natureArchive(FIRST_CLIMATE + CLIMATE_COUNT - 1, 'winter'),
    show: firstFrames,
  },
  { name: 'things', from: LOOT_ARCHIVE, to: WALKERS_ARCHIVE - 1, show: firstFrames },
  { name: 'townsfolk', from: WALKERS_ARCHIVE, to: GUARD_ARCHIVE, show: poses },
  { name: 'foes', from: foeArchive(0), to: ITEM_ARCHIVE - 1, show: poses },
  { name: 'items', from: ITEM_ARCHIVE, to: ITEM_ARCHIVE, show: firstFrames },
];

function frame(file: TextureFile, record: number, index: number): Bitmap {
  const { frames } = file.getRecord(record);
  // Falls back to the first frame: a walking record with one frame, asked for frame 2, still gives
  // a picture.
  const picture = frames[index] ?? frames[0];
  if (!picture) throw new Error(`archive ${file.archive} has no picture ${record}`);
  return picture;
}

/**
 * Everything runs synchronously and in order, so when a later file is absent or unreadable, the
 * sheets written before it stay in the target folder.
 */
export function writeSheets(folder: string, target: string): void {
  mkdirSync(target, { recursive: true });
  const read = (name: string) => readFileSync(path.join(folder, name));
  const palette = new CORVPalette(read(PALETTE_FILE));
  // TEXTURE.007 becomes 7. Names that don't match become NaN, which the filter drops before the
  // numeric sort.
  const archives = readdirSync(folder)
    .map((name) => Number(/^TEXTURE\.(\d+)$/.exec(name)?.[1] ?? Number.NaN))
    .filter((archive) => !Number.isNaN(archive))
    .sort((a, b) => a - b);
  // Shared by the sheets and the models, so an archive is parsed once however many pictures are
  // taken from it.
  const files = new Map<number, TextureFile>();
  const open = (archive: number) => {
    const known = files.get(archive);
    if (known) return known;
    const name = `TEXTURE.${String(archive).padStart(3, '0')}`;
    const file = new TextureFile(archive, read(name), palette);
    files.set(archive, file);
    return file;
  };

  for (const { name, from, to, show } of SHEETS) {
    // Starts from the archives present in the folder, so gaps in a range do no harm.
    const items = archives
      .filter((archive) => archive >= from && archive <= to)
      .flatMap((archive) => show(open(archive)));
    // A range without archives writes nothing, and a PNG left there by an earlier run stays as it
    // is.
    if (items.length > 0) writeFileSync(path.join(target, `${name}.png`), drawSheet(items, palette, WIDTH));
  }

  const fonts = readdirSync(folder).filter((name) => name.endsWith('.FNT'));
  const letters = drawLetters(fonts.map((name) => new FntFile().load(read(name), name)));
  writeFileSync(path.join(target, 'letters.png'), encodePng(letters.width, letters.height, letters.rgb));

  // The models name their textures by archive and record. These needn't lie in any sheet's range,
  // so `open` may read further archives here.
  const models = drawModels(new Arch3dFile(read(MODELS_FILE)), (archive, record) =>
    frame(open(archive), record, 0),
  );
  writeFileSync(path.join(target, 'models.png'), encodePng(models.width, models.height, models.rgb));

  const woods = new WoodsWldReader();
  // Must come before drawMap, which is given the reader and not the file.
  woods.load(read(WOODS_FILE));
  const map = drawMap(new MapsFile(read(MAPS_FILE)), woods);
  writeFileSync(path.join(target, 'map.png'), encodePng(map.width, map.height, map.rgb));
}
