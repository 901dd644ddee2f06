/**
 * The land seen from the air: drag to look, WASD to fly, mouse wheel for the hour.
 * Parameters: px, py (map pixel), x, z, up (metres from its corner and above the ground), yaw, pitch (degrees), hour,
 * day, weather, season, look, land and plants (range in map pixels), grass, shadows, bloom, scale, walk (steps
 * backwards), dive (under water), lose (simulates a lost graphics context).
 */

import { Arch3dFile, MODELS_FILE } from '../../assets/classic/arch3dFile';
import { BLOCKS_FILE, BlocksFile } from '../../assets/classic/blocksFile';
import { CORVPalette, PALETTE_FILE } from '../../assets/classic/corvPalette';
import { MAPS_FILE, MapsFile } from '../../assets/classic/mapsFile';
import { TextureFile, texName } from '../../assets/classic/textureFile';
import { WOODS_FILE } from '../../assets/classic/woodsFile';
import type { LocationRecord, PlacedFlat, PlacedLight, ScenePart } from '../../assets/records';
import { MINUTES_PER_DAY } from '../../core/clock';
import { CLIMATE } from '../../core/codes/places';
import { groundArchive, natureArchive, type Season } from '../../core/codes/textures';
import { groundHeightAt } from '../../core/groundGrid';
import { runToEnd } from '../../core/steps';
import { facing, MAP_PIXEL_METRES } from '../../core/units';
import { FAR_CLIMATES_SIDE, FAR_LAND_REACH } from '../../land/ground/farLand';
import type { Ground } from '../../land/ground/ground';
import { roadMasksAt } from '../../land/roads/roadMasks';
import { airOf, type Weather } from '../../land/weather/weather';
import { landMapOf } from '../../land/wilderness/sites';
import { PLAIN_LOOK, Renderer } from '../../render/renderer';
import type { Camera, Environment, FlatPlacement, PlacedMesh } from '../../render/types';
import { planTown, type TownPlan } from '../../scenes/exterior/townPlan';
import { getBytes } from '../../systems/data/dataSource';
import { queryParam, reportFrame, reportLoaded } from '../../systems/pageReport';
import { Terrain } from '../../systems/workers/terrain';

/**
 * The fallback applies only when the parameter is absent.
 */
function numberParam(name: string, otherwise: number): number {
  return Number(queryParam(name) ?? otherwise);
}

export async function show(stage: HTMLElement): Promise<void> {
  const canvas = document.createElement('canvas');
  canvas.style.cssText = 'display:block;width:100vw;height:100vh';
  stage.append(canvas);
  const renderer = new Renderer(canvas);
  const resize = () => renderer.resize(innerWidth, innerHeight);
  addEventListener('resize', resize);
  resize();
  // One number sets both the renderer's land distance and the range of grounds built below, so the
  // two agree. A range of 4 gives 9 by 9 map pixels.
  const land = numberParam('land', 4);
  const style = queryParam('look') === 'classic' ? 'classic' : 'enhanced';
  // `bloom` is switched on by its mere presence, while `shadows` needs a number above 0 and is on
  // by default.
  renderer.setLook({
    ...PLAIN_LOOK,
    style,
    landDistance: land,
    bloom: queryParam('bloom') !== null,
    scale: numberParam('scale', 1),
    grass: numberParam('grass', 1),
    shadows: numberParam('shadows', 1) > 0,
  });

  const px = numberParam('px', 420);
  const py = numberParam('py', 186);
  const season = (queryParam('season') ?? 'summer') as Season;
  const grounds = await buildLand(renderer, px, py, land, season);
  // The middle pixel is always built (row 0, column 0), so it is found for any range from 0 up.
  // Its corner is the origin of the scene.
  const home = grounds.get(`${px},${py}`)!;

  const x = numberParam('x', MAP_PIXEL_METRES / 2);
  const z = numberParam('z', MAP_PIXEL_METRES / 2);
  // `x` and `z` are metres from the home pixel's corner, and `up` is added to the height of the
  // ground there.
  const camera: Camera = {
    position: [x, groundHeightAt(home.heights, x, z) + numberParam('up', 1.7), z],
    yaw: (numberParam('yaw', 0) * Math.PI) / 180,
    pitch: (numberParam('pitch', 0) * Math.PI) / 180,
    roll: 0,
    fieldOfView: 1.13,
  };
  // Time is one running count of minutes: day 3 at hour 10 is three whole days plus 600 minutes.
  const environment: Environment = {
    minutes: numberParam('day', 3) * MINUTES_PER_DAY + numberParam('hour', 10) * 60,
    seconds: 0,
    season,
    air: airOf((queryParam('weather') ?? 'sunny') as Weather),
    surroundings: { kind: 'outdoors' },
    submerged: queryParam('dive') !== null,
  };
  // `steer` changes these same two objects in place, and `draw` hands them to the renderer each
  // frame. Replacing either object would cut the controls off.
  steer(canvas, camera, environment);
  let last = performance.now();
  let frames = 0;
  const draw = (now: number) => {
    environment.seconds = now / 1000;
    // One step of 0.8 m per frame for the first `walk` frames, whatever the frame rate. The height
    // is read again at each step from the home pixel's grid, so the walk is meant to stay within
    // that pixel.
    if (frames < numberParam('walk', 0)) {
      // Backwards, so that the footprints are in view.
      const [sin, , cos] = facing(camera.yaw);
      camera.position[0] -= sin * 0.8;
      camera.position[2] -= cos * 0.8;
      camera.position[1] =
        groundHeightAt(home.heights, camera.position[0], camera.position[2]) + numberParam('up', 1.7);
    }
    // The step is capped at 0.1 s, so a long pause does not reach the renderer as one leap.
    renderer.beginFrame(camera, environment, Math.min(0.1, (now - last) / 1000));
    last = now;
    renderer.endFrame();
    reportFrame(renderer.figures);
    // Waits for the walk to end and five frames more: with `walk=20` the page reports on the 25th
    // frame. With `lose` set, the report comes only after the context has been restored.
    if (++frames === 5 + numberParam('walk', 0)) {
      if (queryParam('lose') === null) reportLoaded();
      else loseContext(canvas);
    }
    requestAnimationFrame(draw);
  };
  requestAnimationFrame(draw);
}

