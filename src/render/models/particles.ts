/** Particles such as drops, foam and sparks. They start at a node of a model, and then move on their own. */

import { type mat4, type quat, vec3 } from 'gl-matrix';
import { copyPoint } from '../../core/maths/points';
import { clamp, mix } from '../../core/maths/scalar';
import type { RandomSource } from '../../core/random';
import type { MutableVec3, Vec3 } from '../../core/units';

/** A value over a lifetime from 0 to 1: constant, between two curves, or with keys. */
export type Curve =
  | number
  | { readonly between: readonly [Curve, Curve] }
  | { readonly keys: readonly (readonly [time: number, value: number])[] };

export interface SizeOverLifetime {
  readonly separateAxes: boolean;
  /** For x, or for all axes. */
  readonly curve: Curve;
  readonly y: Curve;
  readonly z: Curve;
}

export interface Simulation {
  /** Particles per second while it emits. */
  readonly rate: number;
  readonly lifetime: readonly [least: number, most: number];
  readonly startSize: readonly [least: number, most: number];
  /** Metres per second along the node's axes, and the largest random deviation. */
  readonly speed: Vec3;
  readonly spread: Vec3;
  /** Metres around the node where particles start. */
  readonly around: Vec3;
  /** Gravity in metres per second squared. */
  readonly weight: number;
  readonly size: SizeOverLifetime | null;
  readonly scaling: 'Local' | 'Hierarchy' | 'Shape';
  /** Most particles at a time. */
  readonly most: number;
}

/** The node that particles start from. */
export interface ParticleSource {
  readonly rotation: quat;
  readonly localScale: Vec3;
  readonly lossyScale: Vec3;
  readonly activeInHierarchy: boolean;
  worldMatrix(): mat4;
  worldRotation(): quat;
}

export interface Particle {
  /** In the scene: particles do not follow the node. */
  readonly position: MutableVec3;
  readonly velocity: MutableVec3;
  readonly rotation: number;
  readonly startSize: Vec3;
  readonly startLifetime: number;
  remainingLifetime: number;
}

export interface DrawnParticle {
  position: Vec3;
  readonly size: MutableVec3;
  rotation: number;
  readonly systemRotation: ArrayLike<number>;
}

export function curveValue(curve: Curve, time: number, blend: number): number {
  if (typeof curve === 'number') return curve;
  if ('between' in curve) {
    const [low, high] = curve.between;
    return mix(curveValue(low, time, blend), curveValue(high, time, blend), blend);
  }
  const { keys } = curve;
  let next = 0;
  while (next < keys.length && keys[next]![0] < time) next++;
  if (next === 0 || next === keys.length) return keys[Math.max(0, next - 1)]?.[1] ?? 1;
  const before = keys[next - 1]!;
  const after = keys[next]!;
  return mix(before[1], after[1], (time - before[0]) / (after[0] - before[0]));
}

const within = ([least, most]: readonly [number, number], random: RandomSource) => mix(least, most, random());

export class ParticleSystem {
  readonly subEmitters: { readonly system: ParticleSystem }[] = [];
  /** Multiplies `rate`. */
  strength = 1;
  /** Speed along the node's z axis that is added to new particles. */
  drift = 0;
  /** The entries of the last `particleDrawList`, which reuses them. */
  readonly drawn: DrawnParticle[] = [];
  #particles: Particle[] = [];
  #emits = true;
  #due = 0;

  constructor(
    readonly node: ParticleSource,
    readonly _sim: Simulation,
    private readonly random: RandomSource,
  ) {}

  get particles(): readonly Particle[] {
    return this.#particles;
  }

  get particleCount(): number {
    return this.#particles.length;
  }

  setParticles(particles: readonly Particle[]): void {
    this.#particles = [...particles];
  }

  /** Stops emitting. Existing particles go on. */
  stop(): void {
    this.#emits = false;
  }

  play(): void {
    this.#emits = true;
  }

  update(seconds: number): void {
    const { rate, weight } = this._sim;
    for (const particle of this.#particles) {
      particle.remainingLifetime -= seconds;
      particle.velocity[1] -= weight * seconds;
      vec3.scaleAndAdd(particle.position, particle.position, particle.velocity, seconds);
    }
    if (this.#particles.some(({ remainingLifetime }) => remainingLifetime <= 0))
      this.#particles = this.#particles.filter(({ remainingLifetime }) => remainingLifetime > 0);
    if (!this.#emits || !this.node.activeInHierarchy) return;
    this.#due += rate * this.strength * seconds;
    const count = Math.floor(this.#due);
    this.#due -= count;
    if (count > 0) this.emit(count);
  }

  emit(count: number): void {
    const { lifetime, startSize, speed, spread, around, most } = this._sim;
    const { random } = this;
    const matrix = this.node.worldMatrix();
    const rotation = this.node.worldRotation();
    const some = Math.min(count, most - this.#particles.length);
    for (let born = 0; born < some; born++) {
      const off = (reach: Vec3): MutableVec3 => [
        (random() * 2 - 1) * reach[0],
        (random() * 2 - 1) * reach[1],
        (random() * 2 - 1) * reach[2],
      ];
      const position = off(around);
      vec3.transformMat4(position, position, matrix);
      const velocity = off(spread);
      vec3.add(velocity, velocity, speed);
      velocity[2] += this.drift;
      vec3.transformQuat(velocity, velocity, rotation);
      const [life, size] = [within(lifetime, random), within(startSize, random)];
      this.#particles.push({
        position,
        velocity,
        rotation: 0,
        startSize: [size, size, size],
        startLifetime: life,
        remainingLifetime: life,
      });
    }
    for (const { system } of this.subEmitters) system.emit(count);
  }
}

/** The fraction of its lifetime that has passed. */
export const ageOf = ({ startLifetime, remainingLifetime }: Particle): number =>
  clamp(1 - remainingLifetime / (startLifetime || 1), 0, 1);

/** The particle's current size, written into `into`. */
export function particleSizeAt(
  { _sim: { size } }: Pick<ParticleSystem, '_sim'>,
  particle: Particle,
  into: MutableVec3 = [0, 0, 0],
): MutableVec3 {
  copyPoint(into, particle.startSize);
  if (!size) return into;
  const age = ageOf(particle);
  const share = curveValue(size.curve, age, 0.5);
  into[0] *= share;
  into[1] *= size.separateAxes ? curveValue(size.y, age, 0.5) : share;
  into[2] *= size.separateAxes ? curveValue(size.z, age, 0.5) : share;
  return into;
}

/** The particles to draw in this frame; none if the node is hidden. The next call reuses the entries. */
export function particleDrawList(system: ParticleSystem): readonly DrawnParticle[] {
  const { node, particles, drawn, _sim } = system;
  drawn.length = node.activeInHierarchy ? Math.min(drawn.length, particles.length) : 0;
  if (!node.activeInHierarchy || particles.length === 0) return drawn;
  const scale = { Local: node.localScale, Hierarchy: node.lossyScale, Shape: null }[_sim.scaling];
  for (const [at, particle] of particles.entries()) {
    const { position, rotation } = particle;
    const entry = drawn[at] ?? { position, size: [0, 0, 0], rotation, systemRotation: node.rotation };
    drawn[at] = entry;
    entry.position = position;
    entry.rotation = rotation;
    particleSizeAt(system, particle, entry.size);
    if (scale) vec3.multiply(entry.size, entry.size, scale);
  }
  return drawn;
}
