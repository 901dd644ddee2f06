/** The key or pad button that does something, drawn as the player knows it. */

import { signal } from '@preact/signals';
import { useLayoutEffect, useRef } from 'preact/hooks';
import type { Action, KeyCode } from '../../systems/input/actions';
import { readBindings } from '../../systems/input/bindings';
import { buttonText } from '../../systems/input/controlsConfig';
import { input } from '../../systems/input/input';
import { padGlyph } from './padGlyphsHD';
import { onShortcut } from './uiKeys';

const device = signal(input.device);
input.deviceChanged.on((now) => {
  device.value = now;
});

/** A fixed key with its twin on the pad; fingers need neither. */
export function KeyPrompt({ code, pad }: { readonly code: KeyCode; readonly pad?: KeyCode }) {
  if (device.value === 'touch') return null;
  if (device.value === 'pad') return pad ? <kbd class="key">{padGlyph(pad) ?? buttonText(pad)}</kbd> : null;
  return <kbd class="key">{buttonText(code)}</kbd>;
}

/** The key that the player gave to an action, with what it does; nothing where the device in use has none for it. */
export function ActionPrompt({ action, label }: { readonly action: Action; readonly label: string }) {
  const { primary, secondary, pad } = readBindings()[action];
  const code = primary ?? secondary;
  if (!(device.value === 'keys' ? code : device.value === 'pad' && pad)) return null;
  return (
    <span class="prompt">
      <KeyPrompt code={code ?? ''} {...(pad ? { pad } : {})} /> {label}
    </span>
  );
}

/** Does something in its window by a key, a pad button or a press of the mouse. */
export function KeyButton(props: {
  readonly code: KeyCode;
  readonly pad: KeyCode;
  readonly label: string;
  readonly disabled?: boolean;
  onPress(): void;
}) {
  const { code, pad, label, disabled } = props;
  const button = useRef<HTMLButtonElement>(null);
  const latest = useRef(props);
  latest.current = props;
  useLayoutEffect(
    () =>
      onShortcut({
        code,
        pad,
        act: () => {
          // A window that lies under another one hears nothing.
          if (!latest.current.disabled && !button.current?.closest('[inert]')) latest.current.onPress();
        },
      }),
    [code, pad],
  );
  return (
    <button
      ref={button}
      type="button"
      class="prompt key-button"
      data-pad={pad}
      tabIndex={-1}
      disabled={disabled}
      onClick={() => latest.current.onPress()}
    >
      <KeyPrompt code={code} pad={pad} /> {label}
    </button>
  );
}
