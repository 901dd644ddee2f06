/** On horseback and behind a horse: getting up and down, where the beast waits, and what one sees from the saddle. */

import { FOE } from '../../core/codes/foes';
import { SOUND } from '../../core/codes/sounds';
import { foeArchive, HANDS_VIEW, HANDS_VIEW_ARCHIVE, VIEW_BEYOND } from '../../core/codes/textures';
import type { Json, SaveSection } from '../../core/saveSection';
import { mapPixelAt, mapPixelOrigin, unitsFromMetres } from '../../core/units';
import {
  freshTransport,
  type HorseWagonRecord,
  hasCart,
  hasHorse,
  horseWhereabouts,
  leaveHorse,
  loadTransport,
  type Transport,
} from '../../rules/property/transport';
import {
  horseFactor,
  horseState,
  registerUpkeepItems,
  rollWagon,
  upkeepEngine,
  upkeepOf,
  wagonFactor,
  wagonState,
} from '../../rules/property/upkeep';
import type { Creature } from '../../scenes/people/creatures';
import type { Stage } from '../../scenes/stage';
import { type Thing, USE_REACH } from '../../scenes/things';
import { input } from '../../systems/input/input';
import { readSetting } from '../../systems/settings/settings';
import { t } from '../../text/textManager';
import type { Holding } from '../../ui/character/characterSheet';
import { hudText } from '../../ui/notify';
import { pickFromList } from '../../ui/parts/pickFromList';
import type { Fights } from '../fights/fights';
import type { WorldRuntime } from '../worldRuntime';

/** How much faster than one's own feet. */
const PACES = { Foot: 1, Horse: 2.3, Cart: 1.7 } as const satisfies Record<Transport, number>;
/** Metres by which one sits higher, and within which a horse is at hand. */
const SADDLE = 0.75;
const AT_HAND = 40;
/** Metres of ground for each nod of the horse's head, and how deep it is. */
const STRIDE = 2.6;
const NOD = 0.022;
const FRAMES = 2;
/** Seconds between two looks at whether the horse still stands there. */
const LOOK_EVERY = 0.5;
/** Part of the view by which one looks over its ears. */
const LOW = 0.1;

export class Riding {
  transport: Transport = 'Foot';
  #record: HorseWagonRecord = freshTransport();
  #horse: { readonly stage: Stage; readonly creature: Creature; readonly thing: Thing } | null = null;
  #coming = false;
  #gone = 0;
  #untilLook = 0;
  readonly #undo: (() => void)[];

