/** Shapes hanging cloth: flattens it and adds folds. */

import { clamp, mix, smoothstep } from '../../../src/core/maths/scalar';
import type { Body } from '../art/figures/body';
import type { Hull, Patch } from './surfaces/hull';

/** Depth of a skirt relative to its width. */
const FLAT = 0.83;
const FOLDS = 8;
const FOLD_DEPTH = 0.045;
/** Height in metres above a skirt's hem at which its lining closes it. */
const HOLLOW = 0.14;

/**
 * Skirts and belts, from the hips down. At the waist they are wider by the factor `wider`, to fit over other clothes.
 */
export function drapedSkirt(hull: Hull, { pelvis, scale }: Body, wider: number): Hull {
  const [, waist] = pelvis.origin;
  const points = [...hull.points];
  const heights = points.filter((_, at) => at % 3 === 1);
  const lowest = Math.min(...heights);
  const hollow = Math.min(HOLLOW * scale, (Math.max(...heights) - lowest) * 0.4);
  for (let at = 0; at < points.length; at += 3) {
    const [x, y, z] = [points[at]!, points[at + 1]!, points[at + 2]!];
    const fall = clamp((waist - y) / (0.55 * scale), 0, 1);
    const fold = mix(wider, Math.sqrt(wider), fall) + Math.sin(Math.atan2(x, z) * FOLDS) * FOLD_DEPTH * fall;
    points[at] = x * fold;
    points[at + 2] = z * mix(FLAT, 1, fall) * fold;
    // The centre of its lower end.
    if (y < lowest + 0.02 && Math.hypot(x, z) < 0.03) points[at + 1] = y + hollow;
  }
  const linings = new Map<Patch, Patch>();
  // Both ends are closed by faces that are too dark to be noticed.
  const patches = hull.patches.map((patch, triangle) => {
    const corners = hull.triangles.slice(triangle * 3, triangle * 3 + 3);
    if (!corners.every((corner) => Math.abs(hull.normals[corner * 3 + 1]!) > 0.9)) return patch;
    const { material } = patch;
    const lining = linings.get(patch) ?? { ...patch, material: { ...material, tone: 1.5, shading: 0.2 } };
    linings.set(patch, lining);
    return lining;
  });
  return { ...hull, points, patches };
}

/** A cloak around the back, with folds. */
export function drapedCloak(hull: Hull, { chest, scale }: Body): Hull {
  const [, top, spine] = chest.origin;
  const points = [...hull.points];
  for (let at = 0; at < points.length; at += 3) {
    const [x, y, z] = [points[at]! / scale, points[at + 1]!, points[at + 2]!];
    const fall = smoothstep(top + 0.1, top - 0.75, y);
    const back = spine - 0.105 - fall * 0.09;
    // Thinner than the original shape, with its sides drawn forward and folds that grow towards the hem.
    const own = (z - back) * mix(0.7, 0.32, fall);
    const around = x * x * mix(2.6, 1.5, fall);
    points[at] = x * scale * mix(0.98, 1.1, fall);
    points[at + 2] = back + own + around + Math.sin(x * 42) * 0.014 * fall;
  }
  return { ...hull, points };
}
