/** A window: a sheet of vellum with a heading, maybe tabs, a body that scrolls, and the keys that work in it. */

import type { ComponentChildren } from 'preact';
import { useLayoutEffect, useRef } from 'preact/hooks';
import type { Action } from '../../systems/input/actions';
import { readBindings } from '../../systems/input/bindings';
import { t } from '../words';
import { Button } from './button';
import { KeyPrompt } from './keyPrompt';
import { type Tab, Tabs } from './tabs';
import { onBack, onShortcut } from './uiKeys';
import { vars } from './vars';

export interface WindowProps<Id extends string> {
  readonly title: string;
  /** What Escape, B and the Close button do; without it the window stays until its buttons are used. */
  readonly onClose?: () => void;
  /** What that button is called, when it leads back rather than out. */
  readonly closeLabel?: string;
  readonly tabs?: { readonly list: readonly Tab<Id>[]; readonly active: Id; onSelect(id: Id): void };
  /** What it shows, where it turns its pages by itself: each begins at its first control, as a tab does. */
  readonly page?: string;
  /** The action whose key opened the window; the same key closes it. */
  readonly action?: Action;
  /** `small` is as high as what it holds. */
  readonly size?: 'small' | 'middle' | 'large';
  /** At the left of the bottom line: key prompts, sums, a weight. */
  readonly footer?: ComponentChildren;
  readonly children?: ComponentChildren;
}

const SIZES = { small: '30rem', middle: '48rem', large: '62rem' } as const;

/** Buttons that do the same in every window: A, B, the shoulders, Start and the cross. */
const WINDOW_BUTTONS = [0, 1, 4, 5, 9, 12, 13, 14, 15].map((button) => `Pad${button}`);

/**
 * Escape, B and the key that opened a window close it, as long as no other one lies over it. So does the pad's button,
 * unless it has a use in windows: the cross opens the inventory, and then walks through it.
 */
export function useWindowKeys(
  element: { readonly current: HTMLElement | null },
  onClose: (() => void) | undefined,
  action: Action | undefined,
): void {
  const leave = useRef(onClose);
  leave.current = onClose;
  // Once, as it opens: the order of the windows is the order in which Escape closes them.
  const canLeave = onClose !== undefined;
  useLayoutEffect(() => (canLeave ? onBack(() => leave.current?.()) : undefined), [canLeave]);
  useLayoutEffect(() => {
    if (!canLeave || !action) return;
    const { primary, secondary, pad } = readBindings()[action];
    const act = () => !element.current?.closest('[inert]') && leave.current?.();
    const codes = [primary, secondary].filter((code) => code !== null);
    const button = pad === null || WINDOW_BUTTONS.includes(pad) ? '' : pad;
    const stops = codes.map((code) => onShortcut({ code, pad: button, act }));
    return () => {
      for (const stop of stops) stop();
    };
  }, [canLeave, action, element]);
}

export function Window<Id extends string = string>(props: WindowProps<Id>) {
  const { title, page, action, onClose, closeLabel, tabs, size = 'middle', footer, children } = props;
  const body = useRef<HTMLDivElement>(null);
  useWindowKeys(body, onClose, action);
  // A window that opens, or turns to another tab or page, begins at its first control.
  // At once, not after the next picture: a quick key must not be lost.
  useLayoutEffect(() => focusFirst(body.current), [tabs?.active, page]);
  return (
    <section
      class={size === 'small' ? 'window fits' : 'window'}
      style={vars({ '--window-width': SIZES[size] })}
      role="dialog"
      aria-label={title}
    >
      {(title || tabs) && (
        <header>
          <h2>{title}</h2>
          {tabs && <Tabs {...tabs} />}
        </header>
      )}
      <div class="body" ref={body}>
        {children}
      </div>
      {(footer || onClose) && (
        <footer>
          <div class="prompt" style={{ flex: 1, flexWrap: 'wrap' }}>
            {footer}
          </div>
          {onClose && (
            <Button onPress={onClose}>
              <KeyPrompt code="Escape" pad="Pad1" /> {closeLabel ?? t('menu.sheet.close')}
            </Button>
          )}
        </footer>
      )}
    </section>
  );
}

/** Focuses the control marked `data-first`, or else the first one. */
export function focusFirst(body: HTMLElement | null): void {
  const controls = 'button:not(:disabled), input, [tabindex="0"]';
  const window = body?.closest('.window, .art-window');
  const first =
    window?.querySelector('[data-first]') ??
    body?.querySelector(controls) ??
    window?.querySelector('[role=tab][aria-selected=true], [aria-pressed=true]') ??
    window?.querySelector(controls);
  if (first instanceof HTMLElement) first.focus({ preventScroll: true });
}
