/** The visible crew: sailors who stand on deck and walk from place to place. */

import { type ReadonlyMat4, vec3 } from 'gl-matrix';
import { figureArchive } from '../../core/codes/people';
import { CLIMATE } from '../../core/codes/places';
import { copyPoint, flatDistance } from '../../core/maths/points';
import type { MutableVec3, Vec3 } from '../../core/units';
import { coatedArchive } from '../../life/towns/coats';
import { coatFor } from '../../life/towns/resident';
import type { Figure } from '../../render/types';
import type { Stage } from '../../scenes/stage';

/** Sailors shown at once. The others are below deck. */
const MAX_HANDS = 6;
const LOOKS = ['sailorMan', 'sailorWoman'] as const;
/** Metres kept free to either side of the middle line, and around the helm. */
const [FREE_MIDDLE, FREE_AROUND_HELM] = [0.4, 2.6];
/** Walking speed in m/s, and how long a sailor stays in a place: minimum and random extra seconds. */
const WALK_SPEED = 1.1;
const [MIN_STAY_S, EXTRA_STAY_S] = [5, 18];

interface Hand {
  readonly figure: Figure;
  /** In metres of the hull. */
  readonly at: MutableVec3;
  to: Vec3;
  yaw: number;
  stays: number;
}

export class DeckHands {
  /** Places on deck, computed when the crew is first shown. */
  #places: readonly Vec3[] | null = null;
  readonly #hands: Hand[] = [];
  /** Whether their textures are loaded. */
  #ready = false;

  constructor(
    private readonly stage: Stage,
    private readonly deck: () => readonly Vec3[],
    private readonly helm: Vec3,
    private readonly seed: number,
  ) {
    const archives = Array.from({ length: MAX_HANDS }, (_, number) => this.#archive(number));
    void stage.art.showArchives(archives).then(() => {
      this.#ready = true;
    });
  }

  #archive(number: number): number {
    const look = LOOKS[(this.seed + number) % LOOKS.length]!;
    return coatedArchive(figureArchive(look), coatFor(look, this.seed * 7 + number, CLIMATE.Woodlands));
  }

  /** Leaves the middle line and the helm free, so that the helmsman sees ahead. */
  get places(): readonly Vec3[] {
    const { helm } = this;
    this.#places ??= this.deck().filter(
      ([x, , z]) => Math.abs(x) > FREE_MIDDLE && Math.hypot(x - helm[0], z - helm[2]) > FREE_AROUND_HELM,
    );
    return this.#places;
  }

  /** Where none of them stands or goes; null on a full deck. */
  #place(): Vec3 | null {
    const free = this.places.filter((place) => this.#hands.every(({ to }) => flatDistance(to, place) > 0.1));
    return free[Math.floor(Math.random() * free.length)] ?? null;
  }

  /** `matrix` is the boat's. Pass `crew` 0 to hide the sailors. */
  update(crew: number, matrix: ReadonlyMat4, yaw: number, seconds: number): void {
    const seen = this.#ready && crew > 0 ? Math.min(MAX_HANDS, crew, this.places.length) : 0;
    while (this.#hands.length > seen) this.#hands.pop()!.figure.release();
    while (this.#hands.length < seen) {
      const figure = this.stage.art.renderer.createFigure(this.#archive(this.#hands.length));
      const at: MutableVec3 = [...(this.#place() ?? this.places[0]!)];
      this.#hands.push({ figure, at, to: at, yaw: Math.random() * 6, stays: Math.random() * EXTRA_STAY_S });
    }
    for (const hand of this.#hands) {
      this.#walk(hand, seconds);
      const { figure, at } = hand;
      vec3.transformMat4(figure.position, at, matrix);
      figure.yaw = yaw + hand.yaw;
    }
  }

  #walk(hand: Hand, seconds: number): void {
    const { at, to, figure } = hand;
    const [dx, dz] = [to[0] - at[0], to[2] - at[2]];
    const left = Math.hypot(dx, dz);
    if (left < 0.1) {
      figure.pose = 'stand';
      hand.stays -= seconds;
      if (hand.stays > 0) return;
      hand.stays = MIN_STAY_S + Math.random() * EXTRA_STAY_S;
      hand.to = this.#place() ?? to;
      return;
    }
    figure.pose = 'walk';
    hand.yaw = Math.atan2(dx, dz);
    const step = Math.min(left, WALK_SPEED * seconds) / left;
    copyPoint(at, [at[0] + dx * step, at[1] + (to[1] - at[1]) * step, at[2] + dz * step]);
  }

  release(): void {
    for (const { figure } of this.#hands) figure.release();
    this.#hands.length = 0;
  }
}
