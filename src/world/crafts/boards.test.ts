/*
 * Checks the message shown when a town is freed. The map is a single cell of region 1 with climate
 * 231, so that climate holds all of the region's land.
 */
import { expect, onTestFinished, test } from 'vitest';
import { newWork } from '../../rules/crafts/workRecord';
import { testCharacter } from '../../rules/testCharacter';
import { onHudText } from '../../ui/notify';
import { testWorld } from '../testWorld';
import { postWork } from './boards';
import type { Work } from './work';

test('a player who frees a town reads which guild pays for it', () => {
  const world = testWorld({
    player: testCharacter(),
    clock: { worldMinutes: 0 },
    climateHere: () => 231,
    location: () => ({ regionIndex: 1, storedName: 'Ashford', mapTableData: { mapId: 7 } }),
    data: {
      maps: {
        getRegion: () => ({ storedName: 'Corvelline' }),
        planes: { climates: new Uint8Array([231]), regions: new Uint8Array([1]) },
      },
    },
  });
  const told: string[] = [];
  onTestFinished(onHudText((line) => told.push(line)));
  postWork(world, { record: newWork() } as Work);
  world.events.townFreed.emit();
  // Comparing the whole list also proves that exactly one line appears, so just one contract paid
  // out.
  expect(told).toEqual([
    expect.stringMatching(/ pays the defenders of the towns of Corvelline .*238 gold paid to you/),
  ]);
});
