import { walkingPath } from '../towns/walkingPath';
import type { Road } from './wayfarers';

/** A straight road of this length in metres. */
export const testRoad = (length: number): Road => ({
  key: '1>2',
  from: 'Here',
  to: 'There',
  there: { x: 9, y: 0 },
  path: walkingPath([
    [0, 0],
    [length, 0],
  ]),
});
