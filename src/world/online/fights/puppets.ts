/**
 * Foes that other players' games control. They are shown where those have them and repeat their attacks, and what the
 * player does to them is sent to their owner.
 */

import type { Fighter } from '../../../combat/battlefield';
import type { Seat } from '../../../combat/foes/enemyAI';
import { MELEE_TIMER_MIN_MS } from '../../../combat/foes/enemyAttack';
import { copyPoint } from '../../../core/maths/points';
import type { MutableVec3, Vec3 } from '../../../core/units';
import type { ActiveEffect } from '../../../rules/entity';
import { type Bucket, bucketOf, FULL_BUCKET } from '../../../rules/online/buckets';
import { pictureOf } from '../../../rules/online/frames';
import { LASTING_HARM } from '../../../rules/online/kindSpell';
import { type Body, MAX_EFFECTS, MAX_LOST_HEALTH } from '../../../rules/online/messages';
import type { FightStage } from '../../../scenes/foes/fightStage';
import type { Foe, FoeEntry } from '../../../scenes/foes/foe';
import { createFoeOf, type FoeState, MAX_FOES } from './foeState';

/** How fast a puppet moves to its received position, per second. */
const FOLLOW_RATE = 9;
/** Metres: a larger step between two updates is a teleport. */
const TELEPORT_M = 15;
/** Milliseconds in which a foe that has just appeared cannot attack. */
const ARRIVAL_MS = 2000;
/** Attacks on the player by all foes of another player together: at once, and per second. */
const stepAttacks = bucketOf(6, 2.5);
/** A windup gives the player this many seconds to react, whatever was received. */
const MIN_WINDUP_S = 0.3;
/** Game minutes and points to which effects are limited. */
const [MAX_EFFECT_MINUTES, MAX_MAGNITUDE] = [120, 100];
/** Metres per second below which a push has no effect. */
const MIN_PUSH = 0.05;

const fromCorner = ([x, y, z]: Vec3, corner: Vec3): Vec3 => [x + corner[0], y + corner[1], z + corner[2]];

/** What the player has done to a foe. */
export type FoeHarm = Omit<Body<'foeHurt'>, 'foe'>;
type FoeAct = Body<'foeActs'>[number];

interface Puppet {
  /** Id of the player whose game controls it. */
  owner: string;
  /** Shown and received position, from the corner of the room, because the scene's origin moves. */
  readonly at: MutableVec3;
  readonly to: MutableVec3;
  readonly seat: Seat & { readonly feet: MutableVec3; yaw: number };
  move: number;
  /** As last received. A difference is damage by the player that was not sent yet. */
  health: number;
  /** Spell points when they were last compared. Only the player takes any from it here. */
  magicka: number;
  /** Game minutes left of each effect when it was last checked. More than that is a new effect. */
  readonly effects: Map<ActiveEffect, number>;
  updatedAt: number;
  /** Attacks do not count before this time. */
  attacksFrom: number;
}

export class Puppets {
  readonly #all = new Map<string, Puppet>();
  readonly #coming = new Set<string>();
  /** Foes that were created here from messages, with their owners, by name. */
  readonly #brought = new Map<string, string>();
  readonly #attacks = new Map<string, Bucket>();

  constructor(
    private readonly stage: FightStage,
    /** Sends what the player has done to the owner. Returns false if it could not be sent. */
    private readonly hurt: (owner: string, name: string, harm: FoeHarm) => boolean,
    /** The player with this id. */
    private readonly fighterOf: (id: string) => Fighter | null = () => null,
    /** The most foes that are created for this player, remains included. */
    private readonly maxFoes: (owner: string) => number = () => MAX_FOES,
    /** What else this game knows of a foe that it creates. */
    private readonly entryOf: (name: string) => Partial<FoeEntry> = () => ({}),
  ) {}

