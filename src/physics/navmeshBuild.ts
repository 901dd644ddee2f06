/** Builds the navigation mesh for NPCs, and exports it. */

import type { Vec3 } from '../core/units';
import { buildContours } from './navmesh/contours';
import { buildPolygons, type PolyMesh } from './navmesh/polygons';
import { buildRegions } from './navmesh/regions';
import {
  type Columns,
  columnBoxes,
  compact,
  erode,
  grow,
  INDOOR_AGENT,
  type NavAgent,
  rasterise,
  type SpanField,
  spanUnder,
  WALKING_AGENT,
} from './navmesh/spans';

export { INDOOR_AGENT, type NavAgent, type PolyMesh, WALKING_AGENT };

export interface NavmeshOptions {
  /** Nothing below this height is walkable. */
  readonly floor: number;
  /** Only ground that is connected to the anchors is walkable. */
  readonly anchor: Vec3;
  readonly anchors?: readonly Vec3[];
  readonly agent?: NavAgent;
}

export interface NavmeshBuild {
  readonly chf: SpanField & { readonly mesh: PolyMesh };
  readonly cols: Columns;
  readonly agent: NavAgent;
  readonly stats: {
    readonly tris: number;
    readonly boxes: number;
    readonly cs: number;
    readonly cells: number;
    readonly polys: number;
    readonly ms: number;
  };
}

/**
 * Each step works on the result of the one before: boxes, solid pieces, spans, regions, outlines,
 * polygons. erode, grow and buildRegions change the spans of the same field in place, so their
 * order matters.
 */
export function navmeshBuild(
  vertices: ArrayLike<number>,
  triangleIndices: ArrayLike<number>,
  { floor, anchor, anchors = [], agent = WALKING_AGENT }: NavmeshOptions,
): NavmeshBuild {
  const begun = performance.now();
  const cols = columnBoxes(vertices, triangleIndices, agent);
  const field = compact(cols, rasterise(cols, agent), agent, floor);
  // Has to come before the seeds are looked up and spread. Otherwise a seed could be on a cell
  // that is removed afterwards, and ground behind a gap too narrow for the agent would count as
  // connected.
  erode(field, agent);
  // Anchors without walkable ground beneath or close by are dropped. If none is left, grow marks
  // everything as unwalkable and the mesh is empty.
  const seeds = [anchor, ...anchors]
    .map((point) => spanUnder(field, point, agent))
    .filter((span) => span !== null);
  grow(field, seeds, agent);
  buildRegions(field, agent);
  const mesh = buildPolygons(field, buildContours(field, agent), agent);
  return {
    chf: { ...field, mesh },
    cols,
    agent,
    stats: {
      tris: Math.floor(triangleIndices.length / 3),
      boxes: cols.boxes.length,
      cs: agent.cs,
      cells: cols.nx * cols.nz,
      polys: mesh.polys.length,
      ms: Math.round(performance.now() - begun),
    },
  };
}

export interface NavmeshExport {
  /** Three numbers per vertex: x, z, y. */
  readonly v: readonly number[];
  readonly stride: 3;
  readonly p: readonly (readonly number[])[];
  /**
   * One region per polygon, in the order of p.
   */
  readonly reg: readonly number[];
  /** A bit for each walkable cell, lowest first, as hexadecimal digits. */
  readonly walk: string;
  readonly cs: number;
  readonly xmin: number;
  readonly zmin: number;
  readonly nx: number;
  readonly nz: number;
  readonly nvp: number;
}

export function exportNavmesh({ chf }: Pick<NavmeshBuild, 'chf'>): NavmeshExport {
  const { mesh, spans, nx, nz, cs, xmin, zmin } = chf;
  const bits = new Uint8Array(Math.ceil((nx * nz) / 8));
  for (let cell = 0; cell < nx * nz; cell++) {
    // One walkable floor in a region is enough to set the bit, whatever its height. Cell 10 is bit
    // 2 of byte 1; as each byte is padded to two digits, it is found in the third and fourth
    // digit.
    if (spans[cell]?.some(({ walkable, reg }) => walkable && reg)) bits[cell >> 3]! |= 1 << (cell & 7);
  }
  return {
    v: mesh.verts.flatMap(({ x, y, z }) => [x, z, Math.round(y * 1000) / 1000]),
    stride: 3,
    p: mesh.polys.map(({ verts }) => [...verts]),
    reg: mesh.polys.map(({ reg }) => reg || 0),
    walk: Array.from(bits, (byte) => byte.toString(16).padStart(2, '0')).join(''),
    cs,
    xmin,
    zmin,
    nx,
    nz,
    nvp: mesh.nvp,
  };
}
