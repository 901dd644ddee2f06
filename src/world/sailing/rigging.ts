/** Animates the moving parts of a boat: tiller or wheel, oars, sails and the cabin door. */

import { clamp } from '../../core/maths/scalar';
import type { MutableVec3 } from '../../core/units';
import type { Wind } from '../../land/weather/wind';
import type { Condition } from '../../life/sea/condition';
import { headsailDrive, type Motion, sailDrive } from '../../life/sea/handling';
import type { Hull } from '../../life/sea/hulls';
import type { Animator } from '../../render/models/animator';
import type { SceneNode } from '../../render/models/prefabs';

/** Turning rate, in radians per second, at which the helm is shown hard over. */
const HARD_OVER = 0.3;
/**
 * Drive of a sail, as a fraction of the greatest, below which it only flaps and from which it is shown full.
 */
const [FLAPPING_DRIVE, FULL_DRIVE] = [0.06, 0.55];
/** Radians from the wind's direction within which the wind blows into the sail from ahead. */
const ABACK = 0.45;
/** Greatest change of a sail's belly per second. */
const FILL_RATE = 1.4;
/** Smallest width of a rolled headsail, and height of a wholly torn sail, as fractions of the whole. */
const [ROLLED_WIDTH, TORN_HEIGHT] = [0.05, 0.35];
const DEGREES = 180 / Math.PI;

interface Moving {
  readonly animator: Animator;
  /** The nodes that this animator may move. */
  readonly parts: readonly SceneNode[];
}

/** The animated nodes below `node`, except those with an animator of their own. */
function movedBy(node: SceneNode): SceneNode[] {
  const others = node.children.filter((child) => child.getComponents('Animator').length === 0);
  return [...(node.path > 0 ? [node] : []), ...others.flatMap(movedBy)];
}

export class Rigging {
  readonly #moving: readonly Moving[];
  readonly #helm: Animator | undefined;
  readonly #sails: readonly Animator[];
  readonly #stay: Animator | undefined;
  readonly #door: Animator | undefined;
  readonly #nodes: Readonly<Record<'yard' | 'canvas' | 'furled' | 'sheet', readonly SceneNode[]>>;
  readonly #pose: MutableVec3 = [0, 0, 0];
  #stroke = 0;
  #wind = 0;

  constructor(
    private readonly hull: Hull,
    root: SceneNode,
    /** Called when an oar enters the water. */
    dips: () => void,
  ) {
    const nodes = [...root.walk()];
    const named = (name: string) => nodes.filter((node) => node.name === name);
    const animators = (from: readonly SceneNode[]): readonly Animator[] =>
      from.flatMap((node) => node.getComponents('Animator').flatMap(({ animator }) => animator ?? []));
    this.#moving = nodes.flatMap((node) =>
      animators([node]).map((animator) => ({ animator, parts: movedBy(node) })),
    );
    this.#nodes = {
      yard: named('yard'),
      canvas: named('canvas'),
      furled: named('furled'),
      sheet: named('sheet'),
    };
    this.#sails = animators(this.#nodes.yard);
    [this.#helm] = animators([root]);
    [this.#stay] = animators(named('stay'));
    [this.#door] = animators(named('door'));
    if (this.#helm) this.#helm.happens = (event) => event === 'OarEvent_In' && dips();
  }

  update(
    motion: Motion,
    wind: Wind,
    { isSteered, isDoorOpen }: { readonly isSteered: boolean; readonly isDoorOpen: boolean },
    seconds: number,
  ): void {
    this.#steer(motion, isSteered, seconds);
    this.#fill(motion, wind, seconds);
    this.#door?.set('Opened', isDoorOpen);
    this.#door?.update(seconds);
    for (const { animator, parts } of this.#moving) for (const part of parts) this.#applyPose(animator, part);
  }

  #steer({ stroke, turning, set, speed }: Motion, isSteered: boolean, seconds: number): void {
    const helm = this.#helm;
    if (!helm) return;
    const strokes = (stroke - this.#stroke) / (Math.PI * 2) / Math.max(seconds, 1e-3);
    this.#stroke = stroke;
    // A wheel is turned in the same way under sail and under oars.
    const isSailing = set > 0.5 || this.hull.rowlock === null;
    const rows = Math.abs(strokes) > 0.01 && Math.abs(strokes) < 5;
    if (!isSteered && !rows && Math.abs(speed) < 0.3) helm.play('Disembarked');
    else if (helm.state === 'Disembarked') helm.play(isSailing ? 'Sailing' : 'Rowing');
    const over = clamp(turning / HARD_OVER, -1, 1);
    helm.set('Sailing', isSailing);
    helm.set('TurnAngle', over);
    helm.set('RowZ', rows ? Math.sign(strokes) : 0);
    helm.set('RowX', over * (Math.abs(speed) < 1 ? 1 : 0.35));
    // When the sails are set, the last stroke goes on to its end.
    helm.set('RowSpeed', rows ? Math.abs(strokes) : Number(isSailing));
    helm.update(seconds);
  }

  #fill(motion: Motion, wind: Wind, seconds: number): void {
    const drive = sailDrive(this.hull, motion.yaw, wind, motion.trim);
    const offEye = Math.abs(Math.cos((motion.yaw - wind.yaw) / 2)) * 2;
    const fills = drive > FLAPPING_DRIVE ? clamp(drive / FULL_DRIVE, 0.3, 1) : offEye < ABACK ? -0.7 : 0;
    this.#wind += clamp(fills - this.#wind, -FILL_RATE * seconds, FILL_RATE * seconds);
    for (const sail of this.#sails) {
      sail.play(motion.set > 0.02 ? 'Unstowed' : 'Stowed');
      sail.set('Wind', this.#wind);
      sail.update(seconds);
    }
    const stay = this.#stay;
    if (!stay) return;
    const pull = headsailDrive(this.hull, motion.yaw, wind, motion.sheet);
    stay.play(motion.headsail > 0.02 ? 'Unstowed' : 'Stowed');
    stay.set('Wind', Math.sign(motion.sheet) * clamp(pull / FULL_DRIVE, 0, 1));
    stay.update(seconds);
  }

  /** Applies the animator's pose to a node, or its rest pose if no curve moves it. */
  #applyPose(animator: Animator, part: SceneNode): void {
    const pose = this.#pose;
    const { turned, scale } = part.rest;
    for (const axis of [0, 1, 2] as const) pose[axis] = turned[axis];
    if (animator.pose(part.path, 'euler', pose)) part.turn(pose);
    for (const axis of [0, 1, 2] as const) pose[axis] = scale[axis];
    if (!animator.pose(part.path, 'scale', pose)) return;
    for (const axis of [0, 1, 2] as const) part.localScale[axis] = pose[axis];
  }

  /** Turns the yards and scales the sails to how far they are set and how torn they are. */
  trim({ set, trim, headsail, sheet }: Motion, { sails }: Condition): void {
    const isSet = set > 0.02;
    const { yard, canvas, furled, sheet: sheets } = this.#nodes;
    for (const node of yard) node.turn([0, trim * DEGREES, 0]);
    for (const node of canvas) {
      node.activeSelf = isSet;
      node.localScale[1] = set * (TORN_HEIGHT + (1 - TORN_HEIGHT) * sails);
    }
    for (const node of furled) node.activeSelf = !isSet;
    for (const node of sheets) {
      node.turn([0, -sheet * headsail * DEGREES, 0]);
      node.localScale[2] = Math.max(ROLLED_WIDTH, headsail);
    }
  }
}
