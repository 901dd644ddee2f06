/** Heads: skull, face, hair and beard. These help to tell people apart at small sizes. */

import { RAMP, type Ramp } from '../palette';
import type { Mark } from '../solids/render';
import { ball, blend, limb, type Material, type Part, type Solid } from '../solids/solid';
import { type Body, headUnit } from './body';
import { type Beard, beard, type Hair, hair } from './hair';

/**
 * Builds a human head around the frame `body.head`, with all offsets multiplied by `headUnit` so
 * that it grows with the body and its head size. `head` first blends skull, jaw and neck, then
 * adds nose, brow ridge, ears, hair and beard as parts of their own. Eyes, lids and mouth are too
 * small for solids, so `features` returns them as flat marks on the same frame.
 */
export interface Face {
  readonly skin: Material;
  readonly hair?: Hair;
  /**
   * Without this material neither hair nor beard is made, even if a style is named, and the lids
   * are coloured from the skin.
   */
  readonly hairMaterial?: Material;
  readonly beard?: Beard;
  /**
   * Left out, the ears are round; only 'none' removes them.
   */
  readonly ears?: 'round' | 'pointed' | 'none';
  readonly nose?: number;
  readonly jaw?: number;
  readonly brow?: number;
  /** Colour of the eyes. Glowing eyes have no white. */
  readonly eyes?: { readonly ramp: Ramp; readonly tone: number; readonly glow?: boolean };
  readonly female?: boolean;
}

export function head(body: Body, face: Face): { parts: Part[]; marks: Mark[] } {
  const { skin } = face;
  const u = headUnit(body);
  const at = body.head;
  // A given jaw wins over the default for women. It scales the width alone: 0.85 makes the half
  // width 0.0425 units instead of 0.05.
  const jaw = face.jaw ?? (face.female ? 0.85 : 1);
  // The last solid is the neck. It starts in the neck's frame and ends in the head's, so it still
  // joins the two when the head is turned.
  const skull: Solid[] = [
    ball(at.move(0, 0.012 * u, -0.008 * u), [0.074 * u, 0.09 * u, 0.088 * u], skin),
    ball(at.move(0, -0.052 * u, 0.022 * u), [0.05 * u * jaw, 0.044 * u, 0.058 * u], skin),
    limb(body.neck.point(0, -0.04 * u, 0), at.point(0, -0.04 * u, -0.012 * u), 0.047 * u, 0.042 * u, skin),
  ];
  const parts: Part[] = [blend(0.03 * u, ...skull)];
  // Scales how far the tip sticks out and how thick it is, but not the root. At 1.5 the tip lies
  // at 0.082 + 0.024 = 0.106 units.
  const nose = (face.nose ?? 1) * u;
  parts.push(
    limb(
      at.point(0, 0.008 * u, 0.078 * u),
      at.point(0, -0.018 * u, 0.082 * u + nose * 0.016),
      0.009 * u,
      0.014 * nose,
      skin,
    ),
  );
  if (face.brow) {
    parts.push(
      limb(
        at.point(-0.04 * u, 0.03 * u, 0.07 * u),
        at.point(0.04 * u, 0.03 * u, 0.07 * u),
        0.012 * u * face.brow,
        0.012 * u * face.brow,
        skin,
      ),
    );
  }
  if (face.ears !== 'none') {
    for (const side of [1, -1]) {
      const root = at.point(side * 0.072 * u, -0.002 * u, -0.005 * u);
      parts.push(
        face.ears === 'pointed'
          ? limb(root, at.point(side * 0.105 * u, 0.06 * u, -0.035 * u), 0.017 * u, 0.005 * u, skin)
          : ball(at.move(side * 0.074 * u, -0.004 * u, -0.004 * u), [0.012 * u, 0.022 * u, 0.016 * u], skin),
      );
    }
  }
  if (face.hairMaterial) {
    parts.push(...hair(body, face.hair ?? 'short', face.hairMaterial));
    if (face.beard) parts.push(...beard(body, face.beard, face.hairMaterial));
  }
  return { parts, marks: features(body, face, u) };
}

function features(body: Body, face: Face, u: number): Mark[] {
  const at = body.head;
  const facing = at.z;
  const eyes = face.eyes ?? { ramp: RAMP.dark, tone: 3 };
  const marks: Mark[] = [];
  for (const side of [1, -1]) {
    const place = at.point(side * 0.031 * u, 0.008 * u, 0.084 * u);
    // Turned about 24 degrees outwards from straight ahead, one eye to each side.
    const look: Mark['facing'] = [
      facing[0] + at.x[0] * side * 0.45,
      facing[1] + at.x[1] * side * 0.45,
      facing[2] + at.x[2] * side * 0.45,
    ];
    if (eyes.glow)
      marks.push({ at: place, facing: look, ramp: eyes.ramp, tone: eyes.tone, width: 2, height: 1 });
    else {
      marks.push({
        at: at.point(side * 0.036 * u, 0.008 * u, 0.084 * u),
        facing: look,
        ramp: RAMP.cream,
        tone: 12,
        width: 2,
      });
      // The iris lies 0.009 units nearer the nose than the middle of the white.
      marks.push({
        at: at.point(side * 0.027 * u, 0.008 * u, 0.084 * u),
        facing: look,
        ramp: eyes.ramp,
        tone: eyes.tone,
      });
      // The lid is at least three tones darker than the hair and at most tone 4: hair of tone 12
      // gives 4, hair of tone 5 gives 2.
      const lid = face.hairMaterial ?? face.skin;
      marks.push({
        at: at.point(side * 0.033 * u, 0.03 * u, 0.084 * u),
        facing: look,
        ramp: lid.ramp,
        tone: Math.min(4, lid.tone - 3),
        width: 2,
      });
    }
  }
  marks.push({
    at: at.point(0, -0.046 * u, 0.08 * u),
    facing,
    // No colour that clothes are dyed with: townswomen had blue and green lips.
    ramp: face.female ? RAMP.skin : face.skin.ramp,
    tone: face.female ? 5.4 : face.skin.tone - 4.5,
    width: face.female ? 2 : 3,
  });
  return marks;
}
