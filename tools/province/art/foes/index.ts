/** The figure of every foe, by its id. */

import { FOE, isWomanFoe } from '../../../../src/core/codes/foes';
import { BEAR, HORSE, RAT, TIGER } from '../figures/animals';
import { beastFigure } from '../figures/beast';
import { CLASS_LOOKS } from '../figures/classes';
import type { Figure } from '../figures/figure';
import { type Look, personFigure } from '../figures/person';
import { bat, dragonling, scorpion, slaughterfish, spider } from './crawlers';
import { DAEDRA_LOOKS } from './daedra';
import { ORC_LOOKS } from './orcs';
import { seaSerpent } from './serpent';
import { skeletalWarrior, UNDEAD_LOOKS } from './undead';
import { centaur, WILD_LOOKS } from './wildfolk';

/**
 * With a spread, a later table wins, so an id given in two of them would silently take the look of
 * the lower one.
 */
const LOOKS: Readonly<Record<number, Look>> = {
  ...CLASS_LOOKS,
  ...ORC_LOOKS,
  ...UNDEAD_LOOKS,
  ...DAEDRA_LOOKS,
  ...WILD_LOOKS,
};

/**
 * These figures are made once, when the module loads, and shared by all callers.
 */
const FIGURES: Readonly<Record<number, Figure>> = {
  [FOE.GiantRat]: beastFigure(RAT),
  [FOE.GrizzleyBear]: beastFigure(BEAR),
  [FOE.SabretoothTiger]: beastFigure(TIGER),
  [FOE.Horse]: beastFigure(HORSE),
  [FOE.GiantBat]: bat,
  [FOE.Spider]: spider,
  [FOE.GiantScorpion]: scorpion,
  [FOE.Slaughterfish]: slaughterfish,
  [FOE.Dragonling]: dragonling(false),
  [FOE.DragonlingSouless]: dragonling(true),
  [FOE.SkeletalWarrior]: skeletalWarrior,
  [FOE.Centaur]: centaur,
  [FOE.SeaSerpent]: seaSerpent,
};

export function foeFigure(foe: number): Figure {
  // A ready figure goes before a look. For an id with neither, the `&&` stops before personFigure
  // and leaves undefined for the check below. `female` follows the spread, so the id decides it,
  // whatever the look holds. A person's figure is built anew on each call.
  const figure = FIGURES[foe] ?? (LOOKS[foe] && personFigure({ ...LOOKS[foe], female: isWomanFoe(foe) }));
  if (!figure) throw new Error(`[foes] nobody paints foe ${foe}`);
  return figure;
}
