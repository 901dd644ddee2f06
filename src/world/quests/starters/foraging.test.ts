/*
 * Checks the choice of a foraging quest by place, and the fatigue that is read from quest scripts.
 * The scripts are the game's real quest files, so a changed cost in them also changes the expected
 * numbers here.
 */
import { expect, test } from 'vitest';
import plants from '../../../../data/quests/foraging/ForageAridPlantsQuest.txt?raw';
import graveRobbing from '../../../../data/quests/foraging/GraveRobbingQuest.txt?raw';
import { LOCATION } from '../../../core/codes/places';
import { QuestLibrary } from '../../../quests/script/library';
import { testCharacter } from '../../../rules/testCharacter';
import { testWorld } from '../../testWorld';
import { fatigueOf, foragingQuest } from './foraging';

test('a spade finds graves only in the graveyard, not in the woods around it', () => {
  const dig = (metresEast: number) =>
    foragingQuest(
      testWorld({
        player: testCharacter(),
        body: { pos: [metresEast, 0, 400] },
        streamer: { pixelAt: () => ({ x: 5, y: 5 }) },
        // The location is the graveyard at both distances, so the position alone decides.
        location: () => ({ mapTableData: { locationType: LOCATION.Graveyard } }),
        townOn: () => ({ corner: [0, 0, 0], plan: { blocks: [{ x: 358, z: 358 }] } }) as never,
      }),
      'Spade',
    );
  // At 400 m east the player is near the block at 358, at 200 m not. The name is matched in part
  // because its suffix depends on strength.
  expect([dig(400), dig(200)]).toEqual([expect.stringContaining('GraveRobbingQuest'), null]);
});

test('work needs as much fatigue as its quest costs, in the start-up or in a task', () => {
  const library = new QuestLibrary();
  library.loadQuestPack({ scripts: { 'GRAVES.txt': graveRobbing, 'PLANTS.txt': plants }, tables: {} });
  // The greatest cost among all lines of a quest counts, not the sum.
  expect(['GRAVES', 'PLANTS'].map((key) => fatigueOf(library.definition(key)!))).toEqual([30, 15]);
});
