/** Asks about any point in space, where pictures ask along rays: how far the surface is, whose it is, where it looks. */

import type { Vec3 } from '../../../../src/core/units';
import { DEPTH, FOUND } from './distance';
import { SolidField, viewFrom } from './field';
import type { Part, Solid } from './solid';

/** Seen so, the viewer's axes are the figure's own. */
const PLAIN = viewFrom(0, 0);
/** Metres within which the nearest surface is found; beyond, one only knows that it is as far as this. */
const REACH = 0.05;

export class Question {
  readonly field: SolidField;
  private readonly away = new Float64Array(3);

  constructor(parts: readonly Part[]) {
    this.field = new SolidField(parts, PLAIN);
  }

  /** Metres to the nearest surface, negative inside. */
  distance(x: number, y: number, z: number): number {
    const { field } = this;
    if (!field.enterBlock(x, y, REACH)) return REACH;
    field.aim(x, y);
    field.asked[DEPTH] = z;
    field.measure();
    return Math.min(REACH, field.asked[FOUND]!);
  }

  /** After `distance`: the solid whose surface is nearest. */
  owner(): Solid {
    return this.field.solids[this.field.nearest()]!;
  }

  /** After `owner`: which way the surface looks, one metre long. */
  facing(): Vec3 {
    const { away } = this;
    this.field.facing(away);
    const size = Math.hypot(away[0]!, away[1]!, away[2]!) || 1;
    return [away[0]! / size, away[1]! / size, away[2]! / size];
  }
}
