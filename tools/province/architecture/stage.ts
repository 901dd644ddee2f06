/** Collects the objects of a scene, and the models that they use. */

import type {
  CpuMesh,
  MarkerKind,
  PlacedDoor,
  PlacedFlat,
  Portal,
  SceneAction,
  ScenePart,
} from '../../../src/assets/records';
import {
  ANIMALS_ARCHIVE,
  DECOR_ARCHIVE,
  LIGHTS_ARCHIVE,
  LOOT_ARCHIVE,
  PEOPLE_ARCHIVE,
} from '../../../src/core/codes/textures';
import type { Vec3 } from '../../../src/core/units';
import { ANIMALS, DECOR, LIGHTS, LOOT, PEOPLE } from '../catalogue';
import { MeshBuilder, placed, turned } from './kit/mesh';

/** Smaller numbers are reserved for models that quests and layouts refer to. */
const FIRST_MODEL = 100_000;

/**
 * Keeps each model once, under a name and a number. Both maps are filled together in `add`, so
 * they have the same size, and a number stays valid for as long as the store exists.
 */
export class ModelStore {
  readonly models = new Map<number, CpuMesh>();
  readonly #ids = new Map<string, number>();

  /** The number of a model. `draw` is called only for the first use of its name. */
  named(name: string, draw: (builder: MeshBuilder) => void, id?: number): number {
    // For a known name, `draw` and `id` are both ignored. A name must therefore contain whatever
    // changes the shape, as fences do with their length.
    const known = this.#ids.get(name);
    if (known !== undefined) return known;
    const builder = new MeshBuilder();
    draw(builder);
    return this.add(name, builder.build(), id);
  }

  /**
   * The default number counts all the names so far, including those with a number of their own:
   * after two such models, the first automatic number is 100002.
   */
  add(name: string, mesh: CpuMesh, id = FIRST_MODEL + this.#ids.size): number {
    // Both clashes are checked before either map changes, so a failed call leaves the store as it
    // was.
    if (this.#ids.has(name) || this.models.has(id)) throw new Error(`[province] two models named ${name}`);
    this.#ids.set(name, id);
    this.models.set(id, mesh);
    return id;
  }
}

/**
 * The order of each list of names matters: a name's index is its record in the archive, so
 * inserting a name in the middle shifts the records after it.
 */
const FLATS = {
  decor: { archive: DECOR_ARCHIVE, names: DECOR },
  light: { archive: LIGHTS_ARCHIVE, names: LIGHTS },
  loot: { archive: LOOT_ARCHIVE, names: LOOT },
  animal: { archive: ANIMALS_ARCHIVE, names: ANIMALS },
  people: { archive: PEOPLE_ARCHIVE, names: PEOPLE },
} as const;
export type FlatKind = keyof typeof FLATS;
/**
 * Ties a name to its kind, so that a name from another kind's list is a type error.
 */
export type FlatName<K extends FlatKind> = (typeof FLATS)[K]['names'][number];
export type Decor = FlatName<'decor'>;
export type Person = FlatName<'people'>;
export type Lamp = FlatName<'light'>;

/** Light of each lamp. */
const GLOW: Record<Lamp, { radius: number; colour: Vec3; height: number; flickers: boolean }> = {
  candle: { radius: 4, colour: [1, 0.78, 0.45], height: 0.3, flickers: true },
  candelabra: { radius: 6, colour: [1, 0.8, 0.5], height: 1.4, flickers: true },
  chandelier: { radius: 9, colour: [1, 0.82, 0.55], height: 0.4, flickers: false },
  wallTorch: { radius: 8, colour: [1, 0.65, 0.32], height: 0.6, flickers: true },
  standingTorch: { radius: 8, colour: [1, 0.65, 0.32], height: 1.7, flickers: true },
  brazier: { radius: 9, colour: [1, 0.58, 0.28], height: 1.1, flickers: true },
  fireplace: { radius: 8, colour: [1, 0.55, 0.25], height: 0.5, flickers: true },
  campfire: { radius: 9, colour: [1, 0.55, 0.25], height: 0.5, flickers: true },
  streetLamp: { radius: 11, colour: [1, 0.8, 0.5], height: 2.8, flickers: false },
  lantern: { radius: 6, colour: [1, 0.8, 0.5], height: 0.2, flickers: false },
  magicOrb: { radius: 8, colour: [0.55, 0.7, 1], height: 0.5, flickers: false },
  lavaGlow: { radius: 12, colour: [1, 0.4, 0.15], height: 0.2, flickers: true },
};

/**
 * Removes `readonly` from the properties and from the arrays in them, so that `Stage` can push to
 * its part. The elements keep their own types.
 */
type Mutable<T> = { -readonly [K in keyof T]: T[K] extends readonly (infer U)[] ? U[] : T[K] };

/**
 * Callers give positions in the coordinates of the innermost `within`, and `#place` converts them
 * to those of the whole scene before they are stored in `part`. Models are stored by number only;
 * their meshes stay in the store.
 */
export class Stage {
  readonly part: Mutable<ScenePart> = {
    models: [],
    flats: [],
    doors: [],
    portals: [],
    lights: [],
    markers: [],
    actions: [],
  };
  /**
   * Innermost frame first, which is the order in which `#place` applies them.
   */
  #frames: { position: Vec3; yaw: number }[] = [];

