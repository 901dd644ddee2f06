/** Objects along the roads of a map pixel: bridges, milestones, signposts, shrines and fences. */

import { LANDMARK_MODEL, MILL_SHAFT, WAYSIDE_MODEL } from '../../core/codes/wayside';
import type { PositionHolder } from '../../core/floatingOrigin';
import type { MapPixel, MutableVec3, Vec3 } from '../../core/units';
import type { WaysidePiece } from '../../land/roads/wayside';
import type { PlacedMesh, Standing } from '../../render/types';
import { t } from '../../text/textManager';
import { textureUnder } from '../floorOf';
import { placeMatrix } from '../placing';
import type { Stage } from '../stage';
import { type Thing, USE_REACH } from '../things';

const MODELS = { ...WAYSIDE_MODEL, ...LANDMARK_MODEL };

export class WaysideStage implements PositionHolder {
  /**
   * Becomes true only when `putUp` has run to its end, after the last piece and the static meshes.
   */
  isWhole = false;
  readonly key: string;
  /**
   * A copy of the corner, because `offsetOrigin` changes it in place and the caller's array must
   * stay as it is.
   */
  readonly #origin: MutableVec3;
  #standing: Standing | null = null;
  readonly #undo: (() => void)[] = [];
  readonly #mills: readonly WaysidePiece[];
  /**
   * Working matrix that `drawSails` fills anew for each windmill.
   */
  readonly #sails = new Float32Array(16);

  constructor(
    private readonly stage: Stage,
    private readonly pixel: MapPixel,
    private readonly pieces: readonly WaysidePiece[],
    /** Scene position of the map pixel's corner. */
    corner: Vec3,
  ) {
    this.key = `wayside:${pixel.x},${pixel.y}`;
    this.#origin = [...corner];
    this.#mills = pieces.filter(({ kind }) => kind === 'windmill');
  }

  async prepare(): Promise<void> {
    const { art } = this.stage;
    const wanted = new Set<number>();
    const models = this.pieces.map(({ kind }) => MODELS[kind]);
    // Sails are no piece of their own, so their textures have to be requested here. They are drawn
    // separately because they turn.
    if (this.#mills.length > 0) models.push(MODELS.millSails);
    for (const model of models) {
      for (const { textureArchive } of art.data.mesh(model).subMeshes) wanted.add(textureArchive);
    }
    await art.showArchives(wanted);
  }

  /**
   * Adds one piece per step: its walls go to the collider at once, while its mesh waits in
   * `statics` until all pieces are collected. Pieces therefore block the player before they can be
   * seen.
   */
  *putUp(): Generator<void> {
    const { art, collider, things } = this.stage;
    const statics: PlacedMesh[] = [];
    for (const piece of this.pieces) {
      const mesh = art.data.mesh(MODELS[piece.kind]);
      // A piece without triangles is skipped entirely: it gets no walls and no interaction either.
      if (mesh.indices.length === 0) continue;
      const matrix = placeMatrix(piece);
      statics.push({ mesh, matrix });
      collider.addMesh(this.key, mesh.positions, mesh.indices, matrix, this.#origin);
      const thing = this.#thing(piece);
      if (thing) this.#undo.push(things.add(thing));
      yield;
    }
    // The origin is passed as a function, since it can move between the steps of this generator.
    if (statics.length > 0) this.#standing = yield* art.renderer.createStatics(statics, () => this.#origin);
    this.isWhole = true;
  }

  /** The texture directly under a point, as `archive_record`. */
  surfaceUnder([x, y, z]: Vec3): string | null {
    // Pieces are placed relative to the corner of the map pixel, so the scene point is converted
    // to the same frame below.
    const models = this.pieces.map((piece) => ({
      ...piece,
      mesh: this.stage.art.data.mesh(MODELS[piece.kind]),
    }));
    return textureUnder(models, [x - this.#origin[0], y - this.#origin[1], z - this.#origin[2]]);
  }

  /** The interaction with a signpost, milestone or shrine. */
  #thing({ kind, position }: WaysidePiece): Thing | null {
    const { services } = this.stage;
    const [x, y, z] = position;
    const common = {
      position: [x + this.#origin[0], y + this.#origin[1], z + this.#origin[2]] satisfies MutableVec3,
      solid: null,
      reach: USE_REACH,
    };
    // The text of a sign is its name, read when the name is asked for. That is why `use` does
    // nothing for signposts and milestones.
    const read = () => services.readSignpost(this.pixel);
    if (kind === 'signpost' || kind === 'milestone') {
      const [radius, height] = kind === 'signpost' ? [0.7, 3.1] : [0.5, 1.2];
      return { ...common, kind: 'sign', radius, height, name: read, use: () => {} };
    }
    if (kind !== 'shrine') return null;
    const name = () => t('wayside.shrine');
    return { ...common, kind: 'thing', radius: 1.1, height: 3, name, use: () => services.pray() };
  }

  /** Draws the sails of windmills. Called in each frame. */
  drawSails(turn: number): void {
    // Before `putUp` has created the static meshes there is no mill to carry the sails, and a
    // hidden one needs none.
    if (!this.#standing?.visible) return;
    const { art } = this.stage;
    for (const { position, yaw } of this.#mills) {
      const [sin, cos] = [Math.sin(yaw), Math.cos(yaw)];
      // Adding the yaw gives mills that face different ways different sail angles at the same
      // moment. With yaw 0 and a quarter turn, `up` is 1 and `across` is 0, so the model's x axis
      // points straight up and its z axis, the shaft, stays level.
      const [up, across] = [Math.sin(turn + yaw), Math.cos(turn + yaw)];
      const m = this.#sails;
      m.set([across * cos, up, -across * sin, 0, -up * cos, across, up * sin, 0, sin, 0, cos, 0]);
      // The hub lies in front of the mill along its heading, and above its base.
      m[12] = this.#origin[0] + position[0] + sin * MILL_SHAFT.before;
      m[13] = this.#origin[1] + position[1] + MILL_SHAFT.high;
      m[14] = this.#origin[2] + position[2] + cos * MILL_SHAFT.before;
      m[15] = 1;
      art.renderer.drawMesh(art.gpuMesh(MODELS.millSails), m, null);
    }
  }

  /** The renderer, the collider and `Things` shift their own positions. */
  offsetOrigin(dx: number, dz: number): void {
    // The sails and `surfaceUnder` read this origin directly, so they would be left behind without
    // the shift. Heights do not change.
    this.#origin[0] += dx;
    this.#origin[2] += dz;
  }

  release(): void {
    const { collider } = this.stage;
    // All pieces were added under the same key, so one call removes their walls.
    collider.removeBucket(this.key);
    this.#standing?.release();
    for (const undo of this.#undo) undo();
  }
}
