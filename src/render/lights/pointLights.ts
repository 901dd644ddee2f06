/** Lamps, torches and fires. The nearest light the frame; one that drops out of these fades first. */

import { smoothstep } from '../../core/maths/scalar';
import type { MutableVec3, Vec3 } from '../../core/units';
import { type FrameUniforms, MAX_POINT_LIGHTS } from '../frameBlock';
import type { Light } from '../types';
import type { View } from '../view';

class Lamp implements Light {
  readonly position: MutableVec3;
  readonly colour: MutableVec3;
  radius: number;
  flickers: boolean;
  carried = false;
  readonly phase: number;
  /** Metres from the eye to the edge of its light; -1 for one that the player carries. */
  distance = 0;
  readonly #lights: PointLights;

  constructor(
    lights: PointLights,
    position: Vec3,
    colour: Vec3,
    radius: number,
    flickers: boolean,
    phase: number,
  ) {
    this.#lights = lights;
    this.position = [...position];
    this.colour = [...colour];
    this.radius = radius;
    this.flickers = flickers;
    this.phase = phase;
  }

  release(): void {
    this.#lights.remove(this);
  }
}

/** Frames after which the lamps are chosen again if the view rests. */
const CHOOSE_INTERVAL_FRAMES = 6;
/** A lamp begins to fade at this fraction of the distance of the first one that is left out. */
const FADE_FROM = 0.75;
const AMONG_EQUALS = 0.01;

const DARK: Vec3 = [0, 0, 0];

export class PointLights {
  readonly #lamps = new Set<Lamp>();
  /** Lamps that may light what is in view, nearest first. */
  readonly #near: Lamp[] = [];
  #look = 0;
  #age = 0;
  #made = 0;

  create(position: Vec3, colour: Vec3, radius: number, flickers: boolean): Light {
    const lamp = new Lamp(this, position, colour, radius, flickers, (this.#made++ * 2.399) % 100);
    this.#lamps.add(lamp);
    this.#look = 0;
    return lamp;
  }

  remove(lamp: Lamp): void {
    this.#lamps.delete(lamp);
    this.#look = 0;
  }

  offsetOrigin(dx: number, dz: number): void {
    for (const { position } of this.#lamps) {
      position[0] += dx;
      position[2] += dz;
    }
  }

  /**
   * Writes the frame's lamps and returns their number. `strength` dims them by day. Without `seconds` flames are
   * steady.
   */
  write(block: FrameUniforms, view: View, seconds: number | null, strength: number): number {
    if (strength < 0.02) return noLamps(block);
    if (view.version !== this.#look || ++this.#age === CHOOSE_INTERVAL_FRAMES) this.#choose(view);
    const near = this.#near;
    const leftOut = near[MAX_POINT_LIGHTS]?.distance ?? 1e6;
    const count = Math.min(near.length, MAX_POINT_LIGHTS);
    if (count === 0) return noLamps(block);
    for (let index = 0; index < count; index++) {
      const lamp = near[index]!;
      const fade = lamp.carried ? 1 : 1 - smoothstep(leftOut * FADE_FROM, leftOut, lamp.distance);
      const flame = lamp.flickers && seconds !== null ? flicker(seconds, lamp.phase) : 1;
      const [x, y, z] = lamp.position;
      block.setLight(
        index,
        x - view.eye[0]!,
        y - view.eye[1]!,
        z - view.eye[2]!,
        lamp.radius * (0.94 + 0.06 * flame),
        lamp.colour,
        strength * fade * flame,
      );
    }
    return count;
  }

  #choose(view: View): void {
    this.#look = view.version;
    this.#age = 0;
    const near = this.#near;
    near.length = 0;
    const { eye } = view;
    for (const lamp of this.#lamps) {
      const [x, y, z] = lamp.position;
      const r = lamp.radius;
      if (!view.wide.seesAround(lamp.position, r, r, r)) continue;
      const [dx, dy, dz] = [x - eye[0]!, y - eye[1]!, z - eye[2]!];
      const away = Math.sqrt(dx * dx + dy * dy + dz * dz);
      // Lamps whose light reaches the eye all have distance 0: a small part of the real distance sorts them.
      lamp.distance = lamp.carried ? -1 : Math.max(0, away - r) + away * AMONG_EQUALS;
      near.push(lamp);
    }
    near.sort(byDistance);
  }
}

/** Programs always read the first lamp, so it must be dark. */
function noLamps(block: FrameUniforms): number {
  block.setLight(0, 0, 0, 0, 1, DARK, 0);
  return 0;
}

/** Brightness of a flame: varies slowly, with short dips, and never goes out. */
export function flicker(seconds: number, phase: number): number {
  const slow = Math.sin(seconds * 2.1 + phase) * 0.05 + Math.sin(seconds * 5.3 + phase * 1.7) * 0.05;
  const duck = Math.max(0, Math.sin(seconds * 1.3 + phase * 3.1) - 0.9) * Math.sin(seconds * 23 + phase);
  return 0.92 + slow + duck * 0.9;
}

function byDistance(a: Lamp, b: Lamp): number {
  return a.distance - b.distance;
}
