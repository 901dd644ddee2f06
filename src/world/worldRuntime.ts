/** The one object that lives while the player is in the world: it creates all that one meets and lets time pass. */

import type { LocationRecord, Portal } from '../assets/records';
import { audio } from '../audio/audio';
import { WorldClock } from '../core/clock';
import { figureArchive, PERSON_LOOKS } from '../core/codes/people';
import type { Climate } from '../core/codes/places';
import { Emitter } from '../core/emitter';
import { FloatingOrigin } from '../core/floatingOrigin';
import { Lifetime } from '../core/lifetime';
import { clamp, smoothstep } from '../core/maths/scalar';
import { runInSlices, runToEnd, SLICE_MS } from '../core/steps';
import type { MapPixel, Vec3 } from '../core/units';
import { seasonAt } from '../land/weather/season';
import type { Weather } from '../land/weather/weather';
import { plantArchive } from '../life/wilds/foliage';
import { isEnclosed } from '../physics/isEnclosed';
import { SolidWorld } from '../physics/solidWorld';
import { PlayerMotor } from '../player/playerMotor';
import type { Seat } from '../player/sitter';
import type { Renderer } from '../render/renderer';
import type { FrameFigures } from '../render/types';
import type { LockWork } from '../rules/character/locks';
import type { Entity } from '../rules/entity';
import { placeUnder, threatOf } from '../rules/foes/encounters';
import { racialSuppressPopulationSpawns } from '../rules/magic/lycanthropy';
import { ExteriorScene, type LandAround } from '../scenes/exterior/exteriorScene';
import type { TownPlan } from '../scenes/exterior/townPlan';
import type { TownHost, TownStage } from '../scenes/exterior/townStage';
import type { Arrival } from '../scenes/innerScene';
import { BodyWardrobe } from '../scenes/people/bodyWardrobe';
import { WornFigures } from '../scenes/people/wornFigure';
import type { BuildingSite, SceneHost } from '../scenes/scene';
import { SceneArt } from '../scenes/sceneArt';
import { SceneController } from '../scenes/sceneController';
import { Stage } from '../scenes/stage';
import type { Found } from '../scenes/stagedGroup';
import { type Aim, USE_REACH } from '../scenes/things';
import type { WorldData } from '../scenes/worldData';
import { worldText } from '../systems/data/worldTexts';
import { input } from '../systems/input/input';
import { loadBodyStock, noteDressed, tarnwickDataChanged } from '../systems/packs/tarnwickData';
import { reportFrame } from '../systems/pageReport';
import { readSetting } from '../systems/settings/settings';
import type { Terrain } from '../systems/workers/terrain';
import { t } from '../text/textManager';
import { hudText } from '../ui/notify';
import { Curtain } from './curtain';
import { LandWorkshop } from './landAround';
import type { Landing } from './landings';
import { nameOfThing } from './lookedAt';
import { nameBeneath } from './nameBeneath';
import { Obstacles } from './obstacles';
import { foliageNow, followPictureSettings, landWishes, wantsGardens } from './pictureSettings';
import { PlayerControl } from './playerControl';
import { loadLand } from './sharedLand';
import { SkyAbove } from './skyAbove';
import { WorldStreamer } from './streaming/worldStreamer';
import { Subjects } from './subjects/subjects';
import { LivingTowns } from './towns/livingTowns';
import { prayOutdoors, signReader } from './travel/wayside';

/** A frame of ten seconds (a laptop that slept) lets a quarter of one pass. */
const LONGEST_FRAME = 0.25;
const QUICK_MOMENT = 1 / 20;
/** Milliseconds of a frame that building the land may take while one plays, by the length of the frame. */
const BUILD_SHARE = 0.04;
const [LEAST_BUILDING, MOST_BUILDING] = [2, 5];
/** The same while one waits for it; what is not needed to stand there has little of that, so that it delays nothing. */
const WAITING_BUDGET = 60;
const MEANWHILE = 8;
/** Milliseconds of a slice of what is read for a place while nobody stands there yet. */
const AWAITED = 16;
/** Seconds after an arrival in which the land beyond the first streets is hurried up, and milliseconds of a frame for it. */
const SETTLING = 3;
const SETTLING_BUDGET = 10;
const LOOK_REACH = 12;
/** Seconds between two looks at what one could use. */
const AIMS_EVERY = 0.08;
/** So many are seen before the world sees to what can wait. */
const FIRST_PICTURES = 10;
/** Metres from the feet to the eye of whoever nobody is yet. */
const EYE = 1.7;

