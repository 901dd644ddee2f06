/** What stands along the roads of a map pixel: bridges, milestones, signposts, shrines, the fences of fields. */

import { LANDMARK_MODEL, WAYSIDE_MODEL } from '../../core/codes/wayside';
import type { PositionHolder } from '../../core/floatingOrigin';
import type { MapPixel, MutableVec3, Vec3 } from '../../core/units';
import type { WaysidePiece } from '../../land/roads/wayside';
import type { PlacedMesh, Standing } from '../../render/types';
import { t } from '../../text/textManager';
import { placeMatrix } from '../placing';
import type { Stage } from '../stage';
import { type Thing, USE_REACH } from '../things';

const MODELS = { ...WAYSIDE_MODEL, ...LANDMARK_MODEL };

export class WaysideStage implements PositionHolder {
  isWhole = false;
  readonly #key: string;
  readonly #origin: MutableVec3;
  #standing: Standing | null = null;
  readonly #undo: (() => void)[] = [];

  constructor(
    private readonly stage: Stage,
    private readonly pixel: MapPixel,
    private readonly pieces: readonly WaysidePiece[],
    /** Scene position of the map pixel's corner. */
    corner: Vec3,
  ) {
    this.#key = `wayside:${pixel.x},${pixel.y}`;
    this.#origin = [...corner];
  }

  async prepare(): Promise<void> {
    const { art } = this.stage;
    const wanted = new Set<number>();
    for (const { kind } of this.pieces) {
      for (const { textureArchive } of art.data.mesh(MODELS[kind]).subMeshes) wanted.add(textureArchive);
    }
    await art.showArchives(wanted);
  }

  *putUp(): Generator<void> {
    const { art, collider, things } = this.stage;
    const statics: PlacedMesh[] = [];
    for (const piece of this.pieces) {
      const mesh = art.data.mesh(MODELS[piece.kind]);
      if (mesh.indices.length === 0) continue;
      const matrix = placeMatrix(piece);
      statics.push({ mesh, matrix });
      collider.addMesh(this.#key, mesh.positions, mesh.indices, matrix, this.#origin);
      const thing = this.#thing(piece);
      if (thing) this.#undo.push(things.add(thing));
      yield;
    }
    if (statics.length > 0) this.#standing = yield* art.renderer.createStatics(statics, () => this.#origin);
    this.isWhole = true;
  }

  /** What one can read, or pray at. */
  #thing({ kind, position }: WaysidePiece): Thing | null {
    const { services } = this.stage;
    const [x, y, z] = position;
    const common = {
      position: [x + this.#origin[0], y + this.#origin[1], z + this.#origin[2]] satisfies MutableVec3,
      solid: null,
      reach: USE_REACH,
    };
    const read = () => services.readSignpost(this.pixel);
    if (kind === 'signpost' || kind === 'milestone') {
      const [radius, height] = kind === 'signpost' ? [0.7, 3.1] : [0.5, 1.2];
      return { ...common, kind: 'sign', radius, height, name: read, use: () => {} };
    }
    if (kind !== 'shrine') return null;
    const name = () => t('wayside.shrine');
    return { ...common, kind: 'thing', radius: 1.1, height: 3, name, use: () => services.pray() };
  }

  /** The renderer, the collider and the list of things move what they hold by themselves. */
  offsetOrigin(dx: number, dy: number, dz: number): void {
    this.#origin[0] += dx;
    this.#origin[1] += dy;
    this.#origin[2] += dz;
  }

  set visible(visible: boolean) {
    if (this.#standing) this.#standing.visible = visible;
  }

  release(): void {
    const { art, collider } = this.stage;
    collider.removeBucket(this.#key);
    if (this.#standing) art.renderer.release(this.#standing);
    for (const undo of this.#undo) undo();
  }
}
