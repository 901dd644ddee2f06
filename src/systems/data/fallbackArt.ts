/**
 * Textures that come with the game, as a fallback for folders of older games, which lack those of items and equipment.
 */

import { CORVPalette, PALETTE_FILE } from '../../assets/classic/corvPalette';
import { texName } from '../../assets/classic/textureFile';
import type { Palette } from '../../assets/records';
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

/**
 * Reads a texture archive from the folder, or else the game's own with its own palette. If both are missing, rejects
 * with the error of the folder.
 */
export async function readArchive(
  archive: number,
  palette: Palette,
  readFile: ReadFile,
  readOwn: ReadFile = ownBytes,
): Promise<RepaintedFile> {
  const name = texName(archive);
  const open = async (bytes: Uint8Array, colours: Palette) => {
    const file = new RepaintedFile(archive, bytes, colours);
    await file.reloadPacks();
    return file;
  };
  try {
    return await open(await readFile(name), palette);
  } catch (error) {
    const own = await readOwn(name).catch(() => null);
    if (!own) throw error;
    ownPalette ??= readOwn(PALETTE_FILE).then((bytes) => new CORVPalette(bytes));
    return open(own, await ownPalette);
  }
}
