/**
 * Horse and wagon of the player: mounting, dismounting, commands, stables and wear. `Team` shows both in the
 * land; `record` says where they are.
 */

import * as v from 'valibot';
import { SOUND } from '../../core/codes/sounds';
import { savedForm, section } from '../../core/saveSection';
import { flag, text } from '../../core/schema';
import type { Vec3 } from '../../core/units';
import { hasWagon } from '../../rules/items/carry';
import { isTransformedLycanthrope } from '../../rules/magic/lycanthropy';
import { gallopFactor, giftsOf, pullFactor } from '../../rules/property/horse';
import { CART_COVERS } from '../../rules/property/retextureSets';
import {
  command,
  deploy,
  follows,
  freeHorse,
  freshTransport,
  type HorseWagonRecord,
  hasHorse,
  leaveHorse,
  parkWagon,
  recall,
  stable,
  TRANSPORT,
  TRANSPORTS,
  type Transport,
  unhitch,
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
import { switches } from '../../rules/switches';
import { input } from '../../systems/input/input';
import { readSetting, watchSetting } from '../../systems/settings/settings';
import { labelled, sentences } from '../../text/compose';
import { t } from '../../text/textManager';
import type { Holding } from '../../ui/character/sheetHost';
import { type SaddleAction, showSaddlePanel } from '../../ui/home/saddlePanel';
import { hudText } from '../../ui/notify';
import type { Fights } from '../fights/fights';
import type { Luggage } from '../subjects/journeys';
import { GALLOP_STRIDE_M, isAfloat } from '../underfoot';
import type { WorldRuntime } from '../worldRuntime';
import { Gallop } from './gallop';
import { drawHorseHead } from './horseHead';
import { Saddle } from './saddle';
import { Team } from './team';
import { type Buyer, TeamPurchases } from './teamPurchases';
import { TeamReach } from './teamReach';
import { horseCartSettings } from './transportWishes';
import { WagonWear } from './wagonWear';
import { Whistle } from './whistle';

/** Speed compared with walking, and the same for long journeys with all rests. */
const SPEED_FACTORS = { Foot: 1, Horse: 2.3, Cart: 1.7 } as const satisfies Record<Transport, number>;
const JOURNEY_FACTORS = { Foot: 1, Horse: 3.5, Cart: 2.6 } as const satisfies Record<Transport, number>;
/** Metres that a wagon rolls per hour of a long journey, for its wear. */
const METRES_AN_HOUR = 2100;
/** Metres that the eye is higher in the saddle. */
export const SADDLE_HEIGHT_M = 0.75;
/** Seconds between checks of settings and possessions. */
const CHECK_INTERVAL_S = 0.5;

/** Below this speed in m/s a horse walks. */
const WALKING_SPEED = 3;
/** Seconds of four hoofbeats. At a gallop they come sooner, once in each stride. */
const HOOFS_S = { walk: 1.1, trot: 0.75 } as const;

const SAVED = savedForm('transport', {
  record: v.optional(TRANSPORT, freshTransport),
  transport: v.optional(v.picklist(TRANSPORTS), 'Foot'),
  lastRidden: v.optional(v.picklist(['Horse', 'Cart']), 'Horse'),
  cover: v.optional(text(40), ''),
  newHorse: flag(),
  newWagon: flag(),
  lacksPlace: flag(),
});

export class Riding implements Buyer {
  transport: Transport = 'Foot';
  record: HorseWagonRecord = freshTransport();
  wishes = horseCartSettings();
  cover = '';
  readonly #team: Team;
  readonly #reach: TeamReach;
  readonly #whistle: Whistle;
  readonly #gallop: Gallop;
  readonly #saddle: Saddle;
  readonly #wear: WagonWear;
  readonly #purchases: TeamPurchases;
  /** What the mount key uses. */
  #last: Exclude<Transport, 'Foot'> = 'Horse';
  #metresRidden = 0;
  #untilLook = 0;
  /** The wagon was left while the player was inside, where nobody can look for room: it gets a place when they leave. */
  #lacksPlace = false;
  /** Set while horse and wagon accompany the player on a journey. */
  #comesAlong: { readonly wagon: boolean } | null = null;
  readonly #undo: (() => void)[];

  constructor(
    private readonly world: WorldRuntime,
    fights: Fights,
    hud: HTMLElement,
  ) {
    this.#team = new Team(world, this);
    this.#reach = new TeamReach(world, this, this.#team);
    this.#whistle = new Whistle(world, this, this.#team, () => this.standBy());
    this.#gallop = new Gallop(world, hud);
    this.#saddle = new Saddle(world);
    this.#wear = new WagonWear(world);
    this.#purchases = new TeamPurchases(world, this);
    const { mount, controller, clock } = world;
    mount.dismount.answer('riding', () => this.#getOff());
    mount.pace.answer('riding', () => SPEED_FACTORS[this.transport] * this.#conditionFactor());
    // The dead lie on the ground, where friends can help them up.
    mount.rides.answer('riding', () => this.transport !== 'Foot' && !world.combat.isPlayerDown());
    mount.drives.answer('riding', () => this.transport === 'Cart' && mount.rides());
    mount.parked.answer('riding', () => this.#team.parked);
    mount.isWith.answer('riding', () => this.#reach.isWith);
    mount.journeyPace.answer('riding', () => this.#journeyPace());
    mount.travelled.answer('riding', (minutes) => this.#travelled(minutes));
    world.journeys.luggage.answer('riding', () => this.#luggage());
    this.#undo = [
      registerUpkeepItems(
        upkeepEngine(
          () => world.player,
          () => clock.ownMinutes,
        ),
        {
          reach: () => ({
            horse: hasHorse(world.player) && this.#reach.horse,
            wagon: hasWagon(world.player) && this.#reach.wagon(),
          }),
          horseCare: () => readSetting('World', 'HorseCare') !== 'off',
          wagonUpkeep: () => readSetting('World', 'WagonUpkeep') !== 'off',
        },
      ),
      watchSetting('World', 'WagonUpkeep', (rule) => {
        switches.wornWagonsCheaper = rule === 'hard';
      }),
      input.onPressed(
        'transport',
        () => this.choose(),
        () => controller.mode === 'exterior',
      ),
      controller.entered.on(({ mode }) => {
        if (mode === 'exterior') this.#placeWagon();
        else this.#getOff();
      }),
      world.departing.on(() => this.#depart()),
      world.arrived.on(() => this.#arrive()),
      world.played.on((seconds) => this.#ride(seconds)),
      world.drawing.on(() => {
        this.#team.draw();
        const wagonYaw = this.transport === 'Cart' ? this.#team.wagonYaw : null;
        if (mount.rides()) drawHorseHead(world, fights.weapon, this.#metresRidden, wagonYaw);
      }),
    ];
  }

  get #upkeep() {
    return upkeepOf(this.world.player, this.world.clock.ownMinutes);
  }

  /** Speed factor from care, wear and galloping. */
  #conditionFactor(): number {
    if (this.transport === 'Foot') return 1;
    const now = this.world.clock.ownMinutes;
    const care = readSetting('World', 'HorseCare');
    const horse =
      horseFactor(this.#upkeep, now, care) * (this.#gallop.isOn ? gallopFactor(this.#upkeep, now, care) : 1);
    if (this.transport === 'Horse') return horse;
    const wagon = wagonFactor(this.#upkeep, readSetting('World', 'WagonUpkeep'));
    return horse * wagon * pullFactor(this.#upkeep, now, care);
  }

  get wagonAtHand(): boolean {
    return this.#reach.reachesWagon();
  }

  /** The wagon comes along if the horse pulls it. */
  get #pullsWagon(): boolean {
    return this.transport === 'Cart' || this.record.HorseMode === 'HitchedToWagon';
  }

  #luggage(): readonly Luggage[] {
    const { player } = this.world;
    const comes = this.#reach.horseComes;
    const horse = hasHorse(player) && this.#reach.horse ? [{ name: t('ride.aHorse'), comes }] : [];
    const wagon = hasWagon(player) && this.#reach.wagon();
    return wagon ? [...horse, { name: t('ride.aWagon'), comes: comes && this.#pullsWagon }] : horse;
  }

  /** Speed factor for journeys over land. Above 1 if a horse comes along. */
  #journeyPace(): number {
    if (!this.#reach.horseComes) return 1;
    const now = this.world.clock.ownMinutes;
    const care = readSetting('World', 'HorseCare');
    const horse = horseFactor(this.#upkeep, now, care);
    const wagon = wagonFactor(this.#upkeep, readSetting('World', 'WagonUpkeep'));
    const pace = this.#pullsWagon
      ? JOURNEY_FACTORS.Cart * pullFactor(this.#upkeep, now, care) * wagon
      : JOURNEY_FACTORS.Horse;
    return Math.max(1, pace * horse);
  }

  // --- Commands

  /** Horses cannot be placed beside the player then: they would stand on the sea bed. */
  get #isAfloat(): boolean {
    return isAfloat(this.world);
  }

  /**
   * Whether the player could ride here; otherwise says why not. At a helm, the player first lets go of it. On a deck,
   * players without a keyboard climb over the side.
   */
  #mayRide(): boolean {
    const { player, controller, sea } = this.world;
    if (sea.leaveHelm()) return false;
    // With water walking, a rider may be on the water.
    const isOutside = controller.mode === 'exterior' && (this.transport !== 'Foot' || !this.#isAfloat);
    if (isOutside && hasHorse(player)) return true;
    if (input.device !== 'keys' && sea.climbOver()) return false;
    hudText(t(isOutside ? 'ride.nothing' : 'ride.notHere'));
    return false;
  }

  choose(): void {
    if (!this.#mayRide()) return;
    const cares = readSetting('World', 'HorseCare') !== 'off';
    showSaddlePanel({
      gifts: cares ? giftsOf(this.#upkeep) : null,
      breath: this.#upkeep.breath ?? 1,
      bond: this.#upkeep.bond,
      notes: this.lines().flatMap(({ label, value, note }) =>
        value || note ? labelled(label, value && note ? sentences(value, note) : value || note || '') : [],
      ),
      deeds: this.#deeds(),
    });
  }

  #deeds(): readonly SaddleAction[] {
    const { player } = this.world;
    const where = this.#reach.whereabouts();
    if (where === 'stabled')
      return [{ label: this.#reach.stableName, act: () => hudText(t('ride.fetchIt')) }];
    if (!this.#reach.horse)
      return [{ label: t('ride.call'), note: t('ride.tooFar'), act: () => this.call() }];
    const ways = (['Foot', 'Horse', 'Cart'] as const).filter(
      (way) => way !== this.transport && (way !== 'Cart' || hasWagon(player)),
    );
    const stands = this.transport === 'Foot' && where === 'waiting';
    return [
      ...ways
        .filter((way) => way !== 'Foot' || this.transport !== 'Foot')
        .map((way) => ({ label: t(`ride.${way}`), act: () => this.take(way) })),
      ...(stands || follows(this.record)
        ? [
            {
              label: t(stands ? 'ride.follow' : 'ride.wait'),
              act: () => {
                command(this.record, stands);
                hudText(t(stands ? 'ride.follows' : 'ride.waits'));
              },
            },
          ]
        : []),
      ...(hasWagon(player) ? [{ label: t('ride.cover'), act: () => this.#changeCover() }] : []),
    ];
  }

  /** Goes through plain canvas and all colours. */
  #changeCover(): void {
    const covers = ['', ...Object.keys(CART_COVERS)];
    this.cover = covers[(covers.indexOf(this.cover) + 1) % covers.length]!;
    this.#team.hide();
  }

  /** Calls the horse, however far away it is. With `bringsWagon`, it also fetches a wagon that was left behind. */
  call(bringsWagon = false): void {
    const { record, world } = this;
    const isFree = this.transport === 'Foot' && world.controller.mode === 'exterior';
    if (!isFree || !this.wishes.persistence) return;
    if (this.#isAfloat) {
      hudText(t('ride.notHere'));
      return;
    }
    if (!hasHorse(world.player) || this.#reach.whereabouts() === 'stabled') {
      hudText(hasHorse(world.player) ? this.#reach.stableName : t('ride.nothing'));
      return;
    }
    const canRoll = hasWagon(world.player) && !record.WagonStabled && !this.#isBroken;
    if (bringsWagon && canRoll && !this.#reach.wagon()) record.HorseMode = 'HitchedToWagon';
    this.#unhitchBroken();
    this.#whistle.call();
  }

  /** Mounts or dismounts. */
  take(transport: Transport): void {
    const { world, record } = this;
    if (transport === this.transport) return;
    if (transport === 'Foot') {
      this.#getOff();
      return;
    }
    const refusal = this.#refusal(transport);
    if (refusal) {
      hudText(refusal);
      return;
    }
    world.control.sitter.standUp();
    const leavesWagon = transport === 'Horse' && this.transport === 'Cart';
    const stays = record.HorseMode === 'HitchedToWagon' && transport === 'Horse' ? record : null;
    this.transport = transport;
    this.#last = transport;
    if (leavesWagon) {
      // It has no place while the player has turned off that it is shown.
      const place = this.#team.wagonPlace;
      const spot = place ? ([place.x, place.z, place.yaw] as const) : this.besideWithWagon();
      deploy(record, ...spot, 'WithPlayer');
    }
    if (stays) record.Mode = 'Deployed';
    if (transport === 'Cart') record.Mode = 'FollowingPlayer';
    record.HorseMode = 'WithPlayer';
    world.body.saddle = SADDLE_HEIGHT_M;
    this.#team.hide();
    world.playAt(SOUND.HoofsTrot, world.body.pos, 0.7);
  }

  /** Why the player cannot ride this way now, or null. */
  #refusal(transport: Transport): string | null {
    const { body, control, player } = this.world;
    if (isTransformedLycanthrope(player)) return t('ride.beast');
    // Horses neither fly nor climb.
    if (this.#isAfloat || body.levitating || control.climber.hanging) return t('ride.notHere');
    if (this.#reach.whereabouts() === 'stabled') return this.#reach.stableName;
    if (!this.#reach.horse) return t('ride.tooFar');
    if (transport !== 'Cart') return null;
    if (!hasWagon(this.world.player)) return t('upkeep.noWagon');
    if (!this.#reach.wagon()) return t('ride.wagonFar');
    return this.#isBroken ? t('ride.broken') : null;
  }

  get #isBroken(): boolean {
    return readSetting('World', 'WagonUpkeep') === 'hard' && wagonState(this.#upkeep) === 'broken';
  }

  /** A broken wagon stays where it is, and its horse goes on alone. Returns false if there is none. */
  #unhitchBroken(): boolean {
    if (this.record.HorseMode !== 'HitchedToWagon' || !this.#isBroken) return false;
    unhitch(this.record);
    return true;
  }

  #getOff(): void {
    if (this.transport === 'Foot') return;
    const { world } = this;
    const isAfloat = this.#isAfloat;
    // At a door, the horse would stand where the player comes out.
    const wagon = this.transport === 'Cart' && !world.controller.inner ? this.#team.wagonPlace : null;
    const drove = this.transport === 'Cart';
    this.transport = 'Foot';
    world.body.saddle = 0;
    this.#team.hide();
    if (wagon) {
      deploy(this.record, wagon.x, wagon.z, wagon.yaw, 'HitchedToWagon');
      // On a deck, that could be over the side.
      if (!isAfloat) this.#stepAside(wagon.yaw);
    } else if (drove) this.#leaveTeam();
    else this.#leaveHorse();
    if (isAfloat) command(this.record, true);
  }

  /** The horse would stand exactly where the driver is, so the player moves to the side. */
  #stepAside(yaw: number): void {
    const { body, controller } = this.world;
    if (controller.mode !== 'exterior') return;
    const [x, y, z] = body.pos;
    for (const side of [-1.4, 1.4]) {
      const beside = [x + Math.cos(yaw) * side, y + 0.1, z - Math.sin(yaw) * side] as const;
      if (!this.#isFree(body.pos, beside[0], beside[2])) continue;
      body.place(beside);
      return;
    }
  }

  /** Whether there is room, and no wall on the way. City walls are hollow, without a way out. */
  #isFree([fromX, y, fromZ]: Vec3, x: number, z: number): boolean {
    const { body } = this.world;
    const away = Math.hypot(x - fromX, z - fromZ);
    if (!body.hasRoom([x, y + 0.45, z], 1)) return false;
    const direction = [(x - fromX) / away, 0, (z - fromZ) / away] as const;
    return away === 0 || body.collider.raycast([fromX, y + 1, fromZ], direction, away) >= away;
  }

  /** Leaves the horse beside the player, or at the door that the player went in by. */
  #leaveHorse(): void {
    const [x, z, yaw] = this.#beside(1.3);
    leaveHorse(this.record, x, z, yaw);
  }

  #leaveTeam(): void {
    deploy(this.record, ...this.besideWithWagon(), 'HitchedToWagon');
  }

  #placeWagon(): void {
    const isHere = this.#lacksPlace && this.#reach.wagon();
    this.#lacksPlace = false;
    if (!isHere) return;
    parkWagon(this.record, ...this.besideWithWagon());
    this.#team.hide();
  }

  /** A place for the wagon. Indoors it is only beside the door, until the player comes out. */
  besideWithWagon(): readonly [x: number, z: number, yaw: number] {
    const { controller, control } = this.world;
    this.#lacksPlace = controller.inner !== null;
    const spot = controller.inner ? null : this.#team.findRoom(control.camera.yaw);
    return spot ? [...this.#team.toWorld(spot.x, spot.z), spot.yaw] : this.#beside(2.6);
  }

  /** Places both next to the player, or at the door. A horse in a stable or far away stays there. */
  standBy(): void {
    const { player } = this.world;
    const isPlaced = this.wishes.persistence && this.transport === 'Foot' && !this.#isAfloat;
    if (!isPlaced || !hasHorse(player) || !this.#reach.horse) return;
    this.#team.hide();
    // A wagon that the horse pulls comes with it, however far behind they are.
    if (hasWagon(player) && (this.#pullsWagon || this.#reach.wagon())) this.#leaveTeam();
    else this.#leaveHorse();
  }

  /**
   * A free place to the right of the player, otherwise left, behind or in front. Indoors: beside the door
   * outside.
   */
  #beside(metres: number): readonly [x: number, z: number, yaw: number] {
    const { controller, control } = this.world;
    const outside = controller.outsidePosition;
    const [x, , z] = outside;
    const yaw = controller.inner ? controller.outsideYaw : control.camera.yaw;
    const at = (turn: number) =>
      [x + Math.sin(yaw + turn) * metres, z + Math.cos(yaw + turn) * metres] as const;
    const turns = [0.5, -0.5, 1, 0].map((half) => half * Math.PI);
    const free = controller.inner
      ? undefined
      : turns.map(at).find(([sx, sz]) => this.#isFree(outside, sx, sz) && !this.#team.isDeep(sx, sz));
    return [...this.#team.toWorld(...(free ?? at(turns[0]!))), yaw];
  }

  useHorse(): void {
    this.take(this.record.HorseMode === 'HitchedToWagon' ? 'Cart' : 'Horse');
  }

  useWagon(): void {
    this.openWagon();
  }

  /** Opens the wagon's inventory. Set by the inventory. */
  openWagon: () => void = () => {};

  // --- Journeys

  /** Horses eat at inns and beside the road, so that journeys do not make them hungry. */
  #travelled(minutes: number): void {
    if (!this.#reach.horseComes) return;
    this.#upkeep.fedAt += minutes;
    if (this.#pullsWagon) this.#wearWagon((minutes / 60) * METRES_AN_HOUR);
  }

  #wearWagon(metres: number): void {
    if (readSetting('World', 'WagonUpkeep') !== 'off') rollWagon(this.#upkeep, metres);
  }

  #depart(): void {
    const comes = this.#reach.horseComes;
    this.#comesAlong = comes ? { wagon: this.#pullsWagon } : null;
    if (!comes && follows(this.record)) command(this.record, false);
    this.#team.hide();
  }

  #arrive(): void {
    const along = this.#comesAlong;
    this.#comesAlong = null;
    if (!along) return;
    if (this.transport !== 'Foot' || this.record.HorseMode === 'WithPlayer') return;
    const followed = follows(this.record);
    if (along.wagon) this.#leaveTeam();
    else this.#leaveHorse();
    if (followed) command(this.record, true);
  }

  /** Leaves both in the stable here. */
  giveIntoStable(): void {
    this.#getOff();
    this.#team.hide();
    const [x, z] = this.#beside(0);
    stable(this.record, x, z, hasWagon(this.world.player) && this.#reach.wagon());
  }

  /** Brings both out to the player. */
  fetchFromStable(): void {
    freeHorse(this.record);
    this.standBy();
  }

  /** The horse is in the stable of this place. */
  get stabled(): boolean {
    return this.#reach.isStabledHere;
  }

  /** The player can leave their horse in a stable here. Never if it is always with them. */
  get canStable(): boolean {
    return this.wishes.persistence && hasHorse(this.world.player) && this.#reach.horse;
  }

  // --- Frame

  /** Each recording has four beats, and the next one follows it without a gap. */
  #playHoofs(seconds: number, speed: number): void {
    this.#untilHoofs = Math.max(0, this.#untilHoofs - seconds);
    if (speed < 0.3 || this.#untilHoofs > 0) return;
    const walks = speed < WALKING_SPEED;
    this.#untilHoofs = walks ? HOOFS_S.walk : Math.min(HOOFS_S.trot, GALLOP_STRIDE_M / speed);
    if (this.world.mount.stepsHeard())
      this.world.playAt(walks ? SOUND.HoofsWalk : SOUND.HoofsTrot, this.world.body.pos, 0.5);
  }
  #untilHoofs = 0;

  #ride(seconds: number): void {
    const { world } = this;
    const { body } = world;
    this.#readKeys();
    let rolled = this.#team.update(seconds);
    this.#whistle.update(seconds);
    if (this.transport !== 'Foot') {
      // A journey or the recall spell may have led a rider to the deck of their ship, and a potion may lift them.
      const isOffLand = body.isPlayerSwimming || body.levitating || world.sea.afloat.first() !== null;
      // The moon may call the beast out in the saddle.
      const isBeast = isTransformedLycanthrope(world.player);
      if (isBeast) hudText(t('ride.beast'));
      // They may give the horse or the wagon to a friend.
      const isOwner = hasHorse(world.player) && (this.transport === 'Horse' || hasWagon(world.player));
      if (!isOwner || isOffLand || isBeast) this.#getOff();
      const speed = Math.hypot(body.velocity[0], body.velocity[2]);
      const ridden = body.grounded ? speed * seconds : 0;
      this.#metresRidden += ridden;
      // Also a wagon that is not shown.
      if (this.transport === 'Cart') rolled = ridden;
      this.#playHoofs(seconds, body.grounded ? speed : 0);
      if (this.transport === 'Cart' && this.#isBroken) {
        hudText(t('ride.breaks'));
        this.#getOff();
      }
    }
    if (rolled > 0) this.#wearWagon(rolled);
    this.#saddle.update(seconds, this.transport !== 'Foot');
    this.#gallop.update(seconds, this.transport !== 'Foot', this.#upkeep, this.#saddle.forbidsGallop);
    this.#untilLook -= seconds;
    if (this.#untilLook > 0) return;
    this.#untilLook = CHECK_INTERVAL_S;
    this.#followSettings();
    // A stabled horse is always fed. One that needs no care must not starve once the player turns care on.
    if (this.#reach.whereabouts() === 'stabled' || readSetting('World', 'HorseCare') === 'off')
      this.#upkeep.fedAt = world.clock.ownMinutes;
    this.#purchases.check();
    if (follows(this.record) && this.#unhitchBroken()) hudText(t('ride.broken'));
    this.#wear.look(this.#upkeep);
  }

  #readKeys(): void {
    const { mountKey, summonKey } = this.wishes;
    if (mountKey !== '-' && input.pressedKey(mountKey)) {
      if (this.transport !== 'Foot') this.take('Foot');
      else if (this.#mayRide()) this.take(this.#last);
    }
    if (summonKey !== '-' && input.pressedKey(summonKey) && this.world.controller.mode === 'exterior')
      this.call(true);
  }

  /** When the setting for parked horses changes, both return to the player. */
  #followSettings(): void {
    const { persistence } = this.wishes;
    this.wishes = horseCartSettings();
    if (persistence === this.wishes.persistence) return;
    this.#team.hide();
    recall(this.record);
    this.standBy();
  }

  /** For the character sheet. */
  lines(): readonly Holding[] {
    const { player, clock } = this.world;
    const [care, wear] = [readSetting('World', 'HorseCare'), readSetting('World', 'WagonUpkeep')];
    const mood =
      care === 'off' ? '' : t(`holdings.horse.${care}.${horseState(this.#upkeep, clock.ownMinutes)}`);
    const state = wear === 'off' ? '' : t(`holdings.wagon.${wear}.${wagonState(this.#upkeep)}`);
    return [
      ...(hasHorse(player)
        ? [{ label: t('ride.yourHorse'), value: this.#reach.horsePlace, note: mood }]
        : []),
      ...(hasWagon(player) ? [{ label: t('gear.wagon'), note: state }] : []),
    ];
  }

  readonly section = section(SAVED, {
    write: () => ({
      record: this.record,
      transport: this.transport,
      lastRidden: this.#last,
      cover: this.cover,
      lacksPlace: this.#lacksPlace,
      ...this.#purchases.unseen,
    }),
    load: ({ record, transport, lastRidden, cover, lacksPlace, ...unseen }) => {
      this.#team.hide();
      this.record = record;
      this.cover = cover;
      this.#lacksPlace = lacksPlace;
      this.#last = lastRidden;
      this.#purchases.noteOwned(unseen);
      this.transport = transport;
      this.world.body.saddle = transport === 'Foot' ? 0 : SADDLE_HEIGHT_M;
    },
  });

  end(): void {
    this.#team.hide();
    this.#gallop.end();
    for (const undo of this.#undo) undo();
  }
}
