/** Adds parts of a scene that belong together (a town block, a house, a dungeon), and releases them. */

import type { CpuMesh, PlacedFlat, PlacedLight, PlacedModel, Portal, ScenePart } from '../assets/records';
import { lookOfPicture } from '../core/codes/people';
import { BLOCK_NATURE_ARCHIVE, HANGING_LIGHTS, LIGHTS_ARCHIVE } from '../core/codes/textures';
import type { PositionHolder } from '../core/floatingOrigin';
import { lengthOf } from '../core/maths/scalar';
import type { Steps } from '../core/steps';
import type { MutableVec3, Vec3 } from '../core/units';
import type { FlatPlacement, Light, PlacedMesh, Standing, StaticsOptions } from '../render/types';
import { type Motion, MovingPart } from './actions/movingPart';
import { PartActions } from './actions/partActions';
import { textureUnder } from './floorOf';
import { type Place, placedIn, placedPoint, placeMatrix, turned } from './placing';
import type { Stage } from './stage';

export interface PlacedPart {
  /** Name in saves, so it must not change. */
  readonly name: string;
  readonly part: ScenePart;
  /** Relative to the group. */
  readonly place: Place;
  /** Replaced textures of this part's models only. */
  readonly swaps?: ReadonlyMap<string, string>;
}

/** An object in a part. Its position is calculated on each access, because the scene's origin can move. */
export interface Found<T> extends Place {
  readonly what: T;
  readonly from: PlacedPart;
}

export interface GroupOptions extends StaticsOptions {
  /** Overrides the archive of the blocks' plants, by climate and season. */
  readonly plants?: number;
}

const DOOR_SECONDS = 0.7;
/** Metres beyond which moving models are not drawn. */
const SEEN_METRES = 90;

export class StagedGroup implements PositionHolder {
  readonly origin: MutableVec3;
  readonly #moving: MovingPart[] = [];
  readonly #actions: PartActions[] = [];
  readonly #standing: Standing[] = [];
  #flats: Standing | null = null;
  #lights: Light[] = [];
  /** Collider keys of the parts. */
  readonly #buckets: readonly string[];
  #stands = false;
  /** Everything is added, and all collision meshes are prepared. */
  #filed = false;

  constructor(
    private readonly stage: Stage,
    readonly key: string,
    origin: Vec3,
    readonly parts: readonly PlacedPart[],
    private readonly options: GroupOptions = {},
  ) {
    this.origin = [...origin];
    this.#buckets = parts.map(({ name }) => `${key}/${name}`);
  }

  /** Adds everything in steps. Use `runToEnd` if it must be finished at once. */
  *putUp(): Steps<void> {
    const { art } = this.stage;
    const statics: PlacedMesh[] = [];
    for (const placed of this.parts) yield* this.#putUpPart(placed, statics);
    if (statics.length > 0) {
      this.#standing.push(yield* art.renderer.createStatics(statics, () => this.origin, this.options));
    }
    yield* this.showFlats(this.options.plants);
    this.#stands = true;
  }

  /** Replaces the flats that are shown. `plants` is the archive of the blocks' plants. */
  *showFlats(plants = BLOCK_NATURE_ARCHIVE): Steps<void> {
    const flats: FlatPlacement[] = this.parts.flatMap(({ part, place }) =>
      part.flats.filter(isThing).map(({ archive, record, position }) => ({
        archive: archive === BLOCK_NATURE_ARCHIVE ? plants : archive,
        record,
        position: placedPoint(position, place),
        sways: archive === BLOCK_NATURE_ARCHIVE,
        floats: archive === LIGHTS_ARCHIVE && HANGING_LIGHTS.includes(record),
      })),
    );
    if (flats.length === 0) return;
    const shown = yield* this.stage.art.renderer.createFlats(flats, () => this.origin);
    this.#flats?.release();
    this.#flats = shown;
  }

  meshOf(model: number): CpuMesh {
    return this.stage.art.data.mesh(model);
  }

  *#putUpPart(placed: PlacedPart, statics: PlacedMesh[]): Steps<void> {
    const { collider, art } = this.stage;
    const { part, place, name, swaps } = placed;
    const ns = `${this.key}/${name}`;
    const actions = new PartActions(this.stage, ns, part.actions, (point) => this.toScene(point, place));
    this.#actions.push(actions);
    for (const [index, model] of part.models.entries()) {
      const mesh = art.data.mesh(model.modelId);
      if (mesh.indices.length === 0) continue;
      if (model.action !== undefined) {
        const { kind, by, seconds } = part.actions[model.action]!;
        const motion: Motion =
          kind === 'turn'
            ? { kind, by }
            : {
                kind: 'slide',
                by: kind === 'move' ? turned(by, place.yaw) : [0, 0, 0],
              };
        actions.addModel(this.#movingPart(`${ns}/m${index}`, model, place, motion, seconds), model.action);
        continue;
      }
      const matrix = placeMatrix(placedIn(model, place));
      statics.push(swaps ? { mesh, matrix, swaps } : { mesh, matrix });
      collider.addMesh(ns, mesh.positions, mesh.indices, matrix, this.origin);
      yield;
    }
    for (const [index, { modelId, hinge, yaw, swing, lock, action }] of part.doors.entries()) {
      const model = { modelId, position: hinge, yaw };
      const motion: Motion = { kind: 'swing', angle: swing };
      const leaf = this.#movingPart(`${ns}/d${index}`, model, place, motion, DOOR_SECONDS);
      actions.addDoor(leaf, hinge.map((metres) => Math.round(metres * 10)).join(','), lock, action);
    }
  }

