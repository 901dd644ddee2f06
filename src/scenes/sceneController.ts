/** The current scene, and changes between the open world, interiors and dungeons. */

import type { LocationRecord } from '../assets/records';
import { Emitter } from '../core/emitter';
import type { FloatingOrigin, PositionHolder } from '../core/floatingOrigin';
import { Lifetime } from '../core/lifetime';
import type { Json, SaveSection } from '../core/saveSection';
import type { MutableVec3, Vec3 } from '../core/units';
import type { PlayerMotor } from '../player/playerMotor';
import { readSetting } from '../systems/settings/settings';
import { dungeonPlan } from './dungeon/dungeonPlan';
import { smallerDungeon } from './dungeon/smallerDungeon';
import { wallSwaps } from './dungeon/wallStyle';
import { type Arrival, type InnerPlan, InnerScene } from './innerScene';
import { interiorPlan } from './interior/interiorPlan';
import type { BuildingSite, Scene, SceneHost, SceneMode } from './scene';
import type { SceneArt } from './sceneArt';
import { SceneMemory } from './sceneMemory';

export interface SceneDeps {
  readonly art: SceneArt;
  readonly origin: FloatingOrigin;
  readonly body: PlayerMotor;
  readonly exterior: Scene;
  readonly host: SceneHost;
  /** Sets the player's view direction, with a level pitch. */
  face(yaw: number): void;
  /** Fades the screen to black while the work runs. */
  curtain(work: () => Promise<void>): Promise<void>;
}

/** Chooses the arrival position in a new scene. */
export type Arrive = (scene: InnerScene) => Arrival;
const throughTheDoor: Arrive = (scene) => scene.arrival(0);

const DOORSTEP_M = 1.1;
/** The place in front of a door, facing the street. */
export const beforeDoor = ({ position: [x, y, z], yaw }: Arrival): Arrival => ({
  position: [x + Math.sin(yaw) * DOORSTEP_M, y + 0.1, z + Math.cos(yaw) * DOORSTEP_M],
  yaw,
});

export class SceneController implements PositionHolder {
  /** `entered` is emitted after the player has arrived, and `left` before the scene is released. */
  readonly entered = new Emitter<[Scene]>();
  readonly left = new Emitter<[Scene]>();
  /**
   * Emitted before the player leaves a scene, while everything in it is still there. Not when rooms are rebuilt around
   * the player.
   */
  readonly leaving = new Emitter();
  #visit = new Lifetime();
  readonly #memory = new SceneMemory();
  #inner: InnerScene | null = null;
  /** Position and direction outdoors after leaving. */
  readonly #outside: { position: MutableVec3; yaw: number } = { position: [0, 0, 0], yaw: 0 };
  #moving: Promise<void> | null = null;

  constructor(private readonly deps: SceneDeps) {
    deps.origin.register(this);
    // Set from the start, so that swimming works before the first change of scene.
    deps.body.waterAt = (x, z) => this.scene.waterAt(x, z);
  }

  get scene(): Scene {
    return this.#inner ?? this.deps.exterior;
  }

  get inner(): InnerScene | null {
    return this.#inner;
  }

  /**
   * Lifetime of everything that belongs to this visit. It ends when the player leaves the scene, also by fast
   * travel.
   */
  get visit(): Lifetime {
    return this.#visit;
  }

  get mode(): SceneMode {
    return this.scene.mode;
  }

  get dungeonLocation(): LocationRecord | null {
    return this.mode === 'dungeon' ? this.scene.location : null;
  }

  /** A change of scene is in progress, and the world is paused. */
  get changing(): boolean {
    return this.#moving !== null;
  }

  /** The player's position outdoors, also while in an inner scene. */
  get outsidePosition(): Vec3 {
    return this.#inner ? this.#outside.position : this.deps.body.pos;
  }

  /** The player's direction after leaving the inner scene. */
  get outsideYaw(): number {
    return this.#outside.yaw;
  }

  offsetOrigin(dx: number, dz: number): void {
    this.#outside.position[0] += dx;
    this.#outside.position[2] += dz;
  }

  /** Enters a building; `outside` is where the player comes out again. */
  enterInterior(site: BuildingSite, outside: Arrival, arrive: Arrive = throughTheDoor): Promise<boolean> {
    return this.enter(interiorPlan(site, this.deps.host.houseLook(site)), outside, arrive);
  }