/** Simulates a driver crash. The renderer must restore everything itself. */
function loseContext(canvas: HTMLCanvasElement): void {
  // Asking the same canvas again returns the context that the renderer already uses, so the loss
  // hits the renderer itself.
  const loss = canvas.getContext('webgl2')?.getExtension('WEBGL_lose_context');
  // The 1.5 seconds after the event leave time for rebuilding and drawing before the page counts
  // as loaded.
  canvas.addEventListener('webglcontextrestored', () => setTimeout(reportLoaded, 1500));
  loss?.loseContext();
  setTimeout(() => loss?.restoreContext(), 500);
}

/**
 * Loads the data files, then the textures, then the far land, and last the grounds with their
 * plants and towns. The result is keyed by `x,y` in map pixels.
 */
async function buildLand(
  renderer: Renderer,
  px: number,
  py: number,
  land: number,
  season: Season,
): Promise<Map<string, Ground>> {
  const maps = new MapsFile(await getBytes(MAPS_FILE));
  const terrain = await Terrain.start(await getBytes(WOODS_FILE), landMapOf(maps));
  const wilderness = queryParam('wild') !== 'off';
  const palette = new CORVPalette(await getBytes(PALETTE_FILE));
  renderer.setPalette(palette);
  const town = new Town(renderer, palette);
  await town.load();
  const grounds = new Map<string, Ground>();
  const archives = new Set<number>();
  // Neighbouring climates are gathered too, because each ground is built from the nine climates
  // around it. The set keeps each archive once, and all are loaded before the first ground is
  // created.
  for (let row = -land; row <= land; row++) {
    for (let column = -land; column <= land; column++) {
      for (const climate of climatesAround(maps, px + column, py - row))
        archives.add(groundArchive(climate, season));
    }
  }
  await town.addArchives([...archives]);
  // Runs west to east, starting from the row with the largest map y. Map y falls as the world's z
  // rises, hence `py` minus the row here and in the loops around it.
  const farClimates = Uint8Array.from({ length: FAR_CLIMATES_SIDE ** 2 }, (_, index) =>
    maps.getClimateIndex(
      px + (index % FAR_CLIMATES_SIDE) - FAR_LAND_REACH,
      py - Math.floor(index / FAR_CLIMATES_SIDE) + FAR_LAND_REACH,
    ),
  );
  const begun = performance.now();
  renderer.showFarLand(await terrain.farLand({ px, py, climates: farClimates, wilderness }), [0, 0, 0]);
  console.info('[lab] far land', performance.now() - begun);
  // Index 0 is the corner at -land, -land. For a range of 4, index 40 gives column 40 % 9 - 4 = 0
  // and row 4 - 4 = 0, the home pixel.
  const spots = Array.from({ length: (2 * land + 1) ** 2 }, (_, index) => ({
    column: (index % (2 * land + 1)) - land,
    row: Math.floor(index / (2 * land + 1)) - land,
  }));
  // All the grounds are requested at once and may finish in any order, so each stores itself under
  // its own key. A single failure rejects the whole of `show`.
  await Promise.all(
    spots.map(async ({ column, row }) => {
      const x = px + column;
      const y = py - row;
      const at = maps.locationAt(x, y);
      const place = at && maps.getLocation(at.region, at.location);
      // The town is planned before its ground is requested, because the ground takes the layout as
      // input. Without a location both stay empty and the land is left wild.
      const layout = place ? town.layOut(place) : null;
      const ground = await terrain.ground({
        px: x,
        py: y,
        climates: climatesAround(maps, x, y),
        place: layout && { ...layout, port: place?.exterior.exteriorData.port ?? false },
        roads: roadMasksAt(maps.planes, x, y),
        wilderness,
        rained: true,
      });
      grounds.set(`${x},${y}`, ground);
      // Metres from the home pixel's corner: the pixel to its east starts at one
      // `MAP_PIXEL_METRES`.
      const origin = [column * MAP_PIXEL_METRES, 0, row * MAP_PIXEL_METRES] as const;
      runToEnd(renderer.createGround(ground.picture, season, () => origin));
      // Measures the larger of the two distances, which makes a square: 2 gives 5 by 5 pixels with
      // plants.
      if (Math.max(Math.abs(row), Math.abs(column)) <= numberParam('plants', 2)) {
        const nature = natureArchive(maps.getClimateIndex(x, y), season);
        // The plants' textures must be in the renderer before the plants are created. The Sea
        // archive is loaded along with that of the pixel's own climate.
        await town.addArchives([nature, natureArchive(CLIMATE.Sea, season)]);
        runToEnd(renderer.createPlants(ground.plants, nature, () => origin));
      }
      // Comes after the ground, which supplies the level that the town stands on.
      if (layout) await town.build(layout, [origin[0], ground.placeLevel!, origin[2]]);
    }),
  );
  return grounds;
}

