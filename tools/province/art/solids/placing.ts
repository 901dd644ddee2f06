/** Scales and moves parts that were built around the origin. */

import type { Vec3 } from '../../../../src/core/units';
import { SolidField, viewFrom } from './field';
import { Frame } from './frame';
import { KIND, type Material, type Part, type Solid } from './solid';

const times = (point: Vec3, factor: number): Vec3 => [
  point[0] * factor,
  point[1] * factor,
  point[2] * factor,
];

/** Small objects are enlarged before rendering, so that lighting and outlines fit them. */
export function scaled(part: Part, factor: number): Part {
  if ('parts' in part) {
    return {
      softness: part.softness * factor,
      parts: part.parts.map((solid) => scaled(solid, factor) as Solid),
    };
  }
  const { frame, reach, sizes, kind } = part;
  return {
    ...part,
    frame: new Frame(times(frame.origin, factor), frame.x, frame.y, frame.z),
    // The last two numbers of a limb are ratios, not lengths.
    sizes: sizes.map((size, at) => (kind === KIND.limb && at > 3 ? size : size * factor)),
    reach: { from: times(reach.from, factor), to: times(reach.to, factor), radius: reach.radius * factor },
    material: scaledPaint(part.material, factor),
  };
}

function scaledPaint(material: Material, factor: number): Material {
  const { paint } = material;
  return paint ? { ...material, paint: (x, y, z) => paint(x / factor, y / factor, z / factor) } : material;
}

/** Longer side of parts in metres, as seen from a direction. */
export function longerSide(parts: readonly Part[], yaw: number, pitch: number): number {
  const { left, right, bottom, top } = new SolidField(parts, viewFrom(yaw, pitch));
  return Math.max(right - left, top - bottom);
}

/** Scales and centres parts so that, from this view, their longer side is `size` metres. */
export function fitted(parts: readonly Part[], size: number, yaw: number, pitch: number): Part[] {
  const view = viewFrom(yaw, pitch);
  const field = new SolidField(parts, view);
  const factor = size / longerSide(parts, yaw, pitch);
  const x = (field.left + field.right) / 2;
  const y = (field.bottom + field.top) / 2;
  const middle: Vec3 = [
    view.right[0] * x + view.up[0] * y,
    view.right[1] * x + view.up[1] * y,
    view.right[2] * x + view.up[2] * y,
  ];
  const centred = new Frame(times(middle, -1));
  return parts.map((part) => scaled(carried(part, centred), factor));
}

/** Moves a part from the origin's frame to another one. */
export function carried(part: Part, to: Frame): Part {
  if ('parts' in part) return { ...part, parts: part.parts.map((solid) => carried(solid, to) as Solid) };
  const turn = new Frame([0, 0, 0], to.x, to.y, to.z);
  const { frame, reach } = part;
  return {
    ...part,
    frame: new Frame(
      to.point(...frame.origin),
      turn.point(...frame.x),
      turn.point(...frame.y),
      turn.point(...frame.z),
    ),
    reach: { ...reach, from: to.point(...reach.from), to: to.point(...reach.to) },
  };
}
