/** Somebody in the round: what they wear, how they move, and the body that shows it. */

import type { BodyLook, BodyStock } from '../../assets/tarnwick/body';
import { copyPoint } from '../../core/maths/points';
import type { Vec3 } from '../../core/units';
import type { Body } from '../../render/types';
import { atRest, type Bearing, BodyRig } from './bodyRig';
import type { BodyWardrobe, Outfit } from './bodyWardrobe';
import { HeldLight } from './heldLight';
import { HorseRig } from './horseRig';

export class RoundBody {
  /** Null until they have something to wear. */
  rig: BodyRig | null = null;
  body: Body | null = null;
  #worn: Outfit | null = null;
  /** What they change into as soon as it is there. */
  #next: Outfit | null = null;
  #generation = 0;
  /** In their left hand; its flame flickers by these seconds. */
  #light: HeldLight | null = null;
  #seconds = 0;
  /** Under them, while they ride. */
  #horse: { readonly rig: HorseRig; readonly body: Body } | null = null;

  constructor(
    private readonly wardrobe: BodyWardrobe,
    /** What they do; whoever knows it keeps it true. */
    readonly does: Bearing = atRest(),
  ) {}

  /** Whether they are to be dressed anew, whatever they had on. */
  get isOutworn(): boolean {
    return this.#generation !== this.wardrobe.generation;
  }

  /** Whether there soon is a body where there is none yet. */
  get comes(): boolean {
    return this.rig === null && this.#next !== null && !this.#next.isLost && !this.isOutworn;
  }

  /** They keep on what they wear until the new is there. */
  wear(look: BodyLook): void {
    const { wardrobe } = this;
    if (this.isOutworn) this.release();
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

  /** Puts on what has come meanwhile; true once there is a body to show. */
  get isDressed(): boolean {
    if (this.#next) this.#change();
    return this.rig !== null;
  }

  get stock(): BodyStock | null {
    return this.#worn?.stock ?? null;
  }

  /** Whether there is a horse for them, for those who ride. */
  get hasHorse(): boolean {
    return Boolean(this.#worn?.stock?.horse);
  }

  /** Lets time pass, once it is known where the body is. */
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

  /** Nobody sees them any more. */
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

  /** As seen from `eye`. */
  pose(eye: Vec3): void {
    const { rig, body } = this;
    if (this.#horse) this.#horse.rig.pose(this.#horse.body.matrices);
    if (!rig || !body) return;
    rig.pose(body.matrices);
    this.#light?.hold(rig.leftHand, eye, this.#seconds);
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
