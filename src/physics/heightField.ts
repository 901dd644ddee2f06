/** The ground as a grid of heights: each cell is two triangles, split from its south-west to its north-east corner. */

import type { TriangleList } from './triangles';

/**
 * Source of the samples. `height` is read once for each cell corner while a field is constructed,
 * with column and row running from 0 to `cells` inclusive.
 */
export interface HeightFieldShape {
  /** Cells along one side. */
  readonly cells: number;
  /** Metres along one side of a cell. */
  readonly cellSize: number;
  /** Height of the sample at a column (eastwards) and row (northwards). */
  height(column: number, row: number): number;
}

/**
 * Samples are copied on construction and stay relative to `y`, so the field can be moved by
 * changing `x`, `y` and `z` alone. Queries take points in the same coordinates as these three.
 */
export class HeightField {
  /** Position of the south-west corner; moves with the floating origin. */
  x: number;
  y: number;
  z: number;
  readonly extent: number;
  /** Set for cells without ground: the opening of a stair or cellar. */
  readonly holes: Uint8Array;
  /** Normal of the face that the last ray hit, pointing up. */
  hitNormalX = 0;
  hitNormalY = 1;
  hitNormalZ = 0;
  readonly #cells: number;
  readonly #size: number;
  readonly #heights: Float32Array;
  /**
   * Bounds of the samples, without `y`. They let `raycast` skip the stretches of a ray that are
   * too high or too low.
   */
  #lowest = Infinity;
  #highest = -Infinity;

