/**
 * Foes that do not fight: those that surrendered wait to be killed or spared, and those that were told to
 * wait can be spoken to until somebody attacks them.
 */

import type { Fighter } from '../../combat/battlefield';
import { swingSoundFor } from '../../combat/weapon/weaponSounds';
import { copyPoint } from '../../core/maths/points';
import type { Entity } from '../../rules/entity';
import { t } from '../../text/textManager';
import { type Thing, USE_REACH } from '../things';
import type { FightGround } from './fightGround';
import type { Foe } from './foe';

/**
 * A leaving foe is removed out of the player's sight, at this distance in metres or after this many seconds. After
 * `most` seconds it is removed in any case.
 */
const REMOVED = { distance: 30, seconds: 25, most: 40 } as const;

export type Judgement = 'kill' | 'spare';

export interface MercyHost {
  foeName(foe: Entity): string;
  /** A foe has surrendered to the player. */
  foeYielded(foe: Foe): void;
  /** The player uses a foe that has surrendered: ask whether to kill or spare it. */
  askJudgement(foe: Foe): void;
  foeJudged(foe: Foe, judgement: Judgement): void;
  /** The player talks to a foe that was told to wait. */
  speakTo(foe: Foe): void;
}

export class Mercy {
  /** Foes that hold still, with the `Thing` for their interaction. */
  readonly #still = new Map<Foe, Thing>();
  /** Spared and dismissed foes, and seconds since then. */
  readonly #leaving = new Map<Foe, number>();

  constructor(
    private readonly fights: FightGround,
    private readonly host: MercyHost,
  ) {}

  /** A foe that had surrendered was killed here: no other one surrenders. */
  denied = false;

  holds(foe: Foe): boolean {
    return this.#still.has(foe);
  }

  /**
   * Makes a foe surrender. False for the dead, and for foes of a quest: it would wait for ever for the death of one that
   * was spared. `told` is false when loading, so that the host is not notified again.
   */
  yield(foe: Foe, told = true): boolean {
    if (foe.dead || foe.owner === 'quest') return false;
    if (foe.yielded) return true;
    foe.stance = 'yielded';
    this.#stand(foe, 'combat.yielded', () => this.host.askJudgement(foe));
    if (told) this.host.foeYielded(foe);
    return true;
  }

  /** Makes a foe wait. */
  hold(foe: Foe): void {
    if (foe.dead || foe.stance !== 'free') return;
    foe.stance = 'waits';
    this.#stand(foe, 'combat.waits', () => this.host.speakTo(foe));
  }

  /** Ends the waiting. */
  release(foe: Foe): void {
    if (foe.stance !== 'waits') return;
    this.forget(foe);
    foe.stance = 'free';
  }

  /** A waiting foe goes away instead of fighting on. */
  dismiss(foe: Foe): void {
    if (foe.stance === 'waits') this.#sendAway(foe);
  }

  #sendAway(foe: Foe): void {
    this.forget(foe);
    foe.stance = 'leaves';
    this.#leaving.set(foe, 0);
    foe.ai.isSpared = true;
    foe.ai.leave(this.fights.player);
  }

  /** Attacking a waiting foe ends its waiting. */
  rouse(fighter: Fighter): void {
    for (const foe of this.#still.keys()) if (foe.ai === fighter) this.release(foe);
  }

  #stand(foe: Foe, label: string, use: () => void): void {
    this.forget(foe);
    // The next blow of a companion would begin the fight again.
    this.fights.endFight(foe.ai);
    foe.ai.isSpared = true;
    const thing: Thing = {
      kind: 'creature',
      position: [...foe.feet],
      radius: foe.radius + 0.2,
      height: foe.height,
      solid: null,
      reach: USE_REACH,
      name: () => t(label, { name: this.host.foeName(foe.entity) }),
      use,
    };
    this.fights.stage.things.add(thing);
    this.#still.set(foe, thing);
  }

  /** Kills or spares a foe; false if it has not surrendered or is dead. */
  judge(foe: Foe, judgement: Judgement): boolean {
    if (foe.dead || foe.stance !== 'yielded') return false;
    if (judgement === 'kill') {
      this.denied = true;
      this.fights.playAt(swingSoundFor(null), foe.feet);
      this.fights.kill(foe, this.fights.player);
    } else this.#sendAway(foe);
    this.host.foeJudged(foe, judgement);
    return true;
  }

  /** Removes a foe that is dead or gone. */
  forget(foe: Foe): void {
    foe.ai.isSpared = false;
    const thing = this.#still.get(foe);
    if (thing) this.fights.stage.things.remove(thing);
    this.#still.delete(foe);
    this.#leaving.delete(foe);
  }

  update(seconds: number): void {
    const { feet } = this.fights.player;
    // Others can push waiting foes.
    for (const [foe, { position }] of this.#still) copyPoint(position, foe.feet);
    for (const [foe, since] of this.#leaving) {
      this.#leaving.set(foe, since + seconds);
      const away = Math.hypot(foe.feet[0] - feet[0], foe.feet[2] - feet[2]);
      const isGone = away > REMOVED.distance || since > REMOVED.seconds;
      if ((isGone && this.fights.isUnseen(foe)) || since > REMOVED.most) this.fights.remove(foe);
    }
  }
}
