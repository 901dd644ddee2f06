/**
 * Furniture, sprites and wall decoration that the player has placed in a room. All models together need one
 * or two draw calls, and so do all sprites. Each piece can be hit by rays and has collisions.
 */

import { mat4 } from 'gl-matrix';
import type { CpuMesh } from '../../assets/records';
import type { FloatingOrigin, PositionHolder } from '../../core/floatingOrigin';
import { clamp } from '../../core/maths/scalar';
import { runToEnd } from '../../core/steps';
import type { MutableVec3, Vec3 } from '../../core/units';
import type { DecalMark } from '../../render/passes/decals';
import type { Releasable } from '../../render/types';
import { type FlatRef, itemDecorPlacement } from '../../rules/items/decorItems';
import { furnishingOf, type PlacedPiece } from '../../rules/property/furnishings';
import { placeMatrix } from '../placing';
import type { SceneArt } from '../sceneArt';
import type { Stage } from '../stage';

/** Prefix of the collider keys of furniture that belongs to a person of a quest. */
export const ROOM_PREFIX = 'room:';

export const LAMPLIGHT: Vec3 = [1, 0.78, 0.48];
/** Height of a flame as a fraction of its sprite's. */
const FLAME = 0.85;

/** The sprite of a piece; null for a model, or if the sprite no longer exists. */
export function pictureOf({ key, item }: Pick<PlacedPiece, 'key' | 'item'>): FlatRef | null {
  return item ? (itemDecorPlacement(item)?.flat ?? null) : (furnishingOf(key)?.picture ?? null);
}

/** Loads the textures of all pieces. Must be called before `show`. */
export async function preparePieces(art: SceneArt, pieces: readonly PlacedPiece[]): Promise<void> {
  const archives = new Set<number>();
  for (const piece of pieces) {
    const picture = pictureOf(piece);
    if (picture) archives.add(picture[0]);
    const model = furnishingOf(piece.key)?.model;
    if (model) for (const { textureArchive } of art.data.mesh(model).subMeshes) archives.add(textureArchive);
  }
  await art.showArchives(archives);
}

interface Extent {
  readonly radius: number;
  readonly height: number;
}

const MAX_RADIUS = 1.2;
/** Sprites are flat: a wider space would hide what stands in front of them. */
const MAX_SPRITE_RADIUS = 0.5;

/** Cached, because a room can have hundreds of one kind. */
const measured = new WeakMap<CpuMesh, Extent>();

function measure(mesh: CpuMesh): Extent {
  const { positions } = mesh;
  let [radius, height] = [0.2, 0.1];
  for (let at = 0; at < positions.length; at += 3) {
    radius = Math.max(radius, Math.abs(positions[at]!), Math.abs(positions[at + 2]!));
    height = Math.max(height, positions[at + 1]!);
  }
  const extent = { radius: Math.min(radius, MAX_RADIUS), height };
  measured.set(mesh, extent);
  return extent;
}

/** Size of a piece as an upright cylinder. */
export function extentOf(art: SceneArt, piece: Pick<PlacedPiece, 'key' | 'item' | 'normal'>): Extent {
  const model = furnishingOf(piece.key)?.model;
  if (!model) {
    const picture = pictureOf(piece);
    // The catalogue also has pieces whose sprites are not loaded yet.
    if (!picture || !art.renderer.hasArchive(picture[0])) return { radius: 0.3, height: 0.7 };
    const { w, h } = art.renderer.spriteSize(...picture);
    // On a wall it can be turned.
    return { radius: clamp(w / 2, 0.3, MAX_SPRITE_RADIUS), height: hangs(piece) ? Math.max(w, h) : h };
  }
  const mesh = art.data.mesh(model);
  return measured.get(mesh) ?? measure(mesh);
}

/** Height range in metres of things on a piece of furniture: from its foot, and up to its top. */
const [ABOVE_FOOT, ABOVE_TOP] = [0.1, 0.05] as const;

/** Whether a point, in the coordinates of a piece of furniture, is on its top or on one of its shelves. */
export function isOnFurniture({ positions }: CpuMesh, [x, y, z]: Vec3): boolean {
  const low = [0, 0, 0];
  const high = [0, 0, 0];
  for (let at = 0; at < positions.length; at++) {
    low[at % 3] = Math.min(low[at % 3]!, positions[at]!);
    high[at % 3] = Math.max(high[at % 3]!, positions[at]!);
  }
  const isAbove = x > low[0]! && x < high[0]! && z > low[2]! && z < high[2]!;
  return isAbove && y > ABOVE_FOOT && y < high[1]! + ABOVE_TOP;
}

