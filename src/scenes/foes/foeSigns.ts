/** Warnings about foes: voices from a distance, and marks on the ground where a blow will hit. */

import type { EnemyAI } from '../../combat/foes/enemyAI';
import { flatDistance } from '../../core/maths/points';
import type { FoeTelegraph } from '../../render/passes/foeTelegraph';
import type { Renderer } from '../../render/renderer';
import type { FightGround } from './fightGround';

/** Minimum seconds between two voices, and their range in metres. */
const VOICE_INTERVAL_S = 9;
const VOICE_RANGE_M = 28;

export class FoeSigns {
  readonly #marks: FoeTelegraph[] = [];
  #untilCry = VOICE_INTERVAL_S;

  constructor(private readonly fights: FightGround) {}

  /** Sometimes plays the voice of a foe nearby. */
  update(seconds: number): void {
    this.#untilCry -= seconds;
    if (this.#untilCry > 0) return;
    const { random, fighters, player } = this.fights;
    this.#untilCry = VOICE_INTERVAL_S + random() * VOICE_INTERVAL_S;
    const near = fighters.filter(
      ({ feet, detected, ourSide }) =>
        !detected && !ourSide && flatDistance(feet, player.feet) < VOICE_RANGE_M,
    );
    const one = near[Math.floor(random() * near.length)];
    if (one) this.fights.cry(one, 0);
  }

  draw(renderer: Renderer): void {
    this.#marks.length = 0;
    for (const foe of this.fights.fighters) this.#mark(foe);
    if (this.#marks.length > 0) renderer.drawFoeTelegraphs(this.#marks);
  }

  #mark({ publishedBlow, attack }: EnemyAI): void {
    if (!publishedBlow) return;
    const { origin, yaw, shape, guard, reach, slope } = publishedBlow;
    this.#marks.push({
      position: origin,
      yaw,
      reach: shape.outer,
      reaches: reach,
      slope,
      sweep: shape.sweep ?? Math.PI * 2,
      progress: attack.progress,
      iron: guard === 'iron',
    });
  }
}
