/** The running game world: creates the scenes, the player and the land, and runs the frame loop. */

import type { LocationRecord, Portal } from '../assets/records';
import { audio } from '../audio/audio';
import { hurriedSteps, WorldClock } from '../core/clock';
import { figureArchive, PERSON_LOOKS } from '../core/codes/people';
import { type Climate, isCave } from '../core/codes/places';
import { SOUND, variesInPitch } from '../core/codes/sounds';
import { Emitter } from '../core/emitter';
import { FloatingOrigin } from '../core/floatingOrigin';
import { Lifetime } from '../core/lifetime';
import { clamp, smoothstep } from '../core/maths/scalar';
import { runInSlices, runToEnd, SLICE_MS } from '../core/steps';
import type { MapPixel, Vec3 } from '../core/units';
import { nameOfPlace, nameOfRegion } from '../land/places/placeNames';
import { seasonAt } from '../land/weather/season';
import type { Weather } from '../land/weather/weather';
import { areGatesLocked, areLampsLit, hoursOnDoor } from '../life/towns/openingHours';
import { tradeAtWork } from '../life/towns/voices';
import { plantArchive } from '../life/wilds/foliage';
import { isEnclosed } from '../physics/isEnclosed';
import { SolidWorld } from '../physics/solidWorld';
import { SWIM_DEPTH } from '../player/bodySizes';
import { PlayerMotor } from '../player/playerMotor';
import type { Seat } from '../player/sitter';
import type { Renderer } from '../render/renderer';
import type { FrameFigures } from '../render/types';
import type { LockWork } from '../rules/character/locks';
import type { Entity } from '../rules/entity';
import { encounterPlaceOf, threatOf } from '../rules/foes/encounters';
import { racialSuppressPopulationSpawns } from '../rules/magic/lycanthropy';
import { ExteriorScene, type LandAround } from '../scenes/exterior/exteriorScene';
import type { TownPlan } from '../scenes/exterior/townPlan';
import type { TownHost, TownStage } from '../scenes/exterior/townStage';
import type { Arrival } from '../scenes/innerScene';
import { BodyWardrobe } from '../scenes/people/bodyWardrobe';
import { WornFigures } from '../scenes/people/wornFigure';
import type { BuildingSite, SceneHost } from '../scenes/scene';
import { SceneArt } from '../scenes/sceneArt';
import { beforeDoor, SceneController } from '../scenes/sceneController';
import { Stage } from '../scenes/stage';
import type { Found } from '../scenes/stagedGroup';
import { type Aim, USE_REACH } from '../scenes/things';
import type { WorldData } from '../scenes/worldData';
import { worldText } from '../systems/data/worldTexts';
import { input } from '../systems/input/input';
import { keepScreenOn } from '../systems/input/screenLock';
import { HIDDEN_INTERVAL_MS, inNextFrame } from '../systems/nextFrame';
import { loadBodyStock, reportBodyResult, tarnwickDataChanged } from '../systems/packs/tarnwickData';
import { reportFrame } from '../systems/pageReport';
import { readSetting } from '../systems/settings/settings';
import type { Terrain } from '../systems/workers/terrain';
import { addressText, withNote } from '../text/compose';
import { t } from '../text/textManager';
import { hudText } from '../ui/notify';
import { Curtain } from './curtain';
import { LandWorkshop } from './landAround';
import { arrivalOn, type Landing } from './landings';
import { nameOfThing } from './lookedAt';
import { nameBeneath } from './nameBeneath';
import { Obstacles } from './obstacles';
import { PlayerControl } from './playerControl';
import { loadLand } from './sharedLand';
import { SkyAbove } from './skyAbove';
import type { LoadedPixel } from './streaming/loadedPixel';
import { WorldStreamer } from './streaming/worldStreamer';
import type { Refusal } from './subjects/doors';
import { Subjects } from './subjects/subjects';
import { LivingTowns } from './towns/livingTowns';
import { prayOutdoors, signReader } from './travel/wayside';
import { foliageNow, followVideoSettings, landWishes, wantsGardens } from './videoSettings';

/** Longest time step in seconds, for example after a laptop has slept. */
const MAX_STEP_S = 0.25;
/** Fraction of a frame's time for building land while playing, and its limits in milliseconds. */
const BUILD_SHARE = 0.04;
const [MIN_BUILD_MS, MAX_BUILD_MS] = [2, 5];
/**
 * Milliseconds per frame while the player waits for land. MEANWHILE is the part for land that is not needed
 * to arrive.
 */
