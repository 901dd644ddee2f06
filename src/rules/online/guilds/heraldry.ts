/**
 * Arms of a guild: a field that may be divided, a border, and one device. Rules for the colours keep them readable
 * from afar.
 */

import { recordOf, type UnknownRecord } from '../../../core/loose';

export const TINCTURES = ['crimson', 'azure', 'forest', 'violet', 'sable', 'gold', 'ivory', 'ash'] as const;
export type Tincture = (typeof TINCTURES)[number];
const LIGHT: readonly Tincture[] = ['gold', 'ivory', 'ash'];

export const DIVISIONS = ['plain', 'pale', 'fess', 'bend', 'quarters'] as const;
export const DEVICES = ['star', 'sword', 'tower', 'moon', 'sun', 'key', 'cup', 'tree'] as const;

export interface Arms {
  readonly field: Tincture;
  readonly division: (typeof DIVISIONS)[number];
  /** The second colour of a divided field. */
  readonly second: Tincture;
  readonly border: Tincture;
  readonly device: (typeof DEVICES)[number];
  /** The colour of the device. */
  readonly metal: Tincture;
}

export const FIRST_ARMS: Arms = {
  field: 'azure',
  division: 'plain',
  second: 'crimson',
  border: 'gold',
  device: 'star',
  metal: 'ivory',
};

const isLight = (tincture: Tincture): boolean => LIGHT.includes(tincture);

export function areValidArms({ field, division, second, border, metal }: Arms): boolean {
  const parts = [field, ...(division === 'plain' ? [] : [second]), metal];
  if (field === border || parts.includes('ash') || isLight(metal) === isLight(field)) return false;
  return division === 'plain' || (second !== field && second !== border);
}

/** Null if a part is unknown or the colours break the rules. */
export function readArms(raw: unknown): Arms | null {
  const given: UnknownRecord = recordOf(raw);
  const oneOf = <Name extends string>(names: readonly Name[], part: string): Name | undefined =>
    names.find((name) => name === given[part]);
  const [field, second, border, metal] = ['field', 'second', 'border', 'metal'].map((part) =>
    oneOf(TINCTURES, part),
  );
  const [division, device] = [oneOf(DIVISIONS, 'division'), oneOf(DEVICES, 'device')];
  if (!field || !second || !border || !metal || !division || !device) return null;
  const arms = { field, division, second, border, device, metal };
  return areValidArms(arms) ? arms : null;
}
