/** Somebody whom the player ignores: gone as a person, and still part of the fight. */

import { expect, test } from 'vitest';
import type { Loose } from '../../core/loose';
import { poseRow } from '../../rules/online/frames';
import { HeardRoom } from './heardRoom';

/**
 * `hear` is protected, so this subclass opens it to the test.
 */
class Room extends HeardRoom {
  take(kind: string, frame: Loose): void {
    this.hear(kind, frame);
  }
}

test('whoever is ignored is neither seen nor heard until they are forgiven, but their foes stand for everybody', () => {
  const ignored = new Set<string>();
  const room = new Room(() => 0, ignored);
  const heard: string[] = [];
  room.line.on(({ text }) => heard.push(text));
  room.acted.on((_from, { k }) => heard.push(String(k)));
  room.onFoes = () => heard.push('foes');
  room.take('peer', { peer: { id: 'pest', name: 'Pest' } });

  ignored.add('pest');
  // Changing the set alone moves nobody: this call takes the record out of `peers` and, as the id
  // is now ignored, keeps it among the unseen.
  room.judgeAnew('pest');
  expect(room.peers.size).toBe(0);
  // The frame has no `from`, so it is not dropped, and `recordOf` finds unseen players too.
  room.take('poses', { rows: [poseRow('pest', { x: 7, y: 0, z: 8, a: 0, mv: 0 })] });
  for (const [kind, more] of [
    ['chat', { text: 'AAAH' }],
    ['act', { data: { k: 'spell' } }],
    ['act', { data: { k: 'hurt' } }],
    ['foes', { data: {} }],
  ] as const)
    room.take(kind, { from: 'pest', ...more });
  expect(heard).toEqual(['hurt', 'foes']);

  ignored.delete('pest');
  // The same record returns to `peers` with the pose it was given while hidden.
  room.judgeAnew('pest');
  expect(room.peers.get('pest')?.pose).toMatchObject({ x: 7, z: 8 });
});
