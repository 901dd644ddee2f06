/** What a new character is told on waking: the few keys without which nothing goes on. */

import type { Action } from '../../systems/input/actions';
import { readBindings } from '../../systems/input/bindings';
import { buttonText } from '../../systems/input/controlsConfig';
import { input } from '../../systems/input/input';
import { t } from '../../text/textManager';
import { hudText } from '../../ui/notify';

const LINES: readonly (readonly [text: string, action: Action])[] = [
  ['first.use', 'activate'],
  ['first.fight', 'readyWeapon'],
  ['first.pack', 'inventory'],
];

export function sayFirstWords(): void {
  for (const [text, action] of LINES) {
    const { primary, secondary, pad } = readBindings()[action];
    const code = input.device === 'pad' ? pad : (primary ?? secondary);
    hudText(t(text, { key: buttonText(code) }));
  }
}
