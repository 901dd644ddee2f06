/**
 * `npm run balance`: simulates a hundred characters of every class and prints how they level and earn, which foes
 * of the arena are too strong, how strong the foes of each kind of dungeon are, and how rare the loot is. Fails if a
 * rule of the balance is broken.
 */

import { parseArgs } from 'node:util';
import { balance } from '../../scripts/commands.mjs';
import { useCombatModules } from '../../src/rules/combat/overhaul';
import { arena } from './arena';
import { careers } from './careers';
import { duels } from './duels';
import { brokenCurves, encounterRows } from './encounters';
import { brokenLoot, lootRows } from './loot';
import { brokenRules } from './rules';
import { brokenWages, wageRows, wages } from './wages';

/** Enough finds of each kind for the rarest things. */
const LOOT_FINDS = 1000;

const { overhaul } = parseArgs(balance).values;
useCombatModules(() => overhaul);

for (const row of duels(300)) console.log(row);
console.log('');
for (const row of careers(100)) console.log(row);
console.log('');
for (const row of arena(20)) console.log(row);
console.log('');
for (const row of encounterRows()) console.log(row);
console.log('');
const paid = wages();
for (const row of wageRows(paid)) console.log(row);
console.log('');
for (const row of lootRows(LOOT_FINDS)) console.log(row);
const broken = [
  ...brokenRules({ fights: 1000, lives: 100 }),
  ...brokenWages(paid),
  ...brokenCurves(),
  ...brokenLoot(LOOT_FINDS),
];
for (const promise of broken) console.error(`\n✘ ${promise}`);
if (broken.length > 0) process.exitCode = 1;
