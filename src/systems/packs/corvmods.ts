/** Adds and removes texture mods (`.corvmod` files). */

import { pickFiles } from '../data/pickedFiles';
import { setPref } from '../settings/uiPrefs';
import { type Corvmod, corvmodKeys, deleteCorvmodKeys, keysOf, storeCorvmod } from './corvmodStore';
import { corvmodsInOrder, forgetCorvmodOff } from './corvmodTextures';
import { packChanged } from './packs';

const ENDING = /\.corvmod$/i;

export const pickCorvmodFiles = (): Promise<readonly File[] | null> => pickFiles(['.corvmod']);

export const isCorvmod = ({ name }: File): boolean => ENDING.test(name);

export interface AttachedMods {
  readonly mods: readonly Corvmod[];
  /** Files that could not be used, and why. */
  readonly refused: readonly { readonly file: string; readonly error: string }[];
}

/** Stores all readable files. A file replaces a mod with the same name. */
export async function storeCorvmodFiles(files: readonly File[]): Promise<AttachedMods> {
  const order = (await corvmodsInOrder()).map(({ title }) => title);
  const mods: Corvmod[] = [];
  const refused: { file: string; error: string }[] = [];
  // One after the other, as each may fill the disk.
  for (const file of files) {
    try {
      mods.push(await storeCorvmod(file.name.replace(ENDING, ''), file));
    } catch (error) {
      refused.push({ file: file.name, error: error instanceof Error ? error.message : String(error) });
    }
  }
  if (mods.length > 0) {
    setPref('corvmodOrder', [...new Set([...order, ...mods.map(({ title }) => title)])]);
    packChanged.emit('textures');
  }
  return { mods, refused };
}

export async function removeStoredCorvmod({ title }: Corvmod): Promise<void> {
  await removeKeys(keysOf(title));
}

/** Returns the number of removed entries. */
export async function clearStoredCorvmods(): Promise<number> {
  const keys = await corvmodKeys();
  await removeKeys(keys);
  return keys.length;
}

async function removeKeys(keys: readonly string[]): Promise<void> {
  await deleteCorvmodKeys(keys);
  forgetCorvmodOff(keys);
  packChanged.emit('textures');
}
