/** What the player's own sprite wears: their own things, or an outfit from the settings. */

import { FIGURE_SETS, type FigureSet, PLAYER_LAYERS, type PlayerLayer } from '../../core/codes/players';
import type { Gender } from '../../core/codes/races';
import type { Entity } from '../../rules/entity';
import { DYES, type DyeName } from '../../rules/items/dyes';
import type { PeerLook } from '../../rules/online/looks';
import { packLayers, wornLayers } from '../../rules/online/wornLook';
import { playerLook } from '../online/playerLook';

const OUTFITS: Readonly<Record<FigureSet, Readonly<Partial<Record<PlayerLayer, DyeName>>>>> = {
  lightFighter: { trousers: 'Brown', shirt: 'Red', boots: 'Leather', cuirass: 'Leather' },
  mediumFighter: { trousers: 'Brown', shirt: 'White', boots: 'Leather', cuirass: 'Chain', cloak: 'Green' },
  heavyFighter: {
    shirt: 'Grey',
    greaves: 'Steel',
    cuirass: 'Steel',
    plateBoots: 'Steel',
    gauntlets: 'Steel',
    pauldrons: 'Steel',
    helm: 'Steel',
    cloak: 'Blue',
  },
  mage: { robe: 'Blue', shoes: 'Brown', hood: 'Blue' },
  fighterMage: {
    greaves: 'Steel',
    tunic: 'Purple',
    plateBoots: 'Steel',
    gauntlets: 'Leather',
    pauldrons: 'Steel',
    cloak: 'Purple',
  },
  thief: { trousers: 'Brown', shirt: 'Green', boots: 'Leather', hood: 'Green' },
  fighterThief: { trousers: 'Green', shirt: 'White', boots: 'Leather', cuirass: 'Leather' },
  thiefMage: { trousers: 'Purple', tunic: 'Black', boots: 'Leather', hood: 'Black' },
};

/** Weapons and shields. */
const HELD = PLAYER_LAYERS.slice(PLAYER_LAYERS.indexOf('shield'));

/** The outfit that is like the player's class. */
const SET_OF_CLASS: Readonly<Partial<Record<PeerLook['figure'], FigureSet>>> = {
  mageMan: 'mage',
  mageWoman: 'mage',
  thiefMan: 'thief',
  thiefWoman: 'thief',
  priestMan: 'mage',
  priestWoman: 'mage',
  knightMan: 'heavyFighter',
  knightWoman: 'heavyFighter',
  bardMan: 'fighterThief',
  bardWoman: 'fighterThief',
};

export interface ChosenSet {
  readonly set: FigureSet;
  readonly gender: Gender;
}

/** Reads a setting such as `fighterMageFemale`; null for the player's own look. */
export function chosenSet(setting: string): ChosenSet | null {
  const set = FIGURE_SETS.find((name) => setting === `${name}Male` || setting === `${name}Female`);
  return set ? { set, gender: setting.endsWith('Female') ? 'female' : 'male' } : null;
}

/** The outfit of a rider, who is painted as a whole. */
export const riderSet = (player: Entity, setting: string): ChosenSet =>
  chosenSet(setting) ?? {
    set: SET_OF_CLASS[playerLook(player).figure] ?? 'lightFighter',
    gender: player.gender,
  };

/** The look on foot. Weapons and shields are always the player's own. */
export function lookOnFoot(player: Entity, setting: string): PeerLook {
  const look = playerLook(player);
  const chosen = chosenSet(setting);
  if (!chosen) return look;
  const outfit = OUTFITS[chosen.set];
  const held = wornLayers(player.equip.slots).filter(({ layer }) => HELD.includes(layer));
  const worn = PLAYER_LAYERS.flatMap((layer) => {
    const dye = outfit[layer];
    return dye ? [{ layer, dye: DYES[dye] }] : [];
  });
  return { ...look, gender: chosen.gender, worn: packLayers([...worn, ...held]) };
}
