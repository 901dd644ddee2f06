/*
 * Drives a `Rigging` with the real animation table in steps of 0.1 seconds, first rowing and then
 * under sail, and checks the state in which the helm's animator ends.
 */
import { expect, it } from 'vitest';
import source from '../../../data/animations/boats.json';
import { readAnimationTable } from '../../assets/animationTable';
import { Animator } from '../../render/models/animator';
import type { SceneNode } from '../../render/models/prefabs';
import { Rigging } from './rigging';

it('a boat that was rowed and then sets sail stops rowing', () => {
  const animator = new Animator(readAnimationTable(source), 'skiff/Rudder');
  const root = { name: 'skiff', path: 0, children: [], getComponents: () => [{ animator }] };
  const node = { ...root, walk: () => [root] } as unknown as SceneNode;
  // A rowlock is needed: without one the helm counts as sailing even with no sail set.
  const rigging = new Rigging({ rowlock: [0, 0, 0] } as never, node, () => {});
  const sail = (seconds: number, motion: { set: number; stroke: (at: number) => number }) => {
    for (let at = 0; at < seconds; at += 0.1) {
      const now = { turning: 0, speed: 2, yaw: 0, trim: 0, headsail: 0, sheet: 0, set: motion.set };
      const wind = { yaw: 0, speed: 5 };
      rigging.update(
        { ...now, stroke: motion.stroke(at) } as never,
        wind as never,
        { isSteered: true, isDoorOpen: false },
        0.1,
      );
    }
    return animator.state;
  };
  // The stroke grows by 3 radians per second, about 0.48 strokes, which counts as rowing. It ends
  // at 3.6, where the next call holds it, so no further stroke is seen.
  expect(sail(1.3, { set: 0, stroke: (at) => at * 3 })).toBe('Rowing');
  expect(sail(2, { set: 1, stroke: () => 3.6 })).toBe('Sailing');
});