/**
 * The 3 by 3 block around a pixel, in the same order as the far climates: index 0 is (x - 1, y +
 * 1), 4 is the pixel itself and 8 is (x + 1, y - 1).
 */
function climatesAround(maps: MapsFile, x: number, y: number): number[] {
  return Array.from({ length: 9 }, (_, i) =>
    maps.getClimateIndex(x + (i % 3) - 1, y + 1 - Math.floor(i / 3)),
  );
}

/** Loads just enough of a town to show the land with buildings on it. */
class Town {
  readonly #renderer: Renderer;
  readonly #palette: CORVPalette;
  /**
   * Both files are set by `load`, which must finish before `layOut` or `build` is called.
   */
  #models!: Arch3dFile;
  #blocks!: BlocksFile;
  /**
   * Holds the promise rather than a flag, so a caller who asks while an archive is loading waits
   * for that same load.
   */
  readonly #known = new Map<number, Promise<void>>();

  constructor(renderer: Renderer, palette: CORVPalette) {
    this.#renderer = renderer;
    this.#palette = palette;
  }

  async load(): Promise<void> {
    this.#models = new Arch3dFile(await getBytes(MODELS_FILE));
    this.#blocks = new BlocksFile(await getBytes(BLOCKS_FILE));
  }

  async addArchives(archives: readonly number[]): Promise<void> {
    await Promise.all(
      archives.map((archive) => {
        let adding = this.#known.get(archive);
        if (!adding) {
          // A failed archive is logged and then counts as done: the others still load, and it is
          // not tried again.
          adding = this.#addArchive(archive).catch((error: unknown) => console.warn('[lab]', error));
          // Stored without waiting first, so two towns built at the same time cannot both start
          // the same archive.
          this.#known.set(archive, adding);
        }
        return adding;
      }),
    );
  }

