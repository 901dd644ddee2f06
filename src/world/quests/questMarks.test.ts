import { expect, test } from 'vitest';
import { start } from '../../quests/machine/testQuest';
import { testWorld } from '../testWorld';
import { questMarks } from './questMarks';

test.each([
  ['only the pinned quest', true, 0],
  ['all quests once the tracker shows another one', false, 1],
])('the compass marks the houses of %s', (_, isShown, count) => {
  const { engine, quest } = start('create npc _friend_\n');
  const pinned = engine.startQuest('T')!;
  quest.known.add('_house');
  const { mapId, buildingKey } = quest.getPlace('_house')!.siteDetails;
  const world = testWorld({
    controller: { mode: 'exterior' },
    streamer: { pixelTranslation: () => [0, 0, 0] },
    townHere: () => ({
      plan: {
        location: { mapTableData: { mapId }, mapPixel: { x: 0, y: 0 } },
        blocks: [{ column: 0, row: 0, x: 0, z: 0 }],
      },
      sites: [{ key: buildingKey, building: { position: [50, 0, 50] } }],
    }),
  } as never);
  const journal = {
    pinned: String(pinned.uid),
    followed: isShown ? pinned.uid : quest.uid,
    goal: null,
    sought: '',
  };
  expect(questMarks(world, engine, journal)).toHaveLength(count);
});
