/** What there is in the game for a texture mod to stand in for: folders differ, and so does what mods were made for. */

import type { BundledPicture } from '../../assets/bundles/unityBundle';
import { TextureFile, texName } from '../../assets/classic/textureFile';
import { numberOf } from '../../core/loose';
import { getBytes, loadDerivedJson, storeDerivedJson } from '../data/dataSource';
import { ownBytes } from '../data/fallbackArt';
import type { Corvmod } from './corvmodStore';
import { type ModPicture, modPictures, replacedByBundled } from './corvmodTextures';

/** How many frames each record of an archive has; none when there is no such archive. */
async function framesOf(archive: number): Promise<readonly number[]> {
  const name = texName(archive);
  const key = `frames ${name}`;
  // A mod for the whole game would have all of its pictures read each time that somebody looks.
  const known = await loadDerivedJson(key).catch(() => null);
  if (Array.isArray(known)) return known.map((count) => numberOf(count));
  const bytes = await getBytes(name).catch(() => ownBytes(name).catch(() => null));
  if (!bytes) return [];
  try {
    const file = new TextureFile(archive, bytes, null);
    const frames = Array.from({ length: file.recordCount }, (_, record) => file.getFrameCount(record));
    await storeDerivedJson(key, frames).catch(() => {});
    return frames;
  } catch (error) {
    console.warn(`[packs] ${name} cannot be counted:`, error);
    return [];
  }
}

/** Of keys those whose pictures are there. */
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

/** Pictures of the game in whose place those of mods are drawn now. */
export const picturesInUse = async (): Promise<number> =>
  (await thoseThere([...(await modPictures()).keys()])).size;

export interface ModReach {
  /** Its pictures that can stand in for one of the game's. */
  readonly fitting: readonly BundledPicture[];
  /** Of those, how many are drawn: not in a form that cannot be read, and of no mod that loads later. */
  readonly inUse: number;
  /** Names of those that would fit, were they in a form that can be read. */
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
