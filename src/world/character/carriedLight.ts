/** The light that the player carries: a torch, lantern or candle that burns down, or a light spell. */

import type { MutableVec3, Vec3 } from '../../core/units';
import type { Light } from '../../render/types';
import { burnDown, burningLight, kindleAny, putOut, spellLight } from '../../rules/items/lights';
import { switches } from '../../rules/switches';
import { t } from '../../text/textManager';
import { hudText } from '../../ui/notify';
import type { WorldRuntime } from '../worldRuntime';

export const FLAME: Vec3 = [1.1, 0.66, 0.33];
const SPELL: Vec3 = [0.78, 0.88, 1];
/** Metres. Dungeon light of a player who has turned the need for torches off. */
const FREE_LIGHT_M = 9;
/** Game minutes. A longer step is sleep or a journey, and uses up no fuel. */
const MAX_STEP_MIN = 5;
/** Daylight (0 to 1) above which no torch is needed. */
const BRIGHT_DAYLIGHT = 0.4;

export class CarriedLight {
  #light: Light | null = null;
  /** Game minute up to which fuel was used. */
  #burnedUntil: number;
  readonly #undo: (() => void)[];

  /** `isReturning` while a save is loaded: the light stays as it was saved. */
  constructor(
    private readonly world: WorldRuntime,
    private isReturning: boolean,
  ) {
    const { controller, drawing, played } = world;
    this.#burnedUntil = world.clock.ownMinutes;
    this.#undo = [
      controller.entered.on(({ mode }) => this.#enter(mode)),
      played.on(() => this.#burn()),
      drawing.on(() => this.#shine()),
    ];
  }

  /** Lights a torch on entering a dungeon; puts it out in lit rooms and by day. */
  #enter(mode: string): void {
    if (this.isReturning) return;
    const { player } = this.world;
    const isBright = mode === 'interior' || (mode === 'exterior' && this.world.daylight() > BRIGHT_DAYLIGHT);
    if (isBright && switches.sparesLight) putOut(player);
    if (mode !== 'dungeon' || !switches.torches || burningLight(player) || spellLight(player) > 0) return;
    if (!kindleAny(player)) hudText(t('life.dark'));
  }

  /** Puts the light out under water. */
  #putOutUnderWater(): void {
    const { player, body, controller } = this.world;
    const surface = controller.scene.waterAt(body.eye[0], body.eye[2]);
    if (surface === null || body.eye[1] > surface || !burningLight(player)) return;
    putOut(player);
    hudText(t('life.lightWet'));
  }

  #burn(): void {
    this.isReturning = false;
    const { clock, player } = this.world;
    this.#putOutUnderWater();
    const minutes = clock.ownMinutes - this.#burnedUntil;
    if (minutes < 1 && minutes >= 0) return;
    this.#burnedUntil = clock.ownMinutes;
    if (minutes < 0 || minutes > MAX_STEP_MIN || !burnDown(player, minutes)) return;
    const next = this.world.controller.mode === 'dungeon' && kindleAny(player);
    hudText(t(next ? 'life.lightNext' : 'life.lightOut'));
  }

  /** Reach of the light in metres, without spells. */
  #reachWithoutSpells(): number {
    if (this.world.sky.environment.submerged) return 0;
    const carried = burningLight(this.world.player)?.reach ?? 0;
    // Players who have turned torches off get a free light in dungeons.
    return switches.torches || this.world.controller.mode !== 'dungeon'
      ? carried
      : Math.max(carried, FREE_LIGHT_M);
  }

  /** Places the light to the left of the player and slightly ahead. */
  #shine(): void {
    const { renderer, hands } = this.world;
    const magic = spellLight(this.world.player);
    const reach = Math.max(magic, this.#reachWithoutSpells());
    if (this.#light && this.#light.radius !== reach) this.#releaseLight();
    if (reach === 0) return;
    const { position, yaw } = hands.lightFrom();
    if (!this.#light) {
      this.#light = renderer.createLight(position, reach === magic ? SPELL : FLAME, reach, true);
      this.#light.carried = true;
    }
    const at: MutableVec3 = this.#light.position;
    at[0] = position[0] + Math.sin(yaw) * 0.5 - Math.cos(yaw) * 0.45;
    at[1] = position[1] - 0.1;
    at[2] = position[2] + Math.cos(yaw) * 0.5 + Math.sin(yaw) * 0.45;
  }

  #releaseLight(): void {
    this.#light?.release();
    this.#light = null;
  }

  end(): void {
    for (const undo of this.#undo) undo();
    this.#releaseLight();
  }
}
