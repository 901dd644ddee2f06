/** Writes the whole data folder: every maker's work under the names that the game asks for. */

import { mkdirSync, rmSync } from 'node:fs';
import path from 'node:path';
import { writeDurably } from '../../../app/lib/durableWrite';
import { Arch3dFile, MODELS_FILE } from '../../../src/assets/classic/arch3dFile';
import { writePictures } from '../../../src/assets/classic/baseImageFile';
import { BLOCKS_FILE, BlocksFile } from '../../../src/assets/classic/blocksFile';
import { CORVPalette, PALETTE_FILE } from '../../../src/assets/classic/corvPalette';
import { FntFile } from '../../../src/assets/classic/fntFile';
import { MAPS_FILE, MapsFile } from '../../../src/assets/classic/mapsFile';
import { MONSTERS_FILE, MonsterFile } from '../../../src/assets/classic/monsterFile';
import { SONGS_FILE, SongFile } from '../../../src/assets/classic/songFile';
import { SOUNDS_FILE, SoundFile } from '../../../src/assets/classic/soundFile';
import { TEXTS_FILE, TextRsc } from '../../../src/assets/classic/textRsc';
import { makeGeography } from '../geography';
import { architecture, art, sound } from '../makers';
import type { Job } from './jobs';
import { monsters } from './monsters';
import { writeWoodsFile } from './woods';
import { runJobs } from './workshop';

/** By path: the game's own books go into the folder as they are. */
const books = import.meta.glob<string>('../../../data/books/*.TXT', {
  query: '?raw',
  import: 'default',
  eager: true,
});

export interface WrittenFile {
  readonly name: string;
  readonly bytes: number;
}

export async function writeFolder(folder: string): Promise<readonly WrittenFile[]> {
  rmSync(folder, { recursive: true, force: true });
  mkdirSync(folder, { recursive: true });
  const written: WrittenFile[] = [];
  const write = (name: string, bytes: Uint8Array) => {
    writeDurably(path.join(folder, name), bytes);
    written.push({ name, bytes: bytes.length });
  };

  const pictures = art.listPictures();
  const sounds = sound.listSounds();
  const jobs: Job[] = pictures.flatMap(({ name, records }) =>
    Array.from({ length: records }, (_, record): Job => ({ kind: 'picture', file: name, record })),
  );
  const painting = runJobs([...jobs, ...sounds.map(({ id }): Job => ({ kind: 'sound', id }))]);

  // The workers paint while this thread builds.
  write(PALETTE_FILE, CORVPalette.write(art.palette));
  write(MODELS_FILE, Arch3dFile.write(architecture.buildModels()));
  write(BLOCKS_FILE, BlocksFile.write(architecture.buildTownBlocks(), architecture.buildDungeonBlocks()));
  const land = makeGeography(architecture.planPlace);
  write('WOODS.WLD', writeWoodsFile(land.heights, land.fineHeights));
  write(MAPS_FILE, MapsFile.write(land.planes, land.regions, land.places));
  write(MONSTERS_FILE, MonsterFile.write(monsters()));
  write(TEXTS_FILE, TextRsc.write(new Map([[1, 'Here ends the beginning.']])));
  for (const name of art.listFonts()) write(name, FntFile.write(art.drawFont(name)));
  write(SONGS_FILE, SongFile.write(sound.listSongs().map(sound.makeSong)));
  for (const [file, text] of Object.entries(books)) write(path.basename(file), Buffer.from(text));

  const made = await painting;
  let next = 0;
  for (const { name, records } of pictures) {
    write(name, writePictures(made.slice(next, next + records)));
    next += records;
  }
  write(SOUNDS_FILE, SoundFile.write(new Map(sounds.map(({ id }, index) => [id, made[next + index]!]))));
  return written;
}