const WAITING_BUDGET_MS = 60;
const BACKGROUND_BUDGET_MS = 8;
/** Milliseconds per slice of reading a place before the player is there. */
const AWAITED_SLICE_MS = 16;
/** Seconds after an arrival in which more time goes into building land, and milliseconds per frame. */
const SETTLING_S = 3;
const SETTLING_BUDGET_MS = 10;
const LOOK_REACH_M = 12;
/** Metres that the player may fall when the ground below them is replaced. */
const MAX_DROP_M = 3;
/** Seconds between searches for the thing that the player looks at. */
const AIM_INTERVAL_S = 0.08;
/** Frames that are drawn before deferred work starts. */
const FIRST_FRAMES = 10;
const DOOR_VOLUME = 0.7;
/** Height of the eyes in metres, while there is no player yet. */
const EYE_HEIGHT_M = 1.7;

/**
 * Plays a door that closes behind the player. Without a position, because positional sounds stop with their scene. The
 * sound of an opening door has a caption, which players do not need for their own door.
 */
function playDoor(dungeon: LocationRecord | null): void {
  if (!isCave(dungeon?.mapTableData.dungeonType)) audio.playOneShot(SOUND.DoorClose, DOOR_VOLUME);
}

function tryDoor(world: WorldRuntime, refusal: Refusal | null, site: BuildingSite, way: Found<Portal>): void {
  if (refusal) {
    hudText(refusal.why);
    world.playAt(SOUND.DoorLocked, way.position);
  } else void goIn(world.controller.enterInterior(site, beforeDoor(way)));
}

/** Says so if the rooms behind a door cannot be loaded: the screen has only turned dark for a moment. */
async function goIn(entering: Promise<boolean>, dungeon: LocationRecord | null = null): Promise<void> {
  playDoor(dungeon);
  if (!(await entering)) hudText(t('travel.noLand'));
}

export class WorldRuntime extends Subjects implements SceneHost, TownHost, LandAround {
  readonly clock = new WorldClock(0);
  readonly origin = new FloatingOrigin();
  readonly living: LivingTowns;
  /** The clothed sprites of players. */
  readonly figures: WornFigures;
  /** The clothed 3D bodies of players. */
  readonly wardrobe: BodyWardrobe;
  readonly body: PlayerMotor;
  readonly control: PlayerControl;
  readonly streamer: WorldStreamer;
  readonly readSignpost: SceneHost['readSignpost'];
  readonly controller: SceneController;
  readonly sky: SkyAbove;
  /** An open window pauses the game. False in the shared world. */
  windowsPause = true;
  /**
   * Emitted when the player is moved elsewhere: after the old scene was left, but while its land is still
   * loaded.
   */
  readonly departing = new Emitter();
  /** Emitted when `moveTo` has finished. */
  readonly arrived = new Emitter();
  sharesLand = false;
  /** Whether a breach has burned this map pixel. */
  isBurnt: (px: number, py: number) => boolean = () => false;
  /** Emitted after each time step that is not paused. Fast journeys play several steps in a frame. */
  readonly played = new Emitter<[seconds: number]>();
  /** Emitted once in each frame that is not paused, with the real time since the last one. */
  readonly playedFrame = new Emitter<[seconds: number]>();
  /** Emitted while a frame is being drawn, for features that add to it. */
  readonly drawing = new Emitter();
  /** Emitted after each frame, while its pixels can still be read. */
  readonly drawn = new Emitter<[seconds: number]>();
  readonly measured = new Emitter<[FrameFigures]>();
  /** Loading a save replaces it. */
  player: Entity;
  /** Name of the usable thing that the player looks at. Empty if there is none. */
  target = '';
  #untilAim = 0;
  readonly #curtain = new Curtain();
  #journey: Promise<void> = Promise.resolve();
  /** Ends when the player leaves the world. */
  readonly life = new Lifetime();
  readonly #deferred: (() => void)[] = [];
  #framesDrawn = 0;
  /** Land in sight is built as fast as possible, because something waits for it. */
  landIsAwaited = false;
  /** Skips drawing, for bots that play faster than frames can be drawn. */
  skipsDrawing = false;
  /** How much faster time runs, for journeys and bots: see `hurriedSteps`. 0 is normal time. */
  haste = 0;
  readonly #obstacles: Obstacles;
  #frame = 0;
  #last = 0;
  /** Seconds left in which land is built faster after an arrival. */
  #settlingLeft = 0;
  /** The player is in the world. Before that, only land is built. */
  #spawned = false;
  /** The map pixel below the player at the last step, to notice when its ground is replaced. */
  #below: LoadedPixel | null = null;
  /** Where land was loaded before the player came. */
  #preloaded: MapPixel | null = null;
  /** Increased when land is loaded elsewhere and when the player comes, to stop an older `raise`. */
  #preloadId = 0;

