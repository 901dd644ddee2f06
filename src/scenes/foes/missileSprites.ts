/** Draws missiles: an arrow along its flight, and a spell with its light. */

import type { Missile } from '../../combat/missiles';
import { FLYING_ARROW_ARCHIVE, MISSILES_ARCHIVE } from '../../core/codes/textures';
import { copyPoint } from '../../core/maths/points';
import type { Vec3 } from '../../core/units';
import type { Renderer } from '../../render/renderer';
import type { Figure, Light } from '../../render/types';

/** Records of the missiles archive: 0 to 4 are the elements. */
export const ARROW_RECORD = 5;
export const FLAME_RECORD = 0;
const PER_SECOND = 12;
/** Metres: size of a spell, and height of an arrow's centre above the bottom of its sprite. */
const SPELL_SIZE = 0.55;
const ARROW_FOOT = 0.03;
/** Metres from the centre of a stuck arrow to what it has hit, and down to the lowest point where it can be used. */
const STICKS_OUT = 0.34;
export const STUCK_REACH = 0.15;
const GLOW_RADIUS = 7;
const BRIGHTNESS = 2.5;
const WHITE: Vec3 = [1, 1, 1];
/** Light colour of each element. */
export const ELEMENT_COLOURS: readonly Vec3[] = [
  [1, 0.55, 0.2],
  [0.45, 0.7, 1],
  [0.5, 0.9, 0.35],
  [1, 0.95, 0.6],
  [0.8, 0.5, 1],
];

/** The light of a spell, which is brighter than a torch, so that it also shows in lit rooms. */
export function spellLight(
  renderer: Pick<Renderer, 'createLight'>,
  element: number,
  at: Vec3,
  radius: number,
): Light {
  const [red, green, blue] = ELEMENT_COLOURS[element] ?? WHITE;
  return renderer.createLight(at, [red * BRIGHTNESS, green * BRIGHTNESS, blue * BRIGHTNESS], radius, false);
}

/** An arrow that sticks. The point is `STUCK_REACH` below the hit; the direction has the length 1. */
export function stuckArrow(
  renderer: Pick<Renderer, 'createFigure'>,
  [x, y, z]: Vec3,
  [east, up, north]: Vec3,
): Figure {
  const figure = renderer.createFigure(FLYING_ARROW_ARCHIVE);
  const foot = y + STUCK_REACH - ARROW_FOOT;
  copyPoint(figure.position, [x - east * STICKS_OUT, foot - up * STICKS_OUT, z - north * STICKS_OUT]);
  figure.yaw = Math.atan2(east, north);
  return figure;
}

/** The visible objects of one missile. */
interface Shown {
  follow(missile: Missile): void;
  end(): void;
}

export class MissileSprites {
  readonly #shown = new Map<Missile, Shown>();

  constructor(private readonly renderer: Renderer) {}

  #arrow(): Shown {
    const { renderer } = this;
    const figure = renderer.createFigure(FLYING_ARROW_ARCHIVE);
    return {
      follow({ position: [x, y, z], velocity }) {
        copyPoint(figure.position, [x, y - ARROW_FOOT, z]);
        figure.yaw = Math.atan2(velocity[0], velocity[2]);
      },
      end: () => figure.release(),
    };
  }

  /** A sprite. Records of elements also get a light. */
  #flat(record: number, from: Vec3): Shown {
    const { renderer } = this;
    const batch = renderer.createBillboardBatch(MISSILES_ARCHIVE, record, SPELL_SIZE, [from]);
    batch.floats = true;
    const light = record in ELEMENT_COLOURS ? spellLight(renderer, record, from, GLOW_RADIUS) : null;
    return {
      follow({ position, age }) {
        const [x, y, z] = position;
        copyPoint(batch.positions[0]!, [x, y - SPELL_SIZE / 2, z]);
        batch.frame = Math.floor(age * PER_SECOND);
        if (light) copyPoint(light.position, position);
      },
      end() {
        batch.release();
        light?.release();
      },
    };
  }

  #begin({ load, position }: Missile): Shown {
    if (load.kind === 'spell')
      return this.#flat(Math.min(ELEMENT_COLOURS.length - 1, Math.max(0, load.spell.element)), position);
    // Only burning items are thrown.
    if (load.kind === 'thrown') return this.#flat(FLAME_RECORD, position);
    // Some data folders have no 3D arrow.
    return this.renderer.hasArchive(FLYING_ARROW_ARCHIVE)
      ? this.#arrow()
      : this.#flat(ARROW_RECORD, position);
  }

  show(flying: readonly Missile[]): void {
    for (const missile of flying) {
      let shown = this.#shown.get(missile);
      if (!shown) {
        shown = this.#begin(missile);
        this.#shown.set(missile, shown);
      }
      shown.follow(missile);
    }
    if (this.#shown.size === flying.length) return;
    for (const [missile, shown] of this.#shown) if (missile.spent) this.#end(missile, shown);
  }

  #end(missile: Missile, shown: Shown): void {
    this.#shown.delete(missile);
    shown.end();
  }

  clear(): void {
    for (const [missile, shown] of this.#shown) this.#end(missile, shown);
  }
}
