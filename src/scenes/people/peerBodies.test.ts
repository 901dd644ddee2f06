/*
 * Tests which bodies get a pose in a frame when the budget is too small for all. `Trial` keeps the
 * real ranking and sorting but replaces the posing step, so plain records are enough as bodies.
 * These keep their flags from one `frame` call to the next, which is how a skipped body gains
 * priority.
 */
import { expect, it } from 'vitest';
import type { BodyWardrobe } from './bodyWardrobe';
import { type DueBody, PeerBodies, type PeerBody } from './peerBodies';

interface Seen extends DueBody {
  inView: boolean;
  name: string;
}

/** Records which bodies would be posed, instead of posing them. */
class Trial extends PeerBodies {
  skinned: string[] = [];

  constructor(budget: number) {
    // Only `create` needs the wardrobe, and no test calls it.
    super(null as unknown as BodyWardrobe);
    this._skinBudget = budget;
  }

  override _step(body: PeerBody, _seconds: number, skin: boolean): void {
    const seen = body as unknown as Seen;
    if (!skin) return;
    // Sets the same flags as the real step; otherwise a body would keep its high rank.
    Object.assign(seen, { posed: true, owed: false, stale: false });
    this.skinned.push(seen.name);
  }

  frame(...bodies: Seen[]): string {
    this.skinned = [];
    this._due.push(...(bodies as unknown as PeerBody[]));
    this.update(1 / 60, [0, 0, 0]);
    return this.skinned.sort().join('');
  }
}

/**
 * By default a body is due in every frame, since a squared distance of 1 gives a cadence of 1.
 */
const seen = (name: string, more: Partial<Seen> = {}): Seen => ({
  name,
  rank: 0,
  posed: true,
  rig: {},
  inView: true,
  owed: false,
  stale: false,
  phase: 0,
  d2: 1,
  posedIn: 0,
  ...more,
});

it('a body that was skipped in one frame comes first in the next', () => {
  const trial = new Trial(2);
  const crowd = [...'abcde'].map((name) => seen(name));
  const first = trial.frame(...crowd);
  const second = trial.frame(...crowd);
  const third = trial.frame(...crowd);
  expect(first).toHaveLength(2);
  expect(second).toHaveLength(2);
  // The frames pose ab, cd and ae: e was owed longest, then a wins the tie with b.
  expect([...new Set(first + second + third)].sort().join('')).toBe('abcde');
  expect(trial._due).toEqual([]);
});

it('a body without a pose is posed at once and takes the place of others', () => {
  const trial = new Trial(1);
  const new3 = [...'xyz'].map((name) => seen(name, { posed: false, inView: false }));
  const set = seen('s', { rig: { thirdActive: false } });
  const old = seen('o');
  // Rank 3 ignores the budget but uses it up, so nothing is left for `old`.
  expect(trial.frame(old, set, ...new3)).toBe('sxyz');
  expect(old.owed).toBe(true);
});

it('a body that becomes visible again is posed at once at any distance', () => {
  const trial = new Trial(4);
  const far = seen('f', { inView: false, d2: 60 * 60, phase: 1 });
  expect(trial.frame(far)).toBe('');
  expect(far.stale).toBe(true);
  far.inView = true;
  expect(trial.frame(far)).toBe('f');
  const frames = Array.from({ length: 10 }, () => trial.frame(far)).join('');
  // At 60 m the cadence is 5: with phase 1, frames 4 and 9 of 3 to 12 are due.
  expect(frames).toBe('ff');
});
