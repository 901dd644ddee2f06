/**
 * A boat in the scene: her model, collision mesh, lantern and the texts shown when the player looks at her.
 */

import { type mat4, vec3 } from 'gl-matrix';
import { copyPoint, flatDistance } from '../../core/maths/points';
import type { MutableVec3, Vec3 } from '../../core/units';
import type { Wind } from '../../land/weather/wind';
import { deckPlaces } from '../../life/sea/deck';
import { instantiateReplacement, type SceneNode } from '../../render/models/prefabs';
import type { GpuMesh, Light } from '../../render/types';
import type { PlacedPiece } from '../../rules/property/furnishings';
import { preparePieces } from '../../scenes/interior/placedPieces';
import { placedPoint, placeMatrix } from '../../scenes/placing';
import { isOn, type Stage } from '../../scenes/stage';
import { type Thing, USE_REACH } from '../../scenes/things';
import type { Boat, BoatActions } from './boat';
import { BOAT_MODELS, preloadBoatAssets } from './boatModels';
import { DeckFurniture } from './deckFurniture';
import { DeckHands } from './deckHands';
import { Rigging } from './rigging';
import { SPRAY_FLAT, Spray } from './spray';

/** Prefix of the collider keys of all boat decks. */
export const BOAT_KEY = 'boat:';
/** Boarding range in metres. */
export const BOARDING_REACH = 7;
const LANTERN: Vec3 = [1, 0.72, 0.42];
const LANTERN_REACH = 14;
const UPRIGHT = [0, 0, 0, 1] as const;
/** Metres between the player and the hinge at which the cabin door opens. */
const DOOR_RANGE = 2.4;

/** Beyond this many metres, small parts (helm, door, oars) and spray are not drawn. */
const SMALL_PARTS_RANGE = 200;
const SMALL_PARTS = ['helm', 'door', 'oar'];
const DEGREES = 180 / Math.PI;

/** Seconds between updates of crew and sails: for a far boat, and for one out of view. */
const [FAR_STEP, UNSEEN_STEP] = [0.1, 0.25];

/** Speeds in m/s: above the first a boat leaves a wake, above the second her bow throws spray. */
const [MIN_WAKE_SPEED, MIN_SPRAY_SPEED] = [0.8, 3];
/** Drops per oar stroke. */
const DROPS_PER_STROKE = 4;

interface DrawnPart {
  readonly node: SceneNode;
  readonly mesh: GpuMesh;
  readonly isSmall: boolean;
}

export class BoatView {
  readonly key: string;
  readonly #stern: MutableVec3 = [0, 0, 0];
  readonly #drawn: readonly DrawnPart[];
  readonly #spray: Spray;
  readonly #thing: Thing;
  /** The cabin's chest, with its position in metres of the hull. */
  readonly #chest: { readonly thing: Thing; readonly place: Vec3 } | null;
  readonly #rigging: Rigging;
  readonly #hands: DeckHands;
  #solid = false;
  /** Furniture on deck. `#loading` is the latest request, set before its textures are loaded. */
  #load: DeckFurniture | null = null;
  #loading: readonly PlacedPiece[] = [];
  /** Whether she was in view in the last frame. */
  isInSight = true;
  #isFar = false;
  /** Pitch, heading and roll of the last drawn frame. */
  readonly #pose = new Float32Array(3);
  /** Seconds since parts and crew were last updated. */
  #waited = 0;
  /** Heading of her collision mesh. */
  #yaw = 0;
  #light: Light | null = null;

