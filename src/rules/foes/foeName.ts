/** What players read as a foe's name: its own, or its kind with its age or rank. */

import { t } from '../../text/textManager';
import type { Entity } from '../entity';
import { nameOf } from '../tableNames';
import { RANK } from './captains';
import { FOES } from './foeTable';

/** Strength compared to its kind from which a foe is called old. */
const OLD_GROWTH = 1.5;

export function foeName({ careerIndex, name, grown = 1, rank = 0 }: Entity): string {
  const called = nameOf('foe', name);
  const row = FOES.find(({ id }) => id === careerIndex);
  // Companions have names of their own. So have foes of older saves, such as "Young Harpy".
  if (row?.name !== name) return called;
  // Animals and monsters are called leaders, not captains.
  const captain = row.kind === 'humanoid' ? 'captain' : 'leader';
  // Foes that come back for the player can rise above captains.
  if (rank > 0) return t(`foe.rank.${rank >= RANK.captain ? captain : 'seasoned'}`, { name: called });
  const age = grown < 1 ? 'young' : grown >= OLD_GROWTH ? 'old' : null;
  return age ? t(`foe.${age}.${row.kind}`, { name: called }) : called;
}
