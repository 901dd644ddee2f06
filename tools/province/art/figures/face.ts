/** Heads: skull, features, hair and beard. Small things that tell people apart at a glance. */

import { RAMP, type Ramp } from '../palette';
import type { Mark } from '../solids/render';
import { ball, blend, limb, type Material, type Part, type Solid } from '../solids/solid';
import type { Body } from './body';

export type Hair = 'bald' | 'short' | 'long' | 'bun' | 'tail' | 'wild' | 'fringe' | 'tonsure';

export interface Face {
  readonly skin: Material;
  readonly hair?: Hair;
  readonly hairMaterial?: Material;
  readonly beard?: 'short' | 'full' | 'long' | 'moustache';
  readonly ears?: 'round' | 'pointed' | 'none';
  readonly nose?: number;
  readonly jaw?: number;
  readonly brow?: number;
  /** Colour of the eyes; what glows has no white around it. */
  readonly eyes?: { readonly ramp: Ramp; readonly tone: number; readonly glow?: boolean };
  readonly female?: boolean;
}

export function headUnit(body: Body): number {
  return body.scale * body.build.head;
}

export function head(body: Body, face: Face): { parts: Part[]; marks: Mark[] } {
  const { skin } = face;
  const u = headUnit(body);
  const at = body.head;
  const jaw = face.jaw ?? (face.female ? 0.85 : 1);
  const skull: Solid[] = [
    ball(at.move(0, 0.012 * u, -0.008 * u), [0.074 * u, 0.09 * u, 0.088 * u], skin),
    ball(at.move(0, -0.052 * u, 0.022 * u), [0.05 * u * jaw, 0.044 * u, 0.058 * u], skin),
    limb(body.neck.point(0, -0.04 * u, 0), at.point(0, -0.04 * u, -0.012 * u), 0.047 * u, 0.042 * u, skin),
  ];
  const parts: Part[] = [blend(0.03 * u, ...skull)];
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
  parts.push(...hair(body, face, u), ...beard(body, face, u));
  return { parts, marks: features(body, face, u) };
}

function features(body: Body, face: Face, u: number): Mark[] {
  const at = body.head;
  const facing = at.z;
  const eyes = face.eyes ?? { ramp: RAMP.dark, tone: 3 };
  const marks: Mark[] = [];
  for (const side of [1, -1]) {
    const place = at.point(side * 0.031 * u, 0.008 * u, 0.084 * u);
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
      marks.push({
        at: at.point(side * 0.027 * u, 0.008 * u, 0.084 * u),
        facing: look,
        ramp: eyes.ramp,
        tone: eyes.tone,
      });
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
    ramp: face.female ? RAMP.red : face.skin.ramp,
    tone: face.female ? 6 : face.skin.tone - 4.5,
    width: face.female ? 2 : 3,
  });
  return marks;
}

function hair(body: Body, face: Face, u: number): Part[] {
  const style = face.hair ?? 'short';
  const material = face.hairMaterial;
  if (style === 'bald' || !material) return [];
  const at = body.head;
  if (style === 'tonsure') {
    return [
      limb(
        at.point(-0.068 * u, 0.012 * u, -0.02 * u),
        at.point(0.068 * u, 0.012 * u, -0.02 * u),
        0.026 * u,
        0.026 * u,
        material,
        { flat: 2.6, front: at.z },
      ),
    ];
  }
  const cap = ball(at.move(0, 0.034 * u, -0.026 * u), [0.084 * u, 0.083 * u, 0.09 * u], material);
  const back = (length: number, width: number): Solid =>
    limb(
      at.point(0, 0, -0.05 * u),
      at.point(0, -length * u, -0.075 * u),
      width * u,
      width * 0.72 * u,
      material,
      { flat: 0.55, front: at.z },
    );
  const lock = (side: number, length: number): Solid =>
    limb(
      at.point(side * 0.074 * u, 0.03 * u, 0.012 * u),
      at.point(side * 0.078 * u, -length * u, 0.01 * u),
      0.026 * u,
      0.016 * u,
      material,
    );
  switch (style) {
    case 'short':
      return [
        blend(
          0.02 * u,
          cap,
          ball(at.move(0, -0.012 * u, -0.05 * u), [0.07 * u, 0.06 * u, 0.052 * u], material),
        ),
      ];
    case 'fringe':
      return [
        blend(
          0.02 * u,
          cap,
          back(0.06, 0.075),
          lock(1, 0.02),
          lock(-1, 0.02),
          ball(at.move(0, 0.064 * u, 0.05 * u), [0.062 * u, 0.024 * u, 0.034 * u], material),
        ),
      ];
    case 'long':
      return [blend(0.025 * u, cap, back(0.17, 0.082), lock(1, 0.1), lock(-1, 0.1))];
    case 'bun':
      return [blend(0.015 * u, cap, ball(at.move(0, 0.075 * u, -0.085 * u), 0.042 * u, material))];
    case 'tail':
      return [
        blend(
          0.02 * u,
          cap,
          limb(
            at.point(0, 0.045 * u, -0.1 * u),
            at.point(0, -0.14 * u, -0.125 * u),
            0.032 * u,
            0.014 * u,
            material,
            { swell: 0.012 * u },
          ),
        ),
      ];
    case 'wild':
      return [
        blend(
          0.03 * u,
          cap,
          back(0.13, 0.095),
          lock(1, 0.07),
          lock(-1, 0.07),
          ...[-0.07, -0.02, 0.04, 0.08].map((x, n) =>
            ball(at.move(x * u, (0.075 + (n & 1) * 0.022) * u, -0.04 * u), 0.04 * u, material),
          ),
        ),
      ];
  }
}

function beard(body: Body, face: Face, u: number): Part[] {
  const material = face.hairMaterial;
  if (!face.beard || !material) return [];
  const at = body.head;
  const lip = limb(
    at.point(-0.026 * u, -0.034 * u, 0.078 * u),
    at.point(0.026 * u, -0.034 * u, 0.078 * u),
    0.011 * u,
    0.011 * u,
    material,
  );
  if (face.beard === 'moustache') return [lip];
  const chin = ball(at.move(0, -0.07 * u, 0.042 * u), [0.05 * u, 0.036 * u, 0.044 * u], material);
  if (face.beard === 'short') return [blend(0.01 * u, chin)];
  const length = face.beard === 'long' ? 0.2 : 0.11;
  return [
    blend(
      0.015 * u,
      chin,
      lip,
      limb(
        at.point(0, -0.07 * u, 0.05 * u),
        at.point(0, -length * u, 0.07 * u),
        0.046 * u,
        0.014 * u,
        material,
        { flat: 0.6, front: at.z },
      ),
    ),
  ];
}
