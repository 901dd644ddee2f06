/**
 * Blue holes: shafts in the reefs of the open sea that lead to flooded caves. Mist and a dark patch on the
 * water mark them.
 */

import { EFFECTS_ARCHIVE } from '../../core/codes/textures';
import { groundHeightAt } from '../../core/groundGrid';
import type { MapPixel, MutableVec3, Vec3 } from '../../core/units';
import { hasReef, type Reef, reefOn } from '../../land/water/reefs';
import { swellAt } from '../../land/water/swell';
import type { DecalMark } from '../../render/passes/decals';
import type { BillboardBatch } from '../../render/types';
import { holeOn, holePlan } from '../../scenes/dungeon/holePlan';
import { EFFECT } from '../../scenes/foes/bursts';
import type { Arrival, InnerScene } from '../../scenes/innerScene';
import { beforeDoor } from '../../scenes/sceneController';
import type { Thing } from '../../scenes/things';
import { isActive, readModSetting, watchMod } from '../../systems/settings/modSettings';
import { t } from '../../text/textManager';
import { hudText } from '../../ui/notify';
import type { WorldRuntime } from '../worldRuntime';
import { SEA_MOD } from './seaMod';

const MOD = 'oceanHoles';
/**
 * Seconds between checks for a near hole, and the distances in metres at which one appears and is removed.
 */
const CHECK_INTERVAL_S = 1;
const [ADD_DISTANCE, REMOVE_DISTANCE] = [420, 480];
/** Diameters in metres of the hole and of the dark patch on the water above it. */
const [HOLE_SIZE, PATCH_SIZE] = [15, 30];
/**
 * The patch is made of overlapping shadows, so that it fades towards the edge: their number, size in metres
 * and opacity.
 */
const SHADOWS = 26;
const [SHADOW_SIZE, SHADOW_OPACITY] = [11, 0.22];
/** Metres over which the slope of a wave is measured. */
const SLOPE = 2;
/** Mist: size of a wisp in metres, greatest distance from the middle, and seconds in which one rises. */
const [WISP_SIZE, WISP_SPREAD, WISP_RISE_S] = [3.4, 5.5, 14];
/** Metres from the middle at which the player can enter. */
const REACH = 9;

const holeSetting = (key: string, usual: number): number => readModSetting(MOD, `General.${key}`, usual);

interface Hole {
  readonly pixel: MapPixel;
  readonly reef: Reef;
  /** Removes the entrance from the scene. */
  readonly shut: () => void;
  readonly mist: BillboardBatch;
  readonly patch: readonly Mark[];
  readonly pit: Mark;
}

type Mark = DecalMark & { readonly position: MutableVec3; readonly normal: MutableVec3 };
const markOf = (size: number, opacity = 1, turn = 0.4): Mark => ({
  position: [0, 0, 0],
  normal: [0, 1, 0],
  size,
  turn,
  opacity,
});

/**
 * Enters the caves below a map pixel. `outside` is where the player comes out again. False if there are none.
 */
export async function enterBlueHole(
  { data, controller }: WorldRuntime,
  pixel: MapPixel,
  outside: Arrival,
  arrive: (scene: InnerScene) => Arrival = (scene) => scene.arrival(0),
): Promise<boolean> {
  const location = holeOn(data.maps, pixel);
  if (!location) return false;
  const look = {
    darkness: holeSetting('DungeonVisualDarkness', 0.5),
    thickness: holeSetting('DungeonVisualIntensity', 0.5),
  };
  return controller.enter(
    holePlan(location, (name) => data.blocks.getDungeonBlock(name), look),
    outside,
    arrive,
  );
}

export class BlueHoles {
  #hole: Hole | null = null;
  #left = 0;
  readonly #undo: (() => void)[];

