/** Heads of all races: faces with eyes, and separate hair, which helmets hide. */

import type { Gender, RaceKey } from '../../../src/core/codes/races';
import type { Vec3 } from '../../../src/core/units';
import type { Body } from '../art/figures/body';
import { headOf, PEOPLES } from '../art/figures/peoples';
import { cross, length, unit } from '../art/solids/frame';
import type { Part, Solid } from '../art/solids/solid';
import { SurfaceQuery } from '../art/solids/surfaceQuery';
import { drawn, gaze } from './faceMarks';
import { outerPart, seamsOf } from './seams';
import { restingBody } from './skeleton';
import { combineHulls, filterTriangles, type Hull } from './surfaces/hull';
import { meshParts } from './surfaces/meshParts';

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
  const eyes = features.flatMap(gaze);
  const whole = combineHulls([
    meshParts(skull, detail),
    pressed(facingOut(meshParts(features, detail), body.head.point(0, -0.02, -0.03)), skull, body),
  ]);
  return {
    head: combineHulls([
      people.head ? whole : outerPart(whole, seamsOf(body), 'head'),
      ...eyes.map((eye) => pressed(eye, skull, body)),
      ...lines.map((line) => drawn(line, body, skull)),
    ]),
    hair: crown.length > 0 ? meshParts(crown, { within: HAIR_WITHIN }) : null,
  };
}

/** Smallest cosine between a triangle's normal and the direction out of the head. */
const OUTWARDS = 0.15;

/**
 * Removes the backs of eyelids, brows and lips. They are never visible, but the renderer would draw outlines around
 * them.
 */
function facingOut(hull: Hull, middle: Vec3): Hull {
  const { points, triangles } = hull;
  return filterTriangles(hull, (triangle) => {
    const [a, b, c] = [0, 1, 2].map((side): Vec3 => {
      const at = triangles[triangle * 3 + side]! * 3;
      return [points[at]! - middle[0], points[at + 1]! - middle[1], points[at + 2]! - middle[2]];
    }) as [Vec3, Vec3, Vec3];
    const away = cross([b[0] - a[0], b[1] - a[1], b[2] - a[2]], [c[0] - a[0], c[1] - a[1], c[2] - a[2]]);
    const out = unit([a[0] + b[0] + c[0], a[1] + b[1] + c[1], a[2] + b[2] + c[2]]);
    return away[0] * out[0] + away[1] * out[1] + away[2] * out[2] > OUTWARDS * length(away);
  });
}

/** Largest distance of eyes, lids and brows from the face, in metres. */
const MAX_GAP = 0.006;
const SEARCH_DISTANCE = 0.03;

/**
 * The parts were made for sprites, where their depth hardly matters. In 3D, brows would float in front of the face.
 * Move them straight back, so that the front view stays the same.
 */
function pressed(hull: Hull, skull: readonly Part[], { head }: Body): Hull {
  const question = new SurfaceQuery(skull);
  const points = [...hull.points];
  for (let at = 0; at < points.length; at += 3) {
    const [x, y, z] = [points[at]!, points[at + 1]!, points[at + 2]!];
    let gap = 0;
    let free = question.distance(x, y, z);
    for (let step = 0; step < 12 && free > 2e-4 && gap < SEARCH_DISTANCE; step++) {
      gap += free;
      free = question.distance(x - head.z[0] * gap, y - head.z[1] * gap, z - head.z[2] * gap);
    }
    if (gap === 0 || gap >= SEARCH_DISTANCE) continue;
    const back = gap - MAX_GAP * (1 - Math.exp(-gap / MAX_GAP));
    for (let axis = 0; axis < 3; axis++) points[at + axis]! -= head.z[axis]! * back;
  }
  return { ...hull, points };
}

const isSolid = (part: Part): part is Solid => !('parts' in part);
