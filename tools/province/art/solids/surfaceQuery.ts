/** Distance queries for any point in space, instead of along rays. */

import type { Vec3 } from '../../../../src/core/units';
import { DEPTH, FOUND } from './distance';
import { SolidField, viewFrom } from './field';
import { unit } from './frame';
import type { Part } from './solid';

/** Camera axes that equal the figure's own. */
const PLAIN = viewFrom(0, 0);
/** Largest distance in metres that is measured. Beyond it, this value is returned. */
const MAX_DISTANCE_M = 0.05;

export class SurfaceQuery {
  readonly field: SolidField;
  private readonly away = new Float64Array(3);

  constructor(parts: readonly Part[]) {
    this.field = new SolidField(parts, PLAIN);
  }

  /** Distance to the nearest surface in metres; negative inside. */
  distance(x: number, y: number, z: number): number {
    const { field } = this;
    if (!field.selectBlock(x, y, MAX_DISTANCE_M)) return MAX_DISTANCE_M;
    field.setRay(x, y);
    field.query[DEPTH] = z;
    field.measureDistance();
    return Math.min(MAX_DISTANCE_M, field.query[FOUND]!);
  }

  /** The nearest point on the surface, and its unit normal. */
  onSurface(point: Vec3): [point: Vec3, facing: Vec3] {
    const off = this.distance(...point);
    const { field, away } = this;
    field.nearestSolid();
    field.writeNormal(away);
    const [x, y, z] = unit([away[0]!, away[1]!, away[2]!]);
    return [
      [point[0] - x * off, point[1] - y * off, point[2] - z * off],
      [x, y, z],
    ];
  }
}