  private constructor(
    readonly stage: Stage,
    readonly boat: Boat,
    /** Scene node that holds her parts. */
    readonly root: SceneNode,
    manners: BoatActions,
  ) {
    const { art } = stage;
    this.key = `${BOAT_KEY}${boat.uid}`;
    this.#rigging = new Rigging(boat.hull, root, () => this.#spray.splash(DROPS_PER_STROKE));
    this.#spray = new Spray(art.renderer, root);
    this.#drawn = [...root.walk()].flatMap((node) =>
      node.getComponents('Mesh').map(({ model }) => ({
        node,
        mesh: art.gpuMesh(model),
        isSmall: SMALL_PARTS.includes(node.name),
      })),
    );
    const places = () => deckPlaces(boat.hull, art.data.mesh(boat.hull.model));
    this.#hands = new DeckHands(stage, places, boat.hull.helm, boat.uid);
    this.#thing = {
      kind: 'thing',
      position: [...root.position],
      radius: boat.hull.beam,
      height: 2,
      solid: this.key,
      // From the helm of a wide ship, another's side is farther away.
      reach: BOARDING_REACH + boat.hull.beam,
      name: () => manners.name('helm'),
      use: () => manners.use('helm'),
    };
    stage.things.add(this.#thing);
    const chest = root.children.find(({ name }) => name === 'chest');
    this.#chest = chest
      ? {
          place: chest.position,
          thing: {
            kind: 'loot',
            position: [0, 0, 0],
            radius: 0.5,
            height: 0.6,
            solid: null,
            reach: USE_REACH,
            name: () => manners.name('chest'),
            use: () => manners.use('chest'),
          },
        }
      : null;
  }

  /** Null if the data folder has no model for this boat. */
  static async load(
    stage: Stage,
    boat: Boat,
    at: () => Vec3,
    manners: BoatActions,
  ): Promise<BoatView | null> {
    const { art } = stage;
    const { name, model } = boat.hull;
    if (art.data.mesh(model).indices.length === 0) return null;
    const root = instantiateReplacement(
      {
        models: BOAT_MODELS,
        particleRandom: Math.random,
        player: () => ({ position: at(), rotation: UPRIGHT }),
      },
      name,
      null,
    );
    if (!root) return null;
    const models = [...root.walk()].flatMap((node) => node.getComponents('Mesh').map((mesh) => mesh.model));
    await preloadBoatAssets(art, { flats: [SPRAY_FLAT], models: [...new Set(models)] });
    vec3.copy(root.position, at());
    return new BoatView(stage, boat, root, manners);
  }

  /** Position of her collision mesh. The floating origin shifts it. */
  get position(): MutableVec3 {
    return this.#thing.position;
  }

  /** Whether a collider key belongs to this boat or to something on her deck. */
  isUnder(key: string | null): boolean {
    return isOn(key, this.key);
  }

  /** Replaces the furniture on deck, once its assets are loaded. */
  async furnish(pieces: readonly PlacedPiece[]): Promise<void> {
    this.#loading = pieces;
    await preparePieces(this.stage.art, pieces);
    // A later call has replaced this one, or the boat was removed.
    if (this.#loading !== pieces) return;
    this.#load?.release();
    this.#load = pieces.length > 0 ? new DeckFurniture(this.stage, `${this.key}/`, pieces) : null;
    if (this.#solid) this.#load?.addColliders({ position: this.position, yaw: this.boat.motion.yaw });
  }

  /**
   * Adds, moves or removes her collision mesh. `at` is her current position; actors on deck move with her.
   */
  solidify(solid: boolean, at: Vec3): void {
    const { collider, art } = this.stage;
    const { position } = this;
    const { yaw } = this.boat.motion;
    const isSame = flatDistance(at, position) < 0.002 && Math.abs(yaw - this.#yaw) < 1e-4;
    if (this.#solid && solid && isSame) {
      const risen = at[1] - position[1];
      for (const one of this.stage.standingOn(this.key)) one.carry(0, risen, 0);
      collider.liftBucket(this.key, risen);
      this.#load?.lift(risen);
      if (this.#chest) this.#chest.thing.position[1] += risen;
      position[1] = at[1];
      return;
    }
    if (this.#solid && solid) this.#carryActors(at, yaw);
    if (this.#solid) collider.removeBucket(this.key);
    if (!solid) this.#load?.removeColliders();
    else {
      const { positions, indices } = art.data.mesh(this.boat.hull.model);
      collider.addMesh(this.key, positions, indices, placeMatrix({ position: at, yaw }));
      this.#load?.addColliders({ position: at, yaw });
    }
    this.#solid = solid;
    this.#yaw = yaw;
    copyPoint(position, at);
    this.#updateChest();
  }

  /** The chest is only usable while the deck is solid. A steered boat has no collision mesh. */
  #updateChest(): void {
    if (!this.#chest) return;
    const { thing, place } = this.#chest;
    const { things } = this.stage;
    if (!this.#solid) things.remove(thing);
    else {
      copyPoint(thing.position, placedPoint(place, { position: this.position, yaw: this.#yaw }));
      things.add(thing);
    }
  }

  /** Moves the actors on deck from her old position and heading to the new ones. */
  #carryActors(at: Vec3, yaw: number): void {
    const { position } = this;
    const [sin, cos] = [Math.sin(yaw - this.#yaw), Math.cos(yaw - this.#yaw)];
    for (const one of this.stage.standingOn(this.key)) {
      const [x, , z] = one.feet;
      const [dx, dz] = [x - position[0], z - position[2]];
      one.carry(at[0] + dx * cos + dz * sin - x, at[1] - position[1], at[2] - dx * sin + dz * cos - z);
    }
  }

  get matrix(): mat4 {
    return this.root.worldMatrix();
  }

  /** Call once per frame, during rendering. */
  draw(at: Vec3, pitch: number, roll: number): void {
    const { root, boat } = this;
    const { renderer } = this.stage.art;
    const { hull, motion, condition } = boat;
    if (!this.#isFar || this.#hasMoved(at, pitch, roll)) {
      copyPoint(root.position, at);
      root.turn([-pitch * DEGREES, motion.yaw * DEGREES, -roll * DEGREES]);
      this.#pose.set([pitch, motion.yaw, roll]);
      this.#updateLantern();
    }
    this.isInSight = renderer.sees(at, hull.length);
    this.#isFar = flatDistance(at, this.stage.body.pos) > SMALL_PARTS_RANGE;
    this.#spray.draw(this.isInSight && !this.#isFar);
    if (!this.isInSight) return;
    this.#load?.draw(root.worldMatrix());
    this.#rigging.trim(motion, condition);
    for (const { node, mesh, isSmall } of this.#drawn) {
      if ((this.#isFar && isSmall) || !node.activeInHierarchy) continue;
      renderer.drawMesh(mesh, node.worldMatrix(), null);
    }
    this.#drawWake(at);
  }

  /** Whether she moved enough to be visible from afar. */
  #hasMoved([x, y, z]: Vec3, pitch: number, roll: number): boolean {
    const { root, boat } = this;
    const [px, py, pz] = root.position;
    if (Math.abs(x - px) + Math.abs(y - py) + Math.abs(z - pz) > 0.2) return true;
    const pose = this.#pose;
    const turned = Math.abs(boat.motion.yaw - pose[1]!);
    return Math.abs(pitch - pose[0]!) + turned + Math.abs(roll - pose[2]!) > 0.01;
  }

  /** Updates parts and crew. The crew is hidden while `fights`. */
  update(wind: Wind, isSteered: boolean, fights: boolean, passed: number): void {
    this.#waited += passed;
    const step = this.isInSight ? (this.#isFar ? FAR_STEP : 0) : UNSEEN_STEP;
    if (!isSteered && this.#waited < step) return;
    const seconds = this.#waited;
    this.#waited = 0;
    const { boat, stage } = this;
    this.#hands.update(fights || this.#isFar ? 0 : boat.crew, this.matrix, boat.motion.yaw, seconds);
    const { hinge } = boat.hull;
    const [x, , z] = stage.body.pos;
    const isAtDoor = hinge !== null && Math.hypot(...this.#inPlan(hinge, x, z)) < DOOR_RANGE;
    this.#rigging.update(boat.motion, wind, { isSteered, isDoorOpen: isAtDoor }, seconds);
    const { speed } = boat.motion;
    this.#spray.update(
      speed < MIN_SPRAY_SPEED ? 0 : speed / 8,
      speed < MIN_WAKE_SPEED ? 0 : speed / 5,
      speed,
      seconds,
    );
  }

  /** Offset from a scene point (x, z) to a point of the hull, in the horizontal plane. */
  #inPlan([px, , pz]: Vec3, x: number, z: number): readonly [number, number] {
    const { position, boat } = this;
    const [sin, cos] = [Math.sin(boat.motion.yaw), Math.cos(boat.motion.yaw)];
    return [position[0] + px * cos + pz * sin - x, position[2] - px * sin + pz * cos - z];
  }

  #drawWake([x, y, z]: Vec3): void {
    const { hull, motion } = this.boat;
    if (motion.speed < MIN_WAKE_SPEED) return;
    const astern = hull.length * 0.46;
    this.#stern[0] = x - Math.sin(motion.yaw) * astern;
    this.#stern[1] = y;
    this.#stern[2] = z - Math.cos(motion.yaw) * astern;
    this.stage.art.renderer.drawWake(this.#stern, motion.yaw, hull.beam, motion.speed);
  }

  #updateLantern(): void {
    const { renderer } = this.stage.art;
    if (!this.boat.lit) {
      this.#light?.release();
      this.#light = null;
      return;
    }
    this.#light ??= renderer.createLight([0, 0, 0], LANTERN, LANTERN_REACH, true);
    const [x, y, z] = this.boat.hull.helm;
    vec3.transformMat4(this.#light.position, [x, y + 2.1, z - 0.6], this.matrix);
  }

  release(): void {
    const { stage, key } = this;
    stage.collider.removeBucket(key);
    stage.things.remove(this.#thing);
    if (this.#chest) stage.things.remove(this.#chest.thing);
    this.#hands.release();
    this.#load?.release();
    this.#load = null;
    this.#loading = [];
    this.#spray.release();
    this.#light?.release();
    this.#light = null;
    this.#solid = false;
  }
}
