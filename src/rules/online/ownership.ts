/**
 * Keys for what a player owns: `caravan:owner:character`, `boat:owner:character:uid`,
 * `home:owner:character:map:building`.
 */

export interface Caravan {
  readonly owner: string;
  readonly character: string;
}

/**
 * The members have no common tag: tell them apart by `caravan`, `boatUid` or `mapId`.
 */
export type Ownership =
  | { readonly caravan: Caravan }
  | { readonly owner: string; readonly character: string; readonly boatUid: number }
  | {
      readonly owner: string;
      readonly character: string;
      readonly mapId: number;
      readonly buildingKey: number;
    };

/**
 * Names cannot contain a colon, so a key splits in one way only.
 */
const CARAVAN = /^caravan:([\w-]{1,40}):([\w-]{1,40})$/;
const BOAT = /^boat:([\w-]{1,40}):([\w-]{1,40}):(\d{1,16})$/;
const HOME = /^home:([\w-]{1,40}):([\w-]{1,40}):(\d{1,10}):(\d{1,10})$/;
/**
 * Highest map id and building key. Ten digits in the pattern can still exceed it, as 9999999999
 * does, so the size is checked after the match.
 */
const HIGHEST = 0xffffffff;

export function parseCaravanKey(key: unknown): Caravan | null {
  // A value that is no text, or does not match, leaves both names undefined.
  const [, owner, character] = (typeof key === 'string' && CARAVAN.exec(key)) || [];
  return owner !== undefined && character !== undefined ? { owner, character } : null;
}

/** The key of a character's boat. The character stands in for the owner, as its account is secret. */
export const boatKey = (character: string, uid: number): string => `boat:${character}:${character}:${uid}`;

export function parseOwnershipKey(key: unknown): Ownership | null {
  const caravan = parseCaravanKey(key);
  if (caravan) return { caravan };
  if (typeof key !== 'string') return null;
  const [, boatOwner, sailor, uid] = BOAT.exec(key) ?? [];
  // Sixteen digits can pass the safe range. Such a boat falls through to the home pattern, which
  // cannot match it, and ends as null.
  if (boatOwner !== undefined && sailor !== undefined && Number.isSafeInteger(Number(uid)))
    return { owner: boatOwner, character: sailor, boatUid: Number(uid) };
  const [, owner, character, map, building] = HOME.exec(key) ?? [];
  if (owner === undefined || character === undefined) return null;
  const [mapId, buildingKey] = [Number(map), Number(building)];
  // Map 0 is valid, building 0 is not.
  return mapId <= HIGHEST && buildingKey <= HIGHEST && buildingKey > 0
    ? { owner, character, mapId, buildingKey }
    : null;
}
