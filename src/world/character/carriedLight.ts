/** The flame that the player carries: a torch, lantern or candle that burns down, or a light that is always there. */

import type { MutableVec3, Vec3 } from '../../core/units';
import type { Light } from '../../render/types';
import { burnDown, burningLight, kindleAny, putOut, spellLight } from '../../rules/items/lights';
import { switches } from '../../rules/switches';
import { t } from '../../text/textManager';
import { hudText } from '../../ui/notify';
import type { WorldRuntime } from '../worldRuntime';

export const FLAME: Vec3 = [1, 0.74, 0.46];
const SPELL: Vec3 = [0.78, 0.88, 1];
/** How far the light shines that one has without carrying any. */
const REACH = 9;
/** Whoever sleeps or travels for longer than this puts it out for the while. */
const LONGEST_BURN = 5;
/** Daylight by which nobody needs a torch. */
const BRIGHT = 0.4;

export class CarriedLight {
  #light: Light | null = null;
  /** Game minute up to which it has burned. */
  #burned: number;
  readonly #undo: (() => void)[];

  constructor(private readonly world: WorldRuntime) {
    const { controller, drawing, played } = world;
    this.#burned = world.clock.ownMinutes;
    this.#undo = [
      controller.entered.on(({ mode }) => this.#enter(mode)),
      played.on(() => this.#burn()),
      drawing.on(() => this.#shine()),
    ];
  }

  /** Before the dark one lights what one has, and in lit rooms or by day one does not waste it. */
  #enter(mode: string): void {
    const { player } = this.world;
    const isBright = mode === 'interior' || (mode === 'exterior' && this.world.daylight() > BRIGHT);
    if (isBright && switches.sparesLight) putOut(player);
    if (mode !== 'dungeon' || !switches.torches || burningLight(player) || spellLight(player) > 0) return;
    if (!kindleAny(player)) hudText(t('life.dark'));
  }

  /** No flame lives under water. */
  #drown(): void {
    const { player, body, controller } = this.world;
    const surface = controller.scene.waterAt(body.eye[0], body.eye[2]);
    if (surface === null || body.eye[1] > surface || !burningLight(player)) return;
    putOut(player);
    hudText(t('life.lightWet'));
  }

  #burn(): void {
    const { clock, player } = this.world;
    this.#drown();
    const minutes = clock.ownMinutes - this.#burned;
    if (minutes < 1 && minutes >= 0) return;
    this.#burned = clock.ownMinutes;
    if (minutes < 0 || minutes > LONGEST_BURN || !burnDown(player, minutes)) return;
    const next = this.world.controller.mode === 'dungeon' && kindleAny(player);
    hudText(t(next ? 'life.lightNext' : 'life.lightOut'));
  }

  /** Metres that the player lights without magic. */
  #flame(): number {
    if (this.world.sky.environment.submerged) return 0;
    const carried = burningLight(this.world.player)?.reach ?? 0;
    // Whoever wants no care for torches has a light of their own underground.
    return switches.torches || this.world.controller.mode !== 'dungeon' ? carried : Math.max(carried, REACH);
  }

  /** Held out to the left, a little ahead of the eye. */
  #shine(): void {
    const { renderer, control } = this.world;
    const magic = spellLight(this.world.player);
    const reach = Math.max(magic, this.#flame());
    if (this.#light && this.#light.radius !== reach) this.#snuff();
    if (reach === 0) return;
    const { position, yaw } = control.camera;
    if (!this.#light) {
      this.#light = renderer.createLight(position, reach === magic ? SPELL : FLAME, reach, true);
      this.#light.carried = true;
    }
    const at: MutableVec3 = this.#light.position;
    at[0] = position[0] + Math.sin(yaw) * 0.5 - Math.cos(yaw) * 0.45;
    at[1] = position[1] - 0.1;
    at[2] = position[2] + Math.cos(yaw) * 0.5 + Math.sin(yaw) * 0.45;
  }

  #snuff(): void {
    this.#light?.release();
    this.#light = null;
  }

  end(): void {
    for (const undo of this.#undo) undo();
    this.#snuff();
  }
}
