import { expect, it, vi } from 'vitest';
import type { PlacedPiece } from '../../rules/property/furnishings';
import { extentOf, lampOf } from '../../scenes/interior/placedPieces';
import type { Stage } from '../../scenes/stage';
import { DeckFurniture } from '../sailing/deckFurniture';
import { testWorld } from '../testWorld';
import { HeldPiece } from './heldPiece';

const TALL = { w: 0.5, h: 2.2 };

it('a torch drawn as a sprite has the same size in hand, on deck and in a room', () => {
  const createBillboardBatch = vi.fn(() => ({ positions: [[0, 0, 0]], release: () => {} }));
  const renderer = {
    createBillboardBatch,
    createLight: () => ({ position: [0, 0, 0], release: () => {} }),
    decals: { add: () => {} },
    hasArchive: () => true,
    spriteSize: () => TALL,
  };
  const stage = { art: { renderer } } as unknown as Stage;
  const torch: PlacedPiece = {
    key: 'standingTorch',
    item: null,
    id: 1,
    position: [0, 0, 0],
    yaw: 0,
    normal: [0, 1, 0],
    holds: [],
  };
  const held = new HeldPiece(testWorld({}), stage, torch);
  held.draw([0, 0, 0], 0, true);
  held.release();
  new DeckFurniture(stage, 'deck', [torch]).release();
  const drawn = expect.arrayContaining([TALL]);
  expect(createBillboardBatch.mock.calls).toEqual([drawn, drawn]);
  expect(extentOf(stage.art, torch).height).toBe(TALL.h);
  // The flame is at the top of the torch.
  expect(lampOf(stage.art, torch)?.height).toBeGreaterThan(1.8);
});
