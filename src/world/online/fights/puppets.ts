/** Foes whose minds are with other players: they stand where those have them, and what one does to them is told. */

import type { Seat } from '../../../combat/foes/enemyAI';
import { MELEE_TIMER_MIN_MS } from '../../../combat/foes/enemyAttack';
import { copyPoint } from '../../../core/maths/points';
import type { MutableVec3, Vec3 } from '../../../core/units';
import { createFoe } from '../../../rules/foes/createFoe';
import { pictureOf } from '../../../rules/online/frames';
import type { FightStage } from '../../../scenes/foes/fightStage';
import type { Foe } from '../../../scenes/foes/foe';
import type { FoeNews } from './foeNews';

/** How fast a picture follows what was heard, a second. */
const FOLLOWS = 9;
/** Farther than this nobody goes between two tellings. */
const LEAP = 15;

interface Puppet {
  /** Whose mind it is. */
  owner: string;
  /** Where it is shown and where it was told to be, from the corner of the room: the scene's own origin moves. */
  readonly at: MutableVec3;
  readonly to: MutableVec3;
  readonly seat: Seat & { readonly feet: MutableVec3; yaw: number };
  move: number;
  /** As it was last told; a loss since then is the player's doing. */
  health: number;
  heardAt: number;
  struckAt: number;
}

export class Puppets {
  readonly #all = new Map<string, Puppet>();
  readonly #coming = new Set<string>();
  /** Whose foes were put up here because of what their games told, by name. */
  readonly #brought = new Map<string, string>();

  constructor(
    private readonly stage: FightStage,
    /** The player has hurt one; false when that could not be told just now. */
    private readonly hurt: (owner: string, name: string, lost: number) => boolean,
    /** Foes that are put up for one player at a time. */
    private readonly most = Number.POSITIVE_INFINITY,
  ) {}

  /** Those that are here or still loading. */
  #countOf(owner: string): number {
    const living = new Set(this.stage.foes.flatMap(({ key, dead }) => (dead ? [] : key)));
    for (const name of this.#brought.keys())
      if (!living.has(name) && !this.#coming.has(name)) this.#brought.delete(name);
    return [...this.#brought.values()].filter((one) => one === owner).length;
  }

  has(name: string): boolean {
    return this.#all.has(name);
  }

  /** False if the sender does not own the foe, or if it strikes again too soon. */
  mayStrike({ key }: Foe, owner: string, now: number): boolean {
    const puppet = this.#all.get(key);
    if (puppet?.owner !== owner || now - puppet.struckAt < MELEE_TIMER_MIN_MS) return false;
    puppet.struckAt = now;
    return true;
  }

  *ownedBy(owner: string): Generator<Foe> {
    for (const foe of [...this.stage.foes]) if (this.#all.get(foe.key)?.owner === owner) yield foe;
  }

  /** Foes of whom nobody has told for so long. */
  *forgotten(since: number): Generator<Foe> {
    for (const foe of [...this.stage.foes])
      if ((this.#all.get(foe.key)?.heardAt ?? Number.POSITIVE_INFINITY) < since) yield foe;
  }

  /** Its mind is here from now on. */
  wake(foe: Foe): void {
    if (this.#all.delete(foe.key)) foe.ai.seat = null;
  }

  remove(foe: Foe): void {
    this.#all.delete(foe.key);
    this.stage.remove(foe);
  }

  /** Every one wakes: nobody else is here any more. */
  end(): void {
    for (const foe of this.stage.foes) this.wake(foe);
  }

  /** `corner` is the scene position from which the room counts. */
  place(owner: string, news: FoeNews, corner: Vec3, now: number): void {
    const { name, kind, health } = news;
    const foe = this.stage.foes.find(({ key }) => key === name);
    if (foe?.entity.careerIndex !== kind) {
      // It is of another kind than the one that would live here for this player alone.
      if (foe) this.remove(foe);
      else this.#all.delete(name);
      if (health <= 0 || this.#coming.has(name) || this.#countOf(owner) >= this.most) return;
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
    // It was dead when the player came, and others know better; nobody rises for whoever finds no others here.
    if (foe.dead && !known && owner !== '') this.stage.setDead(foe, false);
    if (!foe.dead) this.#move(known ?? this.#bind(foe, owner, news), foe, owner, news, now);
    // It has fallen here, and whoever has its mind has not heard of that.
    else if (known) this.hurt(owner, name, health);
  }

  #bind(foe: Foe, owner: string, { name, at, yaw, move, health }: FoeNews): Puppet {
    const seat = { feet: [...foe.feet] satisfies MutableVec3 as MutableVec3, yaw };
    const puppet: Puppet = { owner, at: [...at], to: [...at], seat, move, health, heardAt: 0, struckAt: 0 };
    foe.ai.seat = seat;
    this.stage.endFight(foe.ai);
    this.#all.set(name, puppet);
    return puppet;
  }

  #move(puppet: Puppet, foe: Foe, owner: string, { at, yaw, move, health }: FoeNews, now: number): void {
    puppet.owner = owner;
    puppet.heardAt = now;
    puppet.move = move;
    puppet.seat.yaw = yaw;
    copyPoint(puppet.to, at);
    if (Math.hypot(at[0] - puppet.at[0], at[2] - puppet.at[2]) > LEAP) copyPoint(puppet.at, at);
    // A blow of ours that its owner has not heard of yet still counts.
    const lost = Math.max(0, puppet.health - foe.entity.health);
    puppet.health = Math.min(health, foe.entity.maxHealth);
    foe.entity.health = Math.max(1, puppet.health - lost);
  }

  async #bring(
    { name, kind, level, most, at, yaw, owner, site, title, size }: FoeNews,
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

  /** Once a frame. */
  follow(seconds: number, corner: Vec3): void {
    if (this.#all.size === 0) return;
    const share = 1 - Math.exp(-FOLLOWS * seconds);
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
