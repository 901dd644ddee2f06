/**
 * Furniture on a boat's deck. All its models are drawn as one mesh; each piece has its own collision mesh.
 */

import { type mat4, vec3 } from 'gl-matrix';
import { mergeMeshes } from '../../assets/mergeMeshes';
import type { Vec3 } from '../../core/units';
import type { BillboardBatch, GpuMesh, Light } from '../../render/types';
import { furnishingOf, type PlacedPiece } from '../../rules/property/furnishings';
import { LAMPLIGHT, lampOf, pictureOf } from '../../scenes/interior/placedPieces';
import { type Place, placedIn, placeMatrix } from '../../scenes/placing';
import type { Stage } from '../../scenes/stage';

export class DeckFurniture {
  readonly #mesh: GpuMesh | null;
  readonly #sprites: { readonly batch: BillboardBatch; readonly at: Vec3 }[] = [];
  readonly #lamps: { readonly light: Light; readonly at: Vec3 }[] = [];
  /** Collider keys of the pieces that are solid now. */
  #solid: string[] = [];

  /** All assets of the pieces must be loaded before. */
  constructor(
    private readonly stage: Stage,
    /** Prefix of the collider keys of the pieces. */
    private readonly prefix: string,
    private readonly pieces: readonly PlacedPiece[],
  ) {
    const { art } = stage;
    const { renderer } = art;
    const models = pieces.flatMap((piece) => {
      const model = furnishingOf(piece.key)?.model;
      return model ? [{ mesh: art.data.mesh(model), matrix: placeMatrix(piece) }] : [];
    });
    this.#mesh = models.length > 0 ? renderer.createMesh(mergeMeshes(models), prefix) : null;
    for (const piece of pieces) {
      const picture = pictureOf(piece);
      const at = piece.position;
      if (picture && renderer.hasArchive(picture[0])) {
        const size = renderer.spriteSize(...picture);
        this.#sprites.push({ batch: renderer.createBillboardBatch(...picture, size, [at]), at });
      }
      const lamp = lampOf(art, piece);
      if (lamp) {
        const light = renderer.createLight([...at], LAMPLIGHT, lamp.reach, true);
        this.#lamps.push({ light, at: [at[0], at[1] + lamp.height, at[2]] });
      }
    }
  }

  /** Call in each frame with the boat's matrix. */
  draw(matrix: mat4): void {
    const { renderer } = this.stage.art;
    if (this.#mesh) renderer.drawMesh(this.#mesh, matrix, null);
    for (const { batch, at } of this.#sprites) vec3.transformMat4(batch.positions[0]!, at, matrix);
    for (const { light, at } of this.#lamps) vec3.transformMat4(light.position, at, matrix);
  }

  /** Adds the collision meshes for a boat at rest at this place. */
  addColliders(boat: Place): void {
    const { collider, art } = this.stage;
    this.removeColliders();
    for (const piece of this.pieces) {
      const model = furnishingOf(piece.key)?.model;
      if (!model) continue;
      const { positions, indices } = art.data.mesh(model);
      const key = this.prefix + piece.id;
      collider.addMesh(key, positions, indices, placeMatrix(placedIn(piece, boat)));
      this.#solid.push(key);
    }
  }

  lift(metres: number): void {
    for (const key of this.#solid) this.stage.collider.liftBucket(key, metres);
  }

  removeColliders(): void {
    for (const key of this.#solid) this.stage.collider.removeBucket(key);
    this.#solid = [];
  }

  release(): void {
    this.removeColliders();
    this.#mesh?.release();
    for (const { batch } of this.#sprites) batch.release();
    for (const { light } of this.#lamps) light.release();
  }
}
