/** The look of a player's 3D body: race, face and gear, with weapons in hand, sheathed or hidden. */

import type { BodyLook } from '../../assets/tarnwick/body';
import { heldLike, type PlayerLayer } from '../../core/codes/players';
import { RACE_KEYS } from '../../core/codes/races';
import type { Entity } from '../entity';
import { dyeOf } from '../items/dyes';
import type { ItemRecord } from '../items/item';
import { liveVampirism } from '../magic/vampirism';
import type { PeerLook } from './looks';
import { layerOf, readLayers, type WornLayer, wornLayers } from './wornLook';

/** In hand, at the hip and on the back, or not shown. */
export type ArmsKept = 'drawn' | 'sheathed' | 'hidden';

/** If a player wears several weapons, the first in this list counts as the one they fight with. */
export const WEAPON_LAYERS: readonly PlayerLayer[] = [
  'greatsword',
  'staff',
  'sword',
  'axe',
  'mace',
  'dagger',
  'bow',
];

const isWeapon = (layer: PlayerLayer | null): boolean =>
  layer !== null && WEAPON_LAYERS.includes(heldLike(layer));

function lookOf(
  { race, gender, face = 0, isPale }: Pick<Entity, 'race' | 'gender' | 'face'> & { readonly isPale: boolean },
  worn: readonly WornLayer[],
  arms: ArmsKept,
): BodyLook {
  const seen = arms === 'hidden' ? worn.filter(({ layer }) => !isWeapon(layer)) : worn;
  return {
    race: RACE_KEYS.find((known) => known === race.toLowerCase()) ?? RACE_KEYS[0],
    gender,
    face,
    isPale,
    worn: seen.map(({ layer, dye }) => ({ layer, dye: dyeOf(dye) })),
    sheathed: arms === 'sheathed',
  };
}

/** With a weapon in each hand, only `inUse` is shown if given. */
export function playerBuildOpts(player: Entity, arms: ArmsKept, inUse: ItemRecord | null = null): BodyLook {
  const isOther = (item: ItemRecord | null) => inUse !== null && item !== inUse && isWeapon(layerOf(item));
  const worn = player.equip.slots.filter((item) => !isOther(item));
  return lookOf({ ...player, isPale: liveVampirism(player) !== null }, wornLayers(worn), arms);
}

export const peerBuildOpts = (look: PeerLook, arms: ArmsKept): BodyLook =>
  lookOf(look, readLayers(look.worn), arms);

/** The kind of weapon that a player seems to fight with. */
export function peerWeaponOf({ worn }: Pick<PeerLook, 'worn'>): PlayerLayer | null {
  const layers = readLayers(worn).map(({ layer }) => heldLike(layer));
  return WEAPON_LAYERS.find((weapon) => layers.includes(weapon)) ?? null;
}
