/*
 * Checks the lines of the town hall for a new player and for one who has won a tier, including
 * when the part about other players appears.
 */
import { expect, test } from 'vitest';
import { readArenaProgress } from '../../rules/arena/ladder';
import { t } from '../../text/textManager';
import { arenaHallLines } from './hallLines';

const champions = ['Orc', 'Knight'];
const tally = (wins: number, losses: number) => t('arena.ladder.record', { wins, losses });

// The nameless record in the first case is dropped, and the heading with it. Wilda's 3 beaten
// champions give tier index 2, which is Iron.
test.each([
  [
    'before the first win, without other players',
    { progress: {}, others: [{ champions: 6 }] },
    ['Orc, champion of Sawdust', 'Knight, champion of Copper', tally(0, 0)],
  ],
  [
    'after a champion was beaten, with other players',
    {
      progress: { champs: [true], record: { wins: 9, losses: 2 } },
      others: [{ name: 'Wilda', champions: 3 }],
    },
    [
      'Ann, champion of Sawdust',
      'Knight, champion of Copper',
      tally(9, 2),
      '',
      t('arena.hallTheirs'),
      'Wilda, champion of Iron',
    ],
  ],
])("the hall's lines %s", (_when, { progress, others }, lines) => {
  const ladder = { progress: readArenaProgress(progress), champions, you: 'Ann' };
  expect(arenaHallLines(ladder, others)).toEqual(lines);
});
