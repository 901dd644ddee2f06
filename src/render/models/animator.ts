/** Plays the animations of one rig: changes states by its parameters, and blends the curves of their clips. */

import {
  type AnimationController,
  type AnimationState,
  type AnimationTable,
  curveAt,
  type MotionNode,
} from '../../assets/animationTable';
import type { MutableVec3 } from '../../core/units';

interface Playing {
  readonly state: AnimationState;
  /** In cycles since the state began. */
  time: number;
}

const NOTHING: AnimationState = { name: '', speed: 0, speedParam: null, motion: [], transitions: [] };

/** Blend weights of a node with one child at rest in the middle and others in directions around it. */
function shareInDirections({ positions }: MotionNode, x: number, y: number, shares: number[]): void {
  let towards = 0;
  for (const [child, [px, py]] of positions.entries()) {
    const far = px * px + py * py;
    const share = far === 0 ? 0 : Math.max(0, (x * px + y * py) / far);
    shares[child] = share;
    towards += share;
  }
  for (const [child, [px, py]] of positions.entries()) {
    if (px === 0 && py === 0) shares[child] = Math.max(0, 1 - towards);
    else if (towards > 1) shares[child]! /= towards;
  }
}

function shareAlong({ thresholds }: MotionNode, value: number, shares: number[]): void {
  const last = thresholds.length - 1;
  const above = thresholds.findIndex((threshold) => threshold >= value);
  shares.fill(0, 0, thresholds.length);
  if (above <= 0) shares[above === 0 ? 0 : last] = 1;
  else {
    const [low, high] = [thresholds[above - 1]!, thresholds[above]!];
    shares[above] = (value - low) / (high - low);
    shares[above - 1] = 1 - shares[above]!;
  }
}

const NO_EVENTS = [] as const;

export class Animator {
  /** Called for each event of a clip when it is passed. */
  happens: (event: string) => void = () => {};
  readonly #controller: AnimationController;
  readonly #clips: ReadonlyMap<string, string>;
  readonly #params: Map<string, number>;
  #now: Playing;
  /** The previous state while it fades out, and how far the transition is, 0 to 1. */
  #before: Playing | null = null;
  #change = 1;
  #changeSeconds = 0;

  constructor(
    private readonly table: AnimationTable,
    rig: string,
  ) {
    const known = table.rigs.get(rig);
    if (!known) throw new Error(`[animations] there is no rig "${rig}"`);
    this.#controller = table.controllers.get(known.base)!;
    this.#clips = known.clips;
    this.#params = new Map(this.#controller.params);
    this.#now = { state: this.#state(this.#controller.defaultState), time: 0 };
  }

  get state(): string {
    return this.#now.state.name;
  }

  #state(name: string): AnimationState {
    return this.#controller.states.get(name) ?? NOTHING;
  }

  set(param: string, value: number | boolean): void {
    this.#params.set(param, Number(value));
  }

  #param(name: string): number {
    return this.#params.get(name) ?? 0;
  }

  /** Changes to a state at once, for states without a transition. */
  play(state: string): void {
    if (this.#now.state.name === state) return;
    this.#now = { state: this.#state(state), time: 0 };
    this.#before = null;
    this.#change = 1;
  }

  update(seconds: number): void {
    this.#advance(this.#now, seconds, true);
    if (this.#before) {
      this.#advance(this.#before, seconds, false);
      this.#change = this.#changeSeconds > 0 ? this.#change + seconds / this.#changeSeconds : 1;
      if (this.#change >= 1) this.#before = null;
      return;
    }
    const { state, time } = this.#now;
    for (const { to, duration, exitTime, hasExitTime, conditions } of state.transitions) {
      const waits = hasExitTime && Math.abs(time) % 1 < exitTime;
      if (waits || !conditions.every(({ param, holds }) => (this.#param(param) !== 0) === holds)) continue;
      this.#before = this.#now;
      this.#now = { state: this.#state(to), time: 0 };
      this.#change = 0;
      this.#changeSeconds = duration;
      return;
    }
  }

  #advance(playing: Playing, seconds: number, tells: boolean): void {
    const { state, time } = playing;
    const speed = state.speed * (state.speedParam === null ? 1 : this.#param(state.speedParam));
    playing.time += speed * seconds;
    if (!tells) return;
    const count = this.#findLeaves(state);
    for (let leaf = 0; leaf < count; leaf++) {
      if (this.#weights[leaf]! < 0.5) continue;
      for (const event of this.#clipOf(this.#leaves[leaf]!)?.events ?? NO_EVENTS) {
        // The event's time was passed in this update, even if a new cycle began.
        if (Math.floor(playing.time - event.time) > Math.floor(time - event.time))
          this.happens(event.functionName);
      }
    }
  }

  #clipOf({ clip }: MotionNode) {
    return clip === null ? undefined : this.table.clips.get(this.#clips.get(clip) ?? clip);
  }

  /**
   * Finds the clips of a state and their weights. Returns their number; the next call overwrites `#leaves` and
   * `#weights`.
   */
  #findLeaves({ motion }: AnimationState): number {
    const root = motion[0];
    if (!root) return 0;
    if (root.clip !== null) {
      this.#leaves[0] = root;
      this.#weights[0] = 1;
      return 1;
    }
    const shares = this.#shares;
    if (root.positions.length > 0)
      shareInDirections(root, this.#param(root.param), this.#param(root.paramY), shares);
    else shareAlong(root, this.#param(root.param), shares);
    let count = 0;
    for (let place = 0; place < root.children.length; place++) {
      const node = motion[root.children[place]!];
      if (!node || !(shares[place]! > 0)) continue;
      this.#leaves[count] = node;
      this.#weights[count++] = shares[place]!;
    }
    return count;
  }
  readonly #leaves: MotionNode[] = [];
  readonly #weights: number[] = [];
  readonly #shares: number[] = [];

  /**
   * Blends the current pose of a part into `into`, which holds its rest pose. Returns false, and changes nothing, if
   * no curve moves the part.
   */
  pose(path: number, attribute: string, into: MutableVec3): boolean {
    const moved = this.#moved;
    moved.fill(0);
    let share = this.#add(this.#now, this.#before ? this.#change : 1, path, attribute);
    if (this.#before) share += this.#add(this.#before, 1 - this.#change, path, attribute);
    if (share === 0) return false;
    for (const axis of [0, 1, 2] as const) into[axis] = into[axis] * (1 - share) + moved[axis];
    return true;
  }
  readonly #moved: MutableVec3 = [0, 0, 0];

  /** Adds a state's part of the pose. Returns its total weight. */
  #add(playing: Playing, weight: number, path: number, attribute: string): number {
    let sum = 0;
    const count = this.#findLeaves(playing.state);
    for (let leaf = 0; leaf < count; leaf++) {
      const share = this.#weights[leaf]!;
      const clip = this.#clipOf(this.#leaves[leaf]!);
      const curve = clip?.curves.find((one) => one.path === path && one.attribute === attribute);
      if (!clip || !curve) continue;
      const cycle = clip.loop
        ? playing.time - Math.floor(playing.time)
        : Math.min(1, Math.max(0, playing.time));
      const time = clip.start + cycle * (clip.stop - clip.start);
      sum += share * weight;
      for (const [axis, keys] of curve.components.entries())
        this.#moved[axis]! += curveAt(keys, time) * share * weight;
    }
    return sum;
  }
}
