/*
 * Checks which recall marks survive when a boat is lost, either before the game was saved or
 * during play.
 */
import { expect, it } from 'vitest';
import { Emitter } from '../../core/emitter';
import type { Boat } from '../sailing/boat';
import { testWorld } from '../testWorld';
import { Recall } from './recall';

const MARK = {
  place: { pixel: { x: 100, y: 100 }, outside: [0, 0, 0], yaw: 0, pitch: 0, inside: null },
  name: 'the wilds',
  binding: {
    TemplateMapX: -1,
    TemplateMapY: -1,
    TemplateRegionIndex: -1,
    TemplateLocationIndex: -1,
  },
};

it.each([
  ['on land', {}, true],
  ['on the ship that is sold', { boat: 1 }, false],
  ['on another ship', { boat: 2 }, true],
  ['on a ship that was sold before the game was saved', { boat: 3 }, false],
])('a recall mark %s', (_, on, isKept) => {
  const world = testWorld({});
  const fleet = { gone: new Emitter<[Boat]>() };
  // Boats 1 and 2 are owned while the save loads. Boat 3 is not, so `loaded` already drops its
  // mark.
  const own = new Set([1, 2]);
  world.sea.wayAboard.answer('sailing', (uid) => (own.has(uid) ? { landing: MARK.place as never } : null));
  const recall = new Recall(world, fleet);
  recall.section.load({ ...MARK, ...on });
  recall.section.loaded?.();
  // Ownership must end before the event, because `Recall` ignores the uid in it and asks
  // `wayAboard` again.
  own.delete(1);
  fleet.gone.emit({ uid: 1 } as Boat);
  expect(recall.section.write() !== null).toBe(isKept);
});
