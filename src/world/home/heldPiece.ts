/** A piece in the player's hand. It can be turned and raised with keys, and is drawn where it would stand. */

import { EFFECTS_ARCHIVE } from '../../core/codes/textures';
import type { MutableVec3, Vec3 } from '../../core/units';
import type { DecalMark } from '../../render/passes/decals';
import type { BillboardBatch } from '../../render/types';
import { furnishingOf, type PlacedPiece } from '../../rules/property/furnishings';
import { goesOn, surfaceOf } from '../../rules/property/placement';
import { EFFECT } from '../../scenes/foes/bursts';
import { extentOf, hangs, pictureOf } from '../../scenes/interior/placedPieces';
import { placeMatrix } from '../../scenes/placing';
import type { Stage } from '../../scenes/stage';
import { type Action, type KeyCode, PAD_CROSS } from '../../systems/input/actions';
import { OfferedButtons } from '../../systems/input/handButtons';
import { input } from '../../systems/input/input';
import type { Uses } from '../uses';

const REACH = 6;
/** Metres in front of the player at which a piece is held if no surface is in reach. */
const HOLD_DISTANCE = 2.5;
const DOWN: Vec3 = [0, -1, 0];
const UP: Vec3 = [0, 1, 0];
/** Radians per notch of the wheel, and per second of a held key. Shift multiplies both by FINE. */
const NOTCH = Math.PI / 12;
const TURN = 1.8;
const FINE = 1 / 6;
/** A piece in the open turns to the player in steps of this size, so that it stays in line with the room. */
const FACING_STEP = Math.PI / 4;
const RAISE = 0.6;
const HIGHEST = 2.5;
const WRONG: Vec3 = [1, 0.45, 0.4];
/** Diameter of the ring around a piece, as a multiple of the piece's radius. */
const RING = 2.5;

/** The place where the player points, in the scene. */
export interface Spot {
  readonly at: Vec3;
  readonly yaw: number;
  /** Normal of the wall for a piece that hangs there, otherwise upwards. */
  readonly normal: Vec3;
  readonly fits: boolean;
}

export class HeldPiece {
  #batch: BillboardBatch | null = null;
  #raised = 0;
  readonly #releaseCross: () => void;
  readonly #buttons = new OfferedButtons(['turnLeft', 'turnRight', 'floatUp', 'floatDown']);
  /** The ring on the surface where the piece would stand. Empty if no surface is in reach. */
  #ring: readonly DecalMark[] = [];

  constructor(
    private readonly world: Uses<'control'>,
    private readonly stage: Stage,
    readonly piece: PlacedPiece,
    /** Radians by which the player has turned it. */
    public turned = piece.yaw,
  ) {
    input.movesPiece = true;
    this.#releaseCross = input.claim(Object.values(PAD_CROSS));
    this.#buttons.show(true);
  }

  turn(seconds: number): void {
    const notches = Number(input.pressed('viewFarther')) - Number(input.pressed('viewNearer'));
    const { up, right, down, left } = PAD_CROSS;
    const isHeld = (action: Action, way: KeyCode) => Number(input.held(action) || input.heldKey(way));
    const keys = isHeld('turnRight', right) - isHeld('turnLeft', left);
    const fine = input.heldKey('ShiftLeft') ? FINE : 1;
    this.turned += (notches * NOTCH + keys * TURN * seconds) * fine;
    const rises = isHeld('floatUp', up) - isHeld('floatDown', down);
    this.#raised = Math.max(0, Math.min(HIGHEST, this.#raised + rises * RAISE * seconds));
  }

