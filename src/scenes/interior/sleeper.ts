/** The shape of somebody who sleeps in a bed: a body under the blanket, and hair on the pillow. */

import type { CpuMesh, SubMesh } from '../../assets/records';
import type { Vec3 } from '../../core/units';

/** Metres from a bed's head end to the middle of the pillow, of the blanket, and of the foot board. */
const [PILLOW, BLANKET, FOOT_BOARD] = [0.3, 1.2, 2.04];
/** Width in metres from which a bed has two sides, and the distance of each from its middle. */
const [DOUBLE_FROM, SIDE] = [1.3, 0.36];

/** Cross sections from head to foot: metres from the head end, half the width, and the height. */
type Section = readonly [along: number, half: number, height: number];
const BODY: readonly Section[] = [
  [0.46, 0.12, 0.02],
  [0.56, 0.25, 0.15],
  [0.72, 0.27, 0.2],
  [1, 0.22, 0.17],
  [1.3, 0.2, 0.17],
  [1.62, 0.15, 0.12],
  [1.82, 0.12, 0.17],
  [1.94, 0.08, 0.02],
];
const HAIR: readonly Section[] = [
  [0.17, 0.01, 0.01],
  [0.2, 0.07, 0.08],
  [0.27, 0.11, 0.14],
  [0.36, 0.11, 0.15],
  [0.44, 0.09, 0.12],
  [0.5, 0.05, 0.06],
];
const POINTS = 7;

/** The highest surface of a mesh at a point. */
interface Top {
  readonly height: number;
  readonly subMesh: SubMesh;
  /** Continues the texture of the surface. */
  uvAt(x: number, z: number): readonly [u: number, v: number];
}

function topAt({ positions, uvs, indices, subMeshes }: CpuMesh, x: number, z: number): Top | null {
  let top: Top | null = null;
  const corner = (index: number): Vec3 => {
    const at = indices[index]! * 3;
    return [positions[at]!, positions[at + 1]!, positions[at + 2]!];
  };
  const uv = (index: number, axis: 0 | 1) => uvs[indices[index]! * 2 + axis]!;
  for (const subMesh of subMeshes) {
    for (let triangle = 0; triangle < subMesh.primitiveCount; triangle++) {
      const first = subMesh.startIndex + triangle * 3;
      const [a, b, c] = [corner(first), corner(first + 1), corner(first + 2)];
      const area = (b[0] - a[0]) * (c[2] - a[2]) - (c[0] - a[0]) * (b[2] - a[2]);
      if (Math.abs(area) < 1e-6) continue;
      /** Shares of the second and third corner at a point. */
      const sharesAt = (px: number, pz: number) =>
        [
          ((px - a[0]) * (c[2] - a[2]) - (c[0] - a[0]) * (pz - a[2])) / area,
          ((b[0] - a[0]) * (pz - a[2]) - (px - a[0]) * (b[2] - a[2])) / area,
        ] as const;
      const [p, q] = sharesAt(x, z);
      if (p < 0 || q < 0 || p + q > 1) continue;
      const height = a[1] + (b[1] - a[1]) * p + (c[1] - a[1]) * q;
      if (top && top.height >= height) continue;
      const along = (axis: 0 | 1, second: number, third: number) =>
        uv(first, axis) * (1 - second - third) + uv(first + 1, axis) * second + uv(first + 2, axis) * third;
      top = {
        height,
        subMesh,
        uvAt(px, pz) {
          const [second, third] = sharesAt(px, pz);
          return [along(0, second, third), along(1, second, third)];
        },
      };
    }
  }
  return top;
}

const widthOf = ({ positions }: CpuMesh): number => {
  let width = 0;
  for (let at = 0; at < positions.length; at += 3) width = Math.max(width, Math.abs(positions[at]!) * 2);
  return width;
};

/** Where people lie in a bed: metres from its middle line. */
export const sidesOf = (bed: CpuMesh): readonly number[] =>
  widthOf(bed) < DOUBLE_FROM ? [0] : [-SIDE, SIDE];

/** The sleeper on one side of a bed, in the bed's coordinates. Uses the textures of the bed. */
export function sleeperIn(bed: CpuMesh, side: number): CpuMesh {
  const positions: number[] = [];
  const normals: number[] = [];
  const uvs: number[] = [];
  const indices: number[] = [];
  const subMeshes: SubMesh[] = [];
  const addDome = (sections: readonly Section[], base: number, top: Top) => {
    const startIndex = indices.length;
    const first = positions.length / 3;
    for (const [along, half, height] of sections) {
      for (let point = 0; point < POINTS; point++) {
        const angle = (point / (POINTS - 1)) * Math.PI;
        const [across, up] = [Math.cos(angle), Math.sin(angle)];
        const x = side + half * across;
        positions.push(x, base + height * up, along);
        const length = Math.hypot(across * height, up * half) || 1;
        normals.push((across * height) / length, (up * half) / length, 0);
        uvs.push(...top.uvAt(x, along));
      }
    }
    for (let section = 0; section + 1 < sections.length; section++) {
      for (let point = 0; point + 1 < POINTS; point++) {
        const a = first + section * POINTS + point;
        const b = a + POINTS;
        indices.push(a, b, a + 1, b, b + 1, a + 1);
      }
    }
    const { textureArchive, textureRecord } = top.subMesh;
    const primitiveCount = (indices.length - startIndex) / 3;
    subMeshes.push({ textureArchive, textureRecord, startIndex, primitiveCount });
  };
  const [pillow, blanket, wood] = [PILLOW, BLANKET, FOOT_BOARD].map((along) => topAt(bed, side, along));
  if (blanket) addDome(BODY, blanket.height, blanket);
  // The wood of the frame has the colours of hair.
  if (pillow && wood) addDome(HAIR, pillow.height, wood);
  return {
    positions: new Float32Array(positions),
    normals: new Float32Array(normals),
    uvs: new Float32Array(uvs),
    indices: new Uint32Array(indices),
    subMeshes,
  };
}