  async #addArchive(archive: number): Promise<void> {
    this.#renderer.addArchive(new TextureFile(archive, await getBytes(texName(archive)), this.#palette));
  }

  layOut(place: LocationRecord): TownPlan {
    return planTown(place, (name) => this.#blocks.getTownBlock(name));
  }

  async build(layout: TownPlan, corner: readonly [number, number, number]): Promise<void> {
    // Each block becomes a list of parts, the scenery at the block's corner and every building at
    // its own place and angle. One loop can then treat them alike.
    for (const { block, x, z } of layout.blocks) {
      const parts: { part: ScenePart; x: number; y: number; z: number; yaw: number }[] = [
        { part: block.scenery, x: 0, y: 0, z: 0, yaw: 0 },
        ...block.buildings.map(({ exterior, position, yaw }) => ({
          part: exterior,
          x: position[0],
          y: position[1],
          z: position[2],
          yaw,
        })),
      ];
      const meshes: PlacedMesh[] = [];
      const flats: FlatPlacement[] = [];
      const lights: PlacedLight[] = [];
      for (const { part, x: bx, y: by, z: bz, yaw } of parts) {
        // Turns a point by the part's yaw and shifts it to the part's place, using the directions
        // to the right and ahead as axes. At a yaw of 90 degrees the point (2, 0, 5) lands at (5,
        // 0, -2) from the part's position.
        const place = (at: readonly [number, number, number]) => {
          const [rx, , rz] = facing(yaw + Math.PI / 2);
          const [fx, , fz] = facing(yaw);
          return [bx + at[0] * rx + at[2] * fx, by + at[1], bz + at[0] * rz + at[2] * fz] as const;
        };
        // Doors are drawn as ordinary models, placed by their hinge.
        for (const model of [
          ...part.models,
          ...part.doors.map((door) => ({ ...door, position: door.hinge })),
        ]) {
          const mesh = this.#models.getMesh(model.modelId);
          // A model without a mesh is left out. The two yaws add up because both turn about the
          // vertical axis.
          if (mesh) meshes.push({ mesh, matrix: placing(place(model.position), yaw + model.yaw) });
        }
        flats.push(...part.flats.map((flat: PlacedFlat) => ({ ...flat, position: place(flat.position) })));
        lights.push(...part.lights.map((light) => ({ ...light, position: place(light.position) })));
      }
      // The textures of the whole block must be loaded before its meshes and flats are created.
      await this.addArchives([
        ...meshes.flatMap(({ mesh }) => mesh.subMeshes.map((subMesh) => subMesh.textureArchive)),
        ...flats.map((flat) => flat.archive),
      ]);
      const origin = [corner[0] + x, corner[1], corner[2] + z] as const;
      runToEnd(this.#renderer.createStatics(meshes, () => origin, { grounded: true }));
      if (flats.length > 0) runToEnd(this.#renderer.createFlats(flats, () => origin));
      for (const { position, colour, radius, flickers } of lights) {
        // Meshes and flats get the block's origin separately, but a light takes one finished
        // position, so the origin is added here.
        const at = [origin[0] + position[0], origin[1] + position[1], origin[2] + position[2]] as const;
        this.#renderer.createLight(at, colour, radius, flickers);
      }
    }
  }
}

/**
 * A 4 by 4 matrix in column order: a turn about the vertical axis, with the position in the last
 * four numbers. It turns (0, 0, 1) into (s, 0, c), the same direction sense as `place` in `build`.
 */
function placing([x, y, z]: readonly [number, number, number], yaw: number): number[] {
  const c = Math.cos(yaw);
  const s = Math.sin(yaw);
  return [c, 0, -s, 0, 0, 1, 0, 0, s, 0, c, 0, x, y, z, 1];
}

function steer(canvas: HTMLCanvasElement, camera: Camera, environment: Environment): void {
  const held = new Set<string>();
  canvas.addEventListener('pointermove', (event) => {
    if (event.buttons === 0) return;
    camera.yaw += event.movementX / 300;
    camera.pitch = Math.min(1.5, Math.max(-1.5, camera.pitch - event.movementY / 300));
  });
  canvas.addEventListener('wheel', (event) => {
    // A wheel notch of 100 moves the clock by 10 minutes.
    environment.minutes += event.deltaY / 10;
  });
  addEventListener('keydown', (event) => held.add(event.code));
  addEventListener('keyup', (event) => held.delete(event.code));
  // Moves the camera on its own timer, apart from the frames. One tick is 1 m, or roughly 60 m a
  // second, and Shift makes it eight times that.
  setInterval(() => {
    const speed = held.has('ShiftLeft') ? 8 : 1;
    const ahead = (Number(held.has('KeyW')) - Number(held.has('KeyS'))) * speed;
    const aside = (Number(held.has('KeyD')) - Number(held.has('KeyA'))) * speed;
    const [sin, , cos] = facing(camera.yaw);
    camera.position[0] += sin * ahead + cos * aside;
    // Looking up or down makes W and S climb or sink, while A and D stay level.
    camera.position[1] += Math.sin(camera.pitch) * ahead;
    camera.position[2] += cos * ahead - sin * aside;
  }, 16);
}
