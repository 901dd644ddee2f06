/*
 * Tests how OwnPlace finds the piece a ray points at, and which pieces drop to the floor when
 * furniture is carried away. Each test builds a place from a stub ground with only the parts its
 * path reads. The pieces in the house are the test's own objects, so the results can be checked on
 * them directly.
 */
import { expect, it } from 'vitest';
import { makeByName } from '../../rules/items/makeItem';
import { emptyHouse, type PlacedPiece } from '../../rules/property/furnishings';
import type { Fights } from '../fights/fights';
import { testWorld } from '../testWorld';
import { type OwnGround, OwnPlace } from './ownPlace';

it.each([
  {
    piece: 'a sword on the wall',
    item: makeByName('Steel:Longsword'),
    key: '',
    normal: [0, 0, -1],
    height: 1.5,
  },
  { piece: 'a candle on the floor', item: null, key: 'candle', normal: [0, 1, 0], height: 0 },
] as const)('the player can choose what they look at: $piece', ({ item, key, normal, height }) => {
  const piece: PlacedPiece = { id: 1, key, item, position: [0, height, 3], yaw: 0, normal, holds: [] };
  // Sprites are not in the collider: the ray hits the wall behind them.
  const collider = { raycastHit: () => ({ dist: 3.4, key: 'wall' }) };
  const renderer = { hasArchive: () => true, spriteSize: () => ({ w: 0.2, h: 0.3 }) };
  const place = new OwnPlace(
    {
      house: { ...emptyHouse(), pieces: [piece] },
      scene: { stage: { art: { renderer }, collider } },
      // With the frame at the origin and no yaw, saved positions equal scene positions.
      frame: () => ({ position: [0, 0, 0], yaw: 0 }),
    } as unknown as OwnGround,
    testWorld({ origin: { register: () => () => {} } }),
    {} as Fights,
  );
  const eye = [0, 1.6, 0] as const;
  // The ray passes 5 cm below the piece's position: for the sword, y is 1.45 at z = 3, so down is
  // -0.15.
  const down = height - 0.05 - eye[1];
  const far = Math.hypot(down, 3);
  expect(place.lookedAt(eye, [0, down / far, 3 / far], 6)).toBe(piece);
  // This ray misses the piece by 1.8 m, well outside its extent.
  expect(place.lookedAt(eye, [0.6, 0, 0.8], 6)).toBeNull();
});

it('what stands on a table is put on the floor when the table is carried away, and nothing else', () => {
  const at = (id: number, position: PlacedPiece['position'], normal: PlacedPiece['normal'] = [0, 1, 0]) =>
    ({ id, key: 'candle', item: null, position, yaw: 0, normal, holds: [] }) satisfies PlacedPiece;
  // The table is turned by a quarter: two metres long in the room's depth, and one metre wide.
  const table = { position: [5, 3, 5], yaw: Math.PI / 2 } as const;
  // Corners of a box; the quarter turn makes it cover x 4.5 to 5.5 and z 4 to 6, with its top at y
  // = 3.8.
  const positions = Float32Array.of(-1, 0, -0.5, 1, 0.8, 0.5);
  // In order: on the top, beside it (but over an unturned table), on the floor, 0.8 m above the
  // top, and hanging on a wall.
  const pieces = [
    at(1, [5, 3.8, 5.9]),
    at(2, [5.9, 3.8, 5]),
    at(3, [5, 3, 5.2]),
    at(4, [5, 4.6, 5]),
    at(5, [5, 3.5, 5], [1, 0, 0]),
  ];
  const place = new OwnPlace(
    {
      house: { ...emptyHouse(), pieces },
      scene: { stage: { art: { data: { mesh: () => ({ positions }) } } } },
    } as unknown as OwnGround,
    testWorld({ origin: { register: () => () => {} } }),
    {} as Fights,
  );
  // The model number must not be 0, since standingOn then finds nothing.
  place.clearTop(table, 1);
  expect(pieces.map(({ position }) => position[1])).toEqual([3, 3.8, 3, 4.6, 3.5]);
});
