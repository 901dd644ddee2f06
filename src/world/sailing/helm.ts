/** The player at the helm: keys become oars, sails and rudder, the body stays where one steers. */

import { audio } from '../../audio/audio';
import { SOUND } from '../../core/codes/sounds';
import { clamp } from '../../core/maths/scalar';
import type { MutableVec3, Vec3 } from '../../core/units';
import { speedLeft } from '../../life/sea/condition';
import { manned } from '../../life/sea/crew';
import { weightOf } from '../../life/sea/goods';
import { type Handling, type HelmWish, sail } from '../../life/sea/handling';
import type { Hull } from '../../life/sea/hulls';
import type { BodyGuide, MotorWish } from '../../player/playerMotor';
import { hasWagon } from '../../rules/items/carry';
import { carriedWeight, weightOf as itemsWeight } from '../../rules/items/weight';
import { hasHorse } from '../../rules/property/transport';
import type { Action, KeyCode } from '../../systems/input/actions';
import { buttonText } from '../../systems/input/controlsConfig';
import { input } from '../../systems/input/input';
import { keyOf } from '../../systems/input/keyOf';
import { readModSetting } from '../../systems/settings/modSettings';
import { readSetting } from '../../systems/settings/settings';
import { t } from '../../text/textManager';
import { hudText } from '../../ui/notify';
import type { WorldRuntime } from '../worldRuntime';
import type { Boat } from './boat';
import { Canvas } from './canvas';
import type { Fleet } from './fleet';
import { MOD } from './seaMod';

/** The keys of the helm, by the settings that name them. */
const KEYS = {
  disembark: ['Controls.Disembark', 'KeyX'],
  toggleLight: ['Controls.ToggleLight', 'KeyK'],
  toggleSail: ['Controls.ToggleSail', 'KeyF'],
  trimRight: ['Controls.TrimRight', 'Period'],
  trimLeft: ['Controls.TrimLeft', 'Comma'],
  trimModifier: ['Controls.TrimModifier', 'ShiftLeft'],
  timeScaleUp: ['Controls.IncreaseTimeScale', 'Equal'],
  timeScaleDown: ['Controls.DecreaseTimeScale', 'Minus'],
  timeScaleReset: ['Controls.ResetTimeScale', 'Digit0'],
} as const;
type Key = keyof typeof KEYS;
/** Pads and fingers have few buttons: at the helm these do what they never do on land. */
const HANDS = {
  disembark: 'jump',
  toggleLight: 'crouch',
  toggleSail: 'readyWeapon',
  trimRight: 'castSpell',
  trimLeft: 'quickWheel',
} as const satisfies Partial<Record<Key, Action>>;
type HandKey = keyof typeof HANDS;

/** Moments of play in each frame, from one's own time upwards. */
const HASTES: readonly number[] = [0, 1, 2, 4];
/** Metres that a boat needs ahead or astern to get anywhere. */
const HAND = 0.1;
const QUICKER = 1.6;
/** Kilograms of whoever steers, of a horse and a cart, and those that a boat must carry to take them along. */
const OWN_WEIGHT = 75;
const TEAM_WEIGHT = { horse: 420, cart: 180 } as const;
const TEAM_FITS = 900;
/** The setting at which a boat bears what her table says. */
const USUAL_THRESHOLD = 500;
/** From what one sits on to the crown of one's head. */
export const ABOVE_SEAT = 0.92;
/** What is left of her speed after she has run into something. */
const BUMPED = -0.15;
/** Metres that she may be moved while something is in her way. */
const WEDGED_REACH = 9;
/** Metres to either side by which she is pushed off in a step. */
const FENDED = [0.04, -0.04, 0.12, -0.12] as const;
/** Metres around her within which one steps ashore, and how far up or down. */
const SHORE_REACH = 3.4;
const [STEP_UP, STEP_DOWN] = [2.2, 4.6];
/** Metres from her side, and down into the water, at which one swims who climbs overboard. */
const BESIDE = 1.1;
/** Metres a second from which one hears the water run past. */
const HEARD = 0.8;
const WAKE = 'wake';

