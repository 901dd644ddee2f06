/**
 * Exports and imports saves, for another computer or another copy of the game. The archive has the same folders as the
 * shell's save directory.
 */

import { SAVE_INFO_PREFIX, SAVE_PREFIX, SAVE_SHOT_PREFIX } from '../../core/shell';
import type { ZipFile } from '../data/zip';
import type { PageStorage } from '../pageStorage';
import { readSave, type SaveSlots } from './saveSlots';

const DATA = 'SaveData.txt';
const INFO = 'SaveInfo.txt';
const SHOT = 'Screenshot.jpg';
const JPEG = 'data:image/jpeg;base64,';

/** Saves with their summaries and screenshots: all, or only the one in a slot. */
export function exportSaves(storage: PageStorage, slots: SaveSlots, only?: number): readonly ZipFile[] {
  const encode = (text: string) => new TextEncoder().encode(text);
  const chosen = slots.list().filter(({ slot }) => only === undefined || slot === only);
  return chosen.flatMap(({ slot }) => {
    const folder = `SAVE${slot}`;
    const data = storage.getItem(SAVE_PREFIX + slot);
    const info = storage.getItem(SAVE_INFO_PREFIX + slot);
    const shot = storage.getItem(SAVE_SHOT_PREFIX + slot);
    return [
      ...(data === null ? [] : [{ name: `${folder}/${DATA}`, bytes: encode(data) }]),
      ...(info === null ? [] : [{ name: `${folder}/${INFO}`, bytes: encode(info) }]),
      ...(shot?.startsWith(JPEG)
        ? [{ name: `${folder}/${SHOT}`, bytes: Uint8Array.from(atob(shot.slice(JPEG.length)), codeOf) }]
        : []),
    ];
  });
}

const codeOf = (sign: string): number => sign.charCodeAt(0);

/** Matches the files of a save. */
export const SAVE_FILES = /(^|\/)SAVE\d+\/(SaveData\.txt|SaveInfo\.txt|Screenshot\.jpg)$/i;

export interface Moved {
  /** Number of imported saves. */
  readonly n: number;
  /** Number of saves that existed already. */
  readonly skipped: number;
  readonly failed: number;
}

/**
 * Imports saves, each completely or not at all. Each gets a free slot among the player's own saves, and is marked so that
 * no quick save or autosave replaces it. One that exists already is skipped.
 */
export function importSaves(files: readonly ZipFile[], storage: PageStorage, slots: SaveSlots): Moved {
  const decode = ({ bytes }: ZipFile) => new TextDecoder().decode(bytes);
  let [n, skipped, failed] = [0, 0, 0];
  // Read only once, as listing the slots reads every save from the disk.
  const known = new Set(slots.list().map(({ info }) => info?.stamp));
  let slot = 0;
  for (const file of files) {
    const isSave = /^(.*\/)?SAVE\d+\/SaveData\.txt$/i.test(file.name);
    if (!isSave) continue;
    try {
      const answer = readSave(decode(file));
      if (!answer.ok) throw new Error('no save');
      const { save } = answer;
      if (known.has(save.info.stamp)) {
        skipped++;
        continue;
      }
      slot = slots.freeSlot(slot + 1);
      slots.put(slot, { ...save, info: { ...save.info, kept: true } });
      known.add(save.info.stamp);
      n++;
      const beside = file.name.slice(0, -DATA.length);
      const shot = files.find(({ name }) => name.toLowerCase() === `${beside}${SHOT}`.toLowerCase());
      if (shot) storage.setItem(SAVE_SHOT_PREFIX + slot, JPEG + base64(shot.bytes));
    } catch (error) {
      failed++;
      console.warn(`[save] ${file.name} could not be taken in:`, error);
    }
  }
  return { n, skipped, failed };
}

function base64(bytes: Uint8Array): string {
  let text = '';
  // In parts, as the arguments of one call are limited.
  for (let at = 0; at < bytes.length; at += 8192)
    text += String.fromCharCode(...bytes.subarray(at, at + 8192));
  return btoa(text);
}
