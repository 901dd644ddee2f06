/**
 * Pictures of the game's own where the player's folder has none: things in the hand, in the pack and on the body came
 * with this game, and folders of older ones lack them. The province that comes with the game has them all.
 */

import { CORVPalette, PALETTE_FILE } from '../../assets/classic/corvPalette';
import { texName } from '../../assets/classic/textureFile';
import type { Palette } from '../../assets/records';
import { RepaintedFile } from '../packs/repainted';
import { appRoot } from './appRoot';

export type ReadFile = (name: string) => Promise<Uint8Array>;

/** A file of the game's own; the error names it, and says how the answer was. */
export async function ownBytes(name: string): Promise<Uint8Array> {
  const response = await fetch(new URL(`own/${name}`, appRoot ?? globalThis.location.href));
  if (!response.ok) throw new Error(`${name}: ${response.status}`);
  return new Uint8Array(await response.arrayBuffer());
}

let ownPalette: Promise<Palette> | null = null;

/** A texture archive of the folder, or the game's own in its own colours; fails with the folder's fault when neither is there. */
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
