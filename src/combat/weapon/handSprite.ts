/** Placement of hand sprites in a view of any width. */

import { VIEW_BEYOND, WEAPON_VIEW_ARCHIVE } from '../../core/codes/textures';
import type { OverlayPicture } from '../../render/types';
import type { HandView } from './handSway';

export interface RigView extends HandView {
  /** Width of the view divided by its height. */
  readonly aspect: number;
}

export type HandSprite = { -readonly [field in keyof OverlayPicture]: OverlayPicture[field] };

/** Half the width of a hand sprite in view heights. */
export const HALF_WIDTH = 2 / 3;
const VIEW_HEIGHT = 1 + VIEW_BEYOND * 2;
/** Distance in view heights from the centre to a resting hand: the sprite is scaled around it. */
const HAND_ASIDE = 0.3;

export const newHandSprite = (): HandSprite => ({
  archive: WEAPON_VIEW_ARCHIVE,
  record: 0,
  frame: 0,
  x: 0,
  y: 0,
  height: VIEW_HEIGHT,
  mirrored: false,
});

/** Scales what the left hand holds without moving the hand. */
export function sizeLeftHand(hand: HandSprite, size: number, aspect: number): void {
  hand.height = VIEW_HEIGHT * size;
  hand.x += ((size - 1) * HAND_ASIDE) / aspect;
  hand.y -= VIEW_BEYOND * (size - 1);
}

export const smooth = (share: number): number => share * share * (3 - 2 * share);
