/** Checks which textures of the game mods can replace, as data folders differ. */

import type { BundledPicture } from '../../assets/bundles/unityBundle';
import { TextureFile, texName } from '../../assets/classic/textureFile';
import { folderChanged, getBytes } from '../data/dataSource';
import { ownBytes } from '../data/fallbackArt';
import type { Corvmod } from './corvmodStore';
import { type ModPicture, modPictures, replacedByBundled } from './corvmodTextures';

/** Cached until the player chooses another folder, as a large mod would otherwise read all archives on each call. */
const counted = new Map<number, Promise<readonly number[]>>();
folderChanged.on(() => counted.clear());

/** Number of frames of each record of an archive; empty if the archive does not exist. */
function framesOf(archive: number): Promise<readonly number[]> {
  let frames = counted.get(archive);
  if (!frames) {
    frames = countFrames(archive);
    counted.set(archive, frames);
  }
  return frames;
}

async function countFrames(archive: number): Promise<readonly number[]> {
  const name = texName(archive);
  const bytes = await getBytes(name).catch(() => ownBytes(name).catch(() => null));
  if (!bytes) return [];
  try {
    const file = new TextureFile(archive, bytes, null);
    return Array.from({ length: file.recordCount }, (_, record) => file.getFrameCount(record));
  } catch (error) {
    console.warn(`[packs] ${name} cannot be counted:`, error);
    return [];
  }
}

/** The keys whose textures exist in the game. */
async function thoseThere(keys: readonly string[]): Promise<ReadonlySet<string>> {
  const places = keys.map((key) => key.split(/[_-]/).map(Number) as [number, number, number]);
  const wanted = [...new Set(places.map(([archive]) => archive))];
  const archives = new Map(
    await Promise.all(wanted.map(async (archive) => [archive, await framesOf(archive)] as const)),
  );
  return new Set(
    keys.filter((_, at) => {
      const [archive, record, frame] = places[at]!;
      return frame < (archives.get(archive)?.[record] ?? 0);
    }),
  );
}

/** Number of the game's textures that are replaced now. */
export const picturesInUse = async (): Promise<number> =>
  (await thoseThere([...(await modPictures()).keys()])).size;

export interface ModReach {
  /** Its textures that can replace one of the game's. */
  readonly fitting: readonly BundledPicture[];
  /** How many of those are used: not in an unknown format, and not replaced by a later mod. */
  readonly inUse: number;
  /** Names of textures that would fit, but have an unknown format. */
  readonly unknown: readonly string[];
}

export async function reachOf({ title, contents }: Corvmod): Promise<ModReach> {
  const named = contents.pictures.flatMap((picture) => {
    const key = replacedByBundled(picture.name);
    return key === undefined ? [] : [{ picture, key }];
  });
  const there = await thoseThere(named.map(({ key }) => key));
  const drawn = await modPictures();
  const isDrawn = (picture: ModPicture | undefined) => picture?.mod.title === title;
  const fitting = named.filter(({ key }) => there.has(key)).map(({ picture }) => picture);
  return {
    fitting: fitting.filter(({ isKnown }) => isKnown),
    inUse: [...there].filter((key) => isDrawn(drawn.get(key))).length,
    unknown: fitting.filter(({ isKnown }) => !isKnown).map(({ name }) => name),
  };
}