  enterDungeon(
    location: LocationRecord,
    outside: Arrival,
    arrive: Arrive = throughTheDoor,
  ): Promise<boolean> {
    return this.enter(this.#dungeonUnder(location), outside, arrive);
  }

  /** Loads a dungeon's textures, before the player goes there. */
  async prepareDungeon(location: LocationRecord): Promise<void> {
    await this.deps.art.prepareAhead(this.#dungeonUnder(location).parts.map(({ part }) => part));
  }

  #dungeonUnder(location: LocationRecord): InnerPlan {
    const { blocks } = this.deps.art.data;
    const getBlock = (name: string) => blocks.getDungeonBlock(name);
    const isSmall = readSetting('Gameplay', 'SmallerDungeons');
    const dungeon = isSmall ? smallerDungeon(location, (name) => getBlock(name) !== null) : location;
    const plan = dungeonPlan(dungeon, getBlock);
    // The small and the full version of a dungeon are saved separately.
    const key = dungeon === location ? plan.key : `${plan.key}:small`;
    const swaps = wallSwaps(location, this.deps.host.climateHere(), readSetting('World', 'DungeonWallStyle'));
    return { ...plan, key, ...(swaps ? { swaps } : {}) };
  }

  /** False if another change is in progress or the scene cannot be built. */
  async enter(plan: InnerPlan, outside: Arrival, arrive: Arrive): Promise<boolean> {
    if (this.#moving) return false;
    // Set now, so that the floating origin moves it from here on.
    this.#outside.position = [...outside.position];
    this.#outside.yaw = outside.yaw;
    const { art, body, host, origin } = this.deps;
    // Building starts during the fade. The new scene is far below the land, where it is not visible.
    const opening = InnerScene.open(plan, art, body, host, origin, arrive);
    // The error is handled where `opening` is awaited below.
    opening.catch(() => {});
    return this.#change(async () => {
      const scene = await opening;
      try {
        scene.restore(this.#memory.recall(plan.key));
        const arrival = arrive(scene);
        if (plan.key !== this.#inner?.plan.key) this.leaving.emit();
        this.#takeDown();
        this.#inner = scene;
        this.#stand(scene, arrival);
      } catch (error) {
        if (this.#inner !== scene) scene.release();
        throw error;
      }
    });
  }

  /** Rebuilds the current rooms after the owner has changed them. */
  refurbish(at: Arrival): Promise<boolean> {
    const { site } = this.scene;
    if (!site || !this.#inner) return Promise.resolve(false);
    const arrive: Arrive = (scene) => ({ position: scene.toScene(at.position), yaw: at.yaw });
    return this.enterInterior(site, this.#outside, arrive);
  }

  leave(): Promise<boolean> {
    if (!this.#inner) return Promise.resolve(false);
    return this.#change(async () => {
      this.leaving.emit();
      this.#takeDown();
      this.#stand(this.deps.exterior, this.#outside);
    });
  }

  /** Leaves the current scene for a journey. The player is in no scene until `arrive`. */
  depart(): void {
    this.leaving.emit();
    this.#takeDown();
    this.deps.body.collider = this.deps.exterior.stage.collider;
  }

  /** Puts the player outdoors, on land that is already loaded. */
  arrive(at: Arrival): void {
    this.#stand(this.deps.exterior, at);
  }

  #takeDown(): void {
    const scene = this.#inner;
    this.#visit.end();
    this.left.emit(this.scene);
    if (!scene) return;
    this.#memory.keep(scene.plan.key, scene.save());
    this.#inner = null;
    scene.release();
  }

  #stand(scene: Scene, { position, yaw }: Arrival): void {
    const { body, face } = this.deps;
    this.#visit = new Lifetime();
    body.collider = scene.stage.collider;
    body.place([...position]);
    face(yaw);
    this.entered.emit(scene);
  }

  async #change(work: () => Promise<void>): Promise<boolean> {
    if (this.#moving) return false;
    this.#moving = this.deps.curtain(work);
    try {
      await this.#moving;
      return true;
    } catch (error) {
      console.error('[scene] the change failed:', error);
      return false;
    } finally {
      this.#moving = null;
    }
  }

  /** The state of doors and levers in visited scenes. */
  get memorySection(): SaveSection {
    return {
      key: 'scenes',
      moments: {},
      write: (): Json => {
        if (this.#inner) this.#memory.keep(this.#inner.plan.key, this.#inner.save());
        return this.#memory.write();
      },
      load: (raw) => this.#memory.load(raw),
    };
  }
}
