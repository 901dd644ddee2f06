/** Shows the key or pad button for something. */

import { signal } from '@preact/signals';
import { useLayoutEffect, useRef } from 'preact/hooks';
import type { Action, KeyCode } from '../../systems/input/actions';
import { readBindings } from '../../systems/input/bindings';
import { buttonText } from '../../systems/input/controlsConfig';
import { input } from '../../systems/input/input';
import { WINDOW_KEYS, type WindowKey } from '../../systems/input/windowKeys';
import { padGlyph } from './padGlyphsHD';
import { onShortcut } from './uiKeys';

const device = signal(input.device);
input.deviceChanged.on((now) => {
  device.value = now;
});

interface Key {
  readonly code: KeyCode;
  readonly pad: KeyCode;
}

function KeySign({ code, pad }: Key) {
  if (device.value === 'touch') return null;
  if (device.value === 'pad') return pad ? <kbd class="key">{padGlyph(pad) ?? buttonText(pad)}</kbd> : null;
  return code ? <kbd class="key">{buttonText(code)}</kbd> : null;
}

/** A key of all windows, or its pad button. Touch screens show `onTouch` instead, if anything. */
export const KeyPrompt = ({ does, onTouch }: { readonly does: WindowKey; readonly onTouch?: string }) =>
  device.value === 'touch' ? onTouch : <KeySign {...WINDOW_KEYS[does]} />;

/** What Enter does with the focused control. Nothing on touch screens. */
export const ChoosePrompt = ({ label }: { readonly label: string }) =>
  device.value === 'touch' ? null : (
    <span class="prompt">
      <KeyPrompt does="choose" /> {label}
    </span>
  );

/** The player's key and pad button for an action. Empty if there is none. */
function keyOf(action: Action): Key {
  const { primary, secondary, pad } = readBindings()[action];
  return { code: primary ?? secondary ?? '', pad: pad ?? '' };
}

/** The player's key for an action. Nothing if the current device has none. */
export const ActionKey = ({ action }: { readonly action: Action }) => <KeySign {...keyOf(action)} />;

/** The player's key for an action, with a label. Nothing if the current device has no key for it. */
export function ActionPrompt({ action, label }: { readonly action: Action; readonly label: string }) {
  const key = keyOf(action);
  if (!(device.value === 'keys' ? key.code : device.value === 'pad' && key.pad)) return null;
  return (
    <span class="prompt">
      <KeySign {...key} /> {label}
    </span>
  );
}

/** A button in a window that also has a key and a pad button: one of all windows, or the one of an action. */
export function KeyButton(props: {
  readonly does: WindowKey | { readonly action: Action };
  /** A second key, which is not shown. */
  readonly also?: KeyCode | null;
  /** Left out by arrows and sticks: it works on the focused row, so the focus has to stay there. */
  readonly aside?: boolean;
  /** The window's main button, drawn as a seal. */
  readonly main?: boolean;
  readonly label: string;
  readonly disabled?: boolean;
  onPress(): void;
}) {
  const { does, also, aside, main, label, disabled } = props;
  const { code, pad } = typeof does === 'string' ? WINDOW_KEYS[does] : keyOf(does.action);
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
      class={main ? 'choosable button main' : 'prompt key-button'}
      data-pad={pad}
      data-aside={aside ? '' : undefined}
      tabIndex={-1}
      disabled={disabled}
      onClick={() => latest.current.onPress()}
    >
      <KeySign code={code} pad={pad} /> {label}
    </button>
  );
}
