import { expect, test } from 'vitest';
import { t } from '../../text/textManager';
import { arenaHallLines } from './hallLines';

const CHAMPION = { champs: [true, true], record: { wins: 9, losses: 2 } };
const hall = [{ name: 'Wilda', champions: 3 }, { champions: 6 }];
const tally = (wins: number, losses: number) => t('arena.ladder.record', { wins, losses });

test.each([
  ['a player in an empty hall', [{ champions: 6 }], {}, [t('arena.undercroft.hallNone'), tally(0, 0)]],
  [
    'a player who is not in the hall yet',
    hall,
    {},
    [t('arena.undercroft.hallNotYou'), tally(0, 0), '', t('arena.hallTheirs'), 'Wilda, champion of Iron'],
  ],
  [
    'a player among others',
    hall,
    CHAMPION,
    ['Ann, champion of Copper', tally(9, 2), '', t('arena.hallTheirs'), 'Wilda, champion of Iron'],
  ],
])("the hall's lines for %s", (_what, others, ladder, lines) => {
  expect(arenaHallLines({ hall: others, me: { ladder } }, 'Ann')).toEqual(lines);
});
