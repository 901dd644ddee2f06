/** The player's own recordings and images that replace those of the data folder. */

import { SONG_MOODS } from '../../core/codes/songs';
import { SOUND } from '../../core/codes/sounds';
import { readStepClip } from '../../core/codes/stepClips';
import { Emitter } from '../../core/emitter';
import { normalizeName } from '../data/looseArchive';
import { PACK_STORES, pageDatabase, restoreAsBlob } from '../data/pageDatabase';

/**
 * File names: songs by name (`nightfall.ogg`), sounds by number (`363.wav`) or footstep name
 * (`HQ_Gravel_Footstep_1.ogg`), textures by archive, record and frame (`16_3-0.png`).
 */
export type Pack = 'music' | 'sounds' | 'textures';

const RECORDINGS = ['.ogg', '.mp3', '.wav', '.flac', '.m4a', '.opus'] as const;
/** File endings of each pack. */
export const PACK_FILES: Readonly<Record<Pack, readonly string[]>> = {
  music: RECORDINGS,
  sounds: RECORDINGS,
  textures: ['.png'],
};

const SONGS: ReadonlySet<string> = new Set(Object.values(SONG_MOODS).flat());
const SOUNDS: ReadonlySet<number> = new Set(Object.values(SOUND));

/** Key of what a file replaces, or undefined. */
export function replacedBy(pack: Pack, file: string): string | undefined {
  const [, name = '', ending = ''] = /^(.*)(\.\w+)$/.exec(normalizeName(file).toLowerCase()) ?? [];
  if (!PACK_FILES[pack].includes(ending)) return undefined;
  if (pack === 'textures') {
    const picture = /^(\d{1,4})_(\d{1,4})-(\d{1,3})$/.exec(name);
    return picture ? textureKey(...(picture.slice(1).map(Number) as [number, number, number])) : undefined;
  }
  if (pack === 'music') return SONGS.has(name) ? name : undefined;
  if (/^\d+$/.test(name)) return SOUNDS.has(Number(name)) ? String(Number(name)) : undefined;
  // Several clips of a step take turns, so each keeps its own name.
  const clip = file.replace(/^.*[\\/]|\.\w+$/g, '');
  return readStepClip(clip) ? clip : undefined;
}

export const textureKey = (archive: number, record: number, frame: number): string =>
  `${archive}_${record}-${frame}`;

export const packChanged = new Emitter<[pack: Pack]>();

/** Stores the files that replace something, and keeps earlier ones. Returns their number. */
export async function storePack(pack: Pack, files: readonly File[]): Promise<number> {
  const found = files.flatMap((file) => {
    const name = replacedBy(pack, file.name);
    return name === undefined ? [] : [{ name, file }];
  });
  const transaction = (await pageDatabase()).transaction(PACK_STORES[pack], 'readwrite');
  await Promise.all([...found.map(({ name, file }) => transaction.store.put(file, name)), transaction.done]);
  if (found.length > 0) packChanged.emit(pack);
  return found.length;
}

/** Keys of everything that a pack replaces; empty if the page has no database. */
export async function packNames(pack: Pack): Promise<readonly string[]> {
  try {
    return (await (await pageDatabase()).getAllKeys(PACK_STORES[pack])).map(String);
  } catch {
    return [];
  }
}

export async function packFile(pack: Pack, name: string): Promise<Blob | null> {
  try {
    return await restoreAsBlob(PACK_STORES[pack], name);
  } catch {
    return null;
  }
}

export async function clearPack(pack: Pack): Promise<void> {
  await (await pageDatabase()).clear(PACK_STORES[pack]);
  packChanged.emit(pack);
}
