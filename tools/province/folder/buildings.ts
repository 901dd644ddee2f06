/** All files of the folder except images and sounds: models, maps and texts. */

import path from 'node:path';
import { Worker } from 'node:worker_threads';
import { Arch3dFile, MODELS_FILE } from '../../../src/assets/classic/arch3dFile';
import { BLOCKS_FILE, BlocksFile } from '../../../src/assets/classic/blocksFile';
import { CORVPalette, PALETTE_FILE } from '../../../src/assets/classic/corvPalette';
import { FntFile } from '../../../src/assets/classic/fntFile';
import { MAPS_FILE, MapsFile } from '../../../src/assets/classic/mapsFile';
import { MONSTERS_FILE, MonsterFile } from '../../../src/assets/classic/monsterFile';
import { SONGS_FILE, SongFile } from '../../../src/assets/classic/songFile';
import { TEXTS_FILE, TextRsc } from '../../../src/assets/classic/textRsc';
import { makeGeography } from '../geography';
import { INSCRIPTION_TEXTS, INSCRIPTIONS, type Inscription } from '../inscriptions';
import { FONTS } from '../letters';
import { architecture, art, sound } from '../makers';
import { mapPictures } from './mapPictures';
import { monsters } from './monsters';
import { writeWoodsFile } from './woods';

/** By path. The game's own books are copied unchanged. */
const books = import.meta.glob<string>('../../../data/books/*.TXT', {
  query: '?raw',
  import: 'default',
  eager: true,
});

/**
 * Bytes need a plain ArrayBuffer, because the worker transfers it to the main thread, which a
 * shared one does not allow.
 */
type BuiltFile = readonly [name: string, bytes: Uint8Array<ArrayBuffer>];

/** Groups of files, each built in its own thread. */
const FILE_GROUPS = { models: modelFiles, maps: mapFiles, others: otherFiles } as const;
/**
 * Also the text that a worker gets as its `workerData`.
 */
export type FileGroup = keyof typeof FILE_GROUPS;

/** Models and blocks must be built together, because blocks refer to models by number. */
function* modelFiles(): Generator<BuiltFile> {
  // Order matters to whoever reads the list: models come before the blocks that refer to them.
  yield [MODELS_FILE, Arch3dFile.write(architecture.buildModels())];
  yield [BLOCKS_FILE, BlocksFile.write(architecture.buildTownBlocks(), architecture.buildDungeonBlocks())];
}

function* mapFiles(): Generator<BuiltFile> {
  // Made once for the heights, the maps and the pictures, so that these agree with each other.
  // That is why they form one group.
  const land = makeGeography(architecture.planPlace);
  yield ['WOODS.WLD', writeWoodsFile(land.heights, land.fineHeights)];
  yield [MAPS_FILE, MapsFile.write(land.planes, land.regions, land.places)];
  yield* mapPictures(land, land.regions);
}

/**
 * Files that need neither the land nor the models. Fonts come from two sources, some drawn by
 * `art` and others ready in FONTS, so their names must differ.
 */
function* otherFiles(): Generator<BuiltFile> {
  yield [PALETTE_FILE, CORVPalette.write(art.palette)];
  yield [MONSTERS_FILE, MonsterFile.write(monsters())];
  yield [TEXTS_FILE, TextRsc.write(inscriptions())];
  for (const name of art.listFonts()) yield [name, FntFile.write(art.drawFont(name))];
  yield [SONGS_FILE, SongFile.write(sound.listSongs().map(sound.makeSong))];
  for (const [name, font] of Object.entries(FONTS)) yield [name, FntFile.write(font)];
  for (const [file, text] of Object.entries(books))
    yield [path.basename(file), new TextEncoder().encode(text)];
}

/**
 * Spreading runs the generator to its end, so the whole group is in memory when this returns.
 */
export const filesOf = (group: FileGroup): readonly BuiltFile[] => [...FILE_GROUPS[group]()];

/**
 * Joins two tables by name into texts by number. If two names had the same number, the later one
 * would win.
 */
function inscriptions(): ReadonlyMap<number, string> {
  const names = Object.keys(INSCRIPTIONS) as Inscription[];
  return new Map(names.map((name) => [INSCRIPTIONS[name], INSCRIPTION_TEXTS[name]]));
}

/** Builds all groups in parallel threads. */
export async function buildInParallel(): Promise<readonly BuiltFile[]> {
  // One thread for each group. The promise settles with the worker's single message, or with its
  // error.
  const work = (group: string) =>
    new Promise<readonly BuiltFile[]>((resolve, reject) => {
      const worker = new Worker(new URL('./buildings.worker.mjs', import.meta.url), { workerData: group });
      worker.on('message', resolve);
      worker.on('error', reject);
    });
  // Results keep the order of FILE_GROUPS, whichever thread finishes first. One failed group
  // rejects the whole build.
  return (await Promise.all(Object.keys(FILE_GROUPS).map(work))).flat();
}
