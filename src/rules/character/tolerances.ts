/** How tables write what somebody takes badly or not at all: Fire:Immune Frost:LowTolerance. */

import { type Cell, oneOf } from '../../core/table';
import { TOLERATED, type Tolerance, type Tolerated } from '../entity';

export const taken: Cell<readonly [Tolerated, Tolerance]> = (cell) => {
  const [what = '', how = ''] = cell.split(':');
  return [
    oneOf(TOLERATED)(what),
    oneOf(['normal', 'Resistant', 'Immune', 'LowTolerance', 'CriticalWeakness'])(how),
  ];
};
