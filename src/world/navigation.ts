/** Builds navigation meshes in a worker, so that foes find their way in dungeons and forts. */

import type { Vec3 } from '../core/units';
import { INDOOR_AGENT, WALKING_AGENT } from '../physics/navmeshBuild';
import { NavWays } from '../physics/navWays';
import type { SolidWorld } from '../physics/solidWorld';
import { TriangleList } from '../physics/triangles';
import type { InnerScene } from '../scenes/innerScene';
import { ROOM_PREFIX } from '../scenes/interior/placedPieces';
import { WorkerPool } from '../systems/workers/calls';
import type { NavmeshCalls } from '../systems/workers/navmeshWorker';

/** Milliseconds above which a warning is logged. */
const SLOW_MS = 4000;
const WHOLE_SCENE_M = 1e4;

/** Two corners of a box, and points that can surely be reached. All are relative to `origin`. */
export interface OpenPlace {
  readonly name: string;
  readonly origin: Vec3;
  readonly low: Vec3;
  readonly high: Vec3;
  readonly anchors: readonly Vec3[];
}

export class Navigation {
  #pool: WorkerPool<NavmeshCalls> | null = null;

  /** Null if there is no walkable floor. */
  async waysOf(scene: InnerScene): Promise<NavWays | null> {
    const all = new TriangleList();
    all.begin(-WHOLE_SCENE_M, -WHOLE_SCENE_M, -WHOLE_SCENE_M, WHOLE_SCENE_M, WHOLE_SCENE_M, WHOLE_SCENE_M);
    scene.stage.collider.gather(all);
    // Without doors, which foes can open, and lifts, which move.
    const walls = new Set<string | null>(scene.plan.parts.map(({ name }) => `${scene.plan.key}/${name}`));
    const corners = new Float32Array(all.count * 9);
    let count = 0;
    for (let i = 0; i < all.count; i++) {
      const key = all.keys[i] ?? null;
      if (!walls.has(key) && !key?.startsWith(ROOM_PREFIX)) continue;
      for (let at = i * 9; at < i * 9 + 9; at++) corners[count++] = all.corners[at]!;
    }
    const anchors = [...scene.markers()]
      .filter(({ what }) => what.kind !== 'seat')
      .map(({ position }) => [...position] as const);
    const agent = scene.mode === 'interior' ? INDOOR_AGENT : WALKING_AGENT;
    return this.#build(scene.plan.key, corners.subarray(0, count), anchors, agent);
  }

  /**
   * For something outdoors. The mesh is relative to `place.origin`, as the scene's origin may move while the
   * worker is busy.
   */
  async waysAround(solid: SolidWorld, place: OpenPlace): Promise<NavWays | null> {
    const { name, origin, low, high, anchors } = place;
    const all = new TriangleList();
    const at = (corner: Vec3, axis: 0 | 1 | 2) => corner[axis] + origin[axis];
    all.begin(at(low, 0), at(low, 1), at(low, 2), at(high, 0), at(high, 1), at(high, 2));
    solid.gather(all);
    const corners = Float32Array.from(
      all.corners.subarray(0, all.count * 9),
      (part, index) => part - origin[index % 3]!,
    );
    return this.#build(name, corners, anchors);
  }

  async #build(
    name: string,
    corners: Float32Array,
    anchors: readonly Vec3[],
    agent = WALKING_AGENT,
  ): Promise<NavWays | null> {
    if (corners.length === 0 || anchors.length === 0) return null;
    this.#pool ??= new WorkerPool(
      1,
      () => new Worker(new URL('../systems/workers/navmeshWorker.ts', import.meta.url), { type: 'module' }),
      0,
    );
    let lowest = Infinity;
    for (let at = 1; at < corners.length; at += 3) lowest = Math.min(lowest, corners[at]!);
    const floor = lowest - 1;
    const built = await this.#pool.ask('navmesh', { corners: corners.slice(), anchors, floor, agent });
    if (!built) return null;
    if (built.ms > SLOW_MS) console.warn(`[navmesh] ${name} took ${built.ms} ms`);
    return built.mesh.p.length > 0 ? NavWays.read(built.mesh) : null;
  }

  close(): void {
    this.#pool?.stop();
  }
}
