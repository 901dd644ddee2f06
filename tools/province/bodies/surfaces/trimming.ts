/** Coloured bands down the front of a garment. */

import { copyHull, type Hull, type Patch } from './hull';
import { splitAt } from './splitting';

/** Search range beside the middle, and accuracy, in metres. */
const WIDEST = 0.06;
const FINE = 0.001;

export function withBand(hull: Hull): Hull {
  const out = copyHull(hull);
  for (const patch of new Set(hull.patches)) {
    const { paint, ...plain } = patch.material;
    const colour = paint?.(0, 0, 1);
    if (!paint || !colour || paint(WIDEST, 0, 1)) continue;
    let half = 0;
    while (paint(half + FINE, 0, 1)) half += FINE;
    const band: Patch = { ...patch, material: { ...plain, ...colour } };
    // Split at both edges, because a triangle may be wider than the band.
    splitAt(out, patch, band, ([x, , z]) => Math.min(x + half, z));
    splitAt(out, band, patch, ([x]) => x - half);
  }
  return out;
}
