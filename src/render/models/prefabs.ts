/**
 * Models made of parts that move separately. A prefab lists the parts, each relative to its parent. An instance is a
 * tree of nodes; their components say what a node draws, what moves it, and which particles it emits.
 */

import { mat4, quat, vec3 } from 'gl-matrix';
import type { AnimationTable } from '../../assets/animationTable';
import type { RandomSource } from '../../core/random';
import type { MutableVec3, Vec3 } from '../../core/units';
import { Animator } from './animator';
import { ParticleSystem, type Simulation } from './particles';
import { type TransformCache, transformUnchanged } from './transformCache';

export interface Prefab {
  readonly name: string;
  /** The number by which animation curves name the part. Absent if no curve moves it. */
  readonly path?: number;
  /** Metres from the parent's origin, and degrees about x, y and z. */
  readonly position?: Vec3;
  readonly turned?: Vec3;
  readonly scale?: Vec3;
  /** Names in the component table. */
  readonly components?: readonly string[];
  readonly children?: readonly Prefab[];
}

/** A component as it is in the table. */
export type ComponentSpec =
  | { readonly kind: 'Mesh'; readonly model: number }
  | { readonly kind: 'Animator'; readonly rig: string }
  | { readonly kind: 'ParticleSystem'; readonly simulation: Simulation };

export type Component =
  | (ComponentSpec & { readonly kind: 'Mesh' })
  | (ComponentSpec & { readonly kind: 'Animator'; animator: Animator | null })
  | (ComponentSpec & { readonly kind: 'ParticleSystem'; system: ParticleSystem | null });
type Kind = Component['kind'];

export interface ModelSet {
  prefab(key: string): Prefab | null;
  readonly components: Readonly<Record<string, ComponentSpec>>;
  readonly animation?: AnimationTable;
}

export interface InstanceContext {
  readonly models: ModelSet;
  readonly particleRandom: RandomSource;
  player(): { readonly position: Vec3; readonly rotation: ArrayLike<number> };
}

const EMPTY_TABLE: AnimationTable = { controllers: new Map(), clips: new Map(), rigs: new Map() };

export class SceneNode {
  name: string;
  readonly path: number;
  readonly position: MutableVec3 = [0, 0, 0];
  readonly rotation = quat.create();
  readonly localScale: MutableVec3 = [1, 1, 1];
  /** Rotation and scale while no animation changes them. */
  readonly rest: { readonly turned: Vec3; readonly scale: Vec3 };
  activeSelf = true;
  parent: SceneNode | null = null;
  readonly children: SceneNode[] = [];
  readonly components: readonly Component[];
  readonly #lay: TransformCache = [];
  readonly #local = mat4.create();
  readonly #world = mat4.create();

  constructor({ name, path = 0, position, turned, scale }: Prefab, components: readonly Component[] = []) {
    this.name = name;
    this.path = path;
    this.components = components;
    this.rest = { turned: turned ?? [0, 0, 0], scale: scale ?? [1, 1, 1] };
    if (position) vec3.copy(this.position, position);
    vec3.copy(this.localScale, this.rest.scale);
    this.turn(this.rest.turned);
  }

  /** Sets the rotation from degrees about x, y and z. The rotation about y is applied last. */
  turn([x, y, z]: Vec3): void {
    quat.fromEuler(this.rotation, x, y, z, 'yxz');
  }

  get activeInHierarchy(): boolean {
    return this.activeSelf && (this.parent?.activeInHierarchy ?? true);
  }

  get lossyScale(): MutableVec3 {
    const [x, y, z] = this.localScale;
    if (!this.parent) return [x, y, z];
    const [px, py, pz] = this.parent.lossyScale;
    return [x * px, y * py, z * pz];
  }

  /** This node and all below it, depth first. */
  *walk(): Generator<SceneNode> {
    yield this;
    for (const child of this.children) yield* child.walk();
  }

  getComponents<K extends Kind>(kind: K): Extract<Component, { readonly kind: K }>[] {
    return this.components.filter(
      (component): component is Extract<Component, { readonly kind: K }> => component.kind === kind,
    );
  }

  /** Recalculates the matrix if the node has moved. The result is reused by the next call. */
  worldMatrix(): mat4 {
    if (!transformUnchanged(this.#lay, this))
      mat4.fromRotationTranslationScale(this.#local, this.rotation, this.position, this.localScale);
    if (!this.parent) return this.#local;
    return mat4.multiply(this.#world, this.parent.worldMatrix(), this.#local);
  }

  worldRotation(): quat {
    return this.parent
      ? quat.multiply(quat.create(), this.parent.worldRotation(), this.rotation)
      : quat.clone(this.rotation);
  }

  /** Moves the node to a position and rotation in the scene, whatever its parent is. */
  standAt(position: Vec3, rotation: ArrayLike<number>): void {
    vec3.copy(this.position, position);
    quat.set(this.rotation, rotation[0]!, rotation[1]!, rotation[2]!, rotation[3]!);
    if (!this.parent) return;
    const inwards = mat4.invert(mat4.create(), this.parent.worldMatrix());
    if (inwards) vec3.transformMat4(this.position, position, inwards);
    const turned = quat.invert(quat.create(), this.parent.worldRotation());
    quat.multiply(this.rotation, turned, this.rotation);
  }

  hang(child: SceneNode): void {
    child.parent = this;
    this.children.push(child);
  }

  /** Changes the parent, and keeps the position in the scene. */
  setParentKeepWorld(parent: SceneNode | null): void {
    const lies = mat4.clone(this.worldMatrix());
    const siblings = this.parent?.children;
    siblings?.splice(siblings.indexOf(this), 1);
    this.parent = null;
    if (parent) {
      mat4.multiply(lies, mat4.invert(mat4.create(), parent.worldMatrix()) ?? mat4.create(), lies);
      parent.hang(this);
    }
    mat4.getTranslation(this.position, lies);
    mat4.getScaling(this.localScale, lies);
    mat4.getRotation(this.rotation, lies);
  }
}

function build(prefab: Prefab, components: ModelSet['components']): SceneNode {
  const own = (prefab.components ?? []).map((name): Component => {
    const spec = components[name];
    if (!spec) throw new Error(`[prefabs] ${prefab.name} has an unknown part "${name}"`);
    if (spec.kind === 'Animator') return { ...spec, animator: null };
    return spec.kind === 'ParticleSystem' ? { ...spec, system: null } : spec;
  });
  const node = new SceneNode(prefab, own);
  for (const child of prefab.children ?? []) node.hang(build(child, components));
  return node;
}

/** Creates an instance at the player. Returns null if there is no such prefab. */
export function instantiateReplacement(
  { models, particleRandom, player }: InstanceContext,
  key: string,
  parent: SceneNode | null,
): SceneNode | null {
  const prefab = models.prefab(key);
  if (!prefab) return null;
  const root = build(prefab, models.components);
  const table = models.animation ?? EMPTY_TABLE;
  for (const node of root.walk()) {
    for (const component of node.getComponents('Animator'))
      component.animator = new Animator(table, component.rig);
    for (const component of node.getComponents('ParticleSystem'))
      component.system = new ParticleSystem(node, component.simulation, particleRandom);
  }
  root.name = `${prefab.name} [Replacement]`;
  root.setParentKeepWorld(parent);
  const { position, rotation } = player();
  root.standAt(position, rotation);
  return root;
}
