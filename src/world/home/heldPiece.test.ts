import { expect, it, vi } from 'vitest';
import type { FloatingOrigin } from '../../core/floatingOrigin';
import type { PlacedPiece } from '../../rules/property/furnishings';
import { extentOf, lampOf, PlacedPieces } from '../../scenes/interior/placedPieces';
import type { Stage } from '../../scenes/stage';
import { DeckFurniture } from '../sailing/deckFurniture';
import { testWorld } from '../testWorld';
import { HeldPiece } from './heldPiece';

const TALL = { w: 0.5, h: 2.2 };
const piece = (key: string): PlacedPiece => ({
  key,
  item: null,
  id: 1,
  position: [0, 0, 0],
  yaw: 0,
  normal: [0, 1, 0],
  holds: [],
});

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
  const torch = piece('standingTorch');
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

it('a chandelier has no shadow in the air below it', () => {
  const createFlats = vi.fn(function* () {
    yield;
    return { release: () => {} };
  });
  const renderer = {
    createFlats,
    createLight: () => ({ release: () => {} }),
    hasArchive: () => true,
    spriteSize: () => TALL,
  };
  const stage = { art: { renderer } } as unknown as Stage;
  const origin = { register: () => () => {} } as unknown as FloatingOrigin;
  new PlacedPieces(stage, (point) => point, origin, 'home/').show([piece('chandelier'), piece('brazier')]);
  const floats = (is: boolean) => expect.objectContaining({ floats: is }) as unknown;
  expect(createFlats).toHaveBeenCalledWith([floats(true), floats(false)], expect.anything());
});
