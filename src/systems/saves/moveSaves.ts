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

/** Every save with its summary and its screenshot. */
export function exportSaves(storage: PageStorage, slots: SaveSlots): readonly ZipFile[] {
  const encode = (text: string) => new TextEncoder().encode(text);
  return slots.list().flatMap(({ slot }) => {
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
 * Imports saves, each completely or not at all. Existing saves are never replaced: an identical one is skipped, and a
 * save whose slot is taken gets a free one.
 */
export function importSaves(files: readonly ZipFile[], storage: PageStorage, slots: SaveSlots): Moved {
  const decode = ({ bytes }: ZipFile) => new TextDecoder().decode(bytes);
  let [n, skipped, failed] = [0, 0, 0];
  for (const file of files) {
    const place = /^(.*\/)?SAVE(0|[1-9]\d{0,8})\/SaveData\.txt$/i.exec(file.name);
    if (!place) continue;
    const text = decode(file);
    const here = slots.list().map(({ slot }) => storage.getItem(SAVE_PREFIX + slot));
    if (here.includes(text)) {
      skipped++;
      continue;
    }
    try {
      if (!readSave(text).ok) throw new Error('no save');
      const wished = Number(place[2]);
      const slot = storage.getItem(SAVE_PREFIX + wished) === null ? wished : slots.freeSlot();
      storage.setItem(SAVE_PREFIX + slot, text);
      n++;
      const beside = file.name.slice(0, -DATA.length);
      const shot = files.find(({ name }) => name.toLowerCase() === `${beside}${SHOT}`.toLowerCase());
      if (shot) storage.setItem(SAVE_SHOT_PREFIX + slot, JPEG + base64(shot.bytes));
    } catch (error) {
      failed++;
      console.warn(`[save] ${file.name} could not be taken in:`, error);
    }
  }
  // Creates the missing summaries.
  slots.list();
  return { n, skipped, failed };
}

function base64(bytes: Uint8Array): string {
  let text = '';
  // In parts, as the arguments of one call are limited.
  for (let at = 0; at < bytes.length; at += 8192)
    text += String.fromCharCode(...bytes.subarray(at, at + 8192));
  return btoa(text);
}