  private constructor(
    readonly canvas: HTMLCanvasElement,
    readonly renderer: Renderer,
    readonly data: WorldData,
    terrain: Terrain,
    player: Entity,
  ) {
    super();
    this.player = player;
    const art = new SceneArt(renderer, data);
    this.figures = new WornFigures(art);
    this.wardrobe = new BodyWardrobe(renderer, loadBodyStock, reportBodyResult);
    const collider = new SolidWorld();
    this.body = new PlayerMotor(collider);
    this.control = new PlayerControl(this.body, input);
    this.sky = new SkyAbove(this.clock, data);
    this.readSignpost = signReader(data);
    this.living = new LivingTowns(
      data,
      this.clock,
      ({ mapPixel: { x, y } }) => this.streamer.at(x, y)?.plan ?? null,
    );
    this.origin.register(renderer);
    this.origin.register(this.body);
    this.origin.register(this.control);
    const stage = new Stage(art, collider, this.body, this, this.origin);
    const workshop = new LandWorkshop(
      stage,
      this,
      terrain,
      () => seasonAt(this.clock.worldMinutes),
      () => foliageNow(this.clock.worldMinutes),
      landWishes,
      (px, py) => this.isBurnt(px, py),
      () => (this.#spawned ? SLICE_MS : AWAITED_SLICE_MS),
    );
    this.streamer = new WorldStreamer(this.origin, workshop);
    this.origin.register(this.streamer);
    this.controller = new SceneController({
      art,
      origin: this.origin,
      body: this.body,
      exterior: new ExteriorScene(stage, this, this),
      host: this,
      face: (yaw) => this.control.face(yaw),
      curtain: (work) => this.#curtain.change(work),
    });
    this.#obstacles = new Obstacles(this.body, this.controller, this.streamer);
    this.life.onEnd(
      ...followVideoSettings(renderer, this.streamer),
      data.repainted.on(() => void runInSlices(renderer.repaint(), () => AWAITED_SLICE_MS)),
      tarnwickDataChanged.on(() => this.wardrobe.renew()),
      () => this.control.close(),
    );
  }

  static async open(renderer: Renderer, player: Entity): Promise<WorldRuntime> {
    try {
      const { data, terrain } = await loadLand();
      renderer.setPalette(data.palette);
      return new WorldRuntime(renderer.canvas, renderer, data, terrain, player);
    } catch (error) {
      renderer.dispose();
      throw error;
    }
  }

  // --- Preloading

  /**
   * Loads the land around a place in the background, in the milliseconds that `spare` grants per step, and
   * draws it once, so that the GPU has its data. False if the player came before it was complete.
   */
  async preload(
    { pixel, outside, yaw }: Landing,
    minutes: number,
    spare: () => Promise<number>,
  ): Promise<boolean> {
    const { streamer, body, control, renderer } = this;
    const raising = ++this.#preloadId;
    this.clock.ownMinutes = minutes;
    const at = this.#beginLoading(pixel, outside);
    this.#preloaded = pixel;
    // Sprites of townspeople, which will be needed there.
    void this.controller.scene.stage.art.showArchives(PERSON_LOOKS.map(figureArchive));
    const { position } = control.camera;
    control.camera.yaw = yaw;
    const isAtHand = () => streamer.isReadyAt(at[0], at[2]) && renderer.isReady;
    // The surroundings first: a player who leaves the menu at once finds at least those.
    for (const isThere of [isAtHand, () => streamer.isComplete]) {
      while (!isThere()) {
        const time = await spare();
        if (raising !== this.#preloadId) return false;
        streamer.update(body.pos, time);
      }
      position.splice(0, 3, at[0], Math.max(at[1], this.groundHeight(at[0], at[2])) + EYE_HEIGHT_M, at[2]);
      this.#draw(0, 0);
      renderer.flushDrawing();
    }
    return true;
  }

  /**
   * Adds the canvas to the page and starts to receive input. Preloaded land is not used if `isShared`, as the
   * rules may differ.
   */
  show(stage: HTMLElement, player: Entity, isShared: boolean): void {
    const { canvas, renderer } = this;
    this.#preloadId++;
    this.player = player;
    this.sharesLand = isShared;
    if (isShared) this.#preloaded = null;
    canvas.style.cssText = 'display:block;width:100%;height:100%';
    stage.append(canvas);
    this.#curtain.attachTo(canvas);
    const resize = () => renderer.resize(canvas.clientWidth, canvas.clientHeight);
    const watcher = new ResizeObserver(resize);
    watcher.observe(canvas);
    resize();
    // Loading goes on, and so does the shared world.
    const unseen = setInterval(() => {
      const isWanted = isShared || this.changing;
      if (document.hidden && isWanted && this.#frame !== 0) this.#step(performance.now());
    }, HIDDEN_INTERVAL_MS);
    this.life.onEnd(
      input.attach(canvas),
      keepScreenOn(),
      () => watcher.disconnect(),
      () => clearInterval(unseen),
    );
  }

  // --- Moving the player

  /**
   * The only way to move the player elsewhere. Order: leave the old scene, `departing`, load the land, enter
   * it, run `onward` (through a door or onto a deck), `arrived`. Calls during another journey wait for its
   * end.
   */
  moveTo(there: Landing, onward?: () => Promise<unknown>): Promise<void> {
    const moved = this.#journey.then(() => this.#move(there, onward));
    this.#journey = moved.catch(() => {});
    return moved;
  }

  async #move(there: Landing, onward?: () => Promise<unknown>): Promise<void> {
    await this.until(() => !this.controller.changing);
    const back = this.#spawned ? this.#landingAt(this.controller.outsidePosition) : null;
    let hasFailed = false;
    const go = async () => {
      try {
        hasFailed = !(await this.#landOn(there, back !== null));
        if (hasFailed) await this.#landOn(back!);
        else await onward?.();
      } finally {
        // Also if a feature has thrown on arrival: until this is set, nothing moves and nothing can be saved.
        this.#spawned = true;
      }
    };
    if (this.#spawned) {
      await this.#curtain.change(async () => {
        this.controller.depart();
        this.departing.emit();
        this.#spawned = false;
        await go();
      }, t('travel.raising'));
    } else await go();
    this.arrived.emit();
    if (hasFailed) throw new Error(t('travel.noLand'));
  }

  /** Waits only for the ground. False if `mayFail` and loading has failed several times. */
  async #landOn(there: Landing, mayFail = false): Promise<boolean> {
    const { pixel, outside, yaw, exactly = false, beforeSite = false } = there;
    const { streamer, controller } = this;
    const at = this.#beginLoading(pixel, outside);
    if (this.#frame === 0) this.#schedule();
    await this.until(
      () => streamer.isReadyAt(at[0], at[2]) || (mayFail && streamer.hasFailedAt(at[0], at[2])),
    );
    if (!streamer.isReadyAt(at[0], at[2])) return false;
    const [x, , z] = beforeSite ? arrivalOn(streamer, pixel, at) : at;
    controller.arrive({ position: exactly ? this.#roomAt(at) : this.freeGround(x, z), yaw });
    return true;
  }

  /**
   * The exact spot, or free ground nearby: the terrain may have changed since it was saved, or a rock may be
   * there now.
   */
  #roomAt(at: Vec3): Vec3 {
    const isUnderground = at[1] < this.groundHeight(at[0], at[2]) - 0.5;
    const isBuried = isUnderground || isEnclosed(this.controller.scene.stage.collider, at);
    const hasRoom = !isBuried && this.body.hasRoom([at[0], at[1] + 0.45, at[2]], 1);
    return hasRoom ? at : this.freeGround(at[0], at[2]);
  }

  /**
   * A changed setting can replace the ground below the player by higher or lower ground: without this, they would be
   * stuck in a hill or fall from where it was.
   */
  #stayOnGround(): void {
    const [before, here] = [this.#below, this.streamer.here];
    this.#below = here;
    if (!before || !here || before === here || before.px !== here.px || before.py !== here.py) return;
    const { pos } = this.body;
    const ground = this.groundHeight(pos[0], pos[2]);
    const { collider } = this.controller.scene.stage;
    const isInAir = collider.raycast([pos[0], pos[1] + 0.5, pos[2]], [0, -1, 0], MAX_DROP_M) === Infinity;
    if (isInAir && ground > 0) this.body.place(this.freeGround(pos[0], pos[2]));
    // Higher up the player is on a deck or a roof.
    else if (pos[1] < ground + 0.5) this.body.place(this.#roomAt([...pos]));
  }

  /**
   * Moves the player by metres east, up and north, through a portal outdoors. On loaded land this is
   * immediate and everybody else stays; otherwise it is a journey.
   */
  async stepBy([east, up, north]: Vec3): Promise<void> {
    const { streamer, body } = this;
    const there = (): Vec3 => [body.pos[0] + east, body.pos[1] + up, body.pos[2] + north];
    const [x, y, z] = there();
    if (streamer.isReadyAt(x, z)) {
      await this.#curtain.change(async () => body.place(this.#roomAt(there())));
      return;
    }
    await this.moveTo(this.#landingAt([x, y, z]));
  }

  /** Converts a scene position to a landing on the map. */
  #landingAt([x, y, z]: Vec3): Landing {
    const { streamer, control } = this;
    const pixel = streamer.pixelAt(x, z);
    const corner = streamer.pixelTranslation(pixel.x, pixel.y);
    const outside: Vec3 = [x - corner[0], y - corner[1], z - corner[2]];
    return { pixel, outside, yaw: control.camera.yaw, exactly: true };
  }

  /** Starts loading the land around a place. Returns its scene position. */
  #beginLoading(pixel: MapPixel, outside: Vec3): Vec3 {
    const { streamer, body, sky, renderer } = this;
    const isRaised = this.#preloaded?.x === pixel.x && this.#preloaded.y === pixel.y;
    if (!isRaised) streamer.begin(pixel);
    renderer.forgetFootprints();
    this.#preloaded = null;
    if (!sky.held) sky.setFromMap(pixel);
    const corner = streamer.pixelTranslation(pixel.x, pixel.y);
    const at: Vec3 = [corner[0] + outside[0], corner[1] + outside[1], corner[2] + outside[2]];
    body.place(at);
    return at;
  }

  /**
   * The nearest place around a point where the player can stand, with room and open sky above. Far from the shore it is
   * on the water.
   */
  freeGround(x: number, z: number): Vec3 {
    const { collider } = this.controller.scene.stage;
    for (let step = 0; step < 400; step++) {
      const angle = step * 2.4;
      // The second half is far apart: the whole side of a mountain can be too steep.
      const away = Math.sqrt(step) * 0.6 * Math.max(1, (step / 200) ** 3);
      const px = x + Math.sin(angle) * away;
      const pz = z + Math.cos(angle) * away;
      if (!this.#isLevel(px, pz)) continue;
      const y = this.groundHeight(px, pz);
      if (y < this.#surfaceAt(px, pz)) continue;
      const open = collider.raycast([px, y + 0.5, pz], [0, 1, 0], 60) === Infinity;
      if (open && this.body.hasRoom([px, y + 0.45, pz], 1.4)) return [px, y + 0.05, pz];
    }
    return [x, Math.max(this.groundHeight(x, z), this.#surfaceAt(x, z)) + 0.05, z];
  }

  /** Height of the feet of a player who begins to swim there. */
  #surfaceAt(x: number, z: number): number {
    return (this.controller.scene.waterAt(x, z) ?? Number.NEGATIVE_INFINITY) - SWIM_DEPTH;
  }

  /** Whether the player would not slide down here. False where the ground is not loaded. */
  #isLevel(x: number, z: number): boolean {
    const { collider } = this.controller.scene.stage;
    const rise = (dx: number, dz: number) =>
      Math.abs(collider.groundHeight(x + dx, z + dz) - collider.groundHeight(x - dx, z - dz));
    return Math.hypot(rise(0.5, 0), rise(0, 0.5)) < 1;
  }

  groundHeight(x: number, z: number): number {
    const height = this.controller.scene.stage.collider.groundHeight(x, z);
    return Number.isFinite(height) ? height : 0;
  }

  /** A fixed point of the current scene, to save positions relative to it. */
  sceneAnchor({ x, y }: MapPixel = this.streamer.current): Vec3 {
    const { inner } = this.controller;
    if (inner) return inner.toScene([0, 0, 0]);
    return this.streamer.pixelTranslation(x, y);
  }

  /** Daylight outdoors, 0 to 1. */
  daylight(): number {
    return smoothstep(4.5, 7, this.clock.hour) * (1 - smoothstep(18, 20.5, this.clock.hour));
  }

  /** Enters the dungeon under this place by its own entrance. False if there is none. */
  async startInDungeon(): Promise<boolean> {
    const town = this.townHere();
    if (!town?.plan.location.dungeon) return false;
    await this.until(() => town.dungeonWay !== null || town.isWhole);
    const outside: Arrival = town.dungeonWay
      ? beforeDoor(town.dungeonWay)
      : { position: [...this.body.pos], yaw: this.control.camera.yaw };
    return this.controller.enterDungeon(town.plan.location, outside);
  }

  /** Name of the building and place that the player is in. */
  placeName(): string {
    const { site, location } = this.controller.scene;
    const { x, y } = this.streamer.current;
    const region = this.data.maps.getRegionIndex(x, y);
    const land =
      nameOfPlace(location) ||
      (region === null ? t('place.sea') : nameOfRegion(this.data.maps.getRegion(region)));
    return site ? addressText(this.buildingName(site), land) : land;
  }

  /** The town on a map pixel, once it is loaded. */
  townOn({ x, y }: MapPixel): TownStage | null {
    return this.streamer.at(x, y)?.town ?? null;
  }

  /**
   * Checks the condition every frame and resolves once it is true. Never settles if the player leaves the
   * world first.
   */
  until(condition: () => boolean): Promise<void> {
    return new Promise((resolve) => {
      const look = () => {
        if (this.life.over) return;
        if (condition()) resolve();
        else inNextFrame(look);
      };
      look();
    });
  }

  /**
   * The player is between two places: the game is paused and cannot be saved. Also while the old one fades: the time of
   * a journey has passed by then, and what it brings must not happen there.
   */
  get changing(): boolean {
    return !this.#spawned || this.#curtain.isDown || this.controller.changing;
  }

  /** On a journey, or loading a game. The street where that ends may only lead to a house. `arrived` follows. */
  get isTravelling(): boolean {
    return !this.#spawned;
  }

  /** False from the start of a fade to another place until its end. */
  get isPlaceVisible(): boolean {
    return !this.changing && this.#curtain.isClear;
  }

  /** Resolves once the current place is visible. */
  untilVisible(): Promise<void> {
    return this.until(() => this.isPlaceVisible);
  }

  // --- Frame

  #schedule(): void {
    this.#frame = requestAnimationFrame((now) => {
      this.#schedule();
      this.#step(now);
    });
  }

  #step(now: number): void {
    const begun = performance.now();
    const seconds = Math.min(MAX_STEP_S, Math.max(0, (now - this.#last) / 1000));
    this.#last = now;
    let playing = false;
    const { haste } = this;
    const steps = hurriedSteps(seconds, haste);
    for (let left = steps.count; left > 0; left--) {
      playing = this.#play(steps.seconds);
      // A foe has ended the journey.
      if (haste > 0 && this.haste === 0) break;
    }
    if (playing) this.playedFrame.emit(seconds);
    this.#buildLand(seconds);
    // While the player is between two places nothing is drawn: the last frame stays visible during the fade.
    if (this.changing || this.skipsDrawing) return;
    this.#draw(seconds, playing ? seconds : 0);
    this.drawn.emit(seconds);
    if (++this.#framesDrawn > FIRST_FRAMES) this.#deferred.shift()?.();
    const frame = { ...this.renderer.figures, scriptMs: performance.now() - begun };
    this.measured.emit(frame);
    // Those of a hidden window are few on every machine, and no reason to advise faster settings.
    if (!document.hidden) reportFrame(frame);
  }

  /** `moving` is the time for animations, 0 while a window pauses the game. */
  #draw(seconds: number, moving: number): void {
    const { controller, control, streamer, sky, renderer } = this;
    const { scene } = controller;
    const { position } = control.camera;
    const water = scene.waterAt(position[0], position[2]);
    const isSubmerged = water !== null && position[1] < water + control.lift;
    sky.update(seconds, streamer.current, scene.surroundings, isSubmerged);
    this.#keepTownHours();
    renderer.beginFrame(control.camera, sky.environment, moving);
    if (!this.mount.rides() && !this.sea.steers()) renderer.leaveFootprints(this.body.pos);
    scene.draw(position);
    this.drawing.emit();
    renderer.endFrame();
  }

  /** Draws the same moment again. */
  redraw(): void {
    this.#draw(0, 0);
  }

  #buildLand(seconds: number): void {
    const { streamer, controller } = this;
    const at = controller.outsidePosition;
    this.#settlingLeft = this.#spawned ? Math.max(0, this.#settlingLeft - seconds) : SETTLING_S;
    if (this.landIsAwaited) streamer.update(at, WAITING_BUDGET_MS);
    else if (!this.#spawned) streamer.update(at, WAITING_BUDGET_MS, BACKGROUND_BUDGET_MS);
    else if (this.#settlingLeft > 0) streamer.update(at, SETTLING_BUDGET_MS);
    else streamer.update(at, clamp(seconds * 1000 * BUILD_SHARE, MIN_BUILD_MS, MAX_BUILD_MS));
  }

  /** Runs work that the first frames do not need, one call per frame. */
  deferWork(work: () => void): void {
    this.#deferred.push(work);
  }

  /** One time step: input, movement, and the thing that the player looks at. False if the game is paused. */
  #play(seconds: number): boolean {
    input.update(this.changing);
    const isHere = input.playing || this.control.pilot !== null;
    if (this.changing || (!isHere && this.windowsPause)) return false;
    this.simulate(seconds);
    if (isHere) this.#updateTarget(seconds);
    this.played.emit(seconds);
    return true;
  }

  /** Moves the time, the player and everybody in the scene. */
  simulate(seconds: number): void {
    const { controller, control, clock } = this;
    clock.tick(seconds);
    control.update(seconds);
    // The player must not move before the land exists.
    const { scene } = controller;
    if (scene.mode !== 'exterior' || this.groundIsLoaded) {
      if (scene.mode === 'exterior') this.#stayOnGround();
      this.#obstacles.update();
      this.events.seeksObstacles.emit(this.body.others);
      control.move(seconds);
    }
    scene.update(seconds);
  }

  /** Also searches again at once when the use button is pressed. */
  #updateTarget(seconds: number): void {
    this.#untilAim -= seconds;
    if (this.#untilAim > 0 && !input.pressed('activate')) return;
    this.#untilAim = AIM_INTERVAL_S;
    const { hands } = this;
    const aim = this.lookedAt();
    const inReach = aim !== null && aim.distance <= Math.max(USE_REACH, aim.thing.reach);
    // No name while the player is gathering.
    this.target = inReach && !hands.atWork() ? nameOfThing(aim.thing) : '';
    this.events.aimed.emit(aim, inReach);
    if (!aim || !inReach || !input.pressed('activate') || hands.full || hands.atWork()) return;
    if (!hands.strikesInstead()) hands.touch(aim.thing);
  }

  /** Measured from the player: in third person, the camera is behind them when keys are read. */
  lookedAt(metres = LOOK_REACH_M): Aim | null {
    const { control, controller } = this;
    const { things, collider } = controller.scene.stage;
    return things.aimedAt(control.aimFrom, control.look, metres, collider);
  }

  #keepTownHours(): void {
    const { hour } = this.clock;
    for (const town of this.towns()) {
      town.light(areLampsLit(hour));
      town.openGates(!areGatesLocked(hour));
    }
  }

  // --- Queries about the land

  location(): LocationRecord | null {
    return this.streamer.here?.plan?.location ?? null;
  }

  towns(): readonly TownStage[] {
    return this.streamer.towns;
  }

  townHere(): TownStage | null {
    return this.streamer.here?.town ?? null;
  }

  climateHere(): Climate {
    const { x, y } = this.streamer.current;
    return this.data.maps.getClimateIndex(x, y);
  }

  minutes(): number {
    return this.clock.worldMinutes;
  }

  /** Whether bands live in wilderness camps, and packs roam the land. */
  get wildsAreHeld(): boolean {
    return readSetting('World', 'WildernessCamps');
  }

  weather(): Weather {
    return this.sky.weather;
  }

  /** Whether the ground under the player is loaded. */
  get groundIsLoaded(): boolean {
    const [x, , z] = this.controller.outsidePosition;
    return this.streamer.isReadyAt(x, z);
  }

  // --- Callbacks of scenes

  plantsAt({ x, y }: MapPixel): number {
    return plantArchive(this.data.maps.getClimateIndex(x, y), foliageNow(this.clock.worldMinutes));
  }

  townsBloom(): boolean {
    return wantsGardens();
  }

  buildingName(site: BuildingSite): string {
    return this.doors.buildingName.first(site) ?? t(`world.building.${site.building.data.buildingType}`);
  }

  /** Whether the player may leave this place. Shows a message if not. */
  mayLeave(): boolean {
    const why = this.doors.barredIn.first();
    if (why !== null) hudText(why);
    return why === null;
  }

  enterBuilding(site: BuildingSite, way: Found<Portal>): void {
    if (!this.mayLeave()) return;
    const closed = this.doors.refusal(site);
    const refusal = closed && this.doors.breakIn(site, closed);
    tryDoor(this, refusal, site, way);
  }

  dungeonName(location: LocationRecord): string {
    const threat = threatOf(encounterPlaceOf(location), this.player.level);
    return t(`world.danger.${threat}`, { name: nameBeneath(location) || nameOfPlace(location) });
  }

  doorName(site: BuildingSite): string {
    const name = this.buildingName(site);
    const hours = hoursOnDoor(site.building.data.buildingType);
    return this.doors.doorName(site, hours ? withNote(name, hours) : name);
  }

  /** Does nothing if the door is open. */
  forceBuilding(site: BuildingSite, way: Found<Portal>, work: LockWork): void {
    const closed = this.doors.refusal(site);
    if (!closed || !this.mayLeave()) return;
    const refusal = this.doors.breakIn(site, closed, work);
    tryDoor(this, refusal, site, way);
  }

  enterDungeon(plan: TownPlan, way: Found<Portal>): void {
    if (!this.mayLeave()) return;
    void this.others.mayEnterDungeon(plan.location).then((may) => {
      if (may) void goIn(this.controller.enterDungeon(plan.location, beforeDoor(way)), plan.location);
    });
  }

  leaveScene(): void {
    const why = this.doors.barredIn.first();
    const barred = why === null ? null : this.doors.tryBarredWay(why);
    if (barred !== null) {
      hudText(barred);
      return;
    }
    playDoor(this.controller.dungeonLocation);
    void this.controller.leave();
  }

  peopleOf: SceneHost['peopleOf'] = (location) => runToEnd(this.living.loadTown(location));
  settleTown: SceneHost['settleTown'] = (location) => this.living.loadTown(location);
  houseLook: SceneHost['houseLook'] = (site) => this.homes.look(site);
  isEmptied: SceneHost['isEmptied'] = (site) => this.quests.isEmptied(site);
  streetsShunned: SceneHost['streetsShunned'] = () =>
    racialSuppressPopulationSpawns(this.player) ||
    (this.controller.mode === 'exterior' && this.combat.clearsStreets());
  animalName: SceneHost['animalName'] = (kind) => t(`world.look.${kind}`);
  personLabel: SceneHost['personLabel'] = (person) => {
    const trade = tradeAtWork(person);
    const name = this.personName(person);
    if (person.wake) return t('person.asleep', { name });
    return trade === null ? name : t('person.atWork', { name, trade });
  };

  personName: SceneHost['personName'] = (person) =>
    this.talk.personName.first(person) ?? t('world.look.person');
  talkTo: SceneHost['talkTo'] = (person) => {
    person.scene.stage.creatures.turnTo(this.body.pos, person.position);
    if (!this.talk.begins.first(person)) hudText(this.personName(person));
  };
  tryLock: SceneHost['tryLock'] = (lock, work) => this.doors.tryLock.first(lock, work) ?? false;
  lockName: SceneHost['lockName'] = (lock) => this.doors.lockName(lock);
  harmPlayer: SceneHost['harmPlayer'] = (points, by) => this.combat.harmPlayer(points, by);
  showText: SceneHost['showText'] = (id) => void worldText(id).then((text) => text !== null && hudText(text));

  climbLadder(end: Vec3): void {
    this.mount.dismount();
    this.control.climber.climbLadder(end);
  }

  sitDown(seat: Seat): void {
    this.mount.dismount();
    this.control.sitter.sit(seat);
    // The player looked down at the seat to use it.
    this.control.camera.yaw = seat.yaw;
    this.control.camera.pitch = 0;
  }

  readNotices: SceneHost['readNotices'] = () => this.boards.read();
  pray: SceneHost['pray'] = () => hudText(prayOutdoors(this.player, this.streamer.current));
  playCards: SceneHost['playCards'] = (table) => this.boards.playCards(table);

  playAt(sound: number, position: Vec3, volume = 1, maxDistance = 24): void {
    // Otherwise each blow and each cry would be the same.
    const pitch = variesInPitch(sound) ? 0.94 + Math.random() * 0.12 : 1;
    audio.play3d(sound, position, volume, { maxDistance, pitch });
  }

  close(): void {
    this.#preloadId++;
    cancelAnimationFrame(this.#frame);
    this.controller.visit.end();
    this.life.end();
    this.streamer.clear();
    this.#curtain.close();
    this.renderer.dispose();
  }
}
