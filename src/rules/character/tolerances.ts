/** Parses a tolerance from the tables, as Fire:Immune or Frost:LowTolerance. */

import { type Cell, oneOf } from '../../core/table';
import { TOLERATED, type Tolerance, type Tolerated } from '../entity';

export const taken: Cell<readonly [Tolerated, Tolerance]> = (cell) => {
  const [what = '', how = ''] = cell.split(':');
  return [
    oneOf(TOLERATED)(what),
    oneOf(['normal', 'Resistant', 'Immune', 'LowTolerance', 'CriticalWeakness'])(how),
  ];
};
