/** Data that others need to draw a player and what they wear. */

import { PERSON_LOOKS, type PersonLook } from '../../core/codes/people';
import { intUpTo, isNumber, isRecord, plainText } from '../../core/loose';
import type { Entity } from '../entity';
import { ITEM_GROUPS, type ItemGroup } from '../items/item';
import type { Beast } from '../magic/lycanthropy';
import { type DollPiece, packLayers, readDoll, readLayers } from './wornLook';

export interface Glow {
  readonly colour: readonly [number, number, number];
  readonly strength: number;
}

export interface ItemLook {
  readonly templateIndex: number;
  readonly group: ItemGroup;
  readonly equipSlot: number;
  material?: number;
  dye?: number;
  variant?: number;
  glow?: Glow;
}

const SLOTS = 27;
/** Only these groups can have a glow. */
const GLOWING: readonly ItemGroup[] = ['Weapons', 'Armor', 'Artifacts', 'Jewellery', 'MagicItems'];
const isShare = (value: unknown): value is number => isNumber(value) && value >= 0 && value <= 1;

/** Returns a copy of a valid glow, or null. */
export function readGlow(glow: unknown, group: ItemGroup): Glow | null {
  if (!GLOWING.includes(group) || !isRecord(glow)) return null;
  const { colour, strength } = glow;
  if (!Array.isArray(colour) || colour.length !== 3 || !colour.every(isShare) || !isShare(strength))
    return null;
  const [red, green, blue] = colour as [number, number, number];
  return { colour: [red, green, blue], strength };
}

export function validateItemLook(value: unknown): ItemLook | null {
  if (!isRecord(value)) return null;
  const templateIndex = intUpTo(value['templateIndex'], 65_535);
  const equipSlot = intUpTo(value['equipSlot'], SLOTS - 1);
  const group = ITEM_GROUPS.find((name) => name === value['group']);
  if (templateIndex === null || equipSlot === null || !group) return null;
  const look: ItemLook = { templateIndex, group, equipSlot };
  for (const field of ['material', 'dye', 'variant'] as const) {
    const number = intUpTo(value[field], 4095);
    if (number !== null) look[field] = number;
  }
  const glow = readGlow(value['glow'], group);
  if (glow) look.glow = glow;
  return look;
}

/** A player's look, and the data for their profile. */
export interface PeerLook {
  readonly figure: PersonLook;
  /** The shape of a transformed player, which replaces the rest. */
  readonly beast: Beast | null;
  /** Has the skin of a vampire. */
  readonly isPale: boolean;
  readonly level: number;
  /** Names of race and class as in the tables. */
  readonly race: string;
  readonly career: string;
  readonly gender: Entity['gender'];
  /** Index among the faces of their race and sex. */
  readonly face: number;
  /** Worn and held items, from `packLayers`. */
  readonly worn: readonly number[];
  /** The same for the paperdoll, from `packDoll`. */
  readonly doll: readonly number[];
  /** Whether others in the region see them on the map. */
  readonly onMap: boolean;
}

export function readPeerLook(value: unknown): PeerLook | null {
  if (!isRecord(value)) return null;
  const figure = PERSON_LOOKS.find((name) => name === value['figure']);
  if (!figure) return null;
  return {
    figure,
    beast: (['werewolf', 'wereboar'] as const).find((beast) => beast === value['beast']) ?? null,
    isPale: value['isPale'] === true,
    level: intUpTo(value['level'], 999) ?? 1,
    race: plainText(value['race'], 40),
    career: plainText(value['career'], 60),
    gender: value['gender'] === 'female' ? 'female' : 'male',
    face: intUpTo(value['face'], 99) ?? 0,
    worn: packLayers(readLayers(value['worn'])),
    doll: readDoll(value['doll']).flatMap(({ record, frame, dye }: DollPiece) => [record, frame, dye]),
    onMap: value['onMap'] === true,
  };
}