  /**
   * Makes room for one more foe of this owner: the oldest remains give way. Returns false if too many live, or are still
   * loading.
   */
  #makeRoom(owner: string): boolean {
    const here = new Map(this.stage.foes.map((foe) => [foe.key, foe]));
    for (const name of this.#brought.keys())
      if (!here.has(name) && !this.#coming.has(name)) this.#brought.delete(name);
    const own = [...this.#brought].flatMap(([name, one]) => (one === owner ? [name] : []));
    if (own.length < this.maxFoes(owner)) return true;
    const remains = own.map((name) => here.get(name)).find((foe) => foe?.dead && !foe.quest);
    if (remains) this.remove(remains);
    return remains !== undefined;
  }

  has(name: string): boolean {
    return this.#all.has(name);
  }

  /** Id of the player whose game controls the foe; null if no update came since this time. */
  ownerOf(name: string, since: number): string | null {
    const puppet = this.#all.get(name);
    return puppet && puppet.updatedAt >= since ? puppet.owner : null;
  }

  /** Repeats an attack. Ignored if the sender does not control the foe, or if it attacks again too soon. */
  act(owner: string, act: FoeAct, now: number): void {
    const puppet = this.#all.get(act.foe);
    const foe = this.stage.foes.find(({ key }) => key === act.foe);
    if (!foe || foe.dead || puppet?.owner !== owner) return;
    const { attack, caster } = foe.ai;
    const { does, yaw } = act;
    if (does === 'stop') {
      attack.cancel();
      caster.cancel();
      return;
    }
    if (now < puppet.attacksFrom || !this.#mayAttack(puppet, now)) return;
    puppet.attacksFrom = now + MELEE_TIMER_MIN_MS;
    puppet.seat.yaw = yaw;
    foe.ai.yaw = yaw;
    const action = { ...act, does, seconds: Math.max(MIN_WINDUP_S, act.seconds) };
    if (does === 'cast') caster.play(action);
    else attack.play(action);
  }

  #mayAttack({ owner, seat }: Puppet, now: number): boolean {
    if (seat.target !== this.stage.player) return true;
    const { pass, bucket } = stepAttacks(this.#attacks.get(owner) ?? FULL_BUCKET, now);
    this.#attacks.set(owner, bucket);
    return pass;
  }

  *ownedBy(owner: string): Generator<Foe> {
    for (const foe of [...this.stage.foes]) if (this.#all.get(foe.key)?.owner === owner) yield foe;
  }

  /** Foes without an update since this time. */
  *withoutUpdateSince(since: number): Generator<Foe> {
    for (const foe of [...this.stage.foes])
      if ((this.#all.get(foe.key)?.updatedAt ?? Number.POSITIVE_INFINITY) < since) yield foe;
  }

  /** This game controls the foe from now on. */
  takeOver(foe: Foe): void {
    if (this.#all.delete(foe.key)) foe.ai.seat = null;
  }

  remove(foe: Foe): void {
    this.#all.delete(foe.key);
    this.stage.remove(foe);
  }

  /** Call when no other game can control these foes: this one does from now on. */
  end(which: (foe: Foe) => boolean = () => true): void {
    if (this.#all.size > 0) for (const foe of this.stage.foes) if (which(foe)) this.takeOver(foe);
  }

  /** Creates or updates a puppet. `corner` is the scene position of the room's corner. */
  place(owner: string, news: FoeState, corner: Vec3, now: number): void {
    const { name, kind, health } = news;
    const foe = this.stage.foes.find(({ key }) => key === name);
    if (foe?.entity.careerIndex !== kind) {
      // The local foe with this name is of another kind: replace it.
      if (foe) this.remove(foe);
      else this.#all.delete(name);
      if (health <= 0 || this.#coming.has(name) || !this.#makeRoom(owner)) return;
      this.#brought.set(name, owner);
      void this.#bring(owner, news, corner, now);
      return;
    }
    if (health <= 0) {
      if (!foe.dead) {
        // Its death is counted by its owner, not here.
        if (!this.has(name)) this.#bind(foe, owner, news, now);
        // It may have fallen far from where it is here, before this player came.
        foe.ai.place(fromCorner(news.at, corner));
        this.stage.setDead(foe, true);
      }
      this.#all.delete(name);
      return;
    }
    const known = this.#all.get(name);
    // The foe was dead in the player's save, but others report it alive. Without an owner the state comes from the
    // relay, and the dead stay dead.
    if (foe.dead && !known && owner !== '') this.stage.setDead(foe, false);
    if (!foe.dead) this.#move(known ?? this.#bind(foe, owner, news, now), foe, owner, news, now);
    // It died here, and its owner does not know yet.
    else if (known) this.hurt(owner, name, { lost: Math.min(MAX_LOST_HEALTH, health) });
  }

  #bind(foe: Foe, owner: string, news: FoeState, now: number): Puppet {
    const { name, at, yaw, move } = news;
    const { entity } = foe;
    // Each game has created it for its own player's level.
    if (entity.level !== news.level || entity.maxHealth !== news.most) {
      const { level, grown = 1, rank = 0, skills, maxHealth } = createFoeOf(news);
      Object.assign(entity, { level, grown, rank, skills, maxHealth, name: news.title || entity.name });
    }
    const health = Math.min(news.health, entity.maxHealth);
    entity.health = health;
    const feet = [...foe.feet] satisfies MutableVec3 as MutableVec3;
    const seat = { feet, yaw, target: null, struck: false, staggered: false, afraid: false };
    const puppet: Puppet = {
      ...{ owner, at: [...at], to: [...at], seat, move, health, magicka: entity.magicka },
      effects: new Map(entity.activeEffects.map((effect) => [effect, Number.POSITIVE_INFINITY])),
      updatedAt: now,
      attacksFrom: now + ARRIVAL_MS,
    };
    this.stage.endFight(foe.ai);
    foe.ai.seat = seat;
    this.#all.set(name, puppet);
    return puppet;
  }

  #move(puppet: Puppet, foe: Foe, owner: string, news: FoeState, now: number): void {
    const { at, yaw, move, health } = news;
    puppet.owner = owner;
    puppet.updatedAt = now;
    puppet.move = move;
    // The direction of a telegraphed blow is fixed.
    if (!foe.ai.publishedBlow) puppet.seat.yaw = yaw;
    puppet.seat.target = news.after === '' ? null : this.fighterOf(news.after);
    foe.ai.ourSide = news.ours;
    copyPoint(puppet.to, at);
    if (Math.hypot(at[0] - puppet.at[0], at[2] - puppet.at[2]) > TELEPORT_M) {
      copyPoint(puppet.at, at);
      puppet.attacksFrom = now + ARRIVAL_MS;
    }
    // Keep damage that was not sent to its owner yet.
    const lost = Math.max(0, puppet.health - foe.entity.health);
    puppet.health = Math.min(health, foe.entity.maxHealth);
    foe.entity.health = Math.max(1, puppet.health - lost);
  }

  async #bring(from: string, news: FoeState, corner: Vec3, now: number): Promise<void> {
    const { name, kind, at, yaw, owner, site, size } = news;
    const { stage } = this;
    this.#coming.add(name);
    try {
      await stage.prepare([kind]);
    } finally {
      this.#coming.delete(name);
    }
    if (stage.life.over || stage.foes.some(({ key }) => key === name)) return;
    const entry = { ...this.entryOf(name), feet: fromCorner(at, corner), yaw, key: name, owner, site };
    const foe = stage.add(createFoeOf(news), entry);
    if (foe.figure && size !== 1) foe.figure.scale = size;
    // At once: until the next update it would be taken for a foe of this game.
    this.#bind(foe, from, news, now);
  }

  /** What the player has done to a foe since it was last sent; null for nothing. */
  #harmOf({ ai, entity }: Foe, { health, magicka, seat, effects }: Puppet): FoeHarm | null {
    const lost = health > entity.health ? Math.max(1, Math.round(health - entity.health)) : 0;
    const burnt = Math.max(0, Math.round(magicka - entity.magicka));
    const { knockbackSpeed: speed, knockbackDir } = ai;
    const isPushed = speed > MIN_PUSH;
    const laid: NonNullable<FoeHarm['effects']>[number][] = [];
    for (const effect of entity.activeEffects) {
      const { kind, source, name, magnitude, minutesLeft, stat, target, by, ended } = effect;
      const harm = LASTING_HARM.find((known) => known === kind);
      const isNew = (minutesLeft ?? Number.POSITIVE_INFINITY) > (effects.get(effect) ?? -1);
      // `by` is missing for effects of the player.
      if (!harm || !isNew || ended || by !== undefined || laid.length === MAX_EFFECTS) continue;
      laid.push({
        ...{ kind: harm, source, name },
        magnitude: Math.min(MAX_MAGNITUDE, Math.max(0, magnitude)),
        minutesLeft: minutesLeft === null ? null : Math.max(0, Math.min(MAX_EFFECT_MINUTES, minutesLeft)),
        ...(stat ? { stat } : {}),
        ...(target === undefined ? {} : { target }),
      });
    }
    const { struck, staggered, afraid } = seat;
    const isNothing = lost + burnt === 0 && !struck && !staggered && !afraid && !isPushed;
    if (isNothing && laid.length === 0) return null;
    return {
      lost: Math.min(MAX_LOST_HEALTH, lost),
      ...(burnt > 0 ? { burnt: Math.min(MAX_LOST_HEALTH, burnt) } : {}),
      ...(staggered ? { staggered } : {}),
      ...(afraid ? { afraid } : {}),
      ...(isPushed ? { push: { x: knockbackDir[0] * speed, z: knockbackDir[2] * speed } } : {}),
      ...(laid.length > 0 ? { effects: laid } : {}),
    };
  }

  #sendHarm(foe: Foe, puppet: Puppet): void {
    const { ai, entity } = foe;
    const harm = this.#harmOf(foe, puppet);
    if (harm && !this.hurt(puppet.owner, foe.key, harm)) return;
    const { seat, effects } = puppet;
    seat.struck = false;
    seat.staggered = false;
    seat.afraid = false;
    ai.knockbackSpeed = 0;
    puppet.health = Math.min(puppet.health, entity.health);
    puppet.magicka = entity.magicka;
    effects.clear();
    for (const effect of entity.activeEffects)
      effects.set(effect, effect.minutesLeft ?? Number.POSITIVE_INFINITY);
  }

  /** Call once a frame. */
  follow(seconds: number, corner: Vec3): void {
    if (this.#all.size === 0) return;
    const share = 1 - Math.exp(-FOLLOW_RATE * seconds);
    for (const foe of this.stage.foes) {
      const puppet = this.#all.get(foe.key);
      if (!puppet) continue;
      const { at, to, seat } = puppet;
      for (const axis of [0, 1, 2] as const) {
        at[axis] += (to[axis] - at[axis]) * share;
        seat.feet[axis] = at[axis] + corner[axis];
      }
      this.#sendHarm(foe, puppet);
      const { attack, caster } = foe.ai;
      if (foe.figure && !foe.dead && !attack.busy && !caster.busy) foe.figure.pose = pictureOf(puppet.move);
    }
  }
}