  constructor(shape: HeightFieldShape, x: number, y: number, z: number) {
    this.x = x;
    this.y = y;
    this.z = z;
    this.#cells = shape.cells;
    this.#size = shape.cellSize;
    this.extent = shape.cells * shape.cellSize;
    this.holes = new Uint8Array(shape.cells * shape.cells);
    // Samples sit on the corners of cells, so there is one more per side: 2 cells need 3 x 3
    // samples. Hence `#heights` is indexed with rows of `side`, but `holes` with rows of `#cells`.
    const side = shape.cells + 1;
    this.#heights = new Float32Array(side * side);
    for (let row = 0; row < side; row++) {
      for (let column = 0; column < side; column++) {
        const height = shape.height(column, row);
        this.#heights[row * side + column] = height;
        if (height < this.#lowest) this.#lowest = height;
        if (height > this.#highest) this.#highest = height;
      }
    }
  }

  /**
   * The south and west edges belong to the field, the north and east edges do not, so that of two
   * adjoining fields only one covers a point on their border.
   */
  covers(x: number, z: number): boolean {
    return x >= this.x && z >= this.z && x < this.x + this.extent && z < this.z + this.extent;
  }

  /** Height of the ground at a point within the field; NaN over a hole. */
  heightAt(x: number, z: number): number {
    const gx = (x - this.x) / this.#size;
    const gz = (z - this.z) / this.#size;
    // A point exactly on the east edge gives gx = `#cells`. The clamp puts it in the last cell
    // with u = 1, which still reads valid samples.
    const column = Math.min(this.#cells - 1, Math.max(0, Math.floor(gx)));
    const row = Math.min(this.#cells - 1, Math.max(0, Math.floor(gz)));
    if (this.holes[row * this.#cells + column]) return Number.NaN;
    const u = gx - column;
    const v = gz - row;
    const side = this.#cells + 1;
    const at = row * side + column;
    const h = this.#heights;
    const sw = h[at]!;
    const ne = h[at + side + 1]!;
    // u > v is the south-east triangle, otherwise the north-west one; both agree on the diagonal.
    // With sw 0, south-east 2 and ne 3, the point u 0.75, v 0.25 gives 0 + 2 * 0.75 + 1 * 0.25 =
    // 1.75.
    const height =
      u > v
        ? sw + (h[at + 1]! - sw) * u + (ne - h[at + 1]!) * v
        : sw + (h[at + side]! - sw) * v + (ne - h[at + side]!) * u;
    return height + this.y;
  }

  /** Distance to the ground along a unit vector; `limit` if there is none before it. */
  raycast(ox: number, oy: number, oz: number, dx: number, dy: number, dz: number, limit: number): number {
    // Clip the ray to the field's bounding box first.
    let enter = 0;
    let leave = limit;
    const low = this.#lowest + this.y;
    const high = this.#highest + this.y;
    // Each axis narrows the stretch from `enter` to `leave`. A ray parallel to an axis's sides has
    // no crossing to divide for, so it is either between them all the way or misses.
    if (dx !== 0) {
      const a = (this.x - ox) / dx;
      const b = (this.x + this.extent - ox) / dx;
      enter = Math.max(enter, Math.min(a, b));
      leave = Math.min(leave, Math.max(a, b));
    } else if (ox < this.x || ox > this.x + this.extent) return limit;
    if (dz !== 0) {
      const a = (this.z - oz) / dz;
      const b = (this.z + this.extent - oz) / dz;
      enter = Math.max(enter, Math.min(a, b));
      leave = Math.min(leave, Math.max(a, b));
    } else if (oz < this.z || oz > this.z + this.extent) return limit;
    if (dy !== 0) {
      // The margin gives the box some thickness even if all samples are equal.
      const a = (low - 0.01 - oy) / dy;
      const b = (high + 0.01 - oy) / dy;
      enter = Math.max(enter, Math.min(a, b));
      leave = Math.min(leave, Math.max(a, b));
    } else if (oy < low || oy > high) return limit;
    if (enter > leave) return limit;

    const size = this.#size;
    // The entry point may lie on the far edge, or just outside by rounding, so its cell is
    // clamped.
    let column = clampCell((ox + dx * enter - this.x) / size, this.#cells);
    let row = clampCell((oz + dz * enter - this.z) / size, this.#cells);
    // `tx` and `tz` are distances from the ray's origin, not from `enter`, to the next cell border
    // on each axis. With the field at 0, size 2, ox 1 and dx 0.5, the border at 2 is reached at 2,
    // and the next one `deltaX` = 4 later.
    let tx = dx === 0 ? Infinity : (this.x + (column + (dx > 0 ? 1 : 0)) * size - ox) / dx;
    let tz = dz === 0 ? Infinity : (this.z + (row + (dz > 0 ? 1 : 0)) * size - oz) / dz;
    const deltaX = Math.abs(size / dx);
    const deltaZ = Math.abs(size / dz);
    for (;;) {
      const end = Math.min(tx, tz, leave);
      // Cells are visited in the order in which the ray crosses them, so the first hit is the
      // nearest. The small extra reach keeps a hit on the border from being lost to rounding; the
      // next line rejects one that this puts beyond `limit`.
      const hit = this.#meetCell(column, row, ox, oy, oz, dx, dy, dz, end + 1e-4);
      if (hit < limit) return hit;
      if (end >= leave) return limit;
      if (tx < tz) {
        column += dx > 0 ? 1 : -1;
        if (column < 0 || column >= this.#cells) return limit;
        tx += deltaX;
      } else {
        row += dz > 0 ? 1 : -1;
        if (row < 0 || row >= this.#cells) return limit;
        tz += deltaZ;
      }
    }
  }

  /** Tests the cell's two triangles; Infinity if the ray misses both. */
  #meetCell(
    column: number,
    row: number,
    ox: number,
    oy: number,
    oz: number,
    dx: number,
    dy: number,
    dz: number,
    end: number,
  ): number {
    if (this.holes[row * this.#cells + column]) return Infinity;
    const size = this.#size;
    const side = this.#cells + 1;
    const at = row * side + column;
    const h = this.#heights;
    const sw = h[at]!;
    const se = h[at + 1]!;
    const nw = h[at + side]!;
    const ne = h[at + side + 1]!;
    // Measured from the cell's south-west corner, which both triangles share. Each plane is then
    // simply y = slopeX * x + slopeZ * z.
    const x = ox - this.x - column * size;
    const z = oz - this.z - row * size;
    const y = oy - this.y - sw;
    let nearest = Infinity;
    for (let north = 0; north < 2; north++) {
      const slopeX = (north ? ne - nw : se - sw) / size;
      const slopeZ = (north ? nw - sw : ne - se) / size;
      // How fast the ray's height above the plane changes; 0 means parallel. Its sign is not
      // tested, so rays from below hit as well.
      const falling = dy - slopeX * dx - slopeZ * dz;
      if (falling === 0) continue;
      const t = (slopeX * x + slopeZ * z - y) / falling;
      if (t < 1e-6 || t > end || t >= nearest) continue;
      const u = x + dx * t;
      const v = z + dz * t;
      const slack = 1e-4;
      // The slack widens both triangles a little, so that rounding cannot let a ray slip through
      // the diagonal or between two cells.
      if (u < -slack || v < -slack || u > size + slack || v > size + slack) continue;
      if (north ? u > v + slack : u < v - slack) continue;
      nearest = t;
      // The normal stays from an earlier ray if nothing is hit, so it is meaningful only after
      // `raycast` returned less than its limit.
      const length = Math.hypot(slopeX, 1, slopeZ);
      this.hitNormalX = -slopeX / length;
      this.hitNormalY = 1 / length;
      this.hitNormalZ = -slopeZ / length;
    }
    return nearest;
  }

  /** Adds the triangles of the ground above and below the list's box. */
  gather(into: TriangleList): void {
    const size = this.#size;
    const { box, shift } = into;
    // Subtracting the shift brings the list's box into the field's coordinates.
    const x0 = box[0]! - shift[0]!;
    const z0 = box[2]! - shift[2]!;
    const x1 = box[3]! - shift[0]!;
    const z1 = box[5]! - shift[2]!;
    // Without this test, the clamping below would add border cells for a box that lies beside the
    // field.
    if (x1 < this.x || z1 < this.z || x0 > this.x + this.extent || z0 > this.z + this.extent) return;
    const column1 = clampCell((x1 - this.x) / size, this.#cells);
    const row1 = clampCell((z1 - this.z) / size, this.#cells);
    const side = this.#cells + 1;
    const h = this.#heights;
    for (let row = clampCell((z0 - this.z) / size, this.#cells); row <= row1; row++) {
      for (let column = clampCell((x0 - this.x) / size, this.#cells); column <= column1; column++) {
        if (this.holes[row * this.#cells + column]) continue;
        const at = row * side + column;
        const west = this.x + column * size;
        const south = this.z + row * size;
        const southWest = h[at]! + this.y;
        const northEast = h[at + side + 1]! + this.y;
        setCorner(0, west, southWest, south);
        setCorner(1, west + size, h[at + 1]! + this.y, south);
        setCorner(2, west + size, northEast, south + size);
        into.add(corners, 0, null);
        // Corner 0 is still the south-west one. The array is overwritten for each triangle, so
        // `add` has to take the values before it returns.
        setCorner(1, west + size, northEast, south + size);
        setCorner(2, west, h[at + side]! + this.y, south + size);
        into.add(corners, 0, null);
      }
    }
  }
}

/** The current triangle. */
const corners = new Float64Array(9);

function setCorner(corner: number, x: number, y: number, z: number): void {
  corners[corner * 3] = x;
  corners[corner * 3 + 1] = y;
  corners[corner * 3 + 2] = z;
}

/**
 * Turns a position in cells into a valid index: with 8 cells, 8.0 becomes 7 and -0.2 becomes 0.
 */
function clampCell(value: number, cells: number): number {
  return Math.min(cells - 1, Math.max(0, Math.floor(value)));
}
