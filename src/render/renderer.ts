/**
 * The renderer draws the world that the scenes put up.
 *
 * How a scene uses it:
 * 1. `addArchive` for every texture archive it will name. A record is decoded when something first shows it.
 * 2. Things that stand are made once and released once: `createGround` for a map pixel, `createStatics` for a
 *    town block, a room or a vault (all its models merged into a draw or two), `createFlats` for trees, chests
 *    and whoever never moves, `createLight`. Their positions count from an origin that the floating origin shifts.
 * 3. Things that move: a `createFigure` for a person or creature, whose fields are changed at will, and
 *    `drawMesh` in each frame for doors, lifts and ships.
 * 4. A frame: `beginFrame(camera, environment, seconds)`, any `drawMesh` and `drawOverlay`, `endFrame()`.
 *
 * What is put up twice costs twice; what is not released stays. A lost graphics context comes back by itself
 * with everything that was up.
 */

import type { CpuMesh, TextureArchive } from '../assets/records';
import type { PositionHolder } from '../core/floatingOrigin';
import type { Vec3 } from '../core/units';
import type {
  BillboardBatch,
  Camera,
  Environment,
  Figure,
  FlatPlacement,
  FrameFigures,
  FrameInfo,
  GpuMesh,
  GroundPicture,
  Light,
  Look,
  MeshExtras,
  OverlayPicture,
  PlacedMesh,
  Standing,
} from './types';

export interface Renderer extends PositionHolder {
  readonly frameInfo: FrameInfo;
  readonly figures: FrameFigures;
  readonly look: Look;

  /** Takes effect with the next frame. */
  setLook(look: Look): void;
  /** Size of the canvas in pixels of the screen. */
  resize(width: number, height: number): void;

  /** Makes an archive's records known; a later one of the same number takes the earlier one's place. */
  addArchive(archive: TextureArchive): void;

  createGround(picture: GroundPicture, origin: Vec3): Standing;
  createStatics(meshes: readonly PlacedMesh[], origin: Vec3): Standing;
  createFlats(flats: readonly FlatPlacement[], origin: Vec3): Standing;
  /** A still water surface indoors: a rectangle from the origin eastwards and northwards. */
  createPool(width: number, depth: number, origin: Vec3): Standing;
  /** Ends whatever the four above made. */
  release(standing: Standing): void;

  createFigure(archive: number): Figure;
  releaseFigure(figure: Figure): void;
  createLight(position: Vec3, colour: Vec3, radius: number, flickers: boolean): Light;
  releaseLight(light: Light): void;

  createBillboardBatch(
    archive: number,
    record: number,
    size: number | { readonly w: number; readonly h: number },
    positions: readonly Vec3[],
  ): BillboardBatch;
  destroyBillboardBatch(batch: BillboardBatch): void;

  createMesh(mesh: CpuMesh, name: string): GpuMesh;
  destroyMesh(mesh: GpuMesh): void;

  /** The camera and environment are read now; the caller keeps and reuses both. */
  beginFrame(camera: Camera, environment: Environment, seconds: number): void;
  /** Between the two; the matrix is column-major. */
  drawMesh(mesh: GpuMesh, matrix: ArrayLike<number>, extras: MeshExtras | null): void;
  drawOverlay(picture: OverlayPicture): void;
  endFrame(): void;

  /** The picture of the last frame, cut to the wanted shape: for save slots and screenshots. */
  capture(width: number, height: number): Promise<Blob>;
  /** Releases everything, the graphics context too. */
  dispose(): void;
}
