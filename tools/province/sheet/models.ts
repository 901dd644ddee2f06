/** Renders every model, each as large as fits. */

import type { Arch3dFile } from '../../../src/assets/classic/arch3dFile';
import { type Bitmap, type CpuMesh, MASK_INDEX } from '../../../src/assets/records';
import type { Vec3 } from '../../../src/core/units';
import { drawScene, type Pixels } from '../view/rasteriser';

const SIDE = 150;
const COLUMNS = 12;
/** From the south-west, slightly from above. */
const YAW = Math.PI / 4;
const PITCH = -0.45;

export function drawModels(
  file: Arch3dFile,
  pictureOf: (archive: number, record: number) => Bitmap,
): { width: number; height: number; rgb: Uint8Array } {
  const ids = file.modelIds;
  const width = SIDE * COLUMNS;
  const height = SIDE * Math.ceil(ids.length / COLUMNS);
  const rgb = new Uint8Array(width * height * 3);
  const painted = new Map<string, Pixels>();
  const pixelsOf = (archive: number, record: number) => {
    const key = `${archive}/${record}`;
    const pixels = painted.get(key) ?? inColour(pictureOf(archive, record));
    painted.set(key, pixels);
    return pixels;
  };
  for (const [index, id] of ids.entries()) {
    const mesh = file.getMesh(id);
    if (!mesh) continue;
    const { rgba } = drawModel(mesh, pixelsOf);
    const left = (index % COLUMNS) * SIDE;
    const top = Math.floor(index / COLUMNS) * SIDE;
    for (let y = 0; y < SIDE; y++) {
      for (let x = 0; x < SIDE; x++) {
        const from = (y * SIDE + x) * 4;
        rgb.set(rgba.subarray(from, from + 3), ((top + y) * width + left + x) * 3);
      }
    }
  }
  return { width, height, rgb };
}

function drawModel(mesh: CpuMesh, pixelsOf: (archive: number, record: number) => Pixels): Pixels {
  const low = [Infinity, Infinity, Infinity];
  const high = [-Infinity, -Infinity, -Infinity];
  for (const [index, value] of mesh.positions.entries()) {
    low[index % 3] = Math.min(low[index % 3] ?? 0, value);
    high[index % 3] = Math.max(high[index % 3] ?? 0, value);
  }
  const middle = [0, 1, 2].map((axis) => ((low[axis] ?? 0) + (high[axis] ?? 0)) / 2);
  const size = Math.hypot(...[0, 1, 2].map((axis) => (high[axis] ?? 0) - (low[axis] ?? 0)));
  const away = size * 2;
  const eye: Vec3 = [
    (middle[0] ?? 0) - Math.sin(YAW) * Math.cos(PITCH) * away,
    (middle[1] ?? 0) - Math.sin(PITCH) * away,
    (middle[2] ?? 0) - Math.cos(YAW) * Math.cos(PITCH) * away,
  ];
  const scene = {
    models: [{ mesh, position: [0, 0, 0] as const, yaw: 0 }],
    flats: [],
    lights: [],
    ambient: 0.55,
    sun: 0.6,
    background: [0.37, 0.4, 0.36] as const,
  };
  return drawScene(scene, { eye, yaw: YAW, pitch: PITCH, field: size, parallel: true }, SIDE, SIDE, pixelsOf);
}

function inColour({ width, height, data, palette }: Bitmap): Pixels {
  const rgba = new Uint8Array(width * height * 4);
  for (const [pixel, index] of (data ?? []).entries()) {
    if (palette) rgba.set(palette.rgb.subarray(index * 3, index * 3 + 3), pixel * 4);
    rgba[pixel * 4 + 3] = index === MASK_INDEX ? 0 : 255;
  }
  return { width, height, rgba };
}
