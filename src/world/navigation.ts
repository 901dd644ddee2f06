/** Lets those who live in a dungeon know their way about: its mesh is built by a worker while the player looks around. */

import { NavWays } from '../physics/navWays';
import { TriangleList } from '../physics/triangles';
import type { InnerScene } from '../scenes/innerScene';
import { WorkerTeam } from '../systems/workers/calls';
import type { NavmeshCalls } from '../systems/workers/navmeshWorker';

/** A layout that takes longer is worth a look. */
const SLOW_MS = 4000;
const FAR = 1e4;

export class Navigation {
  #team: WorkerTeam<NavmeshCalls> | null = null;

  /** Null when there is nowhere to walk. */
  async waysOf(scene: InnerScene): Promise<NavWays | null> {
    const all = new TriangleList();
    scene.stage.collider.gather(-FAR, -FAR, -FAR, FAR, FAR, FAR, all);
    // Doors are no walls to those who can open them, and lifts are elsewhere in a moment.
    const walls = new Set<string | null>(scene.plan.parts.map(({ name }) => `${scene.plan.key}/${name}`));
    const corners = new Float32Array(all.count * 9);
    let count = 0;
    let lowest = Infinity;
    for (let i = 0; i < all.count; i++) {
      if (!walls.has(all.keys[i] ?? null)) continue;
      for (let at = i * 9; at < i * 9 + 9; at++) corners[count++] = all.corners[at]!;
      lowest = Math.min(lowest, all.corners[i * 9 + 1]!);
    }
    const anchors = [...scene.markers()]
      .filter(({ what }) => what.kind !== 'seat')
      .map(({ position }) => [...position] as const);
    if (count === 0 || anchors.length === 0) return null;
    this.#team ??= new WorkerTeam(
      1,
      () => new Worker(new URL('../systems/workers/navmeshWorker.ts', import.meta.url), { type: 'module' }),
    );
    const built = await this.#team.ask('navmesh', {
      corners: corners.slice(0, count),
      anchors,
      floor: lowest - 1,
    });
    if (!built) return null;
    if (built.ms > SLOW_MS) console.warn(`[navmesh] ${scene.plan.key} took ${built.ms} ms`);
    return built.mesh.polys.length > 0 ? new NavWays(built.mesh) : null;
  }

  close(): void {
    this.#team?.stop();
  }
}
