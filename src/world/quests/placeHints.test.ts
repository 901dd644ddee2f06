import { expect, it } from 'vitest';
import type { Json } from '../../core/saveSection';
import { PlaceHints } from './placeHints';

it('a house that was marked on the town map is still marked after loading, until its quest ends', () => {
  const used = new Set([7, 8]);
  const isUsed = (mapId: number, key: number) => mapId === 1 && used.has(key);
  const [before, after] = [new PlaceHints(isUsed), new PlaceHints(isUsed)];
  for (const key of [7, 8]) before.of(1, key)!.questPlaceResourceHintTypeReceived = 'LocationWasMarkedOnMap';
  used.delete(8);
  const saved = JSON.parse(JSON.stringify(before.section.write())) as Json;
  used.add(8);
  after.section.load(saved);
  const hints = [7, 8].map((key) => after.of(1, key)?.questPlaceResourceHintTypeReceived);
  expect(hints).toEqual(['LocationWasMarkedOnMap', 'None']);
  expect(after.of(1, 9)).toBeNull();
});
