/** Heads of all peoples: faces with eyes that look, and hair apart from them, which helmets hide. */

import type { Gender, RaceKey } from '../../../src/core/codes/races';
import type { Vec3 } from '../../../src/core/units';
import { headOf, PEOPLES } from '../art/figures/peoples';
import { KIND, type Part, type Solid } from '../art/solids/solid';
import { addCorner, addTriangle, emptyHull, type Hull, joined, kept } from './hull';
import { modelled } from './model';
import { restingBody } from './skeleton';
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
  const { parts, crown } = headOf(people, body, gender, face);
  const bald = parts.filter((part) => !crown.includes(part));
  const whole = modelled(bald, { within: FACE_WITHIN });
  return {
    head: joined([
      people.head ? whole : outerPart(whole, seamsOf(body), 'head'),
      ...bald.filter(isSolid).flatMap(gaze),
    ]),
    hair: crown.length > 0 ? modelled(crown, { within: HAIR_WITHIN }) : null,
  };
}

const isSolid = (part: Part): part is Solid => !('parts' in part);

/** Metres by which an iris stands out from its eye. */
const RAISED = 4e-4;
const RAYS = 10;
const STEPS = 24;

/** What is painted on an eye, ring by ring from its middle. */
function gaze({ kind, sizes, material, frame }: Solid): Hull[] {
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
  return [kept(hull, () => true)];
}
