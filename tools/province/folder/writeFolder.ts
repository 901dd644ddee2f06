/** Writes the whole data folder: every maker's work under the names that the game asks for. */

import { mkdirSync, renameSync, rmSync } from 'node:fs';
import path from 'node:path';
import { writeWhole } from '../../../app/lib/wholeFile';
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
import { monsters } from './monsters';
import { paintedFiles } from './painted';
import { writeWoodsFile } from './woods';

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

/** The folder before it stays until the new one is whole: somebody may be playing from it. */
export async function writeFolder(folder: string): Promise<readonly WrittenFile[]> {
  const fresh = `${folder}.new`;
  rmSync(fresh, { recursive: true, force: true });
  mkdirSync(fresh, { recursive: true });
  const written: WrittenFile[] = [];
  const write = (name: string, bytes: Uint8Array) => {
    writeWhole(path.join(fresh, name), bytes, '~tmp');
    written.push({ name, bytes: bytes.length });
  };

  const painting = paintedFiles(path.join(path.dirname(folder), 'painted'));

  // The workers paint while this thread builds.
  write(PALETTE_FILE, CORVPalette.write(art.palette));
  write(MODELS_FILE, Arch3dFile.write(architecture.buildModels()));
  write(BLOCKS_FILE, BlocksFile.write(architecture.buildTownBlocks(), architecture.buildDungeonBlocks()));
  const land = makeGeography(architecture.planPlace);
  write('WOODS.WLD', writeWoodsFile(land.heights, land.fineHeights));
  write(MAPS_FILE, MapsFile.write(land.planes, land.regions, land.places));
  write(MONSTERS_FILE, MonsterFile.write(monsters()));
  write(TEXTS_FILE, TextRsc.write(inscriptions()));
  for (const name of art.listFonts()) write(name, FntFile.write(art.drawFont(name)));
  write(SONGS_FILE, SongFile.write(sound.listSongs().map(sound.makeSong)));
  for (const [name, font] of Object.entries(FONTS)) write(name, FntFile.write(font));
  for (const [file, text] of Object.entries(books)) write(path.basename(file), Buffer.from(text));

  for (const [name, bytes] of await painting) write(name, bytes);
  rmSync(folder, { recursive: true, force: true });
  renameSync(fresh, folder);
  return written;
}

function inscriptions(): ReadonlyMap<number, string> {
  const names = Object.keys(INSCRIPTIONS) as Inscription[];
  return new Map(names.map((name) => [INSCRIPTIONS[name], INSCRIPTION_TEXTS[name]]));
}
