/**
 * Foes that hold still before the player. Who has given up waits for a word, and goes or dies by it; who was told to
 * wait stands at ease and can be spoken to, until somebody strikes them.
 */

import type { Fighter } from '../../combat/battlefield';
import { swingSoundFor } from '../../combat/weapon/weaponSounds';
import { copyPoint } from '../../core/maths/points';
import { t } from '../../text/textManager';
import { type Thing, USE_REACH } from '../things';
import type { FightGround } from './fightGround';
import type { Foe } from './foe';

/** Metres at which whoever was let go is out of the story, and seconds after which nobody looks for them. */
const GONE = 30;
const FORGOTTEN = 25;

export type Judgement = 'kill' | 'spare';

export interface MercyHost {
  /** Somebody has thrown down their arms before the player. */
  foeYielded(foe: Foe): void;
  /** The player has laid a hand on them: what shall it be? */
  askJudgement(foe: Foe): void;
  foeJudged(foe: Foe, judgement: Judgement): void;
  /** The player speaks to somebody who was told to wait. */
  speakTo(foe: Foe): void;
}

export class Mercy {
  /** Who holds still, and what of them can be looked at. */
  readonly #still = new Map<Foe, Thing>();
  /** Who was let go, and for how long. */
  readonly #leaving = new Map<Foe, number>();

  constructor(
    private readonly fights: FightGround,
    private readonly host: MercyHost,
  ) {}

  /** Somebody who had given up was killed here: nobody else hopes for mercy. */
  denied = false;

  holds(foe: Foe): boolean {
    return this.#still.has(foe);
  }

  /** `told` is false for one who had given up before a save was made. */
  yield(foe: Foe, told = true): void {
    if (foe.dead || foe.yielded) return;
    foe.stance = 'yielded';
    this.#stand(foe, 'combat.yielded', () => this.host.askJudgement(foe));
    if (told) this.host.foeYielded(foe);
  }

  /** It is told to wait. */
  hold(foe: Foe): void {
    if (foe.dead || foe.stance !== 'free') return;
    foe.stance = 'waits';
    this.#stand(foe, 'combat.waits', () => this.host.speakTo(foe));
  }

  /** It need not wait any longer. */
  release(foe: Foe): void {
    if (foe.stance !== 'waits') return;
    this.forget(foe);
    foe.stance = 'free';
  }

  /** Nobody waits while they are struck. */
  rouse(fighter: Fighter): void {
    for (const foe of this.#still.keys()) if (foe.ai === fighter) this.release(foe);
  }

  #stand(foe: Foe, label: string, use: () => void): void {
    this.forget(foe);
    const thing: Thing = {
      kind: 'creature',
      position: [...foe.feet],
      radius: foe.radius + 0.2,
      height: foe.height,
      solid: null,
      reach: USE_REACH,
      name: () => t(label, { name: foe.entity.name }),
      use,
    };
    this.fights.stage.things.add(thing);
    this.#still.set(foe, thing);
  }

  /** False when there is nobody to judge: they have not given up, or are dead. */
  judge(foe: Foe, judgement: Judgement): boolean {
    if (foe.dead || foe.stance !== 'yielded') return false;
    if (judgement === 'kill') {
      this.denied = true;
      this.fights.playAt(swingSoundFor(null), foe.feet);
      this.fights.kill(foe, this.fights.player);
    } else {
      this.forget(foe);
      foe.stance = 'leaves';
      this.#leaving.set(foe, 0);
      foe.ai.leave(this.fights.player);
    }
    this.host.foeJudged(foe, judgement);
    return true;
  }

  /** It is dead, or gone. */
  forget(foe: Foe): void {
    const thing = this.#still.get(foe);
    if (thing) this.fights.stage.things.remove(thing);
    this.#still.delete(foe);
    this.#leaving.delete(foe);
  }

  update(seconds: number): void {
    const { feet } = this.fights.player;
    // A push moves even those who stand still.
    for (const [foe, { position }] of this.#still) copyPoint(position, foe.feet);
    for (const [foe, since] of this.#leaving) {
      this.#leaving.set(foe, since + seconds);
      const away = Math.hypot(foe.feet[0] - feet[0], foe.feet[2] - feet[2]);
      if (away > GONE || since > FORGOTTEN) this.fights.remove(foe);
    }
  }
}
