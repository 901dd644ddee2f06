/** Hands each second's figures to the hint for slow machines, which is loaded with the first of them. */

import type { SecondFigures } from '../systems/pageReport';

type Hint = (figures: SecondFigures) => unknown;

let hint: Hint | null = null;
let asked = false;

export function onSecond(figures: Partial<SecondFigures>): unknown {
  if (hint) return hint(figures as SecondFigures);
  if (asked || figures.scriptMs === undefined) return undefined;
  asked = true;
  // Without the hint the page runs on.
  import('../ui/hud/lowFpsHintHost').then(
    (host) => {
      hint = host.lowFpsHintSecond;
    },
    () => {},
  );
  return undefined;
}