/** Light radius and height of a piece's flame; null if it has none. */
export function lampOf(
  art: SceneArt,
  piece: PlacedPiece,
): { readonly reach: number; readonly height: number } | null {
  const gives = furnishingOf(piece.key)?.gives;
  return gives?.kind === 'light'
    ? { reach: gives.amount, height: extentOf(art, piece).height * FLAME * (piece.size ?? 1) }
    : null;
}

export const hangs = ({ normal }: Pick<PlacedPiece, 'normal'>): boolean => Math.abs(normal[1]) < 0.5;

interface Hung {
  readonly flat: FlatRef;
  readonly marks: (DecalMark & { readonly position: MutableVec3 })[];
}

export class PlacedPieces implements PositionHolder {
  readonly #shown: Releasable[] = [];
  readonly #hung = new Map<string, Hung>();
  #solid: string[] = [];
  readonly #leave: () => void;

  constructor(
    private readonly stage: Stage,
    /** Converts a point in the rooms' coordinates to the scene. */
    private readonly toScene: (point: Vec3) => Vec3,
    origin: FloatingOrigin,
    /** Prefix of the pieces' collider keys. */
    private readonly prefix: string,
  ) {
    this.#leave = origin.register(this);
  }

  /** Replaces everything shown. Call it again after any change. */
  show(pieces: readonly PlacedPiece[]): void {
    this.#clear();
    const { art, collider } = this.stage;
    const { renderer } = art;
    const origin = this.toScene([0, 0, 0]);
    const models = pieces.flatMap((piece) => {
      const model = furnishingOf(piece.key)?.model;
      if (!model) return [];
      const mesh = art.data.mesh(model);
      if (mesh.indices.length === 0) return [];
      const { size = 1 } = piece;
      const matrix = mat4.scale(placeMatrix(piece), placeMatrix(piece), [size, size, size]);
      const key = this.prefix + piece.id;
      collider.addMesh(key, mesh.positions, mesh.indices, matrix, origin);
      this.#solid.push(key);
      return [{ mesh, matrix }];
    });
    if (models.length > 0) this.#shown.push(runToEnd(renderer.createStatics(models, () => origin)));
    const pictures = pieces.flatMap((piece) => {
      const flat = pictureOf(piece);
      return flat && renderer.hasArchive(flat[0]) ? [{ piece, flat }] : [];
    });
    const flats = pictures
      .filter(({ piece }) => !hangs(piece))
      .map(({ piece: { key, position, size = 1 }, flat: [archive, record] }) => ({
        archive,
        record,
        position,
        scale: size,
        floats: furnishingOf(key)?.stands === 'ceiling',
      }));
    if (flats.length > 0) this.#shown.push(runToEnd(renderer.createFlats(flats, () => origin)));
    for (const { piece, flat } of pictures) {
      if (hangs(piece)) this.#hang(piece, flat);
    }
    for (const piece of pieces) this.#kindle(piece);
  }

  #hang(piece: PlacedPiece, flat: FlatRef): void {
    const key = flat.join('.');
    const hung = this.#hung.get(key) ?? { flat, marks: [] };
    this.#hung.set(key, hung);
    hung.marks.push({
      position: [...this.toScene(piece.position)],
      normal: piece.normal,
      size: extentOf(this.stage.art, piece).height,
      keepsShape: true,
      turn: piece.yaw,
      opacity: 1,
    });
  }

  #kindle(piece: PlacedPiece): void {
    const { art } = this.stage;
    const lamp = lampOf(art, piece);
    if (!lamp) return;
    const [x, y, z] = this.toScene(piece.position);
    this.#shown.push(art.renderer.createLight([x, y + lamp.height, z], LAMPLIGHT, lamp.reach, true));
  }

  /** Draws wall decoration. Called in each frame. */
  draw(): void {
    for (const { flat, marks } of this.#hung.values())
      this.stage.art.renderer.decals.add(marks, flat[0], flat[1]);
  }

  /** The renderer and the collider shift their own positions. */
  offsetOrigin(dx: number, dz: number): void {
    for (const { marks } of this.#hung.values()) {
      for (const { position } of marks) {
        position[0] += dx;
        position[2] += dz;
      }
    }
  }

  #clear(): void {
    for (const shown of this.#shown.splice(0)) shown.release();
    for (const key of this.#solid) this.stage.collider.removeBucket(key);
    this.#solid = [];
    this.#hung.clear();
  }

  release(): void {
    this.#clear();
    this.#leave();
  }
}
