/** The key or pad button that does something, drawn as the player knows it. */

import { signal } from '@preact/signals';
import type { Action, KeyCode } from '../../systems/input/actions';
import { readBindings } from '../../systems/input/bindings';
import { buttonText } from '../../systems/input/controlsConfig';
import { input } from '../../systems/input/input';
import { padGlyph } from './padGlyphsHD';

const padInUse = signal(false);
input.deviceChanged.on((device) => {
  padInUse.value = device === 'pad';
});

/** A fixed key with its twin on the pad. */
export function KeyPrompt({ code, pad }: { readonly code: KeyCode; readonly pad?: KeyCode }) {
  if (padInUse.value) return pad ? <kbd class="key">{padGlyph(pad) ?? buttonText(pad)}</kbd> : null;
  return <kbd class="key">{buttonText(code)}</kbd>;
}

/** The key that the player gave to an action, with what it does. */
export function ActionPrompt({ action, label }: { readonly action: Action; readonly label: string }) {
  const { primary, secondary, pad } = readBindings()[action];
  const code = primary ?? secondary;
  return (
    <span class="prompt">
      {code && <KeyPrompt code={code} {...(pad ? { pad } : {})} />} {label}
    </span>
  );
}
