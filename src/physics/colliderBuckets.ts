/** A 2D grid over the boxes of solid objects, so that a query tests only those near it. */

export interface ColliderBox {
  readonly x0: number;
  readonly x1: number;
  readonly z0: number;
  readonly z1: number;
  /** Stops rays but no bodies; such boxes are not in the grid. */
  readonly rayOnly: boolean;
}

export interface BucketGrid<Box extends ColliderBox> {
  /** Number of all boxes passed in. */
  readonly n: number;
  readonly x0: number;
  readonly z0: number;
  /** Side of a cell in metres. */
  readonly b: number;
  readonly bx: number;
  readonly bz: number;
  /** Column i of row j is at j * bx + i. */
  readonly buckets: readonly (Box[] | undefined)[];
}

export interface EmptyBucketGrid {
  readonly n: number;
  readonly buckets: null;
}

const MAX_CELLS_PER_SIDE = 256;

export function colliderBuckets<Box extends ColliderBox>(
  boxes: readonly Box[],
): BucketGrid<Box> | EmptyBucketGrid {
  let x0 = Infinity;
  let x1 = -Infinity;
  let z0 = Infinity;
  let z1 = -Infinity;
  for (const box of boxes) {
    if (box.rayOnly) continue;
    x0 = Math.min(x0, box.x0);
    x1 = Math.max(x1, box.x1);
    z0 = Math.min(z0, box.z0);
    z1 = Math.max(z1, box.z1);
  }
  if (x0 === Infinity) return { n: boxes.length, buckets: null };

  const b = Math.max(1, (x1 - x0) / MAX_CELLS_PER_SIDE, (z1 - z0) / MAX_CELLS_PER_SIDE);
  const bx = Math.floor((x1 - x0) / b) + 1;
  const bz = Math.floor((z1 - z0) / b) + 1;
  const buckets: (Box[] | undefined)[] = new Array(bx * bz);
  for (const box of boxes) {
    if (box.rayOnly) continue;
    const lastColumn = Math.floor((box.x1 - x0) / b);
    const lastRow = Math.floor((box.z1 - z0) / b);
    for (let row = Math.floor((box.z0 - z0) / b); row <= lastRow; row++) {
      for (let column = Math.floor((box.x0 - x0) / b); column <= lastColumn; column++) {
        const at = row * bx + column;
        const bucket = buckets[at];
        if (bucket) bucket.push(box);
        else buckets[at] = [box];
      }
    }
  }
  return { n: boxes.length, x0, z0, b, bx, bz, buckets };
}