  #movingPart(key: string, model: PlacedModel, place: Place, motion: Motion, seconds: number): MovingPart {
    const { art, collider } = this.stage;
    const { position, yaw } = placedIn(model, place);
    const part = new MovingPart(
      key,
      art.gpuMesh(model.modelId),
      art.data.mesh(model.modelId),
      { position: this.toScene(position), yaw },
      motion,
      seconds,
      collider,
    );
    this.#moving.push(part);
    return part;
  }

  /** The texture directly under a point, as `archive_record`, after replacements. */
  surfaceUnder([x, y, z]: Vec3): string | null {
    const { origin, stage } = this;
    const models = this.parts.flatMap(({ part, place }) =>
      part.models.map((model) => ({ ...placedIn(model, place), mesh: stage.art.data.mesh(model.modelId) })),
    );
    const texture = textureUnder(models, [x - origin[0], y - origin[1], z - origin[2]]);
    return texture && (this.options.swaps?.get(texture) ?? texture);
  }

  /** All collision meshes are prepared. */
  get isFiled(): boolean {
    return this.#filed;
  }

  /** Prepares the next collision mesh, for a player who will soon be near. */
  prepareToTouch(): void {
    const filesMore = this.#buckets.some((bucket) => this.stage.collider.prepare(bucket));
    this.#filed = this.#stands && !filesMore;
  }

  /** Converts a point of the group, or of a part in it, to scene coordinates. */
  toScene(point: Vec3, place?: Place): MutableVec3 {
    const [x, y, z] = place ? placedPoint(point, place) : point;
    return [x + this.origin[0], y + this.origin[1], z + this.origin[2]];
  }

  /** All objects of one kind in all parts. */
  *each<K extends 'portals' | 'markers' | 'flats'>(kind: K): Generator<Found<ScenePart[K][number]>> {
    for (const from of this.parts) {
      for (const what of from.part[kind] as readonly ScenePart[K][number][]) {
        const locate = () => this.toScene(what.position, from.place);
        yield {
          what,
          from,
          yaw: from.place.yaw + yawOf(what),
          get position() {
            return locate();
          },
        };
      }
    }
  }

  /** Turns the lamps on or off. */
  light(lit: boolean): void {
    const { renderer } = this.stage.art;
    if (!lit) {
      for (const light of this.#lights) light.release();
      this.#lights = [];
    } else if (this.#lights.length === 0) {
      this.#lights = this.parts.flatMap(({ part, place }) =>
        part.lights.map(({ position, colour, radius, flickers }: PlacedLight) =>
          renderer.createLight(this.toScene(position, place), colour, radius, flickers),
        ),
      );
    }
  }

  /** The renderer shifts its own positions. */
  offsetOrigin(dx: number, dz: number): void {
    this.origin[0] += dx;
    this.origin[2] += dz;
    for (const part of this.#moving) part.offsetOrigin(dx, dz);
  }

  /** Metres that the lift under the player has left to go. */
  get wayLeft(): Vec3 {
    const { stage } = this;
    const lift = this.#moving.find(({ key }) => stage.standingOn(key).includes(stage.body));
    return lift?.wayLeft ?? [0, 0, 0];
  }

  /** Whether anything in it can move. */
  get moves(): boolean {
    return this.#moving.length > 0;
  }

  update(seconds: number): void {
    for (const actions of this.#actions) actions.update(seconds);
  }

  /** Opens or closes the doors of the part with this name. */
  setDoors(partName: string, open: boolean, atOnce: boolean): void {
    for (const [index, { name }] of this.parts.entries()) {
      if (name === partName) this.#actions[index]?.setDoors(open, atOnce);
    }
  }

  strike(key: string): void {
    for (const actions of this.#actions) actions.strike(key);
  }

  /** Must be called between the renderer's `beginFrame` and `endFrame`. */
  draw(eye: Vec3): void {
    for (const { gpu, matrix } of this.#moving) {
      if (lengthOf(matrix[12]! - eye[0], matrix[14]! - eye[2]) > SEEN_METRES) continue;
      this.stage.art.renderer.drawMesh(gpu, matrix, null);
    }
  }

  release(): void {
    const { collider } = this.stage;
    this.light(false);
    for (const actions of this.#actions) actions.release();
    for (const { key } of this.#moving) collider.removeBucket(key);
    for (const bucket of this.#buckets) collider.removeBucket(bucket);
    for (const standing of this.#standing) standing.release();
    this.#flats?.release();
  }
}

/** Excludes people who have a figure: they are added separately. */
const isThing = ({ archive, record, person }: PlacedFlat): boolean =>
  person === undefined || lookOfPicture(archive, record) === null;

function yawOf(what: Portal | PlacedFlat | { readonly yaw: number }): number {
  if ('yaw' in what) return what.yaw;
  return 'person' in what ? (what.person?.yaw ?? 0) : 0;
}
