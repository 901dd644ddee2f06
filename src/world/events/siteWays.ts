/** Paths out of a fort, camp or ruin, so that the foes in it can reach the player outside. */

import type { WayFinder } from '../../combat/battlefield';
import { clamp } from '../../core/maths/scalar';
import type { MutableVec3, Vec3 } from '../../core/units';
import type { NavWays } from '../../physics/navWays';
import type { WildStage } from '../../scenes/exterior/wildStage';
import type { Navigation } from '../navigation';
import type { Uses } from '../uses';

/**
 * Metres around the walls that the navigation mesh covers, and the distance from its edge at which points are
 * surely on it.
 */
const MESH_MARGIN = 14;
const EDGE_MARGIN = 2;
/** Height of the mesh in metres, above and below the middle of the site. */
const MESH_HEIGHT = 30;

export class SiteWays implements WayFinder {
  #site: WildStage | null = null;
  #ways: NavWays | null = null;
  readonly #from: MutableVec3 = [0, 0, 0];
  readonly #to: MutableVec3 = [0, 0, 0];

  constructor(
    private readonly world: Uses<'controller' | 'groundHeight'>,
    private readonly navigation: Navigation,
  ) {}

  /** Paths around this site. Null without one, and while the mesh is being built. */
  of(site: WildStage | null): WayFinder | null {
    if (site !== this.#site) {
      this.#site = site;
      this.#ways = null;
      if (site) void this.#buildMesh(site);
    }
    return this.#ways && this;
  }

  async #buildMesh(site: WildStage): Promise<void> {
    const [east, north] = site.size;
    const [, level] = site.middle;
    const edge = MESH_MARGIN - EDGE_MARGIN;
    const anchors = [-edge, east / 2, east + edge].flatMap((x) =>
      [-edge, north / 2, north + edge].map((z) => this.#onGround(site, x, z)),
    );
    try {
      const ways = await this.navigation.waysAround(this.world.controller.scene.stage.collider, {
        name: site.key,
        origin: [...site.origin],
        low: [-MESH_MARGIN, level - MESH_HEIGHT, -MESH_MARGIN],
        high: [east + MESH_MARGIN, level + MESH_HEIGHT, north + MESH_MARGIN],
        anchors,
      });
      if (this.#site === site) this.#ways = ways;
    } catch (error) {
      console.warn('[navmesh] foes move without it:', error);
    }
  }

  #onGround({ origin }: WildStage, x: number, z: number): Vec3 {
    return [x, this.world.groundHeight(x + origin[0], z + origin[2]) - origin[1], z];
  }

  covers(position: Vec3): boolean {
    return this.#site !== null && !this.#clampToMesh(this.#site, position, this.#from);
  }

  findWay(from: Vec3, to: Vec3, corners: Float32Array): number {
    const site = this.#site;
    if (!site || !this.#ways) return 0;
    const leaves = this.#clampToMesh(site, to, this.#to);
    if (this.#clampToMesh(site, from, this.#from)) return 0;
    let count = this.#ways.findWay(this.#from, this.#to, corners);
    for (let at = 0; at < count * 3; at++) corners[at]! += site.origin[at % 3]!;
    // Adds the target outside the mesh as the last point.
    if (leaves && count > 0 && count * 3 < corners.length) corners.set(to, 3 * count++);
    return count;
  }

  /**
   * Writes a scene point into `into`, in the site's frame and clamped to the mesh. Returns true if it had to
   * be clamped.
   */
  #clampToMesh(site: WildStage, [x, y, z]: Vec3, into: MutableVec3): boolean {
    const { origin, size } = site;
    const edge = MESH_MARGIN - EDGE_MARGIN;
    const [east, north] = [x - origin[0], z - origin[2]];
    into[0] = clamp(east, -edge, size[0] + edge);
    into[1] = y - origin[1];
    into[2] = clamp(north, -edge, size[1] + edge);
    const isElsewhere = into[0] !== east || into[2] !== north;
    if (isElsewhere) into[1] = this.#onGround(site, into[0], into[2])[1];
    return isElsewhere;
  }
}
