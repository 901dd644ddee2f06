/** A boat where one can see it: its parts on the picture, its solid body, and what one reads when looking at it. */

import { mat4, vec3 } from 'gl-matrix';
import { flatDistance } from '../../core/maths/points';
import type { MutableVec3, Vec3 } from '../../core/units';
import type { Wind } from '../../land/weather/wind';
import { deckPlaces } from '../../life/sea/deck';
import type { GpuMesh, Light } from '../../render/types';
import type { PlacedPiece } from '../../rules/property/furnishings';
import { preparePieces } from '../../scenes/interior/placedPieces';
import { placeMatrix } from '../../scenes/placing';
import type { Stage } from '../../scenes/stage';
import type { Thing } from '../../scenes/things';
import type { Boat, Manners } from './boat';
import { DeckHands } from './deckHands';
import { DeckLoad } from './deckLoad';
import { Rigging } from './rigging';

/** Begins the keys of all decks that one can stand on. */
export const BOAT_KEY = 'boat:';
/** From how far one gets aboard. */
export const BOARDING_REACH = 7;
const LANTERN: Vec3 = [1, 0.72, 0.42];
const LANTERN_REACH = 14;
const DEGREE = Math.PI / 180;
/** Metres from its hinge within which somebody opens the door. */
const OPENS_WITHIN = 2.4;
/** Metres from the rowlock to where an oar's blade meets the water: outwards and ahead. */
const [BLADE, BLADE_AHEAD] = [1.5, 0.9];

/** Metres within which helm, door and oars can be made out. */
const PARTS_WITHIN = 200;
/** Metres of the stay that a headsail is drawn for, and the share of its width that is left when it is rolled up. */
const [DRAWN_LONG, ROLLED] = [8, 0.05];

/** Metres a second below which a boat leaves no foam. */
const SLOW = 0.8;

/** The parts of a hull that are drawn by themselves. */
const PARTS = ['model', 'sail', 'furled', 'headsail', 'spar', 'oar', 'rudder', 'door'] as const;
type Parts = Readonly<Record<(typeof PARTS)[number], GpuMesh | null>>;

/** Shows water that is thrown up, so many metres wide. */
export type Splashes = (at: Vec3, size: number) => void;

export class Afloat {
  readonly key: string;
  readonly matrix = new Float32Array(16);
  readonly #part = new Float32Array(16);
  readonly #stern: MutableVec3 = [0, 0, 0];
  readonly #thing: Thing;
  readonly #rigging: Rigging;
  readonly #hands: DeckHands;
  readonly #pose: MutableVec3 = [0, 0, 0];
  #solid = false;
  /** What stands on deck, and what will as soon as its pictures are there. */
  #load: DeckLoad | null = null;
  #loading: readonly PlacedPiece[] = [];
  #light: Light | null = null;

  private constructor(
    readonly stage: Stage,
    readonly boat: Boat,
    private readonly parts: Parts,
    at: Vec3,
    manners: Manners,
    private readonly splashes: Splashes,
  ) {
    this.key = `${BOAT_KEY}${boat.uid}`;
    this.#rigging = new Rigging(boat.hull, () => this.#splash());
    const places = deckPlaces(boat.hull, stage.art.data.mesh(boat.hull.model));
    this.#hands = new DeckHands(stage, places, boat.hull.helm, boat.uid);
    this.#thing = {
      kind: 'thing',
      position: [...at],
      radius: boat.hull.beam,
      height: 2,
      solid: this.key,
      reach: BOARDING_REACH,
      ...manners,
    };
    stage.things.add(this.#thing);
  }

  /** Null when the data folder has no such boat. */
  static async putUp(
    stage: Stage,
    boat: Boat,
    at: () => Vec3,
    manners: Manners,
    splashes: Splashes,
  ): Promise<Afloat | null> {
    const { art } = stage;
    const { hull } = boat;
    const numbers = PARTS.flatMap((part) => hull[part] ?? []);
    const archives = numbers.flatMap((id) =>
      art.data.mesh(id).subMeshes.map(({ textureArchive }) => textureArchive),
    );
    if (art.data.mesh(hull.model).indices.length === 0) return null;
    await art.showArchives(new Set(archives));
    const parts = Object.fromEntries(
      PARTS.map((part) => [part, hull[part] === null ? null : art.gpuMesh(hull[part])]),
    ) as Parts;
    return new Afloat(stage, boat, parts, at(), manners, splashes);
  }

  /** Where things think that it lies; the floating origin moves it with them. */
  get position(): MutableVec3 {
    return this.#thing.position;
  }

