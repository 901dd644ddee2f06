/** Icons of pad buttons. */

import type { ComponentChildren } from 'preact';
import type { KeyCode } from '../../systems/input/actions';
import { isPadShaped } from '../../systems/input/controlsConfig';

export type FaceButton = 'cross' | 'circle' | 'square' | 'triangle';

const COLOURS: Readonly<Record<FaceButton, string>> = {
  cross: '#8fb4f0',
  circle: '#f08a7c',
  square: '#e59ad0',
  triangle: '#8fd8a4',
};
const STICK = '#f3e6c8';

/** `reach` is the distance from the middle to the edge: icons are small, so nothing around the drawing is shown. */
function Glyph(props: {
  readonly children: ComponentChildren;
  readonly colour: string;
  readonly reach: number;
}) {
  const { children, colour, reach } = props;
  // The view is a square around (16, 15.5), close to the middle of the drawings. A reach of 10
  // gives "6 5.5 20 20", so a shape must fit in there together with its line width.
  const box = [16 - reach, 15.5 - reach, reach * 2, reach * 2].join(' ');
  return (
    <svg viewBox={box} fill="none" stroke={colour} aria-hidden="true">
      {children}
    </svg>
  );
}

/**
 * The shapes set no colour or line width. They inherit the stroke from `Glyph` and the width from
 * the group in `faceButtonGlyph`.
 */
const SHAPES: Readonly<Record<FaceButton, () => ComponentChildren>> = {
  cross: () => <path d="M11 10.6 21 20.6M21 10.6 11 20.6" />,
  circle: () => <circle cx="16" cy="15.6" r="5.4" />,
  square: () => <rect x="11" y="10.6" width="10" height="10" rx="0.6" />,
  triangle: () => <path d="M16 9.8 21.8 20 10.2 20Z" />,
};

export function faceButtonGlyph(button: FaceButton) {
  return (
    <Glyph colour={COLOURS[button]} reach={10}>
      <g stroke-width="2.2" stroke-linecap="round" stroke-linejoin="round">
        {SHAPES[button]()}
      </g>
    </Glyph>
  );
}

/**
 * The arrows reach from 3.6 to 27.2 down and from 4.2 to 27.8 across, so they fit only the wider
 * view of a stick that is not pressed: 3.5 to 27.5 and 4 to 28.
 */
const ARROWS = [
  'M16 3.6 18 6 14 6Z',
  'M16 27.2 18 24.8 14 24.8Z',
  'M4.2 15.4 6.6 13.4 6.6 17.4Z',
  'M27.8 15.4 25.4 13.4 25.4 17.4Z',
];

/**
 * A pressed stick has a filled disc and no arrows, so its view can close in to 9.4: the ring ends
 * 9.1 from its centre, half its line included.
 */
export function stickGlyph(label: string, pressed = false) {
  return (
    <Glyph colour={STICK} reach={pressed ? 9.4 : 12}>
      <circle cx="16" cy="15.4" r="8.4" stroke-width="1.4" />
      {pressed ? (
        <circle cx="16" cy="15.4" r="7.2" fill={STICK} stroke="none" opacity="0.35" />
      ) : (
        <path d={ARROWS.join('')} fill={STICK} stroke="none" opacity="0.8" />
      )}
      <text
        x="16"
        y="15.6"
        font-size={label.length > 1 ? 7 : 8}
        text-anchor="middle"
        dominant-baseline="central"
        fill={STICK}
        stroke="none"
      >
        {label}
      </text>
    </Glyph>
  );
}

/** A pad button's icon; undefined if a text names it. */
export function padGlyph(code: KeyCode) {
  const faces: Readonly<Record<KeyCode, FaceButton>> = {
    Pad0: 'cross',
    Pad1: 'circle',
    Pad2: 'square',
    Pad3: 'triangle',
  };
  // If `isPadShaped` returns false, Pad0 to Pad3 give undefined too, and a text names them. The
  // stick icons below do not depend on it.
  const face = isPadShaped() ? faces[code] : undefined;
  if (face) return faceButtonGlyph(face);
  // In the standard gamepad mapping these are presses of the left and right stick.
  if (code === 'Pad10' || code === 'Pad11') return stickGlyph(code === 'Pad10' ? 'L' : 'R', true);
  return undefined;
}
