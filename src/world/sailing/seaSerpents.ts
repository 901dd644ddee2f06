/** Sea serpents: they surface beside a ship, lash at hull and helmsman, spit, dive and surface again. */

import * as v from 'valibot';
import { MINUTES_PER_DAY } from '../../core/clock';
import { FOE } from '../../core/codes/foes';
import { SOUND } from '../../core/codes/sounds';
import { savedForm, section } from '../../core/saveSection';
import { moment } from '../../core/schema';
import type { MutableVec3, Vec3 } from '../../core/units';
import { applyHit } from '../../life/sea/condition';
import {
  type SeaCreatureCue,
  type SeaCreatureMove,
  seaCreatureCue,
  seaCreatureHunts,
} from '../../life/sea/seaCreature';
import { hurt, isDead } from '../../rules/character/vitals';
import { createFoe } from '../../rules/foes/createFoe';
import { foeRow } from '../../rules/foes/foeTable';
import { addItemToList } from '../../rules/items/stacks';
import { spellOf } from '../../rules/magic/spells';
import { EFFECT } from '../../scenes/foes/bursts';
import type { FightStage } from '../../scenes/foes/fightStage';
import type { Foe } from '../../scenes/foes/foe';
import { t } from '../../text/textManager';
import type { CompassMark } from '../../ui/hud/compass';
import { hudText } from '../../ui/notify';
import type { Fights } from '../fights/fights';
import type { WorldRuntime } from '../worldRuntime';
import type { Boat } from './boat';
import { hullName } from './boatNames';
import type { Fleet } from './fleet';
import { doShipsFight } from './seaMod';
import type { Gunfire } from './ships/gunfire';

const SHOWN: Readonly<Record<SeaCreatureCue['effect'], readonly [effect: number, metres: number]>> = {
  breach: [EFFECT.splash, 5],
  lash: [EFFECT.splash, 4],
  /** Effects of the elements follow each other; this is the third. */
  venom: [EFFECT.burst + 2, 2.5],
  roar: [EFFECT.smoke, 2.5],
};
const HEARD: Readonly<Record<NonNullable<SeaCreatureCue['sound']>, number>> = {
  breach: SOUND.SplashLarge,
  lash: SOUND.Pounding,
  splash: SOUND.SplashSmall,
};
const HEARD_WITHIN = 200;

/** Metres of its body below the surface while it fights, and its speed of rising in m/s. */
const [WATERLINE, RISE_SPEED] = [2.2, 5];
/** Scale of its size, so that it looks over a ship's rail. */
const STATURE = 2;
/** Metres from the player at which it gives up. */
const GIVE_UP_DISTANCE = 150;
/** Seconds between checks for an attack, and from the warning to the attack. */
const [CHECK_INTERVAL_S, WARNING_S] = [12, 5];
/** Metres: least depth of water, distance from the boat at which it rises, and depth at which it starts. */
const [MIN_DEPTH, BESIDE, START_DEPTH] = [22, 13, 10];
/**
 * Least level of the player to meet one, and the levels added to the player's when its health is scaled down
 * to them.
 */
const [MIN_LEVEL, LEVEL_MARGIN] = [5, 5];
/** Seconds between spits at a player out of reach, and between lashes at the hull. */
const [SPIT_INTERVAL_S, LASH_INTERVAL_S] = [9, 4.5];
/** Metres that it keeps from the hull, and its reach to the hull. */
const [MIN_HULL_DISTANCE, HULL_REACH] = [1.2, 4];
const VENOM = 29;
/** Fractions of its health at which it dives, the seconds of a dive, and its speed of sinking in m/s. */
const DIVES_AT = [0.66, 0.33] as const;
const [DIVE_S, SINK_SPEED] = [3.5, 4];
/** Prefix of its key in saves, by which it is found again. */
const KEY = 'seaSerpent';
/** A cannon ball within `near` metres hits, and takes `least` health plus up to `more`. */
const BALL = { near: 1.8, least: 14, more: 12 } as const;

