/**
 * The renderer draws the world that scenes create.
 *
 * How a scene uses it:
 * 1. `addArchive` for every texture archive it will use. A record is decoded when something first shows it.
 * 2. Retained objects; the larger ones are created in steps (`core/steps`) that fit into a frame: `createGround` for
 * a map pixel, `createStatics` for a town block, a room or a vault (all its models merged into a draw or two),
 * `createFlats` for trees, chests and people who never move, `createLight`. Their positions count from an origin that
 * moves with the floating origin.
 * 3. Things that move: a `createFigure` for a person or creature, whose fields may be changed at any time, and
 * `drawMesh` in each frame for doors, lifts and ships.
 * 4. A frame: `beginFrame(camera, environment, seconds)`, any `drawMesh` and `drawOverlay`, `endFrame()`.
 *
 * Objects stay until their `release()` is called, once. After a lost graphics context everything is restored
 * automatically.
 */

import type { CpuMesh, Palette, TextureArchive } from '../assets/records';
import type { SkinMesh } from '../assets/tarnwick/body';
import type { Season } from '../core/codes/textures';
import type { PositionHolder } from '../core/floatingOrigin';
import type { Steps } from '../core/steps';
import { MAP_PIXEL_METRES, type Vec3 } from '../core/units';
import { FAR_LAND_REACH, type FarLand } from '../land/ground/farLand';
import type { GroundPicture } from '../land/ground/ground';
import type { Breakers } from '../land/water/surf';
import { Bodies } from './bodies/bodies';
import { Figures } from './figures/figures';
import { Flats } from './figures/flats';
import { SpriteProgram } from './figures/spriteProgram';
import { FrameUniforms } from './frameBlock';
import { DRAW_STATES, Gpu } from './gl/gpu';
import { InstancePositions } from './gl/instancePositions';
import { programsReady } from './gl/program';
import { FrameLight } from './lights/frameLight';
import { type ShadowLight, SunShadow } from './lights/sunShadow';
import { Models } from './models/models';
import { FarLandPass } from './outdoors/farLandPass';
import { GrassField } from './outdoors/grassField';
import type { GroundAir } from './outdoors/groundGlsl';
import { GroundPass, newGroundPoint } from './outdoors/groundPass';
import { Precipitation } from './outdoors/precipitation';
import { SkyPass } from './outdoors/skyPass';
import { SnowPrints } from './outdoors/snowPrints';
import { WaterPass } from './outdoors/waterPass';
import { Wisps } from './outdoors/wisps';
import { Decals } from './passes/decals';
import type { FoeTelegraph } from './passes/foeTelegraph';
import { Overlay } from './passes/overlay';
import { PostFxPipeline } from './passes/postFx';
import { Telegraphs } from './passes/telegraphs';
import { WorldFrame } from './passes/worldFrame';
import { Archives } from './textures/archives';
import { Atlas } from './textures/atlas';
import { createClimateEdges, paintClimateEdges } from './textures/climateEdges';
import { createLut3d, nearestColours } from './textures/lut3d';
import { createNoiseTexture, paintNoise } from './textures/noiseTexture';
import { Sheets } from './textures/sheets';
import type {
  BillboardBatch,
  Body,
  BodyMesh,
  Camera,
  Environment,
  Figure,
  FlatPlacement,
  FrameFigures,
  FrameInfo,
  GpuMesh,
  Light,
  Look,
  MeshExtras,
  OverlayPicture,
  PlacedMesh,
  Standing,
  StaticsOptions,
} from './types';
import { View } from './view';

export const PLAIN_LOOK: Look = {
  style: 'enhanced',
  scale: 1,
  bloom: false,
  shadows: true,
  steadyShadows: false,
  calm: false,
  grass: 1,
  grassStyle: 'hard',
  landDistance: 4,
  brightness: 1,
  groundSamples: 4,
  litHands: true,
  sways: true,
  wisps: false,
  clouds: 1,
  mirrors: true,
  stirs: true,
  heavens: true,
  deepSky: false,
  haze: 1,
  falling: { fineRain: false, fineSnow: false, flakes: 3400, flakeSize: [0.032, 0.032], square: false },
  sea: { sight: 60, surface: true, dark: false, clearAbove: 0.5, clearBelow: 0.25 },
};

