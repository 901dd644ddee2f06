/*
 * Checks the way from a party entry to a painted portrait: which fields the descriptor takes over,
 * which archive a figure reads, and how `Portraits` shares and remembers loads. Mocks stand in for
 * the loaders and boxes, so call counts show what was requested or painted. Loads finish
 * asynchronously, so the `Portraits` tests wait for `settle` before they count.
 */
import { expect, it, vi } from 'vitest';
import { faceDescriptor, faceKeyOf, type PartyEntry } from '../../rules/character/facePose';
import { createFaceLoader, type FaceBox, Portraits } from './portraits';

const somebody = { race: 'nord', gender: 'male', face: 3, id: 'a' } as const;
const friend: PartyEntry = { ...somebody, kind: 'member' };
const resident: PartyEntry = { ...somebody, kind: 'resident' };

it.each([
  ['the player', friend, 'a', {}],
  ['another player', friend, 'b', { kin: true }],
  ['a friend before the player is known', friend, null, {}],
  ['a resident', { ...resident, residentFace: 0, residentId: 7 }, 'b', { common: 0, resident: '7' }],
  ['a resident without an id', { ...resident, residentFace: 4 }, 'b', { common: 4 }],
  ['a former foe, who has only a figure', { ...resident, figure: 420 }, 'b', { figure: 420 }],
  ['a resident with an invalid face number', { ...resident, residentFace: 2.5, residentId: 7 }, 'b', {}],
])('the face of %s', (_, entry, currentId, more) => {
  // `toEqual` ignores properties that are undefined, so the descriptor may carry unused fields
  // that way.
  expect(faceDescriptor(entry, { currentId })).toEqual({ race: 'nord', gender: 'male', face: 3, ...more });
});

it('a figure is loaded from its own archive', async () => {
  const read = vi.fn(async () => null);
  await createFaceLoader(read)({ race: 'nord', gender: 'male', face: 3, figure: 420 });
  expect(read).toHaveBeenCalledExactlyOnceWith(420);
});

const art = { width: 8, height: 8 } as ImageData;
const box = () => ({ faceKey: '', paint: vi.fn() }) satisfies FaceBox;
const face = faceDescriptor(friend, { currentId: null });
/**
 * A timer callback runs after the pending microtasks, so the mocked loads and their follow-up
 * steps are done by then.
 */
const settle = () => new Promise((done) => setTimeout(done));

it('a face is loaded once for all boxes, and a late one does not replace a newer face', async () => {
  const load = vi.fn(async () => art);
  const portraits = new Portraits(load);
  const [first, second, moved] = [box(), box(), box()];
  for (const one of [first, second, moved]) portraits.request(one, faceKeyOf(face), face);
  // The load is still under way here; the changed key makes `request` skip the paint when the art
  // arrives.
  moved.faceKey = 'another face';
  await settle();
  expect(load).toHaveBeenCalledTimes(1);
  expect([first, second, moved].map(({ paint }) => paint.mock.calls.length)).toEqual([1, 1, 0]);
});

it('unreadable faces cause one warning and are not requested again', async () => {
  const warn = vi.spyOn(console, 'warn').mockImplementation(() => {});
  const load = vi.fn(() => {
    throw new Error('no art');
  });
  const portraits = new Portraits(load);
  // The second 'a' comes after the first has settled as null, so three requests make only two
  // loads.
  for (const key of ['a', 'b', 'a']) {
    portraits.request(box(), key, face);
    await settle();
  }
  expect(load).toHaveBeenCalledTimes(2);
  expect(warn.mock.calls).toEqual([['[party] portrait art unavailable:', 'no art']]);
  warn.mockRestore();
});
