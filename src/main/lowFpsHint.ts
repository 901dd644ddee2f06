/** Passes the figures of each second to the hint about low frame rates, which is loaded on first use. */

import type { SecondFigures } from '../systems/pageReport';

type Hint = (figures: SecondFigures) => unknown;

let hint: Hint | null = null;
let asked = false;

export function onSecond(figures: Partial<SecondFigures>): unknown {
  if (hint) return hint(figures as SecondFigures);
  if (asked || figures.scriptMs === undefined) return undefined;
  asked = true;
  // The hint is optional, so a failed load is ignored.
  import('../ui/hud/lowFpsHintHost').then(
    (host) => {
      hint = host.lowFpsHintSecond;
    },
    () => {},
  );
  return undefined;
}
