/** How strong the foes of each kind of dungeon are for players of every level. They must never become weaker. */

import { isHumanFoe } from '../../src/core/codes/foes';
import { DUNGEON } from '../../src/core/codes/places';
import { type EncounterPlace, encountersAt } from '../../src/rules/foes/encounters';
import { foeRow } from '../../src/rules/foes/foeTable';

const HIGHEST_LEVEL = 40;
const LEVELS_SHOWN = [1, 5, 10, 15, 20, 25, 30, 35, 40];
/** Fractions of the way from the entrance to the far end. */
const DEPTHS = [0, 0.25, 0.5, 0.75, 1];
const PLACES: readonly (readonly [name: string, place: EncounterPlace])[] = [
  ...Object.entries(DUNGEON),
  ['One room', 'start'],
  ['Flooded', 'flooded'],
];

/** Mean level of the foes that a player meets. */
function meanLevel(place: EncounterPlace, level: number): number {
  const levelOf = (foe: number) => (isHumanFoe(foe) ? level : foeRow(foe).level);
  const met = DEPTHS.flatMap((depth) => encountersAt(place, level, depth));
  return met.reduce((sum, { foe, chance, grown }) => sum + chance * levelOf(foe) * grown, 0) / DEPTHS.length;
}

const curveOf = (place: EncounterPlace): readonly number[] =>
  Array.from({ length: HIGHEST_LEVEL }, (_, index) => meanLevel(place, index + 1));

export function* encounterRows(): Generator<string> {
  yield `foes by place           mean level at ${LEVELS_SHOWN.map((level) => String(level).padStart(4)).join('  ')}`;
  for (const [name, place] of PLACES) {
    const curve = curveOf(place);
    const means = LEVELS_SHOWN.map((level) => curve[level - 1]!.toFixed(1).padStart(6));
    yield `${name.padEnd(37)}${means.join('')}`;
  }
}

/** Places where a player who gains a level meets weaker foes. */
export const brokenCurves = (): string[] =>
  PLACES.flatMap(([name, place]) =>
    curveOf(place).flatMap((mean, index, curve) =>
      index > 0 && mean < curve[index - 1]! - 1e-9
        ? [`${name}: foes are weaker at level ${index + 1} than at ${index}`]
        : [],
    ),
  );
