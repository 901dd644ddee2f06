/** Determines which textures of the player's mods replace the game's: those of the mod that loads last. */

import type { BundledPicture } from '../../assets/bundles/unityBundle';
import { queryParam } from '../pageReport';
import { getPref, setPref } from '../settings/uiPrefs';
import { type Corvmod, storedCorvmods, titleOf } from './corvmodStore';
import { packChanged, replacedBy } from './packs';

export interface ModPicture {
  readonly mod: Corvmod;
  readonly picture: BundledPicture;
}

/** With `?nomods` in the page's address, mods are ignored. */
export const areModsLeftOut = (): boolean => queryParam('nomods') !== null;

/**
 * Name of a layer of a texture array. An array replaces a whole archive, or one record: its layers are the missing
 * number. A word may follow the archive's number.
 */
const LIST = /^(\d+)(?:-[a-z]+|_(\d+))?\[(\d+)\]$/i;

/** Key of the game's texture that a bundle's texture replaces. */
export function replacedByBundled(name: string): string | undefined {
  const [, archive, record, layer] = LIST.exec(name) ?? [];
  if (archive === undefined) return replacedBy('textures', `${name}.png`);
  return replacedBy('textures', `${archive}_${record ?? layer}-${record === undefined ? 0 : layer}.png`);
}

/** The player's order, but each mod after those that it depends on. */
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

/** All mods in load order; the last one has priority. */
export const corvmodsInOrder = async (): Promise<readonly Corvmod[]> =>
  inLoadOrder(await storedCorvmods(), getPref('corvmodOrder'));

/** Replacement textures by the keys of the game's textures. */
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

/** Moves a mod one place later or earlier in the load order. */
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

/** Removes the settings of deleted mods. If one is added again, it is enabled and loads last. */
export function forgetCorvmodOff(keys: readonly string[]): void {
  const gone = keys.map(titleOf);
  for (const pref of ['corvmodsOff', 'corvmodOrder'] as const) {
    setPref(
      pref,
      getPref(pref).filter((title) => !gone.includes(title)),
    );
  }
}