  /**
   * Finds the place that the player looks at. A standing piece has its back to a nearby wall, or else faces the
   * player. `ground` is the yaw of the room or deck; without it, the piece does not turn to
   * the player. `isFurniture` tells from a collider key whether it is furniture, on which large pieces cannot stand.
   */
  aim(isFurniture: (key: string | null) => boolean, mayHang: boolean, ground?: number): Spot {
    const { piece } = this;
    const { collider, art } = this.stage;
    const { aimFrom: eye, look } = this.world.control;
    const stands = furnishingOf(piece.key)?.stands ?? 'top';
    const ahead = collider.raycastHit(eye, look, REACH);
    const isAhead = Number.isFinite(ahead.dist);
    const away = isAhead ? ahead.dist : HOLD_DISTANCE;
    const at: MutableVec3 = [eye[0] + look[0] * away, eye[1] + look[1] * away, eye[2] + look[2] * away];
    // Nothing in reach: on the floor HOLD_DISTANCE ahead.
    const hit = isAhead ? ahead : collider.raycastHit(at, DOWN, REACH);
    const isNear = Number.isFinite(hit.dist);
    if (!isAhead && isNear) at[1] -= hit.dist;
    const surface = surfaceOf(hit.normal);
    const fits = isNear && goesOn(stands, surface, isFurniture(hit.key));
    let yaw = this.turned;
    let normal = UP;
    if (isNear && surface === 'wall') {
      yaw += Math.atan2(hit.normal[0], hit.normal[2]);
      if (mayHang && (stands === 'wall' || (piece.item !== null && fits))) normal = [...hit.normal];
      else this.#beforeWall(at, hit.normal);
    } else if (ground !== undefined) {
      const toPlayer = Math.atan2(eye[0] - at[0], eye[2] - at[2]);
      yaw += ground + Math.round((toPlayer - ground) / FACING_STEP) * FACING_STEP;
    }
    const isHung = hangs({ normal });
    const under = isHung || surface === 'wall' ? normal : hit.normal;
    const size = extentOf(art, piece).radius * RING;
    this.#ring = isNear ? [{ position: [...at], normal: [...under], size, turn: 0, opacity: 0.8 }] : [];
    if (isHung && !pictureOf(piece)) at[1] -= extentOf(art, piece).height / 2;
    if (stands === 'ceiling') at[1] -= extentOf(art, piece).height;
    at[1] += this.#raised;
    return { at, yaw, normal, fits };
  }

  /** Moves a point on a wall to the floor in front of it. */
  #beforeWall(at: MutableVec3, [nx, , nz]: Vec3): void {
    at[0] += nx * 0.03;
    at[2] += nz * 0.03;
    const down = this.stage.collider.raycast(at, DOWN, REACH);
    if (Number.isFinite(down)) at[1] -= down;
  }

  /** Draws the piece, tinted red if it cannot stand there, and a ring on the surface below or behind it. */
  draw(at: Vec3, yaw: number, fits: boolean): void {
    const { piece } = this;
    const { art } = this.stage;
    const { renderer } = art;
    renderer.decals.add(this.#ring, EFFECTS_ARCHIVE, EFFECT.mark);
    const model = furnishingOf(piece.key)?.model;
    const picture = pictureOf(piece);
    if (model) {
      const matrix = placeMatrix({ position: at, yaw });
      // Opaque: if its back showed through, it would look like its front.
      renderer.drawMesh(art.gpuMesh(model), matrix, fits ? {} : { tint: WRONG });
    } else if (picture && renderer.hasArchive(picture[0])) {
      const isHung = hangs(piece);
      if (isHung) {
        const { normal, yaw: turn } = piece;
        const size = extentOf(art, piece).height;
        const mark = { position: at, normal, size, keepsShape: true, turn, opacity: 0.8 };
        renderer.decals.add([mark], ...picture);
      } else {
        this.#batch ??= renderer.createBillboardBatch(...picture, renderer.spriteSize(...picture), [at]);
      }
      if (!this.#batch) return;
      this.#batch.visible = !isHung;
      this.#batch.positions[0]?.splice(0, 3, ...at);
    }
  }

  release(): void {
    input.movesPiece = false;
    this.#releaseCross();
    this.#buttons.show(false);
    this.#batch?.release();
    this.#batch = null;
  }
}
