/*
 * Checks that a seat counts as taken only by someone on its own floor: 3.4 m up exceeds the 2 m
 * limit, 0 does not.
 */
import { expect, test } from 'vitest';
import { t } from '../text/textManager';
import { seat } from './furniture';
import type { Stage } from './stage';

test('a person on the floor above does not occupy a chair', () => {
  const under = (height: number) => {
    const stage = { creatures: { all: [{ feet: [0, height, 0], dead: false }] } } as unknown as Stage;
    return seat(stage, [0, 0, 0], 0, 0.46).name();
  };
  expect([under(3.4), under(0)]).toEqual([t('chair.chair'), t('chair.taken')]);
});
