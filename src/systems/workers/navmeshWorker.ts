/** Builds navigation meshes in a worker. */

import type { Vec3 } from '../../core/units';
import { exportNavmesh, type NavAgent, type NavmeshExport, navmeshBuild } from '../../physics/navmeshBuild';
import { serveCalls } from './calls';

export interface NavmeshRequest {
  /** Nine numbers per triangle. */
  readonly corners: Float32Array;
  /** Positions that are certainly reachable. */
  readonly anchors: readonly Vec3[];
  readonly floor: number;
  readonly agent: NavAgent;
}

const calls = {
  navmesh({
    corners,
    anchors,
    floor,
    agent,
  }: NavmeshRequest): { readonly mesh: NavmeshExport; readonly ms: number } | null {
    // The build takes one main anchor and the others separately. Without any anchor there is
    // nothing to start from, and the answer is null.
    const [anchor, ...others] = anchors;
    if (!anchor) return null;
    // The corners are not shared between triangles, so each gets its own index: 18 numbers are two
    // triangles with the indices 0 to 5.
    const indices = Uint32Array.from({ length: corners.length / 3 }, (_, i) => i);
    const { chf, stats } = navmeshBuild(corners, indices, { floor, anchor, anchors: others, agent });
    return { mesh: exportNavmesh({ chf }), ms: stats.ms };
  },
};
export type NavmeshCalls = typeof calls;

serveCalls(calls);
