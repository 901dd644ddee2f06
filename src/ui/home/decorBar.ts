/** The keys of the furnishing mode; there are more while a piece is held. */

import type { Action } from '../../systems/input/actions';
import { input } from '../../systems/input/input';
import { keyOf } from '../../systems/input/keyOf';
import type { KeyRow } from '../hud/keyBar';
import { t } from '../words';

const keys = (...actions: readonly Action[]): string => actions.map(keyOf).join(' ');

export function decorKeys(holding: boolean): readonly KeyRow[] {
  const touch = input.device === 'touch';
  const up = keyOf('jump');
  const down = keyOf('crouch');
  const fly: KeyRow = [
    t('decor.bar.fly'),
    touch
      ? t('decor.bar.keys.flyTouch')
      : t('decor.bar.keys.fly', {
          keys: keys('moveForwards', 'moveLeft', 'moveBackwards', 'moveRight'),
          up,
          down,
        }),
  ];
  return holding
    ? [
        [t('decor.bar.place'), keyOf('activate')],
        [t('decor.bar.back'), keyOf('swingWeapon')],
        [t('decor.bar.look'), t(touch ? 'decor.bar.keys.lookTouch' : 'decor.bar.keys.look')],
        [t('decor.bar.turn'), t('decor.bar.keys.turn', { keys: keys('turnLeft', 'turnRight') })],
        [t('decor.bar.raise'), keys('floatUp', 'floatDown')],
        fly,
      ]
    : [[t('decor.bar.take'), keyOf('activate')], [t('decor.bar.done'), keyOf('swingWeapon')], fly];
}
