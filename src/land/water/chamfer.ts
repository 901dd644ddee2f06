/** Approximate distances on a grid in two sweeps, with an error of a few percent. */

const FAR = 1_000_000_000;
/** Distance in thirds of a cell to a neighbour beside, and to a diagonal one. */
const BESIDE = 3;
const ACROSS = 4;

/** For every set cell the distance in cells to the nearest clear one. All 0 if no cell is clear. */
export function chamferDistanceField(mask: ArrayLike<number>, width: number, height: number): Float32Array {
  const field = Float32Array.from({ length: width * height }, (_, cell) => (mask[cell] ? FAR : 0));
  const sweep = (step: 1 | -1) => {
    const last = width * height - 1;
    for (let count = 0; count <= last; count++) {
      const cell = step === 1 ? count : last - count;
      if (!mask[cell]) continue;
      const column = cell % width;
      const before = column !== (step === 1 ? 0 : width - 1);
      const after = column !== (step === 1 ? width - 1 : 0);
      const row = cell - step * width;
      const above = row >= 0 && row <= last;
      let nearest = field[cell]!;
      if (before) nearest = Math.min(nearest, field[cell - step]! + BESIDE);
      if (above) {
        nearest = Math.min(nearest, field[row]! + BESIDE);
        if (before) nearest = Math.min(nearest, field[row - step]! + ACROSS);
        if (after) nearest = Math.min(nearest, field[row + step]! + ACROSS);
      }
      field[cell] = nearest;
    }
  };
  sweep(1);
  sweep(-1);
  return field.map((distance) => (distance >= FAR ? 0 : distance / 3));
}
