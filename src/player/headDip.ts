/** Lowers the head under a beam if there is room to look through below it. */

import type { Vec3 } from '../core/units';
import type { ColliderQueries } from '../physics/collider';
import { STAND_HEIGHT } from './bodySizes';

/** The probe starts this far above the standing body. */
export const HEAD_DIP_RAY_LIFT = 0.02;
export const HEAD_DIP_REACH = 0.75;
/** How far the head is lowered, in metres. */
export const HEAD_DIP_DROP = 0.3;

interface DippingBody {
  readonly pos: Vec3;
  readonly eye: Vec3;
  readonly height: number;
  readonly standCapsule: number;
  readonly crouching: boolean;
  readonly collider: Partial<ColliderQueries>;
  standingHeightAdjustment: number;
}

/** Only under buildings and objects, not under the ground. */
export function dipsUnder(key: string | null): boolean {
  return key !== null;
}

/** Sets how much an obstacle ahead reduces the standing height. The direction has length 1. */
export function headDip(body: DippingBody, x: number, z: number): void {
  const { collider, pos, eye } = body;
  if (body.crouching || !collider.raycastHit) return;
  const ahead: Vec3 = [x, 0, z];
  const top = pos[1] + body.standCapsule + HEAD_DIP_RAY_LIFT;
  const head = collider.raycastHit([pos[0], top, pos[2]], ahead, HEAD_DIP_REACH);
  const dips =
    Number.isFinite(head.dist) &&
    dipsUnder(head.key) &&
    !Number.isFinite(collider.raycastHit(eye, ahead, HEAD_DIP_REACH).dist);
  body.standingHeightAdjustment = dips ? HEAD_DIP_DROP : 0;
}

/** Range in metres within which a giant bends for a low passage. */
const BEND_REACH = 0.9;

/** Lowers a tall body to normal height where a normal body could pass upright and a tall one could not. */
export function bendUnder(
  body: DippingBody,
  { x, z, crouch }: { readonly x: number; readonly z: number; readonly crouch: boolean },
): void {
  const length = Math.hypot(x, z);
  const { collider, pos, standCapsule } = body;
  if (crouch || length < 0.1 || !collider.raycastHit) return;
  const ahead: Vec3 = [x / length, 0, z / length];
  const isOpen = (height: number) =>
    !Number.isFinite(collider.raycastHit?.([pos[0], pos[1] + height, pos[2]], ahead, BEND_REACH).dist);
  const barred = !isOpen(standCapsule - 0.1) || !isOpen((standCapsule + STAND_HEIGHT) / 2);
  body.standingHeightAdjustment = barred && isOpen(STAND_HEIGHT - 0.1) ? standCapsule - STAND_HEIGHT : 0;
}
