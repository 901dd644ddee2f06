/** The player's files for packs, picked in a window or dropped onto the game. */

import { unpackFiles } from '../../systems/data/pickedFiles';
import { type AttachedMods, isCorvmod, storeCorvmodFiles } from '../../systems/packs/corvmods';
import { reachOf } from '../../systems/packs/gamePictures';
import { PACK_FILES, type Pack, storePack } from '../../systems/packs/packs';
import { isTarnwickFile, storeTarnwickFiles } from '../../systems/packs/tarnwickData';
import { hudText, messageBox } from '../notify';
import { t } from '../words';

/**
 * Anything can be thrown, so a value that is not an Error is turned into text as it is.
 */
const errorText = (error: unknown) => (error instanceof Error ? error.message : String(error));

/** Shows the result. Unreadable files change nothing. */
export async function addCorvmods(files: readonly File[]): Promise<void> {
  await messageBox(await rowsOf(await storeCorvmodFiles(files)));
}

/**
 * Gives one row for each attached mod, then two for each refused file: its name and the reason.
 * Mods are looked up one after another, so their rows keep the order of `mods`.
 */
async function rowsOf({ mods, refused }: AttachedMods): Promise<readonly string[]> {
  const rows: string[] = [];
  for (const mod of mods) {
    const { fitting } = await reachOf(mod);
    rows.push(t('menu.packs.modAttached', { mod: mod.title, n: fitting.length }));
  }
  for (const { file, error } of refused) {
    rows.push(t('menu.packs.unreadable', { file }), t('menu.packs.notWorking', { error }));
  }
  return rows;
}

export async function addToPack(pack: Pack, files: readonly File[]): Promise<void> {
  try {
    // A count of 0 is not an error: the player gets the message for this pack that nothing fitted.
    const taken = await storePack(pack, files);
    await messageBox(t(taken > 0 ? 'menu.packs.attached' : `menu.packs.${pack}.none`));
  } catch (error) {
    await messageBox(t('menu.packs.notWorking', { error: errorText(error) }));
  }
}

/** The archive of 3D bodies and its master file, which are needed together. */
export async function addTarnwickFiles(files: readonly File[]): Promise<void> {
  try {
    // An empty list means that nothing is missing; otherwise the message names the missing files.
    const missing = await storeTarnwickFiles(files);
    await messageBox(
      missing.length > 0 ? t('menu.tarn.missing', { files: missing }) : t('menu.packs.attached'),
    );
  } catch (error) {
    await messageBox(t('menu.packs.notWorking', { error: errorText(error) }));
  }
}

/** Sorts dropped files into packs by their names. */
export async function addDroppedFiles(dropped: readonly File[]): Promise<void> {
  hudText(t('menu.packs.reading'));
  try {
    // Sorting works on the unpacked files, not on those that were dropped.
    const files = await unpackFiles(dropped);
    const mods = files.filter(isCorvmod);
    // Each kind is finished, message included, before the next begins, so a mixed drop can show up
    // to three messages in turn.
    if (mods.length > 0) await addCorvmods(mods);
    const bodies = files.filter(isTarnwickFile);
    if (bodies.length > 0) await addTarnwickFiles(bodies);
    const others = files.filter((file) => !isCorvmod(file) && !isTarnwickFile(file));
    // Without this return, a drop of mods alone would end with the message that nothing was taken.
    if (others.length === 0) return;
    let taken = 0;
    // Every pack is offered all remaining files and the counts are added: 2, 0 and 1 give 3, so
    // one success message covers them. Only a sum of 0 reports that nothing fitted.
    for (const pack of Object.keys(PACK_FILES) as Pack[]) taken += await storePack(pack, others);
    await messageBox(t(taken > 0 ? 'menu.packs.attached' : 'menu.packs.dropped.none'));
  } catch (error) {
    await messageBox(t('menu.packs.notWorking', { error: errorText(error) }));
  }
}
