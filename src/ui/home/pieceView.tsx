/** A small picture of a model for the catalogue: seen from above, lit from the left. */

import { useLayoutEffect, useRef } from 'preact/hooks';
import type { CpuMesh } from '../../assets/records';
import { knownArchive, pictureArchive } from '../../systems/data/pictures';

const [WIDTH, HEIGHT] = [150, 110] as const;
/**
 * Pixels left free on each side, so a model is fitted into 138 by 98. This also leaves room for
 * the stroke around the outer faces.
 */
const MARGIN = 6;
/** Radians: turned to show the front and a side, tilted to show the top. */
const [TURN, TILT] = [0.6, 0.45] as const;
/**
 * Number of pixels read from each texture, whatever its size. Each one counts for 1/97 of the
 * average.
 */
const SAMPLES = 97;

type Colour = readonly [red: number, green: number, blue: number];

/**
 * Shared by all pictures and never emptied, so a texture is sampled once however many pieces use
 * it.
 */
const colours = new Map<string, Colour>();

/** A texture's average colour. */
function colourOf(archive: number, record: number): Colour {
  const key = `${archive}_${record}`;
  const known = colours.get(key);
  if (known) return known;
  const file = knownArchive(archive);
  const bitmap = file && record < file.recordCount ? file.getRecord(record).frames[0] : undefined;
  const sum = [0, 0, 0];
  // A brown stand-by colour for a texture that cannot be read now. It is not put into the cache,
  // so a later call can still find the real colour.
  if (!bitmap?.data || !bitmap.palette) return [120, 90, 60];
  for (let sample = 0; sample < SAMPLES; sample++) {
    // Spreads the samples evenly over the data. With 4096 pixels, sample 1 reads pixel 42 and
    // sample 96 reads pixel 4053, so the index stays below the length.
    const index = bitmap.data[Math.floor((sample / SAMPLES) * bitmap.data.length)]!;
    for (const part of [0, 1, 2]) sum[part]! += bitmap.palette.rgb[index * 3 + part]! / SAMPLES;
  }
  const colour: Colour = [sum[0]!, sum[1]!, sum[2]!];
  colours.set(key, colour);
  return colour;
}

interface Face {
  readonly points: readonly (readonly [x: number, y: number])[];
  /**
   * Distance of the farthest corner from the viewer; larger is farther away.
   */
  readonly depth: number;
  readonly fill: string;
}

function facesOf({ positions, normals, indices, subMeshes }: CpuMesh): Face[] {
  const [sin, cos, up, level] = [Math.sin(TURN), Math.cos(TURN), Math.sin(TILT), Math.cos(TILT)];
  // Turns a corner about the vertical axis, then tilts it. `at` is the offset of its x in the flat
  // array. The height is negated because y points down on a canvas.
  const seen = (at: number): readonly [x: number, y: number, depth: number] => {
    const [x, y, z] = [positions[at]!, positions[at + 1]!, positions[at + 2]!];
    // The camera is in front of the piece, which faces north.
    const [right, away] = [-x * cos + z * sin, -(x * sin + z * cos)];
    return [right, -y * level + -away * up, away * level - y * up];
  };
  return subMeshes.flatMap(({ textureArchive, textureRecord, startIndex, primitiveCount }) => {
    const colour = colourOf(textureArchive, textureRecord);
    return Array.from({ length: primitiveCount }, (_, triangle): Face => {
      // `startIndex` counts indices, not triangles. Each index is multiplied by 3 to give an
      // offset into both `positions` and `normals`.
      const corners = [0, 1, 2].map((corner) => indices[startIndex + triangle * 3 + corner]! * 3);
      const [nx, ny, nz] = [0, 1, 2].map((axis) => normals[corners[0]! + axis]!) as [number, number, number];
      // Uses the first corner's normal for the whole triangle. A face that points straight up gets
      // 0.55 + 0.35 = 0.9 of its colour, one that points straight down 0.55.
      const light = 0.55 + 0.35 * Math.max(0, ny) + 0.25 * Math.max(0, nz * 0.8 + nx * 0.5);
      const points = corners.map(seen);
      return {
        points: points.map(([x, y]) => [x, y] as const),
        depth: Math.max(...points.map(([, , depth]) => depth)),
        fill: `rgb(${colour.map((part) => Math.min(255, Math.round(part * light))).join(' ')})`,
      };
    });
  });
}

function paint(canvas: HTMLCanvasElement, mesh: CpuMesh): void {
  const context = canvas.getContext('2d');
  // Farthest faces come first, so nearer ones are painted over them; there is no depth buffer.
  const faces = facesOf(mesh).sort((a, b) => b.depth - a.depth);
  if (!context || faces.length === 0) return;
  const xs = faces.flatMap(({ points }) => points.map(([x]) => x));
  const ys = faces.flatMap(({ points }) => points.map(([, y]) => y));
  const [left, top] = [Math.min(...xs), Math.min(...ys)];
  const [wide, high] = [Math.max(...xs) - left, Math.max(...ys) - top];
  // One scale for both axes keeps the proportions. A model 2 wide and 1 high allows 69 and 98, so
  // 69 is used and the height is centred.
  const scale = Math.min((WIDTH - MARGIN * 2) / wide, (HEIGHT - MARGIN * 2) / high);
  context.clearRect(0, 0, WIDTH, HEIGHT);
  context.lineWidth = 0.6;
  for (const { points, fill } of faces) {
    context.beginPath();
    for (const [x, y] of points)
      context.lineTo(WIDTH / 2 + (x - left - wide / 2) * scale, HEIGHT / 2 + (y - top - high / 2) * scale);
    context.closePath();
    context.fillStyle = fill;
    context.strokeStyle = fill;
    context.fill();
    // The stroke closes the light gaps between neighbouring faces.
    context.stroke();
  }
}

export function PieceView({ mesh }: { readonly mesh: CpuMesh }) {
  const canvas = useRef<HTMLCanvasElement>(null);
  useLayoutEffect(() => {
    // Cleared when the mesh changes or the view goes away, so a slow load for an earlier mesh
    // cannot draw over the present one.
    let wanted = true;
    const archives = new Set(mesh.subMeshes.map(({ textureArchive }) => textureArchive));
    // Painting waits for all the archives, because `colourOf` looks them up without waiting and
    // would otherwise fall back to brown.
    void Promise.all([...archives].map(pictureArchive)).then(() => {
      if (wanted && canvas.current) paint(canvas.current, mesh);
    });
    return () => {
      wanted = false;
    };
  }, [mesh]);
  return <canvas ref={canvas} width={WIDTH} height={HEIGHT} class="piece-view" />;
}
