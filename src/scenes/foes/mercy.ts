/** Foes that have given up: they wait for the player's word, and go or die by it. */

import { swingSoundFor } from '../../combat/weapon/weaponSounds';
import { t } from '../../text/textManager';
import { USE_REACH } from '../things';
import type { FightStage } from './fightStage';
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
}

export class Mercy {
  /** Who waits, and how to take them out of what can be looked at. */
  readonly #waiting = new Map<Foe, () => void>();
  /** Who was let go, and for how long. */
  readonly #leaving = new Map<Foe, number>();

  constructor(
    private readonly fights: FightStage,
    private readonly host: MercyHost,
  ) {}

  isWaiting(foe: Foe): boolean {
    return this.#waiting.has(foe);
  }

  /** `told` is false for one who had given up before a save was made. */
  yield(foe: Foe, told = true): void {
    if (foe.dead || this.#waiting.has(foe)) return;
    foe.yielded = true;
    const position = [...foe.feet] as [number, number, number];
    const stop = this.fights.stage.things.add({
      kind: 'creature',
      position,
      radius: foe.radius + 0.2,
      height: foe.height,
      solid: null,
      reach: USE_REACH,
      name: () => t('combat.yielded', { name: foe.entity.name }),
      use: () => this.host.askJudgement(foe),
    });
    this.#waiting.set(foe, stop);
    if (told) this.host.foeYielded(foe);
  }

  /** False when there is nobody to judge: they have not given up, or are dead. */
  judge(foe: Foe, judgement: Judgement): boolean {
    if (foe.dead || !this.#waiting.has(foe)) return false;
    if (judgement === 'kill') {
      this.fights.playAt(swingSoundFor(null), foe.feet);
      this.fights.kill(foe, this.fights.player);
    } else {
      this.forget(foe);
      this.#leaving.set(foe, 0);
      foe.ai.leave(this.fights.player);
    }
    this.host.foeJudged(foe, judgement);
    return true;
  }

  /** It is dead, or gone. */
  forget(foe: Foe): void {
    this.#waiting.get(foe)?.();
    this.#waiting.delete(foe);
    this.#leaving.delete(foe);
  }

  update(seconds: number): void {
    const { feet } = this.fights.player;
    for (const [foe, since] of this.#leaving) {
      this.#leaving.set(foe, since + seconds);
      const away = Math.hypot(foe.feet[0] - feet[0], foe.feet[2] - feet[2]);
      if (away > GONE || since > FORGOTTEN) this.fights.remove(foe);
    }
  }
}
