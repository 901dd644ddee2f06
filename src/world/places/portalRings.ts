/**
 * Portals of the player's places: two rings of light. A player who walks into one comes out of the other,
 * with the same offset. Other actors cannot use them.
 */

import { mat4 } from 'gl-matrix';
import { SOUND } from '../../core/codes/sounds';
import type { PositionHolder } from '../../core/floatingOrigin';
import type { MutableVec3, Vec3 } from '../../core/units';
import type { GpuMesh, Light, MeshExtras } from '../../render/types';
import type { Poi, PoiPortal } from '../../rules/property/poi';
import {
  editorGizmoModels,
  GIZMO_ARCHIVE,
  GIZMO_COLOURS,
  type GizmoName,
  portalVeil,
  portalWhirl,
} from '../../scenes/editor/gizmos';
import {
  PORTAL_MARKER,
  type PortalMarker,
  type PortalSite,
  portalMarkers,
  RING,
  type Teleporter,
} from '../../scenes/editor/portals';
import { t } from '../../text/textManager';
import { hudText } from '../../ui/notify';
import type { WorldRuntime } from '../worldRuntime';
import { inScene, levelled, pixelsAway } from './poiLand';

/** Radius in metres within which the player is in a ring, and the range of its light. */
const RING_RADIUS = 0.75;
const LIGHT_RANGE = 12;
/** Radians per second at which the light in a ring turns. */
const TURN_SPEED = 0.8;
const BRIGHTNESS = 1.3;

/** Materials for the parts of a ring. */
interface RingLook {
  readonly ring: MeshExtras;
  readonly veil: MeshExtras;
  readonly whirl: MeshExtras;
}
function ringLook([red, green, blue]: Vec3): RingLook {
  const ring = { tint: [red * BRIGHTNESS, green * BRIGHTNESS, blue * BRIGHTNESS], glows: true } as const;
  return { ring, veil: { ...ring, transparency: 0.78 }, whirl: { ...ring, transparency: 0.5 } };
}
const LOOKS = {
  entrance: ringLook(GIZMO_COLOURS.PORTAL_ENTRANCE),
  exit: ringLook(GIZMO_COLOURS.PORTAL_EXIT),
} as const;
/** Material of a ring without a second end. */
const UNLIT: MeshExtras = { tint: [0.22, 0.26, 0.32] };

interface Ring {
  readonly poi: Poi;
  readonly marker: PortalMarker;
  readonly at: MutableVec3;
  /** Null if the second end is missing. */
  readonly light: Light | null;
}

const isPortal = (part: Poi['parts'][number]): part is PoiPortal => part.kind === 'portal';
const isWhole = (part: Poi['parts'][number]): part is PoiPortal & { readonly exit: Vec3 } =>
  part.kind === 'portal' && part.exit !== null;

export class PortalRings implements PositionHolder {
  readonly #rings = new Map<string, Ring>();
  readonly #meshes = new Map<GizmoName, GpuMesh>();
  /** Meshes of the moving light in the rings. */
  #shimmer: readonly [veil: GpuMesh, whirl: GpuMesh] | null = null;
  readonly #turned = mat4.create();
  #isPassing = false;
  /** True while the player is in a ring. They must leave it before it moves them again. */
  #inside = false;
  readonly #leave: () => void;

  constructor(private readonly world: WorldRuntime) {
    this.#leave = world.origin.register(this);
  }

