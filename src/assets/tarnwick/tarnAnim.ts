/** Reads records of the master file, and chooses the animation for a weapon. */

import type { PlayerLayer } from '../../core/codes/players';
import { ByteReader, DataFileError } from '../classic/bytes';
import { type MasterRecord, subRecords, textOf } from './masterFile';
import type { BodyRecord, Hue, ItemPart } from './tarnItemMap';

/** An item that is worn or held, or a body itself. */
export interface ItemRecord {
  readonly id: string;
  readonly model: string;
  readonly name: string;
  readonly enchanted: boolean;
  readonly parts: readonly ItemPart[];
}

/** Names of record kinds in messages. */
const LABELS: Readonly<Record<string, string>> = {
  ARMO: 'armour',
  CLOT: 'clothing',
  WEAP: 'weapon',
  RACE: 'people',
  FACE: 'face',
};

const modelPath = (text: string): string => text.replaceAll('\\', '/').toLowerCase();

/** Null for a record without an id or a model. */
export function readArmorRecord(bytes: Uint8Array, record: MasterRecord): ItemRecord | null {
  const label = LABELS[record.kind] ?? record.kind;
  const parts: ItemPart[] = [];
  let id = '';
  let model = '';
  let name = '';
  let enchanted = false;
  for (const field of subRecords(bytes, record)) {
    const last = parts.at(-1);
    if (field.tag === 'NAME') id = textOf(field).toLowerCase();
    else if (field.tag === 'MODL') model = modelPath(textOf(field));
    else if (field.tag === 'FNAM') name = textOf(field);
    else if (field.tag === 'ENAM') enchanted = true;
    else if (field.tag === 'BNAM' && last) last.male = textOf(field).toLowerCase();
    else if (field.tag === 'CNAM' && last) last.female = textOf(field).toLowerCase();
    else if (field.tag === 'INDX') {
      const { data } = field;
      if (data.length !== 1) throw new DataFileError(`${label} ${id}: INDX is ${data.length} bytes`);
      parts.push({ part: data[0]!, male: null, female: null });
    }
  }
  return id && model ? { id, model, name, enchanted, parts } : null;
}

/** A body part: its model, and the colours that replace those of the model. */
export function readBodyRecord(bytes: Uint8Array, record: MasterRecord): BodyRecord | null {
  let id = '';
  let model = '';
  const hues: Hue[] = [];
  for (const field of subRecords(bytes, record)) {
    if (field.tag === 'NAME') id = textOf(field).toLowerCase();
    else if (field.tag === 'MODL') model = modelPath(textOf(field));
    else if (field.tag === 'HUES') {
      const from = new ByteReader(field.data);
      while (from.remaining >= 4) {
        const hue = { from: from.u8(), to: from.u8(), lighter: from.i8() / 16 };
        const grain = from.u8();
        hues.push({ ...hue, grain: grain === 255 ? null : grain });
      }
    }
  }
  return id && model ? { id, model, hues } : null;
}

export interface SettingRecord {
  readonly name: string;
  readonly value: number | string | null;
}

export function readSettingRecord(bytes: Uint8Array, record: MasterRecord): SettingRecord {
  let name = '';
  let value: number | string | null = null;
  for (const field of subRecords(bytes, record)) {
    const { tag, data } = field;
    if (tag === 'NAME') name = textOf(field).toLowerCase();
    else if (tag === 'INTV' && data.length >= 4) value = new ByteReader(data).i32();
    else if (tag === 'FLTV' && data.length >= 4) value = new ByteReader(data).f32();
    else if (tag === 'STRV') value = textOf(field);
  }
  return { name, value };
}

interface Grip {
  /** Suffix of the names of its animations. */
  readonly suffix: string;
  readonly twoHanded?: boolean;
  /** Without animations of its own it can use those of a blade. */
  readonly likeBlade: boolean;
}

const GRIPS: Readonly<Partial<Record<PlayerLayer, Grip>>> = {
  dagger: { suffix: '1h', likeBlade: true },
  sword: { suffix: '1h', likeBlade: true },
  mace: { suffix: '1h', likeBlade: true },
  axe: { suffix: '1h', likeBlade: true },
  greatsword: { suffix: '2h', twoHanded: true, likeBlade: true },
  staff: { suffix: 'staff', twoHanded: true, likeBlade: true },
  bow: { suffix: 'bow', likeBlade: false },
};
const BLADES = { one: '1h', two: '2h' } as const;

export interface AnimGroup {
  readonly group: string | null;
  /** The kind of animation that was used instead, or null if it was made for this weapon. */
  readonly fallback: 'bare' | 'short' | null;
}

/** The attack animation for the weapon, or the closest one available. */
export function animGroupFor(
  base: string,
  weapon: PlayerLayer | null,
  has: (group: string) => boolean,
): AnimGroup {
  const grip = weapon && GRIPS[weapon];
  const own = base + (grip ? grip.suffix : '');
  if (has(own)) return { group: own, fallback: null };
  const blade = base + (grip?.twoHanded ? BLADES.two : BLADES.one);
  if (grip?.likeBlade && blade !== own && has(blade)) return { group: blade, fallback: 'short' };
  return has(base) ? { group: base, fallback: 'bare' } : { group: null, fallback: null };
}
