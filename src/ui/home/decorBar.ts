/** The keys of the furnishing mode; there are more while a piece is held. */

import { input } from '../../systems/input/input';
import type { KeyRow } from '../hud/keyBar';
import { t } from '../words';

export function decorKeys(holding: boolean): readonly KeyRow[] {
  const touch = input.device === 'touch';
  return holding
    ? [
        [t('decor.bar.place'), t('decor.bar.keys.place')],
        [t('decor.bar.back'), t('decor.bar.keys.back')],
        [t('decor.bar.look'), t(touch ? 'decor.bar.keys.lookTouch' : 'decor.bar.keys.look')],
        [t('decor.bar.turn'), t('decor.bar.keys.turn')],
        [t('decor.bar.raise'), t('decor.bar.keys.raise')],
        [t('decor.bar.fly'), t(touch ? 'decor.bar.keys.flyTouch' : 'decor.bar.keys.fly')],
      ]
    : [
        [t('decor.bar.take'), t('decor.bar.keys.place')],
        [t('decor.bar.done'), t('decor.bar.keys.back')],
        [t('decor.bar.fly'), t(touch ? 'decor.bar.keys.flyTouch' : 'decor.bar.keys.fly')],
      ];
}
