/*
 * Walks a leader round a corner while a follower moves only towards what `track.next` returns,
 * then checks where it ends and which route it took.
 */
import { expect, it } from 'vitest';
import type { MutableVec3 } from '../../core/units';
import { LeaderTrack } from './leaderTrack';

it('a follower who has lost sight of the leader takes the same way around a corner', () => {
  const track = new LeaderTrack();
  const leader = { feet: [0, 0, 0] as MutableVec3 };
  const feet: MutableVec3 = [0, 0, -3];
  const walked: [x: number, z: number][] = [];
  // Ten metres ahead, then ten to the right. A wall blocks the direct way.
  for (let step = 0; step < 90; step++) {
    if (step < 40) leader.feet[step < 20 ? 2 : 0] += 0.5;
    const next = track.next(leader, feet, step < 2);
    const away = Math.hypot(next[0] - feet[0], next[2] - feet[2]);
    if (away < 0.5) continue;
    feet[0] += ((next[0] - feet[0]) / away) * 0.4;
    feet[2] += ((next[2] - feet[2]) / away) * 0.4;
    walked.push([feet[0], feet[2]]);
  }
  // The last print lies at x = 9.5, and the follower halts within 0.5 m of it.
  expect(Math.hypot(feet[0] - 10, feet[2] - 10)).toBeLessThan(2);
  // Points in this area would mean a cut corner.
  expect(walked.filter(([x, z]) => x > 2 && z < 8)).toEqual([]);
});
