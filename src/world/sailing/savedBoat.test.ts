/*
 * Writes a boat to its saved form and reads it back through the schema, with and without furniture
 * on deck.
 */
import { expect, test } from 'vitest';
import { readSaved } from '../../core/schema';
import { HULLS } from '../../life/sea/hulls';
import { makeByName } from '../../rules/items/makeItem';
import type { PlacedPiece } from '../../rules/property/furnishings';
import { launch } from './boat';
import { boatOf, SAVED_BOAT, writeBoat } from './savedBoat';

test('furniture on deck and the items in it are saved with the boat', () => {
  const boat = launch(3, HULLS[1]!, { x: 2e5, z: 2e5, yaw: 1 });
  const place = { position: [0, 1, -2], yaw: 0, normal: [0, 1, 0] } as const;
  const pieces: PlacedPiece[] = [
    { id: 1, key: 'chest', item: null, holds: [makeByName('Oats')], ...place },
    { id: 2, key: '', item: makeByName('Steel:Broadsword'), holds: [], ...place },
  ];
  boat.deck.pieces.push(...pieces);
  const read = (raw: unknown) => boatOf(readSaved(SAVED_BOAT, raw, [])!);
  // Going through JSON text shows that the saved form keeps the pieces as plain data, without
  // sharing objects with the first boat.
  const again = read(JSON.parse(JSON.stringify(writeBoat(boat))));
  expect(again.deck.pieces).toMatchObject(pieces.map(({ key, position }) => ({ key, position })));
  // Each piece gives its own item first, then what it holds: the chest has no item and gives the
  // oats, the second piece gives the sword.
  expect(again.deck.pieces.flatMap(({ item, holds }) => [...(item ? [item] : []), ...holds])).toMatchObject([
    { name: 'Oats' },
    { name: 'Steel Broadsword' },
  ]);
  // Older saves have no `deck`.
  const { deck: _, ...old } = writeBoat(boat);
  expect(read(old).deck.pieces).toEqual([]);
});