  constructor(
    private readonly world: WorldRuntime,
    private readonly fights: Fights,
  ) {
    world.hooks.pace = () => PACES[this.transport] * this.#care();
    registerUpkeepItems(
      upkeepEngine(
        () => world.player,
        () => world.clock.minutes,
      ),
      {
        reach: () => ({ horse: hasHorse(world.player) && this.#isAtHand(), wagon: hasCart(world.player) }),
        horseCare: () => readSetting('World', 'HorseCare') !== 'off',
        wagonUpkeep: () => readSetting('World', 'WagonUpkeep') !== 'off',
      },
    );
    this.#undo = [
      input.onPressed('transport', () => this.choose()),
      world.controller.entered.on((scene) => {
        if (scene.mode !== 'exterior') this.#getOff();
      }),
      world.played.on((seconds) => this.#ride(seconds)),
      world.drawing.on(() => this.#drawHead()),
    ];
  }

  /** What care and wear make of the beast's pace. */
  #care(): number {
    if (this.transport === 'Foot') return 1;
    const { player, clock } = this.world;
    const upkeep = upkeepOf(player, clock.minutes);
    const horse = horseFactor(upkeep, clock.minutes, readSetting('World', 'HorseCare'));
    return this.transport === 'Horse'
      ? horse
      : horse * wagonFactor(upkeep, readSetting('World', 'WagonUpkeep'));
  }

  choose(): void {
    const { player, controller, body, hooks } = this.world;
    if (hooks.leaveHelm()) return;
    if (controller.mode !== 'exterior' || body.isPlayerSwimming) {
      hudText(t('ride.notHere'));
      return;
    }
    const ways: readonly Transport[] = [
      'Foot',
      ...(hasHorse(player) ? (['Horse'] as const) : []),
      ...(hasHorse(player) && hasCart(player) ? (['Cart'] as const) : []),
    ];
    if (ways.length === 1) hudText(t('ride.nothing'));
    else
      pickFromList(
        ways.map((way) => t(`ride.${way}`)),
        (index) => this.take(ways[index]!),
        t('ride.title'),
      );
  }

  /** Gets up, or down. */
  take(transport: Transport): void {
    const { world } = this;
    if (transport === this.transport) return;
    if (transport === 'Foot') {
      this.#getOff();
      return;
    }
    if (!this.#isAtHand()) {
      hudText(t('ride.tooFar'));
      return;
    }
    this.transport = transport;
    this.#record.HorseMode = 'WithPlayer';
    world.body.saddle = SADDLE;
    this.#takeDown();
    world.playAt(SOUND.HoofsTrot, world.body.pos, 0.7);
  }

  #getOff(): void {
    if (this.transport === 'Foot') return;
    const { world } = this;
    this.transport = 'Foot';
    world.body.saddle = 0;
    const [x, , z] = world.controller.outsidePosition;
    const yaw = world.control.camera.yaw;
    // Beside its rider, not under them.
    const [wx, wz] = this.#toWorld(x + Math.cos(yaw) * 1.3, z - Math.sin(yaw) * 1.3);
    leaveHorse(this.#record, wx, wz, yaw);
  }

  #toWorld(x: number, z: number): readonly [x: number, z: number] {
    const { streamer } = this.world;
    const { x: px, y: py } = streamer.current;
    const corner = streamer.pixelTranslation(px, py);
    const origin = mapPixelOrigin(px, py);
    return [origin.x + unitsFromMetres(x - corner[0]), origin.z + unitsFromMetres(z - corner[2])];
  }

  #whereabouts(): ReturnType<typeof horseWhereabouts> {
    const { HorseMode: horseMode, Mode: wagonMode, HorseStabled: horseStabled } = this.#record;
    const view = { horseMode, wagonMode, horseStabled, transport: this.transport, persistence: true };
    return horseWhereabouts({ ...view, hasHorse: hasHorse(this.world.player) });
  }