const NO_MARKS: readonly CompassMark[] = [];

const SAVED = savedForm('seaSerpents', { met: v.optional(moment('worldDays'), -1) });

export class SeaSerpents {
  #foe: Foe | null = null;
  #sinceLook = 0;
  /** Seconds until it rises; null without a warning. */
  #untilRise: number | null = null;
  /** World day of the last attack: there is at most one a day. */
  #met = -1;
  #untilSpit = SPIT_INTERVAL_S;
  #untilLash = LASH_INTERVAL_S;
  #dived = 0;
  #under = 0;
  #struck = false;
  /** The scene that was already searched for a serpent restored from a save. */
  #searched: FightStage | null = null;
  readonly #undo: (() => void)[];

  constructor(
    private readonly world: WorldRuntime,
    private readonly fights: Fights,
    private readonly fleet: Fleet,
    guns: Gunfire,
    /** Returns game time to its normal speed. */
    private readonly calm: () => void,
  ) {
    // It shows where the serpent will surface, too.
    world.hud.compassMarks.answer('serpent', () => this.#marks());
    guns.meetsBeast = (at) => this.#hitByShot(at);
    this.#undo = [
      world.played.on((seconds) => this.#update(seconds)),
      world.events.foeDied.on((foe) => {
        if (foe === this.#foe) this.#onSlain(foe);
      }),
    ];
  }

  readonly section = section(SAVED, {
    write: () => ({ met: this.#met }),
    load: ({ met }) => {
      this.#met = met;
      this.#foe = null;
      this.#untilRise = null;
      this.#searched = null;
    },
  });

  #marks(): readonly CompassMark[] {
    if (!this.#foe || this.#foe.dead) return NO_MARKS;
    const [x, , z] = this.#foe.feet;
    return [{ xz: [x, z], mark: 'sd', a: this.#under > 0 ? 0.6 : 1 }];
  }

  #update(seconds: number): void {
    const { stage } = this.fights;
    const boat = this.fleet.playersBoat();
    if (stage && stage !== this.#searched) this.#findRestored(stage);
    if (this.#foe && stage && this.#removeIfLost(this.#foe, stage)) this.#foe = null;
    if (!stage || !boat || this.world.controller.mode !== 'exterior') {
      this.#untilRise = null;
      return;
    }
    if (this.#foe) {
      if (!this.#foe.dead) this.#hunt(this.#foe, boat, stage, seconds);
    } else if (this.#untilRise !== null) {
      this.#untilRise -= seconds;
      if (this.#untilRise <= 0) void this.rise(boat);
    } else this.#look(boat, seconds);
  }

  /** Finds a serpent that was restored from a save, and continues its fight. */
  #findRestored(stage: FightStage): void {
    this.#searched = stage;
    void this.fights.peopled.then(() => {
      const foe = stage.foes.find(({ key, dead }) => key.startsWith(KEY) && !dead);
      if (!foe || stage.life.over || this.#foe) return;
      stage.mercy.release(foe);
      this.#begin(foe, stage);
      const { health, maxHealth } = foe.entity;
      this.#dived = DIVES_AT.filter((share) => health < maxHealth * share).length;
    });
  }

  #begin(foe: Foe, stage: FightStage): void {
    this.#foe = foe;
    foe.ai.struckBy(stage.player, 0, stage);
    [this.#dived, this.#under, this.#untilSpit, this.#struck] = [0, 0, SPIT_INTERVAL_S, false];
  }

  /** Removes the serpent if the player has outrun it. Returns true if it is gone. */
  #removeIfLost(foe: Foe, stage: FightStage): boolean {
    if (!stage.foes.includes(foe)) return true;
    const { feet } = stage.player;
    if (Math.hypot(foe.feet[0] - feet[0], foe.feet[2] - feet[2]) < GIVE_UP_DISTANCE) return false;
    stage.remove(foe);
    return true;
  }

  /** The player's boat has sunk: the serpent leaves the swimmers alone. */
  leave(): void {
    this.#untilRise = null;
    if (!this.#foe || this.#foe.dead) return;
    this.fights.stage?.remove(this.#foe);
    this.#foe = null;
    hudText(t('sea.serpent.leaves'));
  }

  /** Checks whether a serpent attacks. Only ships with a crew are attacked, not rowing boats. */
  #look(boat: Boat, seconds: number): void {
    const { world } = this;
    this.#sinceLook += seconds;
    if (this.#sinceLook < CHECK_INTERVAL_S) return;
    this.#sinceLook = 0;
    const { player, combat } = world;
    const isQuarry =
      boat.hull.crew > 0 && player.level >= MIN_LEVEL && !combat.isPlayerDown() && !combat.inBattle();
    if (!isQuarry || !doShipsFight() || this.fleet.depthUnder(boat) < MIN_DEPTH) return;
    const today = Math.floor(world.clock.worldMinutes / MINUTES_PER_DAY);
    if (today === this.#met || !seaCreatureHunts(world.streamer.current, today)) return;
    this.#met = today;
    this.#untilRise = WARNING_S;
    this.calm();
    hudText(t('sea.serpent.stirs', { boat: hullName(boat.hull) }));
    this.#show('coil', this.#beside(boat, 1));
  }

  /** A scene point beside a boat; `side` is 1 or -1. */
  #beside(boat: Boat, side: number): MutableVec3 {
    return this.fleet.pointOf(boat, [side * (boat.hull.beam + BESIDE), 0, boat.hull.length * 0.2], [0, 0, 0]);
  }

  async rise(boat: Boat): Promise<void> {
    const { stage } = this.fights;
    this.#untilRise = null;
    if (!stage) return;
    await stage.prepare([FOE.SeaSerpent]);
    if (stage.life.over || this.#foe) return;
    const { player } = this.world;
    const entity = createFoe(FOE.SeaSerpent, player.level, stage.random);
    entity.stature = STATURE;
    const match = Math.min(1, (player.level + LEVEL_MARGIN) / foeRow(FOE.SeaSerpent).level);
    entity.maxHealth = Math.max(1, Math.round(entity.maxHealth * match));
    entity.health = entity.maxHealth;
    const [x, , z] = this.#beside(boat, 1);
    const feet: Vec3 = [x, -START_DEPTH, z];
    const key = `${KEY}${this.#met}`;
    this.#begin(stage.add(entity, { feet, yaw: boat.motion.yaw, owner: 'wanderer', key }), stage);
    this.#show('breach', feet);
    hudText(t('sea.serpent.rises'));
  }

  #hunt(foe: Foe, boat: Boat, stage: FightStage, seconds: number): void {
    if (this.#under > 0) {
      this.#dive(foe, boat, stage, seconds);
      return;
    }
    const { ai, entity } = foe;
    this.calm();
    foe.feet[1] = Math.min(-WATERLINE, foe.feet[1] + RISE_SPEED * seconds);
    const isAlongside = this.#keepOff(foe, boat);
    const fell = ai.attack.phase === 'after';
    if (fell && !this.#struck) {
      this.#show('lash', stage.player.feet);
      boat.crew -= applyHit(boat.condition, boat.crew, 'round', stage.random);
    }
    this.#struck = fell;
    const isWeaker = entity.health < entity.maxHealth * (DIVES_AT[this.#dived] ?? 0);
    if (isWeaker) {
      this.#dived++;
      this.#under = DIVE_S;
      foe.stance = 'waits';
      this.#show('roar', foe.feet);
      stage.cry(ai, 1);
      return;
    }
    this.#untilSpit -= seconds;
    this.#untilLash -= seconds;
    if (ai.attack.busy || ai.attack.reaches(stage.player)) return;
    if (this.#untilSpit <= 0) this.#spit(foe, stage);
    else if (isAlongside && this.#untilLash <= 0) {
      this.#untilLash = LASH_INTERVAL_S;
      ai.attack.begin(stage.player, stage);
    }
  }

  /**
   * A moving boat has no collision mesh, so this keeps the serpent out of her hull. Returns true if it can
   * reach her.
   */
  #keepOff({ feet }: Foe, boat: Boat): boolean {
    const { beam, length } = boat.hull;
    const [x, y, z] = this.fleet.pointOn(boat, feet);
    const [off, end] = [Math.abs(x) - beam, Math.abs(z) - length / 2];
    if (off < MIN_HULL_DISTANCE && end < MIN_HULL_DISTANCE) {
      const [px, , pz] = this.fleet.pointOf(
        boat,
        [Math.sign(x || 1) * (beam + MIN_HULL_DISTANCE), y, z],
        [0, 0, 0],
      );
      feet[0] = px;
      feet[2] = pz;
    }
    return Math.max(off, end) < HULL_REACH;
  }

  #spit(foe: Foe, stage: FightStage): void {
    this.#untilSpit = SPIT_INTERVAL_S;
    const spell = spellOf(VENOM);
    const [x, y, z] = foe.feet;
    const from: Vec3 = [x, y + foe.height * 0.85, z];
    const { feet, height } = stage.player;
    const way: Vec3 = [feet[0] - from[0], feet[1] + height * 0.6 - from[1], feet[2] - from[2]];
    const away = Math.hypot(...way);
    if (!spell || away === 0) return;
    this.#show('spit', foe.feet);
    stage.releaseSpell(foe.ai, stage.player, spell, from, [way[0] / away, way[1] / away, way[2] / away]);
  }

  /** Sinks, passes under the keel and surfaces on the other side. */
  #dive(foe: Foe, boat: Boat, stage: FightStage, seconds: number): void {
    const was = this.#under;
    this.#under -= seconds;
    foe.feet[1] -= SINK_SPEED * seconds;
    if (was > DIVE_S / 2 && this.#under <= DIVE_S / 2) this.#show('coil', foe.feet);
    if (this.#under > 0) return;
    const [x, , z] = this.#beside(boat, -Math.sign(this.fleet.pointOn(boat, foe.feet)[0] || 1));
    [foe.feet[0], foe.feet[1], foe.feet[2]] = [x, -START_DEPTH, z];
    foe.stance = 'free';
    foe.ai.struckBy(stage.player, 0, stage);
    this.#show('breach', foe.feet);
  }

  /** Shows an effect on the surface above or below the serpent, with its sound. */
  #show(move: SeaCreatureMove, [x, , z]: Vec3): void {
    const { effect, scale, sound, volume, at } = seaCreatureCue(move, { x, z });
    const [record, metres] = SHOWN[effect];
    const spot: Vec3 = [at[0], (metres * scale) / 2, at[1]];
    this.fleet.bursts.show(record, spot, metres * scale);
    if (sound) this.world.playAt(HEARD[sound], spot, volume, HEARD_WITHIN);
  }

  /** Whether a cannon ball at this point hits the serpent. Applies the damage. */
  #hitByShot([x, y, z]: Vec3): boolean {
    const { stage } = this.fights;
    const foe = this.#foe;
    if (!foe || foe.dead || !stage || this.#under > 0) return false;
    const [fx, fy, fz] = foe.feet;
    if (Math.hypot(x - fx, z - fz) > BALL.near || y > fy + foe.height) return false;
    const lost = BALL.least + stage.random() * BALL.more;
    hurt(foe.entity, lost);
    foe.flash();
    if (isDead(foe.entity)) stage.kill(foe, stage.player);
    else foe.ai.struckBy(stage.player, lost, stage);
    return true;
  }

  /** Its loot would lie on the sea bed, so it goes into the boat's chest. */
  #onSlain(foe: Foe): void {
    const boat = this.fleet.playersBoat();
    this.#foe = null;
    this.#show('breach', foe.feet);
    if (!boat || !foe.pile) return;
    for (const item of foe.pile.items.splice(0)) addItemToList(boat.chest, item);
    hudText(t('sea.serpent.slain'));
  }

  end(): void {
    for (const undo of this.#undo) undo();
  }
}
