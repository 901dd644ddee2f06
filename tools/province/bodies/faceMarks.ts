/** Flat details on a head: eyes, and lines on a face. */

import type { Vec3 } from '../../../src/core/units';
import { type Body, headUnit } from '../art/figures/body';
import type { FaceLine } from '../art/figures/visage';
import { KIND, type Part, type Solid } from '../art/solids/solid';
import { SurfaceQuery } from '../art/solids/surfaceQuery';
import { addCorner, addTriangle, emptyHull, type Hull } from './surfaces/hull';

/**
 * Distance of a line from the face in metres, because the simplified mesh may be slightly in front of the exact
 * surface.
 */
const DRAWN = 0.0016;
/** Vertices along each side of a line. */
const ALONG = 9;

/** A strip that follows the surface of the face. */
export function drawn(line: FaceLine, body: Body, skull: readonly Part[]): Hull {
  const { runs, at, leans, half, from, to, ramp, tone } = line;
  const question = new SurfaceQuery(skull);
  const u = headUnit(body);
  const hull = emptyHull();
  const patch = { piece: '', material: { ramp, tone, shading: 0.7 } };
  const put = (along: number, aside: number): number => {
    const [x, y] = runs === 'up' ? [aside, along] : [along, aside];
    let ahead = 0.14;
    for (let step = 0; step < 24; step++) {
      const free = question.distance(...body.head.point(x * u, y * u, ahead * u));
      if (free < 2e-4 || ahead < 0) break;
      ahead -= free / u;
    }
    const [point, facing] = question.onSurface(body.head.point(x * u, y * u, ahead * u));
    return addCorner(
      hull,
      [point[0] + facing[0] * DRAWN, point[1] + facing[1] * DRAWN, point[2] + facing[2] * DRAWN],
      facing,
    );
  };
  // Lines end at the edge of the head.
  const widest = runs === 'up' ? 1 : 0.066;
  const [start, end] = [Math.max(from, -widest), Math.min(to, widest)];
  const rows = Array.from({ length: ALONG }, (_, row) => {
    const along = start + ((end - start) * row) / (ALONG - 1);
    const middle = at + along * leans;
    return [put(along, middle - half), put(along, middle + half)] as const;
  });
  for (const [row, [a, b]] of rows.slice(1).entries()) {
    const [c, d] = rows[row]!;
    addTriangle(hull, a, b, c, patch);
    addTriangle(hull, b, c, d, patch);
  }
  return hull;
}

/** Distance of the eye's details from its surface, in metres. */
const RAISED = 0.0012;
const RAYS = 10;
const STEPS = 24;

/** The coloured rings of an eye, from its centre outwards. */
export function gaze({ kind, sizes, material, frame }: Solid): Hull[] {
  const { paint } = material;
  if (kind !== KIND.ball || !paint || (material.shading ?? 1) > 0.5) return [];
  const [rx, ry, rz] = sizes as [number, number, number];
  const hull = emptyHull();
  const spot = (ray: number, share: number): Vec3 => {
    const angle = (ray / RAYS) * Math.PI * 2;
    const [x, y] = [Math.cos(angle) * share * rx, Math.sin(angle) * share * ry];
    return [x, y, rz * Math.sqrt(Math.max(0, 1 - share * share))];
  };
  const put = (at: Vec3): number => addCorner(hull, frame.point(at[0], at[1], at[2] + RAISED), frame.z);
  const middle = spot(0, 0);
  let inner = Array.from({ length: RAYS }, () => 0);
  let ring = [put(middle)];
  let colour = paint(...middle);
  while (colour) {
    const shown = colour;
    const outer = inner.map((from, ray) => {
      let step = Math.round(from * STEPS);
      while (step < STEPS * 0.9) {
        const seen = paint(...spot(ray, (step + 1) / STEPS));
        if (seen?.ramp !== shown.ramp || seen.tone !== shown.tone) break;
        step++;
      }
      return (step + 0.5) / STEPS;
    });
    const next = outer.map((share, ray) => put(spot(ray, share)));
    const patch = { piece: '', material: { ...material, ...shown } };
    for (let ray = 0; ray < RAYS; ray++) {
      const after = (ray + 1) % RAYS;
      const [a, b] = [ring[ray % ring.length]!, ring[after % ring.length]!];
      if (a !== b) addTriangle(hull, a, b, next[ray]!, patch);
      addTriangle(hull, b, next[after]!, next[ray]!, patch);
    }
    const beyond = paint(...spot(0, Math.min(0.95, outer[0]! + 1 / STEPS)));
    inner = outer;
    ring = next;
    colour = beyond?.ramp === shown.ramp && beyond.tone === shown.tone ? undefined : beyond;
  }
  return [hull];
}
