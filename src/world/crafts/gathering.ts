/** The gathering mini-game around the crosshair. */

import { SOUND } from '../../core/codes/sounds';
import { clamp, yawBetween } from '../../core/maths/scalar';
import type { Vec3 } from '../../core/units';
import type { MiniGame, MiniGameResult } from '../../rules/crafts/minigames/minigame';
import { input } from '../../systems/input/input';
import { ReticleHand } from '../../ui/crafts/reticleHand';
import { hudText } from '../../ui/notify';
import { handsRefusal } from '../character/refusals';
import { playHands } from '../handSounds';
import type { Uses } from '../uses';

/** Metres from which the work is broken off. */
const MAX_DISTANCE_M = 4.6;
const DEGREES = 180 / Math.PI;

export interface GatheringWork {
  readonly hand: MiniGame;
  /** Position of the tree, vein or other target. Moves with the floating origin. */
  readonly at: Vec3;
  /** Metres above that point where the player should look. */
  readonly up: number;
  /** The button counts as held, so the player only aims. */
  readonly isHeld?: boolean;
  done(end: MiniGameResult): void;
  /** Called if the player stops before the end. */
  interrupted?(): void;
}

export class Gathering {
  readonly #view: ReticleHand;
  #work: GatheringWork | null = null;
  /** The key press that started the work must not count as the first stroke. */
  #fresh = false;
  readonly #undo: (() => void)[];

  constructor(
    private readonly world: Uses<
      'body' | 'combat' | 'control' | 'controller' | 'departing' | 'hands' | 'playAt' | 'played' | 'player'
    >,
    stage: HTMLElement,
  ) {
    this.#view = new ReticleHand(stage);
    world.hands.atWork.answer('gathering', () => this.#work !== null);
    this.#undo = [
      world.played.on((seconds) => this.#update(seconds)),
      world.controller.left.on(() => this.stop()),
      world.departing.on(() => this.stop()),
    ];
  }

  begin(work: GatheringWork): void {
    const refusal = handsRefusal(this.world.player);
    if (refusal) {
      hudText(refusal);
      return;
    }
    this.#work = work;
    this.#fresh = true;
  }

  /** Stops without a result. */
  stop(): void {
    const work = this.#work;
    this.#end();
    work?.interrupted?.();
  }

  #end(): void {
    this.#work = null;
    this.#view.show(null);
  }

  struck = (deep: boolean): void => {
    playHands(this.world, deep ? SOUND.Pounding : SOUND.ClickMedium, this.world.body.eye);
    if (deep) this.world.control.shake(0.25);
  };

  splash = (): void => playHands(this.world, SOUND.SplashSmall, this.world.body.pos);

  #update(seconds: number): void {
    const work = this.#work;
    if (!work) return;
    const { control, body, combat, player } = this.world;
    const { camera } = control;
    const [x, y, z] = [
      work.at[0] - camera.position[0],
      work.at[1] + work.up - camera.position[1],
      work.at[2] - camera.position[2],
    ];
    const away = Math.hypot(work.at[0] - body.pos[0], work.at[2] - body.pos[2]);
    // The moon may call the beast out in the middle of the work.
    if (away > MAX_DISTANCE_M || combat.inBattle() || handsRefusal(player) !== null) {
      this.stop();
      return;
    }
    const turn = yawBetween(Math.atan2(x, z), camera.yaw);
    const rise = camera.pitch - Math.atan2(y, Math.hypot(x, z));
    const look = [clamp(turn * DEGREES, -90, 90), rise * DEGREES] as const;
    const end = work.hand.step(seconds, {
      pressed: input.pressed('activate') && !this.#fresh,
      // Fingers tap to use things, and hold the view.
      held: work.isHeld || input.held('activate') || input.touchesView,
      right: look[0],
      up: look[1],
    });
    this.#fresh = false;
    if (end === null) {
      this.#view.show(work.hand.view(), camera.fieldOfView, look);
      return;
    }
    this.#end();
    work.done(end);
  }

  end(): void {
    this.stop();
    this.#view.end();
    for (const undo of this.#undo) undo();
  }
}
