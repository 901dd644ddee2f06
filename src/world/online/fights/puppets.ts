/**
 * Foes that other players' games control. They are shown where those have them, and damage by the player is sent to
 * their owner.
 */

import type { Seat } from '../../../combat/foes/enemyAI';
import { MELEE_TIMER_MIN_MS } from '../../../combat/foes/enemyAttack';
import { copyPoint } from '../../../core/maths/points';
import type { MutableVec3, Vec3 } from '../../../core/units';
import { createFoe } from '../../../rules/foes/createFoe';
import { pictureOf } from '../../../rules/online/frames';
import type { FightStage } from '../../../scenes/foes/fightStage';
import type { Foe } from '../../../scenes/foes/foe';
import type { FoeState } from './foeState';

/** How fast a puppet moves to its received position, per second. */
const FOLLOW_RATE = 9;
/** Metres: a larger step between two updates is a teleport. */
const TELEPORT_M = 15;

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
  updatedAt: number;
  struckAt: number;
}

export class Puppets {
  readonly #all = new Map<string, Puppet>();
  readonly #coming = new Set<string>();
  /** Foes that were created here from messages, with their owners, by name. */
  readonly #brought = new Map<string, string>();

  constructor(
    private readonly stage: FightStage,
    /** Sends damage to the owner. Returns false if it could not be sent. */
    private readonly hurt: (owner: string, name: string, lost: number) => boolean,
    /** The most foes that are created for one player. */
    private readonly maxFoes = Number.POSITIVE_INFINITY,
  ) {}

  /** Living foes of this owner, and those still loading. */
  #countOf(owner: string): number {
    const living = new Set(this.stage.foes.flatMap(({ key, dead }) => (dead ? [] : key)));
    for (const name of this.#brought.keys())
      if (!living.has(name) && !this.#coming.has(name)) this.#brought.delete(name);
    return [...this.#brought.values()].filter((one) => one === owner).length;
  }

  has(name: string): boolean {
    return this.#all.has(name);
  }

  /** Id of the player whose game controls the foe; null if no update came since this time. */
  ownerOf(name: string, since: number): string | null {
    const puppet = this.#all.get(name);
    return puppet && puppet.updatedAt >= since ? puppet.owner : null;
  }

  /** Returns false if the sender does not own the foe, or if it strikes again too soon. */
  mayStrike({ key }: Foe, owner: string, now: number): boolean {
    const puppet = this.#all.get(key);
    if (puppet?.owner !== owner || now - puppet.struckAt < MELEE_TIMER_MIN_MS) return false;
    puppet.struckAt = now;
    return true;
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

  /** Call when no other player is here: this game controls all foes. */
  end(): void {
    for (const foe of this.stage.foes) this.takeOver(foe);
  }

  /** Creates or updates a puppet. `corner` is the scene position of the room's corner. */
  place(owner: string, news: FoeState, corner: Vec3, now: number): void {
    const { name, kind, health } = news;
    const foe = this.stage.foes.find(({ key }) => key === name);
    if (foe?.entity.careerIndex !== kind) {
      // The local foe with this name is of another kind: replace it.
      if (foe) this.remove(foe);
      else this.#all.delete(name);
      if (health <= 0 || this.#coming.has(name) || this.#countOf(owner) >= this.maxFoes) return;
      this.#brought.set(name, owner);
      void this.#bring(news, corner);
      return;
    }
    if (health <= 0) {
      if (!foe.dead) this.stage.setDead(foe, true);
      this.#all.delete(name);
      return;
    }
    const known = this.#all.get(name);
    // The foe was dead in the player's save, but others report it alive. Without an owner the state comes from the
    // relay, and the dead stay dead.
    if (foe.dead && !known && owner !== '') this.stage.setDead(foe, false);
    if (!foe.dead) this.#move(known ?? this.#bind(foe, owner, news), foe, owner, news, now);
    // It died here, and its owner does not know yet.
    else if (known) this.hurt(owner, name, health);
  }

  #bind(foe: Foe, owner: string, { name, at, yaw, move, health }: FoeState): Puppet {
    const seat = { feet: [...foe.feet] satisfies MutableVec3 as MutableVec3, yaw };
    const puppet: Puppet = { owner, at: [...at], to: [...at], seat, move, health, updatedAt: 0, struckAt: 0 };
    foe.ai.seat = seat;
    this.stage.endFight(foe.ai);
    this.#all.set(name, puppet);
    return puppet;
  }

  #move(puppet: Puppet, foe: Foe, owner: string, { at, yaw, move, health }: FoeState, now: number): void {
    puppet.owner = owner;
    puppet.updatedAt = now;
    puppet.move = move;
    puppet.seat.yaw = yaw;
    copyPoint(puppet.to, at);
    if (Math.hypot(at[0] - puppet.at[0], at[2] - puppet.at[2]) > TELEPORT_M) copyPoint(puppet.at, at);
    // Keep damage that was not sent to its owner yet.
    const lost = Math.max(0, puppet.health - foe.entity.health);
    puppet.health = Math.min(health, foe.entity.maxHealth);
    foe.entity.health = Math.max(1, puppet.health - lost);
  }

  async #bring(
    { name, kind, level, most, at, yaw, owner, site, title, size }: FoeState,
    corner: Vec3,
  ): Promise<void> {
    const { stage } = this;
    this.#coming.add(name);
    try {
      await stage.prepare([kind]);
    } finally {
      this.#coming.delete(name);
    }
    if (stage.life.over || stage.foes.some(({ key }) => key === name)) return;
    const entity = createFoe(kind, level);
    if (most > 0) entity.maxHealth = entity.health = most;
    if (title !== '') entity.name = title;
    const feet: MutableVec3 = [at[0] + corner[0], at[1] + corner[1], at[2] + corner[2]];
    const { figure } = stage.add(entity, { feet, yaw, key: name, owner, site });
    if (figure && size !== 1) figure.scale = size;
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
      const { health } = foe.entity;
      const lost = Math.max(1, Math.round(puppet.health - health));
      if (health < puppet.health && this.hurt(puppet.owner, foe.key, lost)) puppet.health = health;
      if (foe.figure && !foe.dead) foe.figure.pose = pictureOf(puppet.move);
    }
  }
}
