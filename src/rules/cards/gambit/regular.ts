/** The NPC's strategy: the best single action, except for random blunders. */

import { pick, type RandomSource } from '../../../core/random';
import { KING } from './army';
import {
  ACTIONS,
  type Action,
  type Battle,
  type Cell,
  type Fighter,
  HAZARDS,
  HEALS,
  reachOf,
  strikesFrom,
} from './battle';

interface Thought {
  readonly action: Action;
  readonly worth: number;
}

const unitWeight = ({ unit }: Fighter): number => (unit === KING ? 3 : 1);
const distance = (a: Cell, b: Cell): number => Math.abs(a.col - b.col) + Math.abs(a.row - b.row);

/** Minimum caution. */
const BOLD = 0.4;

/**
 * What each enemy that can strike a cell takes from its value. Careful players wait out of range of enemies who stand
 * still, or those would only have to shoot. They go towards enemies who move, or those could step in, shoot and step back.
 */
function cautionOf({ log, turn }: Battle, blunders: number): number {
  const lately = log.slice(-2 * ACTIONS);
  const isFoeMoving = lately.some((event) => event.what === 'move' && event.by.side !== turn);
  return isFoeMoving ? BOLD : Math.max(BOLD, 4 - 12 * blunders);
}

/**
 * Value of a cell for a fighter: targets in range and the distance to the enemy king. The own king stays away
 * from enemies.
 */
function cellValue(
  battle: Battle,
  fighter: Fighter,
  cell: Cell,
  foes: readonly Fighter[],
  caution: number,
): number {
  const hazard = battle.hazards.find(({ col, row }) => col === cell.col && row === cell.row);
  const danger = hazard ? HAZARDS[hazard.kind] * 0.6 : 0;
  const threatened = foes.filter((foe) => strikesFrom(battle, foe.unit, foe, cell)).length;
  if (fighter.unit === KING) return -danger - threatened * 4;
  const struck = foes.some((foe) => strikesFrom(battle, fighter.unit, cell, foe));
  const near = Math.min(...foes.map((foe) => distance(cell, foe) + (foe.unit === KING ? 0 : 1)));
  return (struck ? 6 : 0) - near - danger - threatened * caution;
}

export function chooseNpcAction(battle: Battle, blunders: number, random: RandomSource): Action {
  const side = battle.turn;
  const foes = battle.fighters.filter((fighter) => fighter.side !== side);
  const caution = cautionOf(battle, blunders);
  const thoughts: Thought[] = [];
  for (const fighter of battle.fighters) {
    if (fighter.side !== side) continue;
    const { id, unit, health } = fighter;
    for (const foe of foes) {
      if (!strikesFrom(battle, unit, fighter, foe)) continue;
      const share = Math.min(1, unit.attack / foe.health);
      thoughts.push({
        action: { type: 'attack', piece: id, target: foe.id },
        worth: 8 + share * 12 * unitWeight(foe),
      });
    }
    if (battle.potions[side] > 0 && unit.health - health >= HEALS)
      thoughts.push({
        action: { type: 'potion', piece: id },
        worth: (1 - health / unit.health) * 12 * unitWeight(fighter),
      });
    const here = cellValue(battle, fighter, fighter, foes, caution);
    for (const cell of reachOf(battle, fighter)) {
      const worth = cellValue(battle, fighter, cell, foes, caution) - here;
      if (worth > 0)
        thoughts.push({ action: { type: 'move', piece: id, col: cell.col, row: cell.row }, worth });
    }
  }
  if (thoughts.length === 0) return { type: 'end' };
  if (random() < blunders) return pick(random, thoughts).action;
  return thoughts.reduce((best, thought) => (thought.worth > best.worth ? thought : best)).action;
}
