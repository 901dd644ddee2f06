/** Flat shapes, used to draw emblems. */

/** Signed distance inside a shape in pixels, positive inside. 0, 0 is the centre. */
export type Shape = (x: number, y: number) => number;

/**
 * `flat` stretches the vertical offset, so above 1 the disc is lower than it is wide: radius 9.6
 * with 1.35 reaches about 7.1 up and down.
 */
export const disc =
  (cx: number, cy: number, radius: number, flat = 1): Shape =>
  (x, y) =>
    radius - Math.hypot(x - cx, (y - cy) * flat);
export const ring =
  (cx: number, cy: number, radius: number, width: number): Shape =>
  (x, y) =>
    width - Math.abs(Math.hypot(x - cx, y - cy) - radius);
export const box =
  (left: number, top: number, right: number, bottom: number): Shape =>
  (x, y) =>
    Math.min(x - left, right - x, y - top, bottom - y);
export const line =
  (ax: number, ay: number, bx: number, by: number, width: number): Shape =>
  (x, y) => {
    // Share of the way from a to b. The ends have to differ, or this is 0 / 0 and the distance
    // becomes NaN.
    const along = ((x - ax) * (bx - ax) + (y - ay) * (by - ay)) / ((bx - ax) ** 2 + (by - ay) ** 2);
    const t = Math.min(1, Math.max(0, along));
    return width - Math.hypot(x - ax - (bx - ax) * t, y - ay - (by - ay) * t);
  };
/**
 * The smallest distance is positive only where the point is inside each shape.
 */
export const both =
  (...shapes: Shape[]): Shape =>
  (x, y) =>
    Math.min(...shapes.map((shape) => shape(x, y)));
export const any =
  (...shapes: Shape[]): Shape =>
  (x, y) =>
    Math.max(...shapes.map((shape) => shape(x, y)));
/** The half-plane on one side of a line through a point. */
export const half =
  (px: number, py: number, nx: number, ny: number): Shape =>
  (x, y) =>
    -((x - px) * nx + (y - py) * ny) / Math.hypot(nx, ny);
/**
 * Only the shape's half with positive x shows; the left side repeats it.
 */
export const mirrored =
  (shape: Shape): Shape =>
  (x, y) =>
    shape(Math.abs(x), y);
export const star =
  (points: number, outer: number, inner: number): Shape =>
  (x, y) => {
    const turn = Math.atan2(x, -y) / (Math.PI * 2);
    // 0 at a tip, 1 midway between two tips. Adding 1.5 keeps the remainder positive for the
    // negative turns of the left half.
    const tip = Math.abs(((((turn * points) % 1) + 1.5) % 1) - 0.5) * 2;
    return outer + (inner - outer) * tip - Math.hypot(x, y);
  };
