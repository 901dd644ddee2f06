/** Shows the key or pad button for something. */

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

/** A fixed key and its pad button. Nothing on touch screens. */
export function KeyPrompt({ code, pad }: { readonly code: KeyCode; readonly pad?: KeyCode }) {
  if (device.value === 'touch') return null;
  if (device.value === 'pad') return pad ? <kbd class="key">{padGlyph(pad) ?? buttonText(pad)}</kbd> : null;
  return <kbd class="key">{buttonText(code)}</kbd>;
}

/** The player's key for an action, with a label. Nothing if the current device has no key for it. */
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

/** A button in a window that also has a key and a pad button. */
export function KeyButton(props: {
  readonly code: KeyCode;
  readonly pad: KeyCode;
  /** A second key, which is not shown. */
  readonly also?: KeyCode | null;
  /** Left out by arrows and sticks: it works on the focused row, so the focus has to stay there. */
  readonly aside?: boolean;
  readonly label: string;
  readonly disabled?: boolean;
  onPress(): void;
}) {
  const { code, pad, also, aside, label, disabled } = props;
  const button = useRef<HTMLButtonElement>(null);
  const latest = useRef(props);
  latest.current = props;
  useLayoutEffect(() => {
    const act = () => {
      // Windows under another one ignore the key.
      if (!latest.current.disabled && !button.current?.closest('[inert]')) latest.current.onPress();
    };
    const stops = [
      onShortcut({ code, pad, act }),
      ...(also ? [onShortcut({ code: also, pad: '', act })] : []),
    ];
    return () => {
      for (const stop of stops) stop();
    };
  }, [code, pad, also]);
  return (
    <button
      ref={button}
      type="button"
      class="prompt key-button"
      data-pad={pad}
      data-aside={aside ? '' : undefined}
      tabIndex={-1}
      disabled={disabled}
      onClick={() => latest.current.onPress()}
    >
      <KeyPrompt code={code} pad={pad} /> {label}
    </button>
  );
}
