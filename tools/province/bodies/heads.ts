/** Heads of all peoples: faces with eyes that look, and hair apart from them, which helmets hide. */

import type { Gender, RaceKey } from '../../../src/core/codes/races';
import type { Vec3 } from '../../../src/core/units';
import { headOf, PEOPLES } from '../art/figures/peoples';
import { cross } from '../art/solids/frame';
import type { Part, Solid } from '../art/solids/solid';
import { drawn, gaze } from './faceMarks';
import { restingBody } from './skeleton';
import { type Hull, joined, kept } from './surfaces/hull';
import { modelled } from './surfaces/model';
import { outerPart, seamsOf } from './tailor';

const FACE_WITHIN = 0.0009;
const HAIR_WITHIN = 0.0018;

export interface HeadHulls {
  readonly head: Hull;
  readonly hair: Hull | null;
}

export function headHulls(race: RaceKey, gender: Gender, face: number): HeadHulls {
  const people = PEOPLES[race];
  const body = restingBody(gender);
  const { parts, crown, lines } = headOf(people, body, gender, face);
  const bald = parts.filter((part) => !crown.includes(part));
  const features = bald.filter(isSolid);
  const skull = bald.filter((part) => !isSolid(part));
  const detail = { within: FACE_WITHIN, among: bald };
  const whole = joined([
    modelled(skull, detail),
    facingOut(modelled(features, detail), body.head.point(0, -0.02, -0.03)),
  ]);
  return {
    head: joined([
      people.head ? whole : outerPart(whole, seamsOf(body), 'head'),
      ...features.flatMap(gaze),
      ...lines.map((line) => drawn(line, body, skull)),
    ]),
    hair: crown.length > 0 ? modelled(crown, { within: HAIR_WITHIN }) : null,
  };
}

/**
 * Without the backs of lids, brows and lips: nobody sees them, but a line that is drawn around a body would go around
 * each of them too.
 */
function facingOut(hull: Hull, middle: Vec3): Hull {
  const { points, triangles } = hull;
  return kept(hull, (triangle) => {
    const [a, b, c] = [0, 1, 2].map((side): Vec3 => {
      const at = triangles[triangle * 3 + side]! * 3;
      return [points[at]! - middle[0], points[at + 1]! - middle[1], points[at + 2]! - middle[2]];
    }) as [Vec3, Vec3, Vec3];
    const away = cross([b[0] - a[0], b[1] - a[1], b[2] - a[2]], [c[0] - a[0], c[1] - a[1], c[2] - a[2]]);
    return away.reduce((sum, part, axis) => sum + part * (a[axis]! + b[axis]! + c[axis]!), 0) > 0;
  });
}

const isSolid = (part: Part): part is Solid => !('parts' in part);