export class WorldRuntime extends Subjects implements SceneHost, TownHost, LandAround {
  readonly clock = new WorldClock(0);
  readonly origin = new FloatingOrigin();
  readonly living: LivingTowns;
  /** Players in their own gear, as they see each other. */
  readonly figures: WornFigures;
  /** The same in the round. */
  readonly wardrobe: BodyWardrobe;
  readonly body: PlayerMotor;
  readonly control: PlayerControl;
  readonly streamer: WorldStreamer;
  readonly readSignpost: SceneHost['readSignpost'];
  readonly controller: SceneController;
  readonly sky: SkyAbove;
  /** An open window stops the world, unless there are others in it. */
  waits = true;
  /** Told when the player is taken to another place and the old one still stands: whoever is about stays behind. */
  readonly departing = new Emitter();
  /** Told when the player stands wherever `moveTo` has taken them. */
  readonly arrived = new Emitter();
  sharesLand = false;
  /** The map pixel that the day's breach has burned. */
  burnt: MapPixel | null = null;
  /** Told in each frame that is played, after the player has moved. */
  readonly played = new Emitter<[seconds: number]>();
  /** Told while a picture is put together, for whoever adds to it. */
  readonly drawing = new Emitter();
  /** Told after each picture, while its pixels can still be read. */
  readonly drawn = new Emitter<[seconds: number]>();
  readonly measured = new Emitter<[FrameFigures]>();
  /** The character that is played; a save that is loaded brings its own. */
  player: Entity;
  /** Name of what the player looks at and could use. */
  target = '';
  #untilAim = 0;
  readonly #curtain = new Curtain();
  #journey: Promise<void> = Promise.resolve();
  /** Ends when the player leaves the world. */
  readonly life = new Lifetime();
  readonly #later: (() => void)[] = [];
  #pictures = 0;
  /** Someone waits until all that is in sight stands. */
  waiting = false;
  /** Nothing is drawn: a trial plays faster than the picture could follow. */
  unseen = false;
  /** A trial that plays by keys is quicker than the picture: so many even moments pass in a frame, and not its time. */
  haste = 0;
  readonly #obstacles: Obstacles;
  #frame = 0;
  #last = 0;
  /** Seconds in which the land is still hurried up after an arrival. */
  #settling = 0;
  /** The player stands in the world; before that only the land is built. */
  #spawned = false;
  /** Where land was raised before anybody came. */
  #raised: MapPixel | null = null;
  /** Counts on whenever land is raised elsewhere, and when the player comes. */
  #raising = 0;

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
    this.wardrobe = new BodyWardrobe(renderer, loadBodyStock, noteDressed);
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
      (px, py) => this.burnt?.x === px && this.burnt.y === py,
      () => (this.#spawned ? SLICE_MS : AWAITED),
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
      ...followPictureSettings(renderer, this.streamer),
      data.repainted.on(() => void runInSlices(renderer.repaint(), () => AWAITED)),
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

  // --- Before anybody plays

  /**
   * Raises the land around a place, in what time `spare` leaves each time, and draws it once for itself, so that the card
   * knows it as well. Whoever lands there finds it standing; false when they came before all of it was.
   */
  async raise(
    { pixel, outside, yaw }: Landing,
    minutes: number,
    spare: () => Promise<number>,
  ): Promise<boolean> {
    const { streamer, body, control, renderer } = this;
    const raising = ++this.#raising;
    this.clock.ownMinutes = minutes;
    const at = this.#aimFor(pixel, outside);
    this.#raised = pixel;
    // Whoever is about there need not be fetched first.
    void this.controller.scene.stage.art.showArchives(PERSON_LOOKS.map(figureArchive));
    const { position } = control.camera;
    control.camera.yaw = yaw;
    const isAtHand = () => streamer.standsAt(at[0], at[2]) && renderer.isReady;
    // First what the player stands between: whoever reads no menu finds that at least.
    for (const isThere of [isAtHand, () => streamer.whole]) {
      while (!isThere()) {
        const time = await spare();
        if (raising !== this.#raising) return false;
        streamer.update(body.pos, time);
      }
      position.splice(0, 3, at[0], Math.max(at[1], this.groundHeight(at[0], at[2])) + EYE, at[2]);
      this.#draw(0, 0);
      renderer.paintUnseen();
    }
    return true;
  }

  /** Puts it into the page; from now on it hears the player's keys. `isShared` land is not what was raised for one alone. */
  show(stage: HTMLElement, player: Entity, isShared: boolean): void {
    const { canvas, renderer } = this;
    this.#raising++;
    this.player = player;
    this.sharesLand = isShared;
    if (isShared) this.#raised = null;
    canvas.style.cssText = 'display:block;width:100%;height:100%';
    stage.append(canvas);
    this.#curtain.hangOver(canvas);
    const resize = () => renderer.resize(canvas.clientWidth, canvas.clientHeight);
    const watcher = new ResizeObserver(resize);
    watcher.observe(canvas);
    resize();
    this.life.onEnd(input.attach(canvas), () => watcher.disconnect());
  }

  // --- Going places

  /**
   * The one way in which the player is taken elsewhere: the old scene is left, `departing` is told, the land there
   * rises, the player enters it, `onward` leads on through a door or onto a deck, and `arrived` is told. Whoever comes
   * during another journey waits for its end.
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
        // Even if a feature failed on the player's arrival: until this is set, nothing moves and nothing can be saved.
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

  /** As soon as the ground there stands. False if it `mayFail` and did so several times. */
  async #landOn({ pixel, outside, yaw, exactly = false }: Landing, mayFail = false): Promise<boolean> {
    const { streamer, controller } = this;
    const at = this.#aimFor(pixel, outside);
    if (this.#frame === 0) this.#schedule();
    await this.until(
      () => streamer.standsAt(at[0], at[2]) || (mayFail && streamer.hasFailedAt(at[0], at[2])),
    );
    if (!streamer.standsAt(at[0], at[2])) return false;
    controller.arrive({ position: exactly ? this.#roomAt(at) : this.freeGround(at[0], at[2]), yaw });
    return true;
  }

  /** That very spot, or free ground near it: the land may have risen since it was known, or a rock may stand there now. */
  #roomAt(at: Vec3): Vec3 {
    const isUnderground = at[1] < this.groundHeight(at[0], at[2]) - 0.5;
    const isBuried = isUnderground || isEnclosed(this.controller.scene.stage.collider, at);
    const hasRoom = !isBuried && this.body.hasRoom([at[0], at[1] + 0.45, at[2]], 1);
    return hasRoom ? at : this.freeGround(at[0], at[2]);
  }

  /**
   * Through a portal in the open, so many metres east, up and north. On land that stands it is but a blink, and everybody
   * else stays where they are; what lies further off is a journey.
   */
  async stepBy([east, up, north]: Vec3): Promise<void> {
    const { streamer, body } = this;
    const there = (): Vec3 => [body.pos[0] + east, body.pos[1] + up, body.pos[2] + north];
    const [x, y, z] = there();
    if (streamer.standsAt(x, z)) {
      await this.#curtain.change(async () => body.place(this.#roomAt(there())));
      return;
    }
    await this.moveTo(this.#landingAt([x, y, z]));
  }

  /** A scene position as the map has it. */
  #landingAt([x, y, z]: Vec3): Landing {
    const { streamer, control } = this;
    const pixel = streamer.pixelAt(x, z);
    const corner = streamer.pixelTranslation(pixel.x, pixel.y);
    const outside: Vec3 = [x - corner[0], y - corner[1], z - corner[2]];
    return { pixel, outside, yaw: control.camera.yaw, exactly: true };
  }

  /** From now on the land around that place is built; answers where it lies in the scene. */
  #aimFor(pixel: MapPixel, outside: Vec3): Vec3 {
    const { streamer, body, sky } = this;
    const isRaised = this.#raised?.x === pixel.x && this.#raised.y === pixel.y;
    if (!isRaised) streamer.begin(pixel);
    this.#raised = null;
    if (!sky.held) sky.settle(pixel);
    const corner = streamer.pixelTranslation(pixel.x, pixel.y);
    const at: Vec3 = [corner[0] + outside[0], corner[1] + outside[1], corner[2] + outside[2]];
    body.place(at);
    return at;
  }

  /** The nearest place around a point where the body has room under the open sky. */
  freeGround(x: number, z: number): Vec3 {
    const { collider } = this.controller.scene.stage;
    for (let step = 0; step < 200; step++) {
      const angle = step * 2.4;
      const away = Math.sqrt(step) * 0.6;
      const px = x + Math.sin(angle) * away;
      const pz = z + Math.cos(angle) * away;
      const y = this.groundHeight(px, pz);
      const open = collider.raycast([px, y + 0.5, pz], [0, 1, 0], 60) === Infinity;
      if (open && this.body.hasRoom([px, y + 0.45, pz], 1.4)) return [px, y + 0.05, pz];
    }
    return [x, this.groundHeight(x, z) + 0.05, z];
  }

  groundHeight(x: number, z: number): number {
    const height = this.controller.scene.stage.collider.groundHeight(x, z);
    return Number.isFinite(height) ? height : 0;
  }

  /** A point that stays where it is in the present scene, for places that are saved. */
  sceneAnchor({ x, y }: MapPixel = this.streamer.current): Vec3 {
    const { inner } = this.controller;
    if (inner) return inner.toScene([0, 0, 0]);
    return this.streamer.pixelTranslation(x, y);
  }

  /** Light in the open, from 0 at night to 1 by day. */
  daylight(): number {
    return smoothstep(4.5, 7, this.clock.hour) * (1 - smoothstep(18, 20.5, this.clock.hour));
  }

  /** Into the dungeon under the player's place, by its own way in; false when there is none. */
  async startInDungeon(): Promise<boolean> {
    const town = this.townHere();
    if (!town?.plan.location.dungeon) return false;
    await this.until(() => town.dungeonWay !== null || town.isWhole);
    const way: Arrival = town.dungeonWay ?? { position: [...this.body.pos], yaw: this.control.camera.yaw };
    return this.controller.enterDungeon(town.plan.location, way);
  }

  /** What one would call the place where the player is. */
  placeName(): string {
    const { site, location } = this.controller.scene;
    const { x, y } = this.streamer.current;
    const region = this.data.maps.getRegionIndex(x, y);
    const land =
      location?.name ?? (region === null ? t('place.sea') : (this.data.maps.getRegion(region)?.name ?? ''));
    return site ? `${this.buildingName(site)}, ${land}` : land;
  }

  /** The town on a map pixel, once it stands. */
  townOn({ x, y }: MapPixel): TownStage | null {
    return this.streamer.at(x, y)?.town ?? null;
  }

  /** Waits, frame by frame, until something is so. Never settles if the player leaves the world first. */
  until(condition: () => boolean): Promise<void> {
    return new Promise((resolve) => {
      const look = () => {
        if (this.life.over) return;
        if (condition()) resolve();
        else requestAnimationFrame(look);
      };
      look();
    });
  }

  /** Between two places: nobody plays, and nothing can be saved. */
  get changing(): boolean {
    return !this.#spawned || this.controller.changing;
  }

  /** Settles once the player sees where they are. */
  seen(): Promise<void> {
    return this.until(() => !this.changing && this.#curtain.up);
  }

  // --- The frame

  #schedule(): void {
    this.#frame = requestAnimationFrame((now) => {
      this.#schedule();
      this.#step(now);
    });
  }