export class Helm implements BodyGuide {
  /** The player comes back to a boat that does not float yet: nobody moves until she does. */
  waits = false;
  /** The sea takes her along. */
  carry: (boat: Boat, seconds: number) => void = () => {};
  #boat: Boat | null = null;
  readonly #otherwise: BodyGuide | null;
  readonly #place: MutableVec3 = [0, 0, 0];
  /** Where she last had water all around her. */
  readonly #free: [x: number, z: number] = [0, 0];
  /** What a pad and fingers press for the helm's keys; nothing while nobody steers. */
  readonly #hands = new Map<Key, readonly KeyCode[]>();
  readonly #wish: HelmWish = {
    ahead: 0,
    side: 0,
    sails: false,
    headsail: false,
    trim: null,
    sheet: null,
    cargo: 0,
    crew: 0,
    left: 1,
  };
  readonly canvas: Canvas;
  #handling!: Handling;
  #haste = 0;
  /** Her heading when the view was last turned with her. */
  #seenYaw = 0;
  #strokes = 0;
  #wakeVolume = 0;
  /** She touched something a moment ago: it is told once. */
  #touched = false;
  readonly #undo: (() => void)[];

  constructor(
    private readonly world: WorldRuntime,
    private readonly fleet: Fleet,
  ) {
    this.canvas = new Canvas(this.#wish, fleet.wind);
    this.#otherwise = world.body.guide;
    world.body.guide = this;
    world.hooks.steers = () => this.#boat !== null;
    world.hooks.leaveHelm = () => {
      if (!this.#boat) return false;
      this.leave();
      return true;
    };
    this.#undo = [
      world.played.on((seconds) => this.#steer(seconds)),
      // Whoever is taken elsewhere holds no helm any more.
      world.departing.on(() => this.letGo()),
      world.controller.entered.on(({ mode }) => mode !== 'exterior' && this.letGo()),
      input.windowsChanged.on((open) => open && this.#setHaste(0)),
    ];
  }

  /** The boat that the player steers. */
  get boat(): Boat | null {
    return this.#boat;
  }

  get wish(): Readonly<HelmWish> {
    return this.#wish;
  }

  take(boat: Boat): void {
    if (boat === this.#boat) {
      this.leave();
      return;
    }
    // The first boat is left as she ought to be, and not adrift; a horse waits ashore.
    this.letGo();
    this.world.hooks.dismount();
    this.#boat = boat;
    this.fleet.steered = boat;
    for (const key of Object.keys(HANDS) as HandKey[]) this.#hands.set(key, input.handsOf(HANDS[key]));
    const keys = (Object.keys(KEYS) as Key[]).map((key) => this.#code(key));
    input.claimed = new Set([...keys, ...[...this.#hands.values()].flat()]);
    this.#free[0] = boat.x;
    this.#free[1] = boat.z;
    this.#readSettings();
    this.canvas.begin();
    this.#own = this.#carried(boat.hull);
    this.#room = readModSetting(MOD, 'Cargo.CargoThreshold', USUAL_THRESHOLD) / USUAL_THRESHOLD;
    this.#seenYaw = boat.motion.yaw;
    this.world.control.face(boat.motion.yaw);
    this.world.body.place(this.fleet.pointOf(boat, boat.hull.helm, this.#place));
    this.#sayKeys(boat);
    if (manned(boat.hull, boat.crew) < 0.5) hudText(t('sea.shortHanded'));
  }

  #sayKeys({ hull }: Boat): void {
    hudText(
      t(hull.sailing > 0 ? 'sea.helm.sails' : 'sea.helm.oars', {
        sail: this.#nameOf('toggleSail'),
        leave: this.#nameOf('disembark'),
        book: keyOf('activate'),
        forwards: keyOf('moveForwards'),
        backwards: keyOf('moveBackwards'),
        left: keyOf('moveLeft'),
        right: keyOf('moveRight'),
      }),
    );
  }

  #readSettings(): void {
    const value = (key: string, fallback: number) => readModSetting(MOD, `Handling.${key}`, fallback);
    // Whoever fights may want a helm that answers at once.
    const quick = readSetting('Naval', 'Handling') === 'responsive' ? QUICKER : 1;
    this.#handling = {
      oarSpeed: value('OarMoveSpeed', 5),
      oarAcceleration: value('OarMoveAcceleration', 1),
      oarTurning: value('OarTurnSpeed', 20),
      oarTurnAcceleration: value('OarTurnAcceleration', 1) * quick,
      sailSpeed: value('SailMoveSpeed', 15),
      sailAcceleration: value('SailMoveAcceleration', 1),
      sailTurning: value('SailTurnSpeed', 10) * quick,
      sailTurnAcceleration: value('SailTurnAcceleration', 1) * quick,
    };
  }

  /** Kilograms of the player, and of what they carry; and how much more than usual a boat bears. */
  #own = 0;
  #room = 1;

  #carried({ capacity }: Hull): number {
    const { player } = this.world;
    const counts = (key: string) => readModSetting(MOD, `Cargo.${key}`, true);
    // Nobody takes a horse into a rowboat.
    const takesTeam = capacity >= TEAM_FITS;
    return (
      (counts('PlayerWeight') ? OWN_WEIGHT : 0) +
      (counts('PlayerCarriedWeight') ? carriedWeight(player) : 0) +
      (takesTeam && hasHorse(player) && counts('HorseItem') ? TEAM_WEIGHT.horse : 0) +
      (takesTeam && hasWagon(player) && counts('CartItem') ? TEAM_WEIGHT.cart : 0) +
      (takesTeam && counts('CartCarriedWeight') ? itemsWeight(player.wagonItems ?? []) : 0)
    );
  }

  // --- The body, in steps of one length

  guide(seconds: number, wish: MotorWish, jump: boolean): boolean {
    const boat = this.#boat;
    if (this.waits) return true;
    if (!boat) return this.#otherwise?.guide(seconds, wish, jump) ?? false;
    const [sin, cos] = [Math.sin(wish.yaw), Math.cos(wish.yaw)];
    // What the feet want becomes what the hands do.
    this.#wish.ahead = clamp(wish.x * sin + wish.z * cos, -1, 1);
    this.#wish.side = clamp(wish.x * cos - wish.z * sin, -1, 1);
    this.#move(boat, seconds);
    this.carry(boat, seconds);
    this.fleet.float(boat, seconds);
    const { body } = this.world;
    this.fleet.pointOf(boat, boat.hull.helm, body.pos);
    body.velocity.fill(0);
    if (boat.hull.seat > 0) body.height = boat.hull.seat + ABOVE_SEAT;
    return true;
  }

  #move(boat: Boat, seconds: number): void {
    const { motion, hull } = boat;
    const { fleet } = this;
    const { yaw } = motion;
    this.#wish.cargo = (this.#own + weightOf(boat.hold)) / Math.max(0.1, this.#room);
    this.#wish.crew = boat.crew;
    this.#wish.left = speedLeft(hull, boat.condition);
    sail(motion, hull, this.#wish, fleet.wind, this.#handling, seconds);
    if (motion.speed === 0 && motion.yaw === yaw) return;
    const x = boat.x + Math.sin(motion.yaw) * motion.speed * seconds;
    const z = boat.z + Math.cos(motion.yaw) * motion.speed * seconds;
    const obstacle = fleet.obstacle(hull, x, z, motion.yaw);
    if (obstacle === null) {
      boat.x = x;
      boat.z = z;
      this.#free[0] = x;
      this.#free[1] = z;
      this.#touched = false;
      return;
    }
    // Whoever lies wedged already may try any way out, but not go on over land.
    const isNear = Math.hypot(x - this.#free[0], z - this.#free[1]) < WEDGED_REACH;
    if (isNear && this.#isWedged(boat, yaw)) {
      boat.x = x;
      boat.z = z;
      motion.speed = clamp(motion.speed, -1, 1);
      return;
    }
    if (this.#fendOff(boat, x, z)) return;
    const turned = motion.yaw !== yaw;
    motion.yaw = yaw;
    motion.turning = 0;
    // Where there is no room to turn, she goes on straight ahead.
    if (turned && this.#goStraight(boat, seconds)) return;
    if (!this.#touched && Math.abs(motion.speed) > 0.6) {
      this.#touched = true;
      audio.playOneShot(SOUND.Pounding, Math.min(0.8, Math.abs(motion.speed) * 0.12));
      this.world.control.shake(Math.min(1, Math.abs(motion.speed) * 0.15));
      if (obstacle === 'ground') hudText(t('sea.aground'));
    }
    motion.speed *= BUMPED;
  }

  /** She lies in something, or between two things that leave her no room at all. */
  #isWedged({ hull, x, z }: Boat, yaw: number): boolean {
    const [sin, cos] = [Math.sin(yaw), Math.cos(yaw)];
    const isBlocked = (ahead: number) =>
      this.fleet.obstacle(hull, x + sin * ahead, z + cos * ahead, yaw) !== null;
    return isBlocked(0) || (isBlocked(HAND) && isBlocked(-HAND));
  }

  #goStraight(boat: Boat, seconds: number): boolean {
    const { motion, hull } = boat;
    const x = boat.x + Math.sin(motion.yaw) * motion.speed * seconds;
    const z = boat.z + Math.cos(motion.yaw) * motion.speed * seconds;
    if (this.fleet.obstacle(hull, x, z, motion.yaw) !== null) return false;
    boat.x = x;
    boat.z = z;
    return true;
  }

  /** Whoever turns beside a quay pushes off from it; she slides along instead of sticking. */
  #fendOff(boat: Boat, x: number, z: number): boolean {
    const { motion, hull } = boat;
    const [sin, cos] = [Math.sin(motion.yaw), Math.cos(motion.yaw)];
    for (const aside of FENDED) {
      const [px, pz] = [x + cos * aside, z - sin * aside];
      if (this.fleet.obstacle(hull, px, pz, motion.yaw) !== null) continue;
      boat.x = px;
      boat.z = pz;
      motion.speed *= 0.97;
      return true;
    }
    return false;
  }

  offsetOrigin(dx: number, dy: number, dz: number): void {
    this.#otherwise?.offsetOrigin(dx, dy, dz);
  }

  // --- The player, once a moment

  #code(key: Key): string {
    const [setting, initial] = KEYS[key];
    return readModSetting<string>(MOD, setting, initial);
  }

  #nameOf(key: HandKey): string {
    return input.device === 'keys' ? buttonText(this.#code(key)) : keyOf(HANDS[key]);
  }

  #pressed(key: Key): boolean {
    return (
      input.pressedKey(this.#code(key)) ||
      this.#hands.get(key)?.some((code) => input.pressedKey(code)) === true
    );
  }

  #held(key: Key): boolean {
    return (
      input.heldKey(this.#code(key)) || this.#hands.get(key)?.some((code) => input.heldKey(code)) === true
    );
  }

  #steer(seconds: number): void {
    const boat = this.#boat;
    if (!boat) {
      const deck = this.#pressed('disembark') ? this.fleet.underfoot() : null;
      if (deck) this.#climbOver(deck);
      return;
    }
    const { camera } = this.world.control;
    const { motion } = boat;
    camera.yaw += motion.yaw - this.#seenYaw;
    this.#seenYaw = motion.yaw;
    // One sees her lean from where one looks: to the side her pitch is a roll.
    const off = camera.yaw - motion.yaw;
    camera.roll += motion.heel * Math.cos(off) * 0.7 + boat.pitch * Math.sin(off) * 0.7;
    const isAlone = this.#held('trimModifier');
    if (this.#pressed('toggleSail') && boat.hull.sailing > 0) {
      if (isAlone) this.canvas.toggleSquare();
      else this.canvas.toggle();
    }
    const by = Number(this.#held('trimRight')) - Number(this.#held('trimLeft'));
    this.canvas.trim(boat, by * seconds, isAlone);
    this.canvas.feelWind(boat, seconds);
    if (this.#pressed('toggleLight')) boat.lit = !boat.lit;
    if (this.#pressed('timeScaleUp')) this.hurry(1);
    if (this.#pressed('timeScaleDown')) this.hurry(-1);
    if (this.#pressed('timeScaleReset')) this.#setHaste(0);
    this.#sound(boat);
    if (this.#pressed('disembark')) this.leave();
  }

  /** Time runs a step faster, or slower. */
  hurry(by: 1 | -1): void {
    const next = clamp(HASTES.indexOf(this.#haste) + by, 0, HASTES.length - 1);
    this.#setHaste(HASTES[next]!);
    hudText(t('sea.haste', { level: 1 + next }));
  }

  /** Danger: time runs as it should. */
  calm(): void {
    if (this.#haste === 0) return;
    this.#setHaste(0);
    hudText(t('sea.haste', { level: 1 }));
  }

  #setHaste(haste: number): void {
    if (haste === this.#haste) return;
    this.#haste = haste;
    this.world.haste = haste;
  }

  #sound({ motion }: Boat): void {
    const loud = readModSetting(MOD, 'Audio.SoundVolume', 1);
    const stroke = Math.floor(motion.stroke / (Math.PI * 2));
    if (stroke !== this.#strokes) audio.playOneShot(SOUND.Swim, 0.35 * loud, 0.9 + Math.random() * 0.2);
    this.#strokes = stroke;
    const runs = Math.abs(motion.speed) > HEARD ? 0.35 * loud : 0;
    if (runs === this.#wakeVolume) return;
    this.#wakeVolume = runs;
    if (runs > 0) audio.playFar(WAKE, SOUND.WaterLoop, runs, true, 1.5);
    else audio.fadeFar(WAKE, 1.5);
  }

  // --- Leaving

  /** Steps ashore where there is a shore, or stays on deck at anchor. */
  leave(): void {
    const boat = this.#boat;
    if (!boat) return;
    const ashore = this.#ashore(boat);
    const { body } = this.world;
    this.letGo();
    if (ashore) body.place(ashore);
    else this.#standOn(boat, boat.hull.helm);
    hudText(ashore ? t('sea.ashore') : t('sea.anchored', { leave: this.#nameOf('disembark') }));
  }

  /** From the deck over the side: onto a shore within reach, or into the water. */
  #climbOver(boat: Boat): void {
    const { world, fleet } = this;
    const ashore = this.#ashore(boat);
    if (ashore) {
      world.body.place(ashore);
      hudText(t('sea.ashore'));
      return;
    }
    const sea = fleet.waters.level() ?? 0;
    for (const side of [1, -1]) {
      const [x, , z] = fleet.pointOf(boat, [side * (boat.hull.beam + BESIDE), 0, 0], this.#place);
      const y = Math.max(fleet.waters.bed(x, z), sea - BESIDE);
      if (!world.body.hasRoom([x, y + 0.05, z], 1)) continue;
      world.body.place([x, y + 0.05, z]);
      hudText(t('sea.overboard'));
      return;
    }
  }

  /** Drops the anchor where she is; the player stands among the crew. */
  anchor(): void {
    const boat = this.#boat;
    if (!boat) return;
    this.letGo();
    boat.motion.speed = 0;
    this.#standOn(boat, boat.hull.deck);
  }

  #standOn(boat: Boat, place: Vec3): void {
    const deck = this.fleet.pointOf(boat, place, this.#place);
    deck[1] += 0.05;
    // Under way she was no solid thing: whoever lets go of the helm is on board in the same moment.
    this.fleet.solidify(boat);
    this.world.body.place(deck);
  }

  /** The helm is free, wherever the player now is. */
  letGo(): void {
    if (!this.#boat) return;
    this.#boat.motion.stroke = 0;
    this.#boat = null;
    this.fleet.steered = null;
    input.claimed = new Set();
    this.#hands.clear();
    this.#setHaste(0);
    this.#wakeVolume = 0;
    audio.fadeFar(WAKE, 1);
  }

  /** The nearest place beside her where one can stand with dry knees. */
  #ashore(boat: Boat): Vec3 | null {
    const { world, fleet } = this;
    const { collider } = world.controller.scene.stage;
    const { hull } = boat;
    const sea = fleet.waters.level() ?? 0;
    const point: MutableVec3 = [0, 0, 0];
    let best: Vec3 | null = null;
    let nearest = Infinity;
    for (let away = 0.8; away <= SHORE_REACH; away += 0.65) {
      for (let turn = 0; turn < 24; turn++) {
        const angle = (turn / 24) * Math.PI * 2;
        fleet.pointOf(
          boat,
          [Math.sin(angle) * (hull.beam + away), 0, Math.cos(angle) * (hull.length / 2 + away)],
          point,
        );
        const from: Vec3 = [point[0], sea + hull.helm[1] + STEP_UP, point[2]];
        const fall = collider.raycast(from, [0, -1, 0], STEP_UP + STEP_DOWN);
        const y = from[1] - fall;
        if (
          !Number.isFinite(fall) ||
          y < sea - 0.5 ||
          !world.body.hasRoom([from[0], y + 0.05, from[2]], 1.75)
        )
          continue;
        const far = Math.hypot(
          from[0] - world.body.pos[0],
          y - world.body.pos[1],
          from[2] - world.body.pos[2],
        );
        if (far >= nearest) continue;
        nearest = far;
        best = [from[0], y + 0.05, from[2]];
      }
    }
    return best;
  }

  end(): void {
    this.letGo();
    this.world.body.guide = this.#otherwise;
    for (const undo of this.#undo) undo();
  }
}
