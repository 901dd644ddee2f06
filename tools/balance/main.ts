/** Lets a hundred characters of every class fight, and prints where a class starves or runs away. */

import { duels } from './duels';

for (const row of duels(1000)) console.log(row);
