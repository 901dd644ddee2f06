/** Measures lookups of translated texts. */

import { t } from '../../../src/text/textManager';
import { type Figure, type Figures, medianMs } from '../figure';

const LOOKUPS = 20_000;
export const figures: Figures = {
  'text: lookup with a plural'(): Figure {
    const known = new Map([['menu.rail.new', 'New Game']]);
    const all = (look: (round: number) => string) => () => {
      for (let round = 0; round < LOOKUPS; round++) look(round);
    };
    const perLookup = (look: (round: number) => string) => (medianMs(25, all(look)) * 1000) / LOOKUPS;
    return {
      value: perLookup((round) => t('menu.save.agoDays', { n: round % 60 })),
      unit: 'us',
      yardstick: perLookup(() => known.get('menu.rail.new')!),
      yardstickIs: 'a look into a map',
    };
  },
};
