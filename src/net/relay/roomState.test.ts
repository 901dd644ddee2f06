/** A room with public access to `receive`. */

import { expect, test } from 'vitest';
import type { UnknownRecord } from '../../core/loose';
import { spellOf } from '../../rules/magic/spells';
import { poseRow } from '../../rules/online/frames';
import { RoomState } from './roomState';

class Room extends RoomState {
  take(kind: string, frame: UnknownRecord): void {
    this.receive(kind, frame);
  }
}

test('an ignored player is neither seen nor heard until unignored, but their foes and gates still count', () => {
  const ignored = new Set<string>();
  const room = new Room(() => 0, ignored);
  const heard: string[] = [];
  room.line.on(({ text }) => heard.push(text));
  for (const kind of ['spell', 'gateOpened', 'foes'] as const) room.on(kind, () => heard.push(kind));
  room.take('peer', { peer: { id: 'pest', name: 'Pest' } });

  // The room holds this same set, so adding the id already changes which frames it drops.
  // `applyIgnoreList` is still needed to move the existing record out of `peers`, into the ignored
  // ones that are kept.
  ignored.add('pest');
  room.applyIgnoreList('pest');
  expect(room.peers.size).toBe(0);
  // A `poses` frame has no sender, so it passes the ignore check, and the row updates the kept
  // record even while the player is ignored.
  room.take('poses', { rows: [poseRow('pest', { x: 7, y: 0, z: 8, a: 0, mv: 0 })] });
  for (const [kind, more] of [
    ['chat', { text: 'AAAH' }],
    ['spell', { data: spellOf(64) }],
    ['gateOpened', { data: 'gate.1' }],
    ['foes', { data: { foes: [] } }],
  ] as const)
    room.take(kind, { from: 'pest', ...more });
  expect(heard).toEqual(['gateOpened', 'foes']);

  ignored.delete('pest');
  room.applyIgnoreList('pest');
  // This pose arrived while the player was ignored, so it proves that the same record came back.
  expect(room.peers.get('pest')?.pose).toMatchObject({ x: 7, z: 8 });
  room.take('spell', { from: 'pest', data: spellOf(64) });
  expect(heard).toContain('spell');
});