  constructor(readonly store: ModelStore) {}

  /** Everything placed inside is moved to `position` and rotated by `yaw`. */
  within(position: Vec3, yaw: number, put: () => void): void {
    this.#frames.unshift({ position, yaw });
    // `put` has to do its placing before it returns, because the frame is removed right after it.
    put();
    this.#frames.shift();
  }

  model(modelId: number, position: Vec3, yaw = 0, action?: number): void {
    this.part.models.push({
      modelId,
      ...this.#place(position, yaw),
      ...(action === undefined ? {} : { action }),
    });
  }

  flat<K extends FlatKind>(kind: K, name: FlatName<K>, position: Vec3): void {
    this.part.flats.push(this.#flat(kind, name, position));
  }

  person(name: Person, position: Vec3, yaw: number, factionId: number): void {
    const flat = this.#flat('people', name, position);
    // Starts again from the local position, since that of `flat` is already converted and would be
    // moved twice. The seed uses only x and z: a person at x = 1, z = 1 gets 15385262 & 0x7fff =
    // 17070, and one on the floor above gets the same.
    const place = this.#place(position, yaw);
    // Derived from the position, so that people keep their names if something is added elsewhere in the room.
    const nameSeed =
      (Math.round(place.position[0] * 131) * 7919 + Math.round(place.position[2] * 137) * 104_729) & 0x7fff;
    this.part.flats.push({ ...flat, person: { factionId, nameSeed, yaw: place.yaw } });
  }

  plant(archive: number, record: number, position: Vec3): void {
    this.part.flats.push({ archive, record, position: this.#place(position, 0).position });
  }

  /** A lamp together with its light. */
  lamp(name: Lamp, position: Vec3): void {
    this.flat('light', name, position);
    const { radius, colour, height, flickers } = GLOW[name];
    // The height is added to the local position, and `light` converts the sum. A brazier at height
    // 0 has its light at 1.1.
    this.light([position[0], position[1] + height, position[2]], radius, colour, flickers);
  }

  light(position: Vec3, radius: number, colour: Vec3, flickers = false): void {
    this.part.lights.push({ position: this.#place(position, 0).position, radius, colour, flickers });
  }

  door(door: PlacedDoor): void {
    const { position, yaw } = this.#place(door.hinge, door.yaw);
    // The converted hinge and yaw come last, so that they replace the local ones in the copy.
    this.part.doors.push({ ...door, hinge: position, yaw });
  }

  portal(portal: Portal): void {
    this.part.portals.push({ ...portal, ...this.#place(portal.position, portal.yaw) });
  }

  marker(kind: MarkerKind, position: Vec3, yaw = 0, value?: number): void {
    // Without a value, a marker gets its index among those of its kind: the third gets 2. Markers
    // with a value of their own are counted as well.
    const running = this.part.markers.filter((marker) => marker.kind === kind).length;
    this.part.markers.push({ kind, ...this.#place(position, yaw), value: value ?? running });
  }

  /** Returns the action's number, for the objects that trigger it or are moved by it. */
  action(action: Partial<SceneAction> & Pick<SceneAction, 'kind' | 'trigger'>): number {
    const by = action.by ?? [0, 0, 0];
    // Placing a yaw of 0 gives the sum of the yaws of all open frames.
    const way = this.#place([0, 0, 0], 0).yaw;
    // The meaning of `by` depends on the kind. A move is a displacement, so it is only rotated; a
    // teleport is a destination, so it is moved as well. In an unrotated frame at [10, 0, 0], [0,
    // 0, 2] stays the same for a move but becomes [10, 0, 2] for a teleport.
    const turnedBy =
      action.kind === 'move'
        ? turned(by, way)
        : action.kind === 'teleport'
          ? this.#place(by, 0).position
          : by;
    // The defaults come first, so the action can replace them, and the converted `by` comes last.
    this.part.actions.push({ seconds: 0, sound: 0, value: 0, next: -1, ...action, by: turnedBy });
    return this.part.actions.length - 1;
  }

  #flat<K extends FlatKind>(kind: K, name: FlatName<K>, position: Vec3): PlacedFlat {
    const { archive, names } = FLATS[kind];
    return {
      archive,
      record: (names as readonly string[]).indexOf(name),
      position: this.#place(position, 0).position,
    };
  }

  #place(position: Vec3, yaw: number): { position: Vec3; yaw: number } {
    // Outside any frame the caller's own array is returned and stored, so it must not be changed
    // afterwards.
    let at = position;
    let facing = yaw;
    // The order matters. A point at the origin of a frame at [1, 0, 0], inside one at [10, 0, 0]
    // with half a turn, goes to [1, 0, 0] and then to [9, 0, 0]; the other way round it would end
    // at [11, 0, 0].
    for (const frame of this.#frames) {
      at = placed(at, frame.position, frame.yaw);
      facing += frame.yaw;
    }
    return { position: at, yaw: facing };
  }
}