  /** Adds the rings near the player, and removes the others. */
  async update(places: readonly Poi[]): Promise<void> {
    const { visit, scene } = this.world.controller;
    await visit.after(scene.stage.art.showArchives([GIZMO_ARCHIVE]), () => this.#updateRings(places));
  }

  #updateRings(places: readonly Poi[]): void {
    const { world } = this;
    const wanted = new Set<string>();
    for (const poi of places) {
      for (const part of poi.parts.filter(isPortal)) {
        for (const end of ['entrance', 'exit'] as const) {
          const point = end === 'entrance' ? part.at : part.exit;
          const key = `${poi.id}/${part.key}/${end}`;
          const isNear = point !== null && pixelsAway(world.streamer, poi, point) <= 1;
          const at = isNear && inScene(world.streamer, poi, point);
          if (!at) continue;
          wanted.add(key);
          if (!this.#rings.has(key)) this.#add(key, poi, part, end, at);
        }
      }
    }
    for (const key of this.#rings.keys()) if (!wanted.has(key)) this.#remove(key);
  }

  #add(key: string, poi: Poi, part: PoiPortal, end: PortalMarker['portal'], at: MutableVec3): void {
    const there = { entrance: { pos: at, yawDeg: part.turn }, exit: { pos: at } };
    const marker = portalMarkers(part.key, there).find(({ portal }) => portal === end)!;
    const colour = GIZMO_COLOURS[end === 'entrance' ? 'PORTAL_ENTRANCE' : 'PORTAL_EXIT'];
    const middle: Vec3 = [at[0], at[1] + RING / 2, at[2]];
    const light = part.exit && this.world.renderer.createLight(middle, colour, LIGHT_RANGE, false);
    const ring = { poi, marker, at, light };
    this.#rings.set(key, ring);
    if (this.#isIn(ring)) this.#inside = true;
  }

  #remove(key: string): void {
    const ring = this.#rings.get(key);
    ring?.light?.release();
    this.#rings.delete(key);
  }

  /** Removes the rings of a place, or all. The next `update` adds them again where they belong by then. */
  clear(poi: Poi | null = null): void {
    for (const [key, ring] of this.#rings) if (poi === null || ring.poi === poi) this.#remove(key);
  }

  get stands(): boolean {
    return this.#rings.size > 0;
  }

  offsetOrigin(dx: number, dz: number): void {
    for (const { at, marker } of this.#rings.values()) {
      at[0] += dx;
      at[2] += dz;
      marker.matrix[12]! += dx;
      marker.matrix[14]! += dz;
    }
  }

  // --- Per frame

  draw(): void {
    for (const ring of this.#rings.values()) this.#drawRing(ring);
  }

  #drawRing({ marker: { model, matrix, portal }, light }: Ring): void {
    const { renderer } = this.world;
    const look = LOOKS[portal];
    renderer.drawMesh(this.meshOf(model), matrix, light ? look.ring : UNLIT);
    if (!light) return;
    this.#shimmer ??= [
      renderer.createMesh(portalVeil(), 'veil'),
      renderer.createMesh(portalWhirl(), 'whirl'),
    ];
    const [veil, whirl] = this.#shimmer;
    renderer.drawMesh(veil, matrix, look.veil);
    mat4.rotateY(this.#turned, matrix, renderer.waveSeconds * TURN_SPEED);
    renderer.drawMesh(whirl, this.#turned, look.whirl);
  }

  /** Mesh of a marker, created at first use. */
  meshOf(name: GizmoName): GpuMesh {
    const known = this.#meshes.get(name);
    if (known) return known;
    const mesh = this.world.renderer.createMesh(editorGizmoModels()[name].mesh, name);
    this.#meshes.set(name, mesh);
    return mesh;
  }

  #isIn({ at }: Ring): boolean {
    const [x, y, z] = this.world.body.pos;
    return Math.hypot(x - at[0], z - at[2]) < RING_RADIUS && y > at[1] - 1 && y < at[1] + RING;
  }

  step(): void {
    const { hands, control } = this.world;
    let entered: Ring | null = null;
    for (const ring of this.#rings.values()) if (this.#isIn(ring)) entered = ring;
    const isNew = entered !== null && !this.#inside;
    this.#inside = entered !== null;
    // A portal moves neither a player who steers a boat nor one on an automatic journey.
    if (!entered || !isNew || this.#isPassing || hands.keysTaken || control.pilot) return;
    if (!entered.light) hudText(t('poi.unlit'));
    this._tryTeleporterPortals(siteOf(this.world, entered.poi), entered.marker);
  }

  /**
   * Moves the player if the marker is an end of a portal. Returns true for every such marker, even if the
   * portal no longer exists.
   */
  _tryTeleporterPortals(
    site: PortalSite,
    marker: Pick<PortalMarker, 'name' | 'portal' | 'teleporterKey'>,
  ): boolean {
    if (marker.name !== PORTAL_MARKER) return false;
    const teleporter = site.teleporters.get(marker.teleporterKey);
    if (!teleporter) return true;
    const { entrance, exit } = teleporter;
    const [here, there] = marker.portal === 'entrance' ? [entrance.pos, exit.pos] : [exit.pos, entrance.pos];
    void this.#teleport([there[0] - here[0], there[1] - here[1], there[2] - here[2]]);
    return true;
  }

  /** Moves the player by `way`, which keeps their offset from the ring. */
  async #teleport(way: Vec3): Promise<void> {
    const { world } = this;
    // A wounded companion would be lost.
    if (!world.mayLeave()) return;
    this.#isPassing = true;
    try {
      world.playAt(SOUND.SpellShock, world.body.pos, 0.5);
      await world.stepBy(way);
      world.playAt(SOUND.SpellShock, world.body.pos, 0.3);
    } finally {
      this.#isPassing = false;
    }
  }

  end(): void {
    this.clear();
    for (const mesh of [...this.#meshes.values(), ...(this.#shimmer ?? [])]) mesh.release();
    this.#leave();
  }
}

/** The portals of a place as points relative to its middle. Ground that is not loaded counts as height 0. */
function siteOf({ streamer }: WorldRuntime, poi: Poi): PortalSite {
  const teleporters = new Map<string, Teleporter>();
  for (const { key, at, exit, turn } of poi.parts.filter(isWhole)) {
    const [entrance, way] = [levelled(streamer, poi, at) ?? at, levelled(streamer, poi, exit) ?? exit];
    teleporters.set(key, { entrance: { pos: entrance, yawDeg: turn }, exit: { pos: way } });
  }
  return { teleporters };
}
