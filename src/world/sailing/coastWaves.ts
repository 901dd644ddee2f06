/** Breakers along the coasts, and the current that carries boats to the shore. */

import { type Breakers, hasSurf, runWaves, surfPush, type WaveFrame, wavePhase } from '../../land/water/surf';
import { isActive, readModSetting, watchMod } from '../../systems/settings/modSettings';
import type { Uses } from '../uses';
import type { Boat } from './boat';
import type { Fleet } from './fleet';
import { MOD } from './seaMod';

/** Metres to each side at which the sea bed is measured to find the direction of the shore. */
const BED_SAMPLE_OFFSET = 8;
/** Search radius and step, in metres, for the nearest wave. */
const [SEARCH_RADIUS, SEARCH_STEP] = [400, 8];

export class CoastWaves {
  readonly #breakers: Breakers = { phase: 0, reach: 0, full: 0, around: 0 };
  readonly #frame: WaveFrame = { rounds: 0, index: 0, timer: 0 };
  #isOn = false;
  #speed = 0;
  readonly #undo: (() => void)[];

  constructor(
    private readonly world: Uses<'body' | 'clock' | 'controller' | 'groundHeight' | 'played' | 'renderer'>,
    private readonly fleet: Fleet,
  ) {
    this.#readSettings();
    // A hook for testing surf from the console.
    Object.assign(globalThis, { __csaWaveNearest: () => this.#nearest() });
    this.#undo = [
      watchMod(MOD, () => this.#readSettings()),
      world.played.on((seconds) => this.#update(seconds)),
      () => Reflect.deleteProperty(globalThis, '__csaWaveNearest'),
    ];
  }

  #readSettings(): void {
    const value = (key: string, fallback: number) => readModSetting(MOD, `Waves.${key}`, fallback);
    this.#isOn = isActive(MOD) && readModSetting(MOD, 'Waves.Enable', true);
    this.#speed = value('Speed', 100);
    const reach = value('Length', 50);
    Object.assign(this.#breakers, {
      reach,
      full: (reach * value('Fade', 50)) / 100,
      around: value('Distance', 1),
    });
    this.world.renderer.setBreakers(this.#isOn ? this.#breakers : null);
  }

  #update(seconds: number): void {
    if (!this.#isOn) return;
    runWaves(this.#frame, this.#speed, seconds, this.world.clock.hour);
    this.#breakers.phase = wavePhase(this.#frame);
  }

  /** The wave nearest to the player, with its distance; null if there is none. */
  #nearest(): { readonly d: number; readonly point: readonly number[] } | null {
    const { world, fleet } = this;
    if (!this.#isOn || world.controller.mode !== 'exterior') return null;
    const { pos } = world.body;
    for (let d = 0; d < SEARCH_RADIUS; d += SEARCH_STEP) {
      const turns = Math.max(1, Math.ceil((d * Math.PI * 2) / SEARCH_STEP));
      for (let turn = 0; turn < turns; turn++) {
        const angle = (turn / turns) * Math.PI * 2;
        const [x, z] = [pos[0] + Math.sin(angle) * d, pos[2] + Math.cos(angle) * d];
        if (!hasSurf(-fleet.waters.bed(x, z), this.#breakers)) continue;
        return { d, point: [x, 0, z].map((part) => Math.round(part * 100) / 100) };
      }
    }
    return null;
  }

  /** Pushes a boat that is not at anchor towards the beach, unless something is in her way. */
  carry(boat: Boat, seconds: number): void {
    const { world, fleet } = this;
    if (!this.#isOn || !world.renderer.look.stirs || boat.within !== '') return;
    const depth = fleet.depthUnder(boat);
    const [x, , z] = fleet.at(boat);
    const east = world.groundHeight(x + BED_SAMPLE_OFFSET, z) - world.groundHeight(x - BED_SAMPLE_OFFSET, z);
    const north = world.groundHeight(x, z + BED_SAMPLE_OFFSET) - world.groundHeight(x, z - BED_SAMPLE_OFFSET);
    const rise = Math.hypot(east, north);
    const push = surfPush(depth, rise / (2 * BED_SAMPLE_OFFSET), this.#breakers) * seconds;
    if (push === 0 || rise < 0.01) return;
    const [toX, toZ] = [boat.x + (east / rise) * push, boat.z + (north / rise) * push];
    if (fleet.obstacle(boat.hull, toX, toZ, boat.motion.yaw) !== null) return;
    boat.x = toX;
    boat.z = toZ;
  }

  end(): void {
    this.world.renderer.setBreakers(null);
    for (const undo of this.#undo) undo();
  }
}
