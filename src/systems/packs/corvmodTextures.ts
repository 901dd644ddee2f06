/** Which pictures of the player's texture mods stand in for the game's: those of the mod that loads last. */

import type { BundledPicture } from '../../assets/bundles/unityBundle';
import { queryParam } from '../pageReport';
import { getPref, setPref } from '../settings/uiPrefs';
import { type Corvmod, storedCorvmods, titleOf } from './corvmodStore';
import { packChanged, replacedBy } from './packs';

export interface ModPicture {
  readonly mod: Corvmod;
  readonly picture: BundledPicture;
}

/** A page that was opened so shows the game as it is, whatever a mod does to it. */
export const areModsLeftOut = (): boolean => queryParam('nomods') !== null;

/**
 * A list of pictures stands in for a whole archive, or for one record: its name lacks what its layers count. A word may
 * follow the number of the archive.
 */
const LIST = /^(\d+)(?:-[a-z]+|_(\d+))?\[(\d+)\]$/i;

/** The key of the game's picture for which one of a bundle stands in. */
export function replacedByBundled(name: string): string | undefined {
  const [, archive, record, layer] = LIST.exec(name) ?? [];
  if (archive === undefined) return replacedBy('textures', `${name}.png`);
  return replacedBy('textures', `${archive}_${record ?? layer}-${record === undefined ? 0 : layer}.png`);
}

/** As the player wishes, but never before a mod that it is built on. */
export function inLoadOrder(mods: readonly Corvmod[], wished: readonly string[]): readonly Corvmod[] {
  const placeOf = ({ title }: Corvmod) => (wished.includes(title) ? wished.indexOf(title) : wished.length);
  const waiting = new Set([...mods].sort((a, b) => placeOf(a) - placeOf(b)));
  const ordered: Corvmod[] = [];
  const place = (mod: Corvmod) => {
    if (!waiting.delete(mod)) return;
    const { needs } = mod.contents;
    for (const other of [...waiting]) if (needs.includes(other.contents.name)) place(other);
    ordered.push(mod);
  };
  for (const mod of [...waiting]) place(mod);
  return ordered;
}

export const isOn = ({ title }: Corvmod): boolean => !getPref('corvmodsOff').includes(title);

/** All that are attached, the one whose pictures win last. */
export const corvmodsInOrder = async (): Promise<readonly Corvmod[]> =>
  inLoadOrder(await storedCorvmods(), getPref('corvmodOrder'));

/** By the keys of the game's pictures. */
export async function modPictures(): Promise<ReadonlyMap<string, ModPicture>> {
  const pictures = new Map<string, ModPicture>();
  const mods = (await corvmodsInOrder()).filter(isOn);
  if (mods.length === 0 || areModsLeftOut()) return pictures;
  for (const mod of mods) {
    for (const picture of mod.contents.pictures) {
      const key = picture.isKnown ? replacedByBundled(picture.name) : undefined;
      if (key !== undefined) pictures.set(key, { mod, picture });
    }
  }
  return pictures;
}

export function switchCorvmod({ title }: Corvmod, on: boolean): void {
  const others = getPref('corvmodsOff').filter((other) => other !== title);
  setPref('corvmodsOff', on ? others : [...others, title]);
  packChanged.emit('textures');
}

/** Lets it load one place later, or earlier. */
export async function moveCorvmod(mod: Corvmod, by: 1 | -1): Promise<void> {
  const titles = (await corvmodsInOrder()).map(({ title }) => title);
  const at = titles.indexOf(mod.title);
  const other = titles[at + by];
  if (at < 0 || other === undefined) return;
  titles[at + by] = mod.title;
  titles[at] = other;
  setPref('corvmodOrder', titles);
  packChanged.emit('textures');
}

/** Mods that have gone leave nothing behind: one that comes back is on, and loads last. */
export function forgetCorvmodOff(keys: readonly string[]): void {
  const gone = keys.map(titleOf);
  for (const pref of ['corvmodsOff', 'corvmodOrder'] as const) {
    setPref(
      pref,
      getPref(pref).filter((title) => !gone.includes(title)),
    );
  }
}
