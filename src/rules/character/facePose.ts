/** Which portrait a member of the player's party has. */

import type { Gender, RaceKey } from '../../core/codes/races';

/** Another player, or a resident who has joined. */
export interface PartyEntry {
  readonly kind: 'member' | 'resident';
  readonly id: string;
  readonly race: RaceKey;
  readonly gender: Gender;
  /** Index among the faces of that race and gender. */
  readonly face: number;
  /** Index among the faces of townspeople, with the colours of their clothes. */
  readonly residentFace?: number;
  readonly residentId?: string | number;
  readonly coat?: number;
  /** Texture archive of somebody without a portrait, whose figure is shown. */
  readonly figure?: number | undefined;
}

export interface FaceDescriptor {
  readonly race: RaceKey;
  readonly gender: Gender;
  readonly face: number;
  readonly kin?: true;
  readonly common?: number;
  readonly resident?: string;
  readonly coat?: number;
  readonly figure?: number;
}

export function faceDescriptor(
  entry: PartyEntry,
  { currentId }: { currentId: string | null },
): FaceDescriptor {
  const { kind, id, race, gender, face, residentFace, residentId, coat, figure } = entry;
  const isKin = kind === 'member' && currentId !== null && id !== currentId;
  const isCommon = kind === 'resident' && Number.isInteger(residentFace) && residentFace! >= 0;
  return {
    race,
    gender,
    face,
    ...(isKin ? { kin: true } : {}),
    ...(isCommon ? { common: residentFace! } : {}),
    ...(isCommon && residentId !== undefined ? { resident: String(residentId) } : {}),
    ...(isCommon && coat ? { coat } : {}),
    ...(figure === undefined ? {} : { figure }),
  };
}

/** Equal for everybody who looks the same. */
export function faceKeyOf({ race, gender, face, common, coat = 0, figure }: FaceDescriptor): string {
  if (figure !== undefined) return `figure:${figure}`;
  return common === undefined ? `${race}:${gender}:${face}` : `common:${common}:${coat}`;
}
