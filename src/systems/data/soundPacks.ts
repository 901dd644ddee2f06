/** Recordings of the player's own that stand in for the data folder's songs and sounds. */

import { SONG_MOODS } from '../../core/codes/songs';
import { SOUND } from '../../core/codes/sounds';
import { soundOfStepClip } from '../../core/codes/stepClips';
import { Emitter } from '../../core/emitter';
import { normalizeName } from './looseArchive';
import { PACK_STORES, pageDatabase } from './pageDatabase';

/** Songs are files by the song's name (`nightfall.ogg`), sounds by the sound's number (`363.wav`) or by what one steps on (`HQ_Gravel_Footstep_1.ogg`). */
export type SoundPack = 'music' | 'sounds';

export const RECORDINGS = ['.ogg', '.mp3', '.wav', '.flac', '.m4a', '.opus'] as const;

const SONGS: ReadonlySet<string> = new Set(Object.values(SONG_MOODS).flat());
const SOUNDS: ReadonlySet<number> = new Set(Object.values(SOUND));

/** Which song or sound a file stands in for, or nothing. */
export function replacedBy(pack: SoundPack, file: string): string | undefined {
  const [, name = '', ending = ''] = /^(.*)(\.\w+)$/.exec(normalizeName(file).toLowerCase()) ?? [];
  if (!(RECORDINGS as readonly string[]).includes(ending)) return undefined;
  if (pack === 'music') return SONGS.has(name) ? name : undefined;
  if (/^\d+$/.test(name)) return SOUNDS.has(Number(name)) ? String(Number(name)) : undefined;
  return soundOfStepClip(file.replace(/^.*[\\/]|\.\w+$/g, ''))?.toString();
}

export const packChanged = new Emitter<[pack: SoundPack]>();

/** Keeps what of the files stands in for something, beside what is kept already; answers how many did. */
export async function storeRecordings(pack: SoundPack, files: readonly File[]): Promise<number> {
  const found = files.flatMap((file) => {
    const name = replacedBy(pack, file.name);
    return name === undefined ? [] : [{ name, file }];
  });
  const transaction = (await pageDatabase()).transaction(PACK_STORES[pack], 'readwrite');
  await Promise.all([...found.map(({ name, file }) => transaction.store.put(file, name)), transaction.done]);
  if (found.length > 0) packChanged.emit(pack);
  return found.length;
}

/** Names of all songs or numbers of all sounds that have a recording; none where the page has no database. */
export async function recordingNames(pack: SoundPack): Promise<readonly string[]> {
  try {
    return (await (await pageDatabase()).getAllKeys(PACK_STORES[pack])).map(String);
  } catch {
    return [];
  }
}

export async function recording(pack: SoundPack, name: string): Promise<Blob | null> {
  try {
    const found: unknown = await (await pageDatabase()).get(PACK_STORES[pack], name);
    return found instanceof Blob ? found : null;
  } catch {
    return null;
  }
}

export async function clearRecordings(pack: SoundPack): Promise<void> {
  await (await pageDatabase()).clear(PACK_STORES[pack]);
  packChanged.emit(pack);
}
