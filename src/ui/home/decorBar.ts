/** The keys of the furnishing mode; there are more while a piece is held. */

import { type Action, PAD_CROSS } from '../../systems/input/actions';
import { buttonText } from '../../systems/input/controlsConfig';
import { input } from '../../systems/input/input';
import { keyOf, keysOf } from '../../systems/input/keyOf';
import type { KeyRow } from '../hud/keyBar';
import { t } from '../words';

const keys = (...actions: readonly Action[]): string => keysOf(actions).join(' ');

/** Keys that move a held piece. Gamepads use the cross, as the sticks move the player. */
const pieceKeys = (one: Action, other: Action, cross: readonly (keyof typeof PAD_CROSS)[]): string =>
  input.device === 'pad' ? cross.map((way) => buttonText(PAD_CROSS[way], true)).join(' ') : keys(one, other);

/** `flies`: whether the player can fly here. */
export function decorKeys(holding: boolean, flies = true): readonly KeyRow[] {
  const { device } = input;
  const touch = device === 'touch';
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
  const looks = {
    keys: t('decor.bar.keys.look'),
    pad: buttonText('Pad11', true),
    touch: t('decor.bar.keys.lookTouch'),
  };
  const turn = pieceKeys('turnLeft', 'turnRight', ['left', 'right']);
  return holding
    ? [
        [t('decor.bar.place'), keyOf('activate')],
        [t('decor.bar.back'), keyOf('swingWeapon')],
        [t('decor.bar.look'), looks[device]],
        [t('decor.bar.turn'), device === 'keys' ? t('decor.bar.keys.turn', { keys: turn }) : turn],
        [t('decor.bar.raise'), pieceKeys('floatUp', 'floatDown', ['up', 'down'])],
        // On touch screens, the buttons for flying raise the piece.
        ...(flies && !touch ? [fly] : []),
      ]
    : [
        [t('decor.bar.take'), keyOf('activate')],
        [t('decor.bar.done'), keyOf('swingWeapon')],
        ...(flies ? [fly] : []),
      ];
}
