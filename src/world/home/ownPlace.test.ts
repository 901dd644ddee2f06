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
      frame: () => ({ position: [0, 0, 0], yaw: 0 }),
    } as unknown as OwnGround,
    testWorld({ origin: { register: () => () => {} } }),
    {} as Fights,
  );
  const eye = [0, 1.6, 0] as const;
  const down = height - 0.05 - eye[1];
  const far = Math.hypot(down, 3);
  expect(place.lookedAt(eye, [0, down / far, 3 / far], 6)).toBe(piece);
  expect(place.lookedAt(eye, [0.6, 0, 0.8], 6)).toBeNull();
});
