/** The page's pointer for a gamepad's left stick. */

import { axis, type PadLike, type PadRect } from './padWalk';

export const DOOR_CURSOR_DEADZONE = 0.19;

/** The pointer's motion. The game passes it in, so that the launcher need not load it. */
export interface CursorLaw<
  Feel extends { vx: number; vy: number } = { vx: number; vy: number },
  Target = unknown,
> {
  /** Pixels per second at full lean. */
  readonly SPEED: number;
  readonly PULL_RADIUS: number;
  createState(): Feel;
  assist(): boolean;
  pullTarget(rects: readonly PadRect[], x: number, y: number): (Target & { readonly inside: boolean }) | null;
  step(feel: Feel, options: CursorStep<Target>): { readonly dx: number; readonly dy: number };
  linear(h: number, v: number, dt: number, scale: number): { readonly dx: number; readonly dy: number };
}

/** `h` is the lean to the right, `v` the lean upwards, `dt` the time step in seconds. */
export interface CursorStep<Target = unknown> {
  readonly h: number;
  readonly v: number;
  readonly dt: number;
  readonly deadzone: number;
  readonly speed: number;
  readonly over: boolean;
  readonly target: Target | null;
  readonly at: { readonly x: number; readonly y: number };
}

export interface DoorCursor {
  readonly law: CursorLaw;
  readonly feel: { vx: number; vy: number };
  at: { x: number; y: number } | undefined;
  out: boolean;
}

export interface CursorEnvironment {
  readonly width: number;
  readonly height: number;
  /** The rectangle of the control under a point. */
  controlAt(x: number, y: number): PadRect | undefined;
  readonly speed?: number;
}

/** Moves the pointer by one frame. Returns true if it moved. */
export function padDoorCursorFrame(
  pad: PadLike,
  cursor: DoorCursor,
  dt: number,
  env: CursorEnvironment,
): boolean {
  const [h, v] = [axis(pad, 0), -axis(pad, 1)];
  const live = Math.hypot(h, v) > DOOR_CURSOR_DEADZONE;
  if (!cursor.out && !live) return false;
  cursor.out = true;
  cursor.at ??= { x: env.width / 2, y: env.height / 2 };
  const { law, at } = cursor;
  const speed = env.speed ?? law.SPEED;
  let move = { dx: 0, dy: 0 };
  if (law.assist()) {
    const near = controlNear(env, at, law.PULL_RADIUS);
    const target = near ? law.pullTarget([near], at.x, at.y) : null;
    const over = target?.inside === true;
    move = law.step(cursor.feel, { h, v, dt, deadzone: DOOR_CURSOR_DEADZONE, speed, over, target, at });
  } else if (live) move = law.linear(h, v, dt, speed / law.SPEED);
  if (Math.abs(move.dx) < 0.05 && Math.abs(move.dy) < 0.05) return false;
  at.x = Math.min(env.width - 1, Math.max(0, at.x + move.dx));
  at.y = Math.min(env.height - 1, Math.max(0, at.y + move.dy));
  return true;
}

function controlNear(
  env: CursorEnvironment,
  at: { x: number; y: number },
  radius: number,
): PadRect | undefined {
  let found = env.controlAt(at.x, at.y);
  for (let turn = 0; turn < 8 && !found; turn++) {
    const angle = (turn * Math.PI) / 4;
    found = env.controlAt(at.x + radius * Math.cos(angle), at.y + radius * Math.sin(angle));
  }
  return found && found.width > 0 ? found : undefined;
}