  constructor(private readonly world: WorldRuntime) {
    const fillIn = () => this.#remove();
    this.#undo = [
      world.played.on((seconds) => this.#update(seconds)),
      world.drawing.on(() => this.#draw()),
      world.departing.on(fillIn),
      watchMod(MOD, fillIn),
      watchMod(SEA_MOD, fillIn),
    ];
  }

  #update(seconds: number): void {
    const { world } = this;
    this.#left -= seconds;
    if (this.#left > 0 || world.controller.mode !== 'exterior') return;
    this.#left = CHECK_INTERVAL_S;
    if (this.#hole && this.#away(this.#hole) > REMOVE_DISTANCE) this.#remove();
    if (this.#hole || !isActive(MOD)) return;
    for (const { px, py, ground } of world.streamer.nearestFirst) {
      const reef = ground && reefOn(px, py);
      if (!reef || reef.rank >= holeSetting('PitSpawnRate', 0.5)) continue;
      if (!hasReef(groundHeightAt(ground.heights, reef.x, reef.z))) continue;
      const pixel = { x: px, y: py };
      if (this.#away({ pixel, reef }) > ADD_DISTANCE) continue;
      this.#add(pixel, reef);
      return;
    }
  }

  /** Scene position of the hole. Returns a shared array that the next call overwrites. */
  #bed({ pixel, reef }: Pick<Hole, 'pixel' | 'reef'>): MutableVec3 {
    const at = this.world.streamer.pixelTranslation(pixel.x, pixel.y, this.#at);
    at[0] += reef.x;
    at[2] += reef.z;
    at[1] = this.world.groundHeight(at[0], at[2]);
    return at;
  }
  readonly #at: MutableVec3 = [0, 0, 0];

  #away(hole: Pick<Hole, 'pixel' | 'reef'>): number {
    const [x, , z] = this.#bed(hole);
    const { pos } = this.world.body;
    return Math.hypot(x - pos[0], z - pos[2]);
  }

  #add(pixel: MapPixel, reef: Reef): void {
    const { world } = this;
    const location = holeOn(world.data.maps, pixel);
    if (!location || !world.renderer.hasArchive(EFFECTS_ARCHIVE)) return;
    const wide = HOLE_SIZE * holeSetting('SeafloorHoleSize', 1);
    const at: Vec3 = [...this.#bed({ pixel, reef })];
    const thing: Thing = {
      kind: 'portal',
      position: [...at],
      radius: wide / 2,
      height: 2,
      solid: null,
      reach: REACH,
      name: () => world.dungeonName(location),
      use: () => void this.#enter(pixel),
    };
    const shut = world.controller.scene.stage.things.add(thing);
    this.#hole = {
      pixel,
      reef,
      shut,
      mist: world.renderer.createBillboardBatch(
        EFFECTS_ARCHIVE,
        EFFECT.murk,
        WISP_SIZE,
        Array.from({ length: holeSetting('MiasmaParticleCount', 100) }, (): Vec3 => at),
      ),
      patch: Array.from({ length: SHADOWS }, (_, shadow) => markOf(SHADOW_SIZE, SHADOW_OPACITY, shadow)),
      pit: markOf(wide),
    };
    this.#hole.mist.floats = true;
  }

  async #enter(pixel: MapPixel): Promise<void> {
    const hole = this.#hole;
    if (!hole) return;
    const outside = beforeDoor({ position: this.#bed(hole), yaw: this.world.control.camera.yaw });
    if (!(await enterBlueHole(this.world, pixel, outside))) hudText(t('sea.hole.shut'));
  }

  #draw(): void {
    const hole = this.#hole;
    if (!hole || this.world.controller.mode !== 'exterior') return;
    const { renderer, control } = this.world;
    const [x, y, z] = this.#bed(hole);
    const { pit, patch, mist } = hole;
    const isAbove = control.camera.position[1] > control.lift;
    mist.visible = !isAbove;
    if (isAbove) {
      this.#layPatch(patch, hole.reef, x, z);
      renderer.slicks.add(patch, EFFECTS_ARCHIVE, EFFECT.pit);
      return;
    }
    pit.position[0] = x;
    pit.position[1] = y + 0.1;
    pit.position[2] = z;
    renderer.decals.add([pit], EFFECTS_ARCHIVE, EFFECT.pit);
    const high = holeSetting('MiasmaHeight', 10);
    const time = renderer.waveSeconds;
    mist.positions.forEach((place, wisp) => {
      const risen = (time / WISP_RISE_S + wisp * 0.618) % 1;
      const turn = wisp * 2.4 + time * 0.15;
      const out = WISP_SPREAD * Math.sqrt((wisp % 17) / 17) * (0.7 + 0.5 * risen);
      place[0] = x + Math.sin(turn) * out;
      place[1] = y - WISP_SIZE / 2 + risen * high;
      place[2] = z + Math.cos(turn) * out;
    });
  }

  /** Lays the dark patch on the water, following the waves. */
  #layPatch(patch: readonly Mark[], reef: Reef, x: number, z: number): void {
    const { world } = this;
    const { renderer, sky } = world;
    const reach = ((PATCH_SIZE - SHADOW_SIZE) / 2) * holeSetting('SurfaceHoleSize', 1);
    const stirs = Number(renderer.look.stirs);
    patch.forEach(({ position, normal }, shadow) => {
      const turn = shadow * 2.4 + renderer.waveSeconds * 0.03;
      const out = reach * Math.sqrt((shadow + 0.5) / SHADOWS);
      const [east, north] = [Math.sin(turn) * out, Math.cos(turn) * out];
      position[0] = x + east;
      position[2] = z + north;
      const depth = -world.groundHeight(position[0], position[2]);
      const rises = (right: number, up: number) =>
        stirs *
        swellAt(
          reef.x + east + right,
          reef.z + north + up,
          depth,
          sky.environment.air.wind,
          renderer.waveSeconds,
        );
      const height = rises(0, 0);
      position[1] = height + 0.05;
      const leansEast = (height - rises(SLOPE, 0)) / SLOPE;
      const leansNorth = (height - rises(0, SLOPE)) / SLOPE;
      const long = Math.sqrt(1 + leansEast ** 2 + leansNorth ** 2);
      normal[0] = leansEast / long;
      normal[1] = 1 / long;
      normal[2] = leansNorth / long;
    });
  }

  #remove(): void {
    const hole = this.#hole;
    this.#hole = null;
    if (!hole) return;
    hole.mist.release();
    hole.shut();
  }

  end(): void {
    this.#remove();
    for (const undo of this.#undo) undo();
  }
}
