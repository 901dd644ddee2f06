/** The sheet behind the launcher's patch notes, with its worn edge. It is painted to fit any size. */

import { seededRandom } from '../../src/core/random';

const GRAIN = 128;

/** Fine grain as a tileable pattern. */
function grain(): HTMLCanvasElement {
  const tile = document.createElement('canvas');
  tile.width = GRAIN;
  tile.height = GRAIN;
  const context = tile.getContext('2d');
  if (!context) return tile;
  // The fixed seed gives the same grain at each start.
  const random = seededRandom(3);
  const image = context.createImageData(GRAIN, GRAIN);
  for (let at = 0; at < image.data.length; at += 4) {
    const dark = random() < 0.5;
    // The fourth value is the opacity out of 255, so dark specks stay below 22 and light ones
    // below 34: a faint texture over the paper.
    image.data.set(dark ? [96, 58, 28, random() * 22] : [255, 250, 230, random() * 34], at);
  }
  context.putImageData(image, 0, 0);
  return tile;
}

/** An irregular outline. */
function outline(width: number, height: number): Path2D {
  // Seeded anew on each call, so repainting at the same size gives the same edge.
  const random = seededRandom(8);
  const path = new Path2D();
  let depth = 0;
  const step = () => {
    // Each step moves the depth by at most 0.85 and keeps it between 0 and 5, so the edge wanders
    // smoothly, 3 to 8 pixels inside the canvas.
    depth = Math.min(Math.max(depth + (random() - 0.5) * 1.7, 0), 5);
    return 3 + depth;
  };
  // Goes clockwise: top, right, bottom, left. The first `lineTo` on an empty path only sets the
  // starting point.
  for (let x = 5; x < width - 5; x += 3) path.lineTo(x, step());
  for (let y = 5; y < height - 5; y += 3) path.lineTo(width - step(), y);
  for (let x = width - 5; x > 5; x -= 3) path.lineTo(x, height - step());
  for (let y = height - 5; y > 5; y -= 3) path.lineTo(step(), y);
  path.closePath();
  return path;
}

function paint(canvas: HTMLCanvasElement, pores: HTMLCanvasElement): void {
  const { clientWidth: width, clientHeight: height } = canvas;
  const context = canvas.getContext('2d');
  if (!context || width === 0) return;
  // Setting the size clears the canvas and resets its transform, so the scale below starts afresh
  // on each paint and does not add up.
  canvas.width = width * devicePixelRatio;
  canvas.height = height * devicePixelRatio;
  context.scale(devicePixelRatio, devicePixelRatio);
  const edge = outline(width, height);
  context.fillStyle = '#e9dab8';
  context.fill(edge);
  context.save();
  context.clip(edge);

  const lamp = context.createRadialGradient(
    width * 0.5,
    height * 0.25,
    20,
    width * 0.5,
    height * 0.4,
    width * 0.75,
  );
  lamp.addColorStop(0, 'rgb(255 244 212 / 0.75)');
  lamp.addColorStop(0.55, 'rgb(240 222 180 / 0.1)');
  lamp.addColorStop(1, 'rgb(104 60 26 / 0.42)');
  context.fillStyle = lamp;
  context.fillRect(0, 0, width, height);
  const pattern = context.createPattern(pores, 'repeat');
  if (pattern) context.fillStyle = pattern;
  context.fillRect(0, 0, width, height);

  // Darker towards the edge.
  context.strokeStyle = 'rgb(92 52 22 / 0.06)';
  // The strokes are centred on the edge and the clip hides their outer half. The widest reaches 17
  // pixels inwards, and all of them overlap in the last 2, where the tint is strongest.
  for (const line of [34, 28, 23, 18, 14, 10, 7, 4]) {
    context.lineWidth = line;
    context.stroke(edge);
  }
  context.restore();
}

export function showSheet(canvas: HTMLCanvasElement): void {
  const pores = grain();
  // The observer also reports once when it starts, which does the first paint. The grain is made
  // once and reused for each size.
  new ResizeObserver(() => paint(canvas, pores)).observe(canvas);
}
