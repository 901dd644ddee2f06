/** A 3D person: outfit, animation and rendered body. */

import type { BodyLook, BodyStock } from '../../assets/tarnwick/body';
import { copyPoint } from '../../core/maths/points';
import type { Vec3 } from '../../core/units';
import type { Body } from '../../render/types';
import { BodyRig, type BodyState, newBodyState } from './bodyRig';
import type { BodyWardrobe, Outfit } from './bodyWardrobe';
import { HeldLight } from './heldLight';
import { HorseRig } from './horseRig';

export class Person3d {
  /** Null until the first outfit is loaded. */
  rig: BodyRig | null = null;
  body: Body | null = null;
  #worn: Outfit | null = null;
  /** The next outfit, used as soon as it is loaded. */
  #next: Outfit | null = null;
  #generation = 0;
  /** Light in the left hand or at the belt. Its flame is animated by `#seconds`. */
  #light: HeldLight | null = null;
  #seconds = 0;
  /** The horse while riding. */
  #horse: { readonly rig: HorseRig; readonly body: Body } | null = null;

  constructor(
    private readonly wardrobe: BodyWardrobe,
    /** What the person is doing; kept up to date by the owner. */
    readonly does: BodyState = newBodyState(),
  ) {}

  /** Whether the outfit must be rebuilt because the files have changed. */
  get isOutdated(): boolean {
    return this.#generation !== this.wardrobe.generation;
  }

  /** Whether the first outfit is still loading. */
  get isLoading(): boolean {
    return this.rig === null && this.#next !== null && !this.#next.isLost && !this.isOutdated;
  }

  /** Changes the outfit. The old one stays until the new one is loaded. */
  wear(look: BodyLook): void {
    const { wardrobe } = this;
    if (this.isOutdated) this.release();
    this.#generation = wardrobe.generation;
    const next = wardrobe.take(look);
    if (this.#next) wardrobe.leave(this.#next);
    this.#next = next;
    this.#change();
  }

  #change(): void {
    const next = this.#next;
    if (!next?.mesh || !next.stock) return;
    const { renderer } = this.wardrobe;
    if (this.#worn) this.wardrobe.leave(this.#worn);
    this.#worn = next;
    this.#next = null;
    if (this.body) this.body.mesh = next.mesh;
    else {
      this.rig = new BodyRig(next.stock, this.does);
      this.body = renderer.createBody(next.mesh, next.stock.skeleton.bones.length);
      this.body.visible = false;
    }
  }

  /** Applies a loaded outfit. True if there is a body to draw. */
  get isDressed(): boolean {
    if (this.#next) this.#change();
    return this.rig !== null;
  }

  get stock(): BodyStock | null {
    return this.#worn?.stock ?? null;
  }

  /** Whether there is a 3D horse for riding. */
  get hasHorse(): boolean {
    return Boolean(this.#worn?.stock?.horse);
  }

  /** Advances the animation. The body's position must be set before. */
  step(seconds: number): void {
    const { does, body } = this;
    if (!body) return;
    if (does.footing === 'saddle') this.#ride(body, seconds);
    else this.#dismount();
    this.rig?.step(seconds);
    this.#seconds += seconds;
    if (does.light !== (this.#light?.name ?? null)) this.#takeUp(does.light);
    this.#light?.follow(body);
  }

  #ride(body: Body, seconds: number): void {
    const { renderer } = this.wardrobe;
    const mount = this.#worn?.stock?.horse;
    if (!mount) return;
    this.#horse ??= {
      rig: new HorseRig(mount, this.does),
      body: renderer.createBody(this.wardrobe.saddle(mount), mount.skeleton.bones.length),
    };
    const horse = this.#horse;
    horse.rig.step(seconds);
    horse.body.visible = body.visible;
    horse.body.onlyShade = body.onlyShade;
    horse.body.opacity = body.opacity;
    horse.body.yaw = body.yaw;
    copyPoint(horse.body.position, body.position);
    this.does.raised = horse.rig.raises / body.scale;
  }

  #dismount(): void {
    this.#horse?.body.release();
    this.#horse = null;
  }

  /** Hides the body with its horse and light. */
  hide(): void {
    if (this.body) this.body.visible = false;
    this.#dismount();
    this.#putOut();
  }

  #takeUp(light: string | null): void {
    const { wardrobe } = this;
    this.#putOut();
    if (light) this.#light = new HeldLight(wardrobe.renderer, light, wardrobe.thing(light));
  }

  #putOut(): void {
    this.#light?.release();
    this.#light = null;
  }

  /** Calculates the bones; `eye` is the camera's position. */
  pose(eye: Vec3): void {
    const { rig, body } = this;
    if (this.#horse) this.#horse.rig.pose(this.#horse.body.matrices);
    if (!rig || !body) return;
    rig.pose(body.matrices);
    this.#light?.hold(rig.lightAt, eye, this.#seconds);
  }

  release(): void {
    const { wardrobe } = this;
    this.#dismount();
    this.#putOut();
    this.body?.release();
    this.body = null;
    this.rig = null;
    for (const outfit of [this.#worn, this.#next]) if (outfit) wardrobe.leave(outfit);
    this.#worn = null;
    this.#next = null;
  }
}