  #step(now: number): void {
    const begun = performance.now();
    const seconds = Math.min(LONGEST_FRAME, Math.max(0, (now - this.#last) / 1000));
    this.#last = now;
    let playing = false;
    if (this.haste === 0) playing = this.#play(seconds);
    for (let left = this.haste; left > 0; left--) playing = this.#play(QUICK_MOMENT);
    this.#buildLand(seconds);
    // Nothing is shown of a world that is not there yet; the last picture stays while the curtain falls over it.
    if (this.changing || this.unseen) return;
    this.#draw(seconds, playing ? seconds : 0);
    this.drawn.emit(seconds);
    if (++this.#pictures > FIRST_PICTURES) this.#later.shift()?.();
    const frame = { ...this.renderer.figures, scriptMs: performance.now() - begun };
    this.measured.emit(frame);
    reportFrame(frame);
  }

  /** `moving` seconds have passed for what is drawn to move, none while one reads a window. */
  #draw(seconds: number, moving: number): void {
    const { controller, control, streamer, sky, renderer } = this;
    const { scene } = controller;
    const { position } = control.camera;
    const water = scene.waterAt(position[0], position[2]);
    sky.update(seconds, streamer.current, scene.surroundings, water !== null && position[1] < water);
    this.#keepTownHours();
    renderer.beginFrame(control.camera, sky.environment, moving);
    if (!this.mount.rides() && !this.sea.steers()) renderer.treadSnow(this.body.pos);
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
    this.#settling = this.#spawned ? Math.max(0, this.#settling - seconds) : SETTLING;
    if (this.waiting) streamer.update(at, WAITING_BUDGET);
    else if (!this.#spawned) streamer.update(at, WAITING_BUDGET, MEANWHILE);
    else if (this.#settling > 0) streamer.update(at, SETTLING_BUDGET);
    else streamer.update(at, clamp(seconds * 1000 * BUILD_SHARE, LEAST_BUILDING, MOST_BUILDING));
  }

  /** A moment of a world that goes on although no picture of it is asked for. */
  passUnseen(): void {
    this.#step(performance.now());
  }

  /** Does after the first pictures what none of them shows, one thing in each frame. */
  deferWork(work: () => void): void {
    this.#later.push(work);
  }

  /** One moment of play: what the keys say, what comes of it, and what is looked at then. */
  #play(seconds: number): boolean {
    input.update();
    const isHere = input.playing || this.control.pilot !== null;
    if (this.changing || (!isHere && this.waits)) return false;
    this.live(seconds);
    if (isHere) this.#aim(seconds);
    this.played.emit(seconds);
    return true;
  }

  /** Lets time pass for everyone in the scene. */
  live(seconds: number): void {
    const { controller, control, clock } = this;
    clock.tick(seconds);
    control.update(seconds);
    // Nobody walks on land that is not there yet.
    const { scene } = controller;
    if (scene.mode !== 'exterior' || this.landStands) {
      this.#obstacles.find();
      this.events.seeksObstacles.emit(this.body.others);
      control.move(seconds);
    }
    scene.update(seconds);
  }

  /** Sought anew whenever somebody wants to use it, too. */
  #aim(seconds: number): void {
    this.#untilAim -= seconds;
    if (this.#untilAim > 0 && !input.pressed('activate')) return;
    this.#untilAim = AIMS_EVERY;
    const { hands } = this;
    const aim = this.lookedAt();
    const inReach = aim !== null && aim.distance <= Math.max(USE_REACH, aim.thing.reach);
    // Whoever is at work knows what on.
    this.target = inReach && !hands.atWork() ? nameOfThing(aim.thing) : '';
    this.events.aimed.emit(aim, inReach);
    if (!aim || !inReach || !input.pressed('activate') || hands.full || hands.atWork()) return;
    if (!hands.strikesInstead()) hands.touch(aim.thing);
  }

  lookedAt(): Aim | null {
    const { control, controller } = this;
    const { things, collider } = controller.scene.stage;
    return things.aimedAt(control.camera.position, control.look, LOOK_REACH, collider);
  }

  #keepTownHours(): void {
    const { hour } = this.clock;
    for (const town of this.towns()) {
      town.light(hour < 6.5 || hour > 17.5);
      town.openGates(hour >= 6 && hour < 20);
    }
  }

  // --- What the land is asked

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

  /** Bands live in the camps of the wild, and packs roam it. */
  get wildsAreHeld(): boolean {
    return readSetting('World', 'WildernessCamps');
  }

  weather(): Weather {
    return this.sky.weather;
  }

  /** The ground under the player can be walked on. */
  get landStands(): boolean {
    const [x, , z] = this.controller.outsidePosition;
    return this.streamer.standsAt(x, z);
  }

  // --- What places and scenes ask

  plantsAt({ x, y }: MapPixel): number {
    return plantArchive(this.data.maps.getClimateIndex(x, y), foliageNow(this.clock.worldMinutes));
  }

  townsBloom(): boolean {
    return wantsGardens();
  }

  buildingName(site: BuildingSite): string {
    return this.doors.buildingName.first(site) ?? t(`world.building.${site.building.data.buildingType}`);
  }

  /** Whether the player may leave where they are; whoever may not reads why. */
  mayLeave(): boolean {
    const why = this.doors.barredIn.first();
    if (why !== null) hudText(why);
    return why === null;
  }

  enterBuilding(site: BuildingSite, way: Found<Portal>): void {
    if (!this.mayLeave()) return;
    const closed = this.doors.refusal(site);
    const refusal = closed && this.doors.breakIn(site, closed);
    if (refusal) hudText(refusal.why);
    else void this.controller.enterInterior(site, way);
  }

  dungeonName(location: LocationRecord): string {
    const threat = threatOf(placeUnder(location), this.player.level);
    return t(`world.danger.${threat}`, { name: nameBeneath(location) || location.name });
  }

  doorName(site: BuildingSite): string {
    return this.doors.doorName(site, this.buildingName(site));
  }

  /** Nobody forces a door that is open. */
  forceBuilding(site: BuildingSite, way: Found<Portal>, work: LockWork): void {
    const closed = this.doors.refusal(site);
    if (!closed || !this.mayLeave()) return;
    const refusal = this.doors.breakIn(site, closed, work);
    if (refusal) hudText(refusal.why);
    else void this.controller.enterInterior(site, way);
  }

  enterDungeon(plan: TownPlan, way: Found<Portal>): void {
    if (!this.mayLeave()) return;
    void this.others.mayEnterDungeon(plan.location).then((may) => {
      if (may) void this.controller.enterDungeon(plan.location, way);
    });
  }

  leaveScene(): void {
    const why = this.doors.barredIn.first();
    const barred = why === null ? null : this.doors.tryBarredWay(why);
    if (barred !== null) hudText(barred);
    else void this.controller.leave();
  }

  peopleOf: SceneHost['peopleOf'] = (location) => runToEnd(this.living.settle(location));
  settleTown: SceneHost['settleTown'] = (location) => this.living.settle(location);
  houseLook: SceneHost['houseLook'] = (site) => this.homes.look(site);
  streetsShunned: SceneHost['streetsShunned'] = () => racialSuppressPopulationSpawns(this.player);
  animalName: SceneHost['animalName'] = (kind) => t(`world.look.${kind}`);
  personName: SceneHost['personName'] = (person) =>
    this.talk.personName.first(person) ?? t('world.look.person');
  talkTo: SceneHost['talkTo'] = (person) => {
    if (!this.talk.begins.first(person)) hudText(this.personName(person));
  };
  tryLock: SceneHost['tryLock'] = (lock, work) => this.doors.tryLock.first(lock, work) ?? false;
  lockName: SceneHost['lockName'] = (lock) => this.doors.lockName(lock);
  harmPlayer: SceneHost['harmPlayer'] = (points, by) => this.combat.harmPlayer(points, by);
  showText: SceneHost['showText'] = (id) => void worldText(id).then((text) => text !== null && hudText(text));

  climbLadder(end: Vec3): void {
    this.control.climber.climbLadder(end);
  }

  sitDown(seat: Seat): void {
    this.control.sitter.sit(seat);
  }

  readNotices: SceneHost['readNotices'] = () => this.boards.read();
  pray: SceneHost['pray'] = () => hudText(prayOutdoors(this.player, this.streamer.current));
  playCards: SceneHost['playCards'] = (table) => this.boards.playCards(table);

  playAt(sound: number, position: Vec3, volume = 1, maxDistance = 24): void {
    audio.play3d(sound, position, volume, { maxDistance });
  }

  close(): void {
    this.#raising++;
    cancelAnimationFrame(this.#frame);
    this.controller.visit.end();
    this.life.end();
    this.streamer.clear();
    this.#curtain.close();
    this.renderer.dispose();
  }
}