/** Strength of bloom with the `calm` setting. */
const CALM_BLOOM = 0.4;
const NO_SWAPS: ReadonlyMap<string, string> = new Map();
/** Atlas pages for figures, of four layers each. */
const FIGURE_PAGES = 4;
const FLAT_PAGES = 16;
/**
 * The renderer's clock wraps after this many seconds. It counts real time, so that clouds do not race after sleep.
 */
const CLOCK_WRAP_S = 3600;

/**
 * A part of the renderer. It may follow the floating origin, restore itself after a lost context, and reload its
 * textures.
 */
type Pass = Partial<
  PositionHolder & {
    restore(): void;
    repaint(): Steps<void>;
    /** Clears the lists of this frame. Also called if it was not drawn. */
    endFrame(): void;
  }
>;

/** What falls on the ground, or lies over it. */
function groundAir({ submerged, air }: Environment): GroundAir {
  if (submerged) return 'water';
  return air.rain > 0.01 ? 'rain' : air.snow > 0.01 ? 'snow' : 'dry';
}

export class Renderer implements PositionHolder {
  readonly canvas: HTMLCanvasElement;
  /** Size of the canvas, cached: reading it from the page in each frame is slow. */
  #width: number;
  #height: number;
  /** In the order of creation, so that each pass finds restored what it depends on. */
  readonly #passes: Pass[] = [];
  /** Those with an `endFrame`: asking all of them in each frame takes longer than the calls. */
  readonly #endings: Required<Pick<Pass, 'endFrame'>>[] = [];
  readonly #gpu: Gpu;
  readonly #archives = new Archives();
  readonly #block: FrameUniforms;
  readonly #view = new View();
  readonly #frame: WorldFrame;
  readonly #places: InstancePositions;
  readonly #sheets: Sheets;
  readonly #flatAtlas: Atlas;
  readonly #figureAtlas: Atlas;
  readonly #sprites: SpriteProgram;
  readonly #models: Models;
  readonly #flats: Flats;
  readonly #people: Figures;
  readonly #bodies: Bodies;
  readonly #ground: GroundPass;
  readonly #farLand: FarLandPass;
  readonly #grass: GrassField;
  readonly #prints: SnowPrints;
  readonly #sky: SkyPass;
  readonly #water: WaterPass;
  readonly #precipitation: Precipitation;
  /** Created when the setting is first on. */
  #wisps: Wisps | null = null;
  readonly #light: FrameLight;
  readonly #shadow: SunShadow;
  readonly #overlay: Overlay;
  /** Decals on floors and walls, and those on water. Add them in each frame. */
  readonly decals: Decals;
  readonly slicks: Decals;
  readonly #telegraphs: Telegraphs;
  readonly #postFx: PostFxPipeline;
  readonly #noise = paintNoise();
  readonly #climateEdges = paintClimateEdges(this.#noise);
  #nearest: Uint8Array | null = null;
  #look = PLAIN_LOOK;
  #figures: FrameFigures = { scriptMs: 0, draws: 0, triangles: 0 };
  #environment: Environment | null = null;
  #feet: Vec3 | null = null;
  #seconds = 0;
  #step = 0;
  #startedAt = 0;
  #lost = false;

