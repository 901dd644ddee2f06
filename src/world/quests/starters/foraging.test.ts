import { expect, test } from 'vitest';
import { LOCATION } from '../../../core/codes/places';
import { testCharacter } from '../../../rules/testCharacter';
import { testWorld } from '../../testWorld';
import { foragingQuest } from './foraging';

test('a spade finds graves only in the graveyard, not in the woods around it', () => {
  const dig = (metresEast: number) =>
    foragingQuest(
      testWorld({
        player: testCharacter(),
        body: { pos: [metresEast, 0, 400] },
        streamer: { pixelAt: () => ({ x: 5, y: 5 }) },
        location: () => ({ mapTableData: { locationType: LOCATION.Graveyard } }),
        townOn: () => ({ corner: [0, 0, 0], plan: { blocks: [{ x: 358, z: 358 }] } }) as never,
      }),
      'Spade',
    );
  expect([dig(400), dig(200)]).toEqual([expect.stringContaining('GraveRobbingQuest'), null]);
});