  /** Whether a key that feet or a ray have met is hers, or that of something on her deck. */
  isUnder(key: string | null): boolean {
    return key !== null && (key === this.key || key.startsWith(`${this.key}/`));
  }

  /** Shows what is on deck from now on. */
  async furnish(pieces: readonly PlacedPiece[]): Promise<void> {
    this.#loading = pieces;
    await preparePieces(this.stage.art, pieces);
    // Another change has come after this one, or she is gone.
    if (this.#loading !== pieces) return;
    this.#load?.release();
    this.#load = pieces.length > 0 ? new DeckLoad(this.stage, `${this.key}/`, pieces) : null;
    if (this.#solid) this.#load?.solidify({ position: this.position, yaw: this.boat.motion.yaw });
  }

  /** While it lies still one can walk on it; `at` is where it lies. */
  solidify(solid: boolean, at: Vec3): void {
    const { collider, art } = this.stage;
    const { position } = this;
    const moved = Math.hypot(at[0] - position[0], at[2] - position[2]) > 0.02;
    if (this.#solid && solid && !moved) {
      const risen = at[1] - position[1];
      if (this.isUnder(this.stage.body.groundKey)) this.stage.body.carry(0, risen, 0);
      collider.liftBucket(this.key, risen);
      this.#load?.lift(risen);
    } else if (this.#solid || solid) {
      collider.removeBucket(this.key);
      const { positions, indices } = art.data.mesh(this.boat.hull.model);
      const matrix = placeMatrix({ position: at, yaw: this.boat.motion.yaw });
      if (solid) collider.addMesh(this.key, positions, indices, matrix);
      if (solid) this.#load?.solidify({ position: at, yaw: this.boat.motion.yaw });
      else this.#load?.soften();
    }
    this.#solid = solid;
    position[0] = at[0];
    position[1] = at[1];
    position[2] = at[2];
  }

  /** Within the renderer's frame. */
  draw(at: Vec3, pitch: number, roll: number): void {
    const { matrix, parts, boat } = this;
    const { renderer } = this.stage.art;
    const { hull, motion } = boat;
    mat4.fromTranslation(matrix, at);
    mat4.rotateY(matrix, matrix, motion.yaw);
    mat4.rotateX(matrix, matrix, -pitch);
    mat4.rotateZ(matrix, matrix, -roll);
    this.#shine();
    if (!renderer.sees(at, hull.length)) return;
    renderer.drawMesh(parts.model, matrix, null);
    this.#load?.draw(matrix);
    this.#drawRig();
    this.#drawHeadsail();
    this.#drawWake(at);
    if (flatDistance(at, this.stage.body.pos) > PARTS_WITHIN) return;
    if (hull.steers) this.#drawPart(parts.rudder, hull.steers, 'helm');
    if (hull.hinge) this.#drawPart(parts.door, hull.hinge, 'door');
    if (parts.oar && hull.rowlock) {
      this.#drawOar(hull.rowlock, 1, parts.oar);
      this.#drawOar(hull.rowlock, -1, parts.oar);
    }
  }

  /** Lets her parts and her crew move on; `wind` blows into her sails, and nobody stands about who fights. */
  move(wind: Wind, isSteered: boolean, fights: boolean, seconds: number): void {
    const { boat, stage } = this;
    this.#hands.update(fights ? 0 : boat.crew, this.matrix, boat.motion.yaw, seconds);
    const { hinge } = boat.hull;
    const [x, , z] = stage.body.pos;
    const isAtDoor = hinge !== null && Math.hypot(...this.#inPlan(hinge, x, z)) < OPENS_WITHIN;
    this.#rigging.update(boat.motion, wind, isSteered, isAtDoor, seconds);
  }

  /** From a place of hers to a point of the scene, in plan. */
  #inPlan([px, , pz]: Vec3, x: number, z: number): readonly [number, number] {
    const { position, boat } = this;
    const [sin, cos] = [Math.sin(boat.motion.yaw), Math.cos(boat.motion.yaw)];
    return [position[0] + px * cos + pz * sin - x, position[2] - px * sin + pz * cos - z];
  }

  #drawPart(mesh: GpuMesh | null, at: Vec3, part: 'helm' | 'door'): void {
    mat4.translate(this.#part, this.matrix, at);
    this.#turn(part);
    this.stage.art.renderer.drawMesh(mesh, this.#part, null);
  }

  #turn(part: 'helm' | 'door' | 'rightOar' | 'leftOar'): void {
    this.#rigging.pose(part, this.#pose);
    const [x, y, z] = this.#pose;
    if (y !== 0) mat4.rotateY(this.#part, this.#part, y * DEGREE);
    if (x !== 0) mat4.rotateX(this.#part, this.#part, x * DEGREE);
    if (z !== 0) mat4.rotateZ(this.#part, this.#part, z * DEGREE);
  }

  /** A sail comes down from its yard as it is set, and torn canvas is short. */
  #drawRig(): void {
    const { hull, motion, condition } = this.boat;
    const { renderer } = this.stage.art;
    const { spar, sail, furled } = this.parts;
    const isSet = motion.set > 0.02;
    const hangs = motion.set * (0.35 + 0.65 * condition.sails);
    this.#rigging.pose('sail', this.#pose);
    for (const mast of hull.masts) {
      mat4.translate(this.#part, this.matrix, [0, hull.yard ?? 0, mast]);
      mat4.rotateY(this.#part, this.#part, motion.trim);
      renderer.drawMesh(spar, this.#part, null);
      const [x, y, z] = this.#pose;
      if (isSet) mat4.scale(this.#part, this.#part, [x, y * hangs, z]);
      renderer.drawMesh(isSet ? sail : furled, this.#part, null);
    }
  }

  /** It turns about the stay that it hangs on. */
  #drawHeadsail(): void {
    const { hull, motion } = this.boat;
    const { headsail } = this.parts;
    const { tack, peak } = hull;
    if (!headsail || !tack || !peak) return;
    const [up, ahead] = [peak[1] - tack[1], peak[2] - tack[2]];
    const scale = Math.hypot(up, ahead) / DRAWN_LONG;
    this.#rigging.pose('headsail', this.#pose);
    const [x, y, z] = this.#pose;
    mat4.translate(this.#part, this.matrix, tack);
    mat4.rotateX(this.#part, this.#part, Math.atan2(ahead, up));
    mat4.rotateY(this.#part, this.#part, -motion.sheet * motion.headsail);
    mat4.scale(this.#part, this.#part, [x * scale, y * scale, z * scale * Math.max(ROLLED, motion.headsail)]);
    this.stage.art.renderer.drawMesh(headsail, this.#part, null);
  }

  #drawWake([x, y, z]: Vec3): void {
    const { hull, motion } = this.boat;
    if (motion.speed < SLOW) return;
    const astern = hull.length * 0.46;
    this.#stern[0] = x - Math.sin(motion.yaw) * astern;
    this.#stern[1] = y;
    this.#stern[2] = z - Math.cos(motion.yaw) * astern;
    this.stage.art.renderer.drawWake(this.#stern, motion.yaw, hull.beam, motion.speed);
  }

  #drawOar([x, y, z]: Vec3, side: 1 | -1, oar: GpuMesh): void {
    mat4.translate(this.#part, this.matrix, [x * side, y, z]);
    // The left one is the right one's mirror image, and sweeps the other way.
    if (side < 0) mat4.rotateY(this.#part, this.#part, Math.PI);
    this.#rigging.pose(side > 0 ? 'rightOar' : 'leftOar', this.#pose);
    const [, sweep, dip] = this.#pose;
    mat4.rotateY(this.#part, this.#part, -side * sweep * DEGREE);
    mat4.rotateZ(this.#part, this.#part, dip * DEGREE);
    this.stage.art.renderer.drawMesh(oar, this.#part, null);
  }

  /** Where the blades go in. */
  #splash(): void {
    const { rowlock } = this.boat.hull;
    if (!rowlock) return;
    for (const side of [1, -1]) {
      const at: MutableVec3 = [side * (rowlock[0] + BLADE), 0, rowlock[2] + BLADE_AHEAD];
      vec3.transformMat4(at, at, this.matrix);
      this.splashes(at, 0.5);
    }
  }

  #shine(): void {
    const { renderer } = this.stage.art;
    if (!this.boat.lit) {
      if (this.#light) renderer.releaseLight(this.#light);
      this.#light = null;
      return;
    }
    this.#light ??= renderer.createLight([0, 0, 0], LANTERN, LANTERN_REACH, true);
    const [x, y, z] = this.boat.hull.helm;
    vec3.transformMat4(this.#light.position, [x, y + 2.1, z - 0.6], this.matrix);
  }

  takeDown(): void {
    const { stage, key } = this;
    stage.collider.removeBucket(key);
    stage.things.remove(this.#thing);
    this.#hands.release();
    this.#load?.release();
    this.#load = null;
    this.#loading = [];
    if (this.#light) stage.art.renderer.releaseLight(this.#light);
    this.#light = null;
    this.#solid = false;
  }
}