  constructor(canvas: HTMLCanvasElement) {
    this.canvas = canvas;
    this.#width = canvas.width;
    this.#height = canvas.height;
    const gpu = this.#own(new Gpu(canvas));
    this.#gpu = gpu;
    this.#block = this.#own(new FrameUniforms(gpu));
    this.#light = new FrameLight(this.#block);
    this.#own(this.#light.lamps);
    this.#frame = this.#own(new WorldFrame(gpu));
    this.#places = this.#own(new InstancePositions(gpu));
    this.#sheets = this.#own(new Sheets(gpu, this.#archives));
    this.#flatAtlas = this.#own(new Atlas(gpu, this.#archives, FLAT_PAGES));
    this.#figureAtlas = this.#own(new Atlas(gpu, this.#archives, FIGURE_PAGES));
    this.#sprites = this.#own(new SpriteProgram(gpu));
    this.#models = this.#own(new Models(gpu, this.#sheets, this.#places));
    this.#flats = this.#own(new Flats(gpu, this.#flatAtlas, this.#sprites, this.#places));
    this.#people = this.#own(new Figures(gpu, this.#figureAtlas, this.#sprites));
    this.#ground = this.#own(new GroundPass(gpu, this.#block, this.#archives, this.#noise));
    this.#bodies = this.#own(new Bodies(gpu, this.#ground));
    this.#farLand = this.#own(new FarLandPass(gpu));
    this.#prints = this.#own(new SnowPrints(gpu, this.#ground));
    this.#grass = this.#own(new GrassField(gpu, this.#ground, this.#archives, this.#sprites, this.#places));
    this.#sky = this.#own(new SkyPass(gpu));
    this.#shadow = this.#own(new SunShadow(gpu));
    this.#water = this.#own(new WaterPass(gpu, this.#block, this.#ground));
    this.#precipitation = this.#own(new Precipitation(gpu));
    this.#overlay = this.#own(new Overlay(gpu, this.#figureAtlas));
    const indicesFor = (count: number) => this.#sprites.indicesFor(count);
    this.decals = this.#own(new Decals(gpu, this.#flatAtlas, indicesFor));
    this.slicks = this.#own(new Decals(gpu, this.#flatAtlas, indicesFor));
    this.#telegraphs = this.#own(new Telegraphs(gpu));
    this.#postFx = this.#own(new PostFxPipeline(gpu));
    this.setLook({ ...PLAIN_LOOK, bloom: true });
    createNoiseTexture(this.#gpu, this.#noise);
    createClimateEdges(this.#gpu, this.#climateEdges);
    canvas.addEventListener('webglcontextlost', this.#onLost);
    canvas.addEventListener('webglcontextrestored', this.#onRestored);
  }

  #own<Kind extends Pass>(pass: Kind): Kind {
    this.#passes.push(pass);
    if (pass.endFrame) this.#endings.push(pass as Required<Pick<Pass, 'endFrame'>>);
    return pass;
  }

  // --- Settings

  get look(): Look {
    return this.#look;
  }

  /** Takes effect with the next frame. Bloom is always off with a software renderer. */
  setLook(look: Look): void {
    this.#look = { ...look, bloom: look.bloom && !this.#gpu.isSoftware };
    this.#light.calm = look.calm;
    this.#shadow.steady = look.steadyShadows;
    this.#ground.sharpen(look.groundSamples);
    this.#sky.look = look;
    if (look.wisps) this.#wisps ??= this.#own(new Wisps(this.#gpu));
    this.#view.invalidate();
  }

  /** Sets the palette of the classic look. */
  setPalette(palette: Palette): void {
    this.#nearest = nearestColours(palette);
    createLut3d(this.#gpu, this.#nearest);
    this.#bodies.palette = palette;
  }

  /** `width` and `height` are in pixels of the canvas. */
  resize(width: number, height: number): void {
    this.#width = this.canvas.width = Math.max(1, Math.round(width));
    this.#height = this.canvas.height = Math.max(1, Math.round(height));
    // Which models are drawn with small textures depends on the frame's height.
    this.#view.invalidate();
  }

  get frameInfo(): FrameInfo {
    const classic = this.#look.style === 'classic';
    return {
      gpu: this.#gpu.name,
      world: [this.#frame.width, this.#frame.height],
      canvas: [this.#width, this.#height],
      scale: classic ? 1 : this.#look.scale,
      retro: classic,
    };
  }

  /** Rendered by the CPU: many vertices or pixels are expensive. */
  get isSoftware(): boolean {
    return this.#gpu.isSoftware;
  }

  /** The renderer's clock in seconds, which the waves follow. */
  get waveSeconds(): number {
    return this.#seconds;
  }

  /** Whether all programs are compiled, so that the next frame need not wait for the driver. */
  get isReady(): boolean {
    return programsReady(this.#gpu.gl);
  }

  /** Of the last complete frame. */
  get figures(): FrameFigures {
    return this.#figures;
  }

  // --- Things that stand

  /** Whether an archive was added. A data folder may lack it. */
  hasArchive(archive: number): boolean {
    return this.#archives.has(archive);
  }

  /** Width and height in metres of a texture that stands in the world. Its archive must have been added. */
  spriteSize(archive: number, record: number): { readonly w: number; readonly h: number } {
    const { worldWidth, worldHeight } = this.#flatAtlas.record(archive, record);
    return { w: worldWidth, h: worldHeight };
  }

  /** Call before creating anything that shows the archive. */
  addArchive(archive: TextureArchive): void {
    this.#archives.add(archive);
  }

  /** Removes an archive. Returns false, and keeps it, while a figure shows it. */
  removeArchive(archive: number): boolean {
    if (this.#people.shows(archive)) return false;
    this.#archives.delete(archive);
    return true;
  }

  /** Reloads the textures of everything from the archives. */
  *repaint(): Steps<void> {
    for (const pass of this.#passes) if (pass.repaint) yield* pass.repaint();
  }

  /** The next four call `origin` when they are done, because the floating origin may have moved by then. */
  createGround(picture: GroundPicture, season: Season, origin: () => Vec3): Steps<Standing> {
    return this.#ground.create(picture, season, origin);
  }

  /** Shows the land up to the horizon. `origin` is the south-west corner of its middle map pixel. */
  showFarLand(land: FarLand, origin: Vec3): void {
    this.#farLand.show(land, origin);
  }

  /** Keeps `meshes`, to merge them again after the context was lost. */
  createStatics(
    meshes: readonly PlacedMesh[],
    origin: () => Vec3,
    options: StaticsOptions = {},
  ): Steps<Standing> {
    return this.#models.createBatch(meshes, origin, options.grounded ?? false, options.swaps ?? NO_SWAPS);
  }

  createFlats(flats: readonly FlatPlacement[], origin: () => Vec3): Steps<Standing> {
    return this.#flats.create(flats, origin);
  }

  /** `plants` come with the ground; `archive` is the nature archive for its climate and season. */
  createPlants(
    plants: Float32Array,
    archive: number,
    origin: () => Vec3,
    snowyArchive = archive,
  ): Steps<Standing> {
    return this.#flats.createPlants(plants, archive, origin, snowyArchive);
  }

  /** A still water surface indoors: a rectangle from the origin to the east and north. */
  createPool(width: number, depth: number, origin: Vec3): Standing {
    return this.#water.createPool(width, depth, origin);
  }

  /** Whether there is snow on the ground at a point: in winter, or on high land. */
  isSnowyAt(x: number, z: number): boolean {
    return this.#ground.isSnowyAt(x, z) || this.#ground.pointAt(x, z, newGroundPoint())?.isSnowed === true;
  }

  createLight(position: Vec3, colour: Vec3, radius: number, flickers: boolean): Light {
    return this.#light.lamps.create(position, colour, radius, flickers);
  }

  // --- Things that move

  createFigure(archive: number): Figure {
    return this.#people.createFigure(archive);
  }

  createBodyMesh(mesh: SkinMesh): BodyMesh {
    return this.#bodies.createMesh(mesh);
  }

  /** The body is in its rest pose until its `matrices` are changed. */
  createBody(mesh: BodyMesh, bones: number): Body {
    return this.#bodies.createBody(mesh, bones);
  }

  /**
   * Flats of one record that the caller animates. For many that never change, `createFlats` is cheaper. A number as
   * `size` is the longer side in metres.
   */
  createBillboardBatch(
    archive: number,
    record: number,
    size: number | { readonly w: number; readonly h: number },
    positions: readonly Vec3[],
  ): BillboardBatch {
    return this.#people.createBillboards(archive, record, size, positions);
  }

  createMesh(mesh: CpuMesh, name: string, swaps: ReadonlyMap<string, string> = NO_SWAPS): GpuMesh {
    return this.#models.createMesh(mesh, name, swaps);
  }

  offsetOrigin(dx: number, dz: number): void {
    for (const pass of this.#passes) pass.offsetOrigin?.(dx, dz);
  }

  // --- The frame

  /** Camera and environment are read in `endFrame`. The caller may reuse both objects. */
  beginFrame(camera: Camera, environment: Environment, seconds: number): void {
    this.#startedAt = performance.now();
    this.#step = seconds;
    this.#seconds = (this.#seconds + seconds) % CLOCK_WRAP_S;
    this.#environment = environment;
    this.#gpu.drawCalls = 0;
    this.#gpu.indexCount = 0;
    if (this.#lost) return;
    this.#frame.fit(this.#width, this.#height, this.#look);
    const far = this.#landReach * 1.5 * MAP_PIXEL_METRES;
    this.#view.set(camera, this.#frame.width / this.#frame.height, far);
  }

  /** Whether anything within `reach` metres of a point may be in view. Call between `beginFrame` and `endFrame`. */
  sees(point: Vec3, reach: number): boolean {
    return this.#view.seesAround(point, reach, reach, reach);
  }

  /** Call between `beginFrame` and `endFrame`. The matrix is column-major. */
  drawMesh(mesh: GpuMesh | null, matrix: ArrayLike<number> | null, extras: MeshExtras | null): void {
    this.#models.queue(mesh, matrix, extras);
  }

  /** Sets the waves that break on the coasts. The caller animates the object. */
  setBreakers(breakers: Readonly<Breakers> | null): void {
    this.#water.setBreakers(breakers);
  }

  /** Adds foam behind a boat's stern. Call in each frame while it moves; `speed` in metres per second. */
  drawWake(stern: Vec3, yaw: number, halfWidth: number, speed: number): void {
    this.#water.addWake(stern, yaw, halfWidth, speed);
  }

  /** Shows where foes' attacks will land. Returns how many are drawn: none until their pass is loaded. */
  drawFoeTelegraphs(telegraphs: readonly FoeTelegraph[]): number {
    return this.#telegraphs.set(telegraphs);
  }

  /** Leaves footprints in the snow. Call in each frame while the player walks. */
  leaveFootprints(feet: Vec3): void {
    this.#feet = feet;
  }

  /** Call when the player has been moved to other land. */
  forgetFootprints(): void {
    this.#prints.forget();
  }

  /** Leaves the dent of a fallen body in the snow. */
  pressBody(feet: Vec3): void {
    this.#prints.pressBody(feet);
  }

  drawOverlay(picture: OverlayPicture): void {
    this.#overlay.add(picture);
  }

  endFrame(): void {
    const environment = this.#environment;
    if (!environment) throw new Error('[renderer] endFrame without beginFrame');
    if (!this.#lost) this.#draw(environment);
    for (const pass of this.#endings) pass.endFrame();
    this.#feet = null;
    this.#figures = {
      scriptMs: performance.now() - this.#startedAt,
      draws: this.#gpu.drawCalls,
      triangles: this.#gpu.indexCount / 3,
    };
  }

  /** Makes the GPU draw the frame. Nothing else does so before the canvas is part of the page. */
  flushDrawing(): void {
    const { gl } = this.#gpu;
    const painted = gl.fenceSync(gl.SYNC_GPU_COMMANDS_COMPLETE, 0);
    gl.flush();
    gl.deleteSync(painted);
  }

  #draw(environment: Environment): void {
    const view = this.#view;
    const outdoors = environment.surroundings.kind === 'outdoors';
    this.#places.send();
    this.#writeBlock(environment, outdoors);
    this.#people.prepare(view, this.#seconds);
    this.#bodies.prepare(view, this.#look.litHands);
    if (outdoors) this.#prints.update(this.#feet, environment.air.snow, this.#step);
    if (outdoors) this.#grass.update(view, environment.season, this.#look.grass, this.#look.grassStyle);
    const [red, green, blue] = this.#block.background;
    this.#frame.begin(red, green, blue);
    this.#models.drawOpaque(view, this.#frame.height);
    this.#bodies.draw();
    if (outdoors) {
      this.#ground.draw(view, environment.season, this.#prints, groundAir(environment));
    }
    this.#drawContacts(view, outdoors);
    this.#gpu.setDrawState(DRAW_STATES.thin);
    this.#flats.draw();
    if (outdoors) this.#grass.draw(view);
    this.#people.draw('picture');
    if (outdoors && environment.submerged) this.#sky.drawDome();
    else if (outdoors) {
      this.#farLand.draw(view, environment.season, this.#look.landDistance);
      this.#sky.draw(this.#light, view, environment.minutes, this.#step);
    }
    this.#water.draw(view, outdoors, this.#look.sea);
    this.slicks.draw(view);
    this.#models.drawTranslucent(view);
    if (outdoors && !environment.submerged) {
      this.#precipitation.draw(environment.air, this.#look.falling);
      if (this.#look.wisps) this.#wisps?.draw(environment.air);
    }
    this.#overlay.draw(this.#frame, this.#look.litHands);
    this.#shine();
    this.#frame.present(this.#width, this.#height, this.#look.bloom ? (this.#look.calm ? CALM_BLOOM : 1) : 0);
  }

  /** Map pixels from the eye to the end of the land that is drawn. */
  get #landReach(): number {
    return this.#farLand.hasLand ? FAR_LAND_REACH : this.#look.landDistance;
  }

  #shine(): void {
    const { texture, width, height } = this.#frame;
    if (!this.#look.bloom || !texture) return;
    this.#postFx.draw(texture, width, height, this.#light.sunOn(this.#view));
    this.#postFx.bind();
  }

  readonly #paintShadows = (light: ShadowLight): void => {
    this.#models.drawShadows(light);
    this.#flats.drawShadows(light);
  };

  #drawContacts(view: View, outdoors: boolean): void {
    const lit = this.#block.litWindows;
    if (lit > 0) this.#models.lightGround(this.decals, view.eye, lit);
    if (this.#block.throwsShadows) this.#models.drawGroundShadows();
    this.#gpu.setDrawState(DRAW_STATES.film);
    this.decals.draw(view);
    this.#telegraphs.draw(view);
    this.#people.draw('contact');
    this.#bodies.drawShade(this.#block.throwsShadows);
    if (outdoors) this.#grass.drawContacts(view);
    // Last, because the flats themselves are drawn next, from the same vertex array.
    this.#flats.drawContacts(view);
  }

  #writeBlock(environment: Environment, outdoors: boolean): void {
    const block = this.#block;
    const { eye } = this.#view;
    const { source, sunlight } = this.#light.daylight;
    const { sways, clouds, mirrors, stirs, heavens, deepSky, haze, sea } = this.#look;
    const water = stirs ? Number(mirrors) : -1;
    block.set('grades', Number(sways), clouds, water, heavens ? 1 + Number(deepSky) : 0);
    this.#light.write(this.#view, environment, {
      seconds: this.#seconds,
      step: this.#step,
      landDistance: this.#landReach,
      haze,
      waterSight: sea.sight,
    });
    if (outdoors && this.#look.shadows && sunlight[1] > 0.01) {
      this.#shadow.update(block, eye, source, this.#step, this.#paintShadows);
    } else block.hideShadow();
    const isWhite = outdoors && this.#ground.isSnowyAt(eye[0]!, eye[2]!);
    block.coverRoofs(isWhite ? 0.9 : outdoors ? Math.min(0.7, environment.air.snow) : 0);
    const { width, height } = this.#frame;
    block.set('screen', width, height, 1 / width, 1 / height);
    if (outdoors) this.#findLand();
    block.upload();
  }

  #findLand(): void {
    const block = this.#block;
    this.#water.writeBreakers(block);
    if (!this.#ground.find(this.#view)) return;
    this.#water.find(this.#view);
    block.pieces = 0;
    this.#ground.write();
    this.#water.write();
    block.isLandNew = true;
  }

  // --- Lost and restored context

  readonly #onLost = (event: Event): void => {
    event.preventDefault();
    this.#lost = true;
    console.warn('[renderer] the graphics context was lost; drawing stops until the browser restores it');
  };

  readonly #onRestored = (): void => {
    for (const pass of this.#passes) pass.restore?.();
    createNoiseTexture(this.#gpu, this.#noise);
    createClimateEdges(this.#gpu, this.#climateEdges);
    if (this.#nearest) createLut3d(this.#gpu, this.#nearest);
    this.#lost = false;
  };

  /** Releases everything, and the graphics context. */
  dispose(): void {
    this.canvas.removeEventListener('webglcontextlost', this.#onLost);
    this.canvas.removeEventListener('webglcontextrestored', this.#onRestored);
    this.#lost = true;
    this.#gpu.gl.getExtension('WEBGL_lose_context')?.loseContext();
  }
}
