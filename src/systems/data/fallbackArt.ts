/**
 * Textures that come with the game, as a fallback for folders of older games, which lack those of items and equipment.
 */

import { CORVPalette, PALETTE_FILE } from '../../assets/classic/corvPalette';
import { texName } from '../../assets/classic/textureFile';
import type { Palette } from '../../assets/records';
import {
  ITEM_ARCHIVE,
  ITEM_WORLD_ARCHIVE,
  paperWornArchive,
  WEAPON_VIEW_ARCHIVE,
} from '../../core/codes/textures';
import { ITEM_TEMPLATES } from '../../rules/items/templates';
import { RepaintedFile } from '../packs/repainted';
import { appRoot } from './appRoot';

export type ReadFile = (name: string) => Promise<Uint8Array>;

/** A file that comes with the game. The error contains its name and the HTTP status. */
export async function ownBytes(name: string): Promise<Uint8Array> {
  const response = await fetch(new URL(`own/${name}`, appRoot ?? globalThis.location.href));
  if (!response.ok) throw new Error(`${name}: ${response.status}`);
  return new Uint8Array(await response.arrayBuffer());
}

let ownPalette: Promise<Palette> | null = null;

/** Archives with a record for each kind of item. Folders of older games end before the newest kinds. */
const BY_ITEM: readonly number[] = [
  ITEM_ARCHIVE,
  ITEM_WORLD_ARCHIVE,
  WEAPON_VIEW_ARCHIVE,
  paperWornArchive('male'),
  paperWornArchive('female'),
];

/**
 * Reads a texture archive from the folder, or else the game's own with its own palette. Newer items than the folder has
 * also come from the game. If both are missing, rejects with the error of the folder.
 */
export async function readArchive(
  archive: number,
  palette: Palette,
  readFile: ReadFile,
  readOwn: ReadFile = ownBytes,
): Promise<RepaintedFile> {
  const name = texName(archive);
  const own = async () => {
    const bytes = await readOwn(name);
    ownPalette ??= readOwn(PALETTE_FILE).then((colours) => new CORVPalette(colours));
    return new RepaintedFile(archive, bytes, await ownPalette);
  };
  const file = await readFile(name)
    .then((bytes) => new RepaintedFile(archive, bytes, palette))
    .catch(async (error: unknown) => (await own().catch(() => null)) ?? Promise.reject(error));
  if (BY_ITEM.includes(archive) && file.recordCount < ITEM_TEMPLATES.length) {
    const newer = await own().catch(() => null);
    if (newer) file.completeWith(newer);
  }
  await file.reloadPacks();
  return file;
}