  #isAtHand(): boolean {
    if (this.#whereabouts() !== 'waiting') return true;
    const { body, streamer } = this.world;
    const [x, z] = streamer.localFromWorld(this.#record.HorseWorldX, this.#record.HorseWorldZ);
    return Math.hypot(x - body.pos[0], z - body.pos[2]) < AT_HAND;
  }

  #ride(seconds: number): void {
    const { world } = this;
    const { body, controller } = world;
    if (this.transport !== 'Foot') {
      if (!hasHorse(world.player) || body.isPlayerSwimming) this.#getOff();
      const speed = Math.hypot(body.velocity[0], body.velocity[2]);
      const before = Math.floor(this.#gone / STRIDE);
      const metres = body.grounded ? speed * seconds : 0;
      this.#gone += metres;
      if (this.transport === 'Cart') rollWagon(upkeepOf(world.player, world.clock.minutes), metres);
      if (Math.floor(this.#gone / STRIDE) !== before) world.playAt(SOUND.HoofsTrot, body.pos, 0.5);
    }
    this.#untilLook -= seconds;
    if (this.#untilLook > 0 || controller.mode !== 'exterior') return;
    this.#untilLook = LOOK_EVERY;
    this.#keepHorse();
  }

  /** The horse stands where it was left for as long as one is near. */
  #keepHorse(): void {
    const { world } = this;
    const waits = this.#whereabouts() === 'waiting' && hasHorse(world.player);
    const { HorseWorldX, HorseWorldZ } = this.#record;
    const { x, y } = mapPixelAt(HorseWorldX, HorseWorldZ);
    const here = world.streamer.current;
    const isNear = waits && Math.abs(x - here.x) <= 1 && Math.abs(y - here.y) <= 1;
    if (!isNear) this.#takeDown();
    else if (!this.#horse && !this.#coming) void this.#putUp();
  }

  async #putUp(): Promise<void> {
    const { world } = this;
    const { stage } = world.controller.scene;
    const archive = foeArchive(FOE.Horse);
    this.#coming = true;
    await stage.art.showArchives([archive]);
    this.#coming = false;
    if (this.#horse || this.#whereabouts() !== 'waiting' || world.controller.mode !== 'exterior') return;
    const { HorseWorldX, HorseWorldZ, HorseHeadingX, HorseHeadingZ } = this.#record;
    const [x, z] = world.streamer.localFromWorld(HorseWorldX, HorseWorldZ);
    const y = world.groundHeight(x, z);
    const yaw = Math.atan2(HorseHeadingX, HorseHeadingZ);
    const figure = stage.art.renderer.createFigure(archive);
    const creature: Creature = {
      kind: 'companion',
      feet: [x, y, z],
      yaw,
      radius: 0.5,
      height: 1.8,
      figure,
      entity: null,
      dead: false,
    };
    const thing: Thing = {
      kind: 'creature',
      position: [x, y, z],
      radius: 0.8,
      height: 1.8,
      solid: null,
      reach: USE_REACH,
      name: () => t('ride.yourHorse'),
      use: () => this.take('Horse'),
    };
    stage.creatures.add(creature);
    stage.things.add(thing);
    this.#horse = { stage, creature, thing };
  }

  #takeDown(): void {
    const horse = this.#horse;
    if (!horse) return;
    this.#horse = null;
    const { stage } = horse;
    stage.creatures.remove(horse.creature);
    stage.things.remove(horse.thing);
    if (horse.creature.figure) stage.art.renderer.releaseFigure(horse.creature.figure);
  }

  /** Neck and ears before one's eyes, nodding as it goes. */
  #drawHead(): void {
    if (this.transport === 'Foot' || !this.fights.weapon.shown) return;
    const { renderer, control } = this.world;
    const step = (this.#gone / STRIDE) * Math.PI * 2;
    const down = Math.max(0, -control.camera.pitch) * 0.35;
    renderer.drawOverlay({
      archive: HANDS_VIEW_ARCHIVE,
      record: HANDS_VIEW.saddle,
      frame: Math.floor(this.#gone / STRIDE / 2) % FRAMES,
      x: 0.5 + Math.sin(step / 2) * NOD * 0.4,
      y: Math.sin(step) * NOD + down - Math.max(0, control.camera.pitch) * 0.6 - VIEW_BEYOND - LOW,
      height: 1 + VIEW_BEYOND * 2,
      mirrored: false,
    });
  }

  /** For the character sheet. */
  lines(): readonly Holding[] {
    const { player, clock } = this.world;
    const upkeep = upkeepOf(player, clock.minutes);
    const [care, wear] = [readSetting('World', 'HorseCare'), readSetting('World', 'WagonUpkeep')];
    const where = t(`ride.where.${this.#whereabouts()}`);
    const mood = care === 'off' ? '' : t(`holdings.horse.${care}.${horseState(upkeep, clock.minutes)}`);
    const state = wear === 'off' ? '' : t(`holdings.wagon.${wear}.${wagonState(upkeep)}`);
    return [
      ...(hasHorse(player) ? [{ label: t('ride.yourHorse'), value: where, note: mood }] : []),
      ...(hasCart(player) ? [{ label: t('gear.wagon'), note: state }] : []),
    ];
  }

  get section(): SaveSection {
    return {
      key: 'transport',
      write: () => ({ record: { ...this.#record }, transport: this.transport }) as unknown as Json,
      load: (raw) => {
        const saved = (typeof raw === 'object' && raw !== null ? raw : {}) as Readonly<
          Record<string, unknown>
        >;
        this.#takeDown();
        this.#record = loadTransport(saved['record']);
        const ride = saved['transport'];
        this.transport = ride === 'Horse' || ride === 'Cart' ? ride : 'Foot';
        this.world.body.saddle = this.transport === 'Foot' ? 0 : SADDLE;
      },
    };
  }

  end(): void {
    for (const undo of this.#undo) undo();
  }
}
