/** Spray and foam of a boat, drawn as sprites: at her bow, behind her stern and at her oars. */

import { EFFECTS_ARCHIVE } from '../../core/codes/textures';
import { copyPoint } from '../../core/maths/points';
import type { Vec3 } from '../../core/units';
import { ageOf, type ParticleSystem, particleDrawList } from '../../render/models/particles';
import type { SceneNode } from '../../render/models/prefabs';
import type { Renderer } from '../../render/renderer';
import type { BillboardBatch } from '../../render/types';
import { EFFECT } from '../../scenes/foes/bursts';

export const SPRAY_FLAT = [EFFECTS_ARCHIVE, EFFECT.splash] as const;
/** Animation frames of a drop. */
const FRAMES = 8;

export class Spray {
  readonly #bow: readonly ParticleSystem[];
  readonly #stern: readonly ParticleSystem[];
  readonly #oars: readonly ParticleSystem[];
  readonly #all: readonly ParticleSystem[];
  readonly #places: readonly Vec3[];
  #batch: BillboardBatch | null = null;
  #isSeen = false;

  constructor(
    private readonly renderer: Renderer,
    root: SceneNode,
  ) {
    const nodes = [...root.walk()];
    const systems = (name: string) =>
      nodes
        .filter((node) => node.name === name)
        .map((node) => node.getComponents('ParticleSystem').flatMap(({ system }) => system ?? []));
    this.#bow = systems('bow').flat();
    this.#stern = systems('stern').flat();
    const blades = systems('blade');
    // Each stroke of an oar triggers its splash.
    for (const [oar, splash] of blades) if (splash) oar!.subEmitters.push({ system: splash });
    this.#oars = blades.flatMap(([oar]) => oar ?? []);
    this.#all = [...this.#bow, ...this.#stern, ...blades.flat()];
    const most = this.#all.reduce((sum, { _sim }) => sum + _sim.most, 0);
    this.#places = Array.from({ length: most }, () => [0, 0, 0] as const);
  }

  splash(drops: number): void {
    for (const oar of this.#oars) oar.emit(drops);
  }

  /** Strength of the spray at `bow` and `stern`, 0 for a boat at rest. `speed` is hers in m/s. */
  update(bow: number, stern: number, speed: number, seconds: number): void {
    if (!this.#isSeen) return;
    for (const system of this.#bow) {
      system.strength = bow;
      // Drops without the boat's speed would fall on her deck.
      system.drift = speed;
    }
    for (const system of this.#stern) {
      system.strength = stern;
      system.play();
    }
    for (const system of this.#all) system.update(seconds);
  }

  /** Removes all drops while the boat is out of view. */
  draw(isSeen: boolean): void {
    if (!isSeen && this.#isSeen) for (const system of this.#all) system.setParticles([]);
    this.#isSeen = isSeen;
    if (this.#all.every(({ particleCount }) => particleCount === 0)) {
      this.release();
      return;
    }
    this.#batch ??= this.renderer.createBillboardBatch(...SPRAY_FLAT, 1, this.#places);
    this.#batch.floats = true;
    const { positions, each } = this.#batch;
    let count = 0;
    for (const system of this.#all) {
      for (const [at, { position, size }] of particleDrawList(system).entries()) {
        const one = each[count]!;
        one.size = size[0];
        one.frame = Math.floor(ageOf(system.particles[at]!) * FRAMES);
        const place = positions[count++]!;
        copyPoint(place, position);
        place[1] -= size[0] / 2;
      }
    }
    for (let at = count; at < each.length; at++) each[at]!.size = 0;
  }

  release(): void {
    this.#batch?.release();
    this.#batch = null;
  }
}
