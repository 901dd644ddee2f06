/** A window: a heading, optional tabs, a scrolling body, and a footer with its keys. */

import type { ComponentChildren } from 'preact';
import { useLayoutEffect, useRef } from 'preact/hooks';
import type { Action } from '../../systems/input/actions';
import { readBindings } from '../../systems/input/bindings';
import { t } from '../words';
import { Button } from './button';
import { KeyPrompt } from './keyPrompt';
import { Tabs, type TabsProps } from './tabs';
import { onBack, onShortcut } from './uiKeys';
import { vars } from './vars';

export interface WindowProps<Id extends string> {
  readonly title: string;
  /** Smaller, beside the title of every page. */
  readonly subtitle?: string | undefined;
  /**
   * Called by Escape, B and the Close button. Without it the player can leave only by the window's own
   * buttons.
   */
  readonly onClose?: () => void;
  /** The label of the Close button, for example if it leads back to another window. */
  readonly closeLabel?: string;
  readonly tabs?: TabsProps<Id>;
  /** The current page, if the window has pages without tabs. A new page focuses its first control. */
  readonly page?: string;
  /** The action whose key opened the window; the same key closes it. */
  readonly action?: Action;
  /** A `small` window lies over the one below, which others hide. A `map` is as wide as the screen allows. */
  readonly size?: keyof typeof SIZES;
  /** As high as the screen allows. Large windows, maps and those with tabs always are; others are as high as their content. */
  readonly isTall?: boolean;
  /** Lies along the lower edge, so that the world stays in sight above it. What would be its footer is in the header. */
  readonly isLow?: boolean;
  /** Explains the signs of a map, at the right of the title. */
  readonly legend?: ComponentChildren;
  /** At the left of the footer: key prompts, totals, weight. */
  readonly footer?: ComponentChildren;
  readonly children?: ComponentChildren;
}

const SIZES = { small: '30rem', middle: '48rem', large: '62rem', map: '86rem' } as const;

/** Pad buttons that have a fixed use in every window: A, B, the shoulders, Start and the arrows. */
const WINDOW_BUTTONS = [0, 1, 4, 5, 9, 12, 13, 14, 15].map((button) => `Pad${button}`);

/**
 * The top window closes with Escape, B, or the key that opened it. The pad button that opened it also closes
 * it, unless it has a fixed use in windows: for example, an arrow opens the inventory and then moves its
 * focus.
 */
export function useWindowKeys(
  element: { readonly current: HTMLElement | null },
  onClose: (() => void) | undefined,
  action: Action | undefined,
): void {
  const leave = useRef(onClose);
  leave.current = onClose;
  // Registered only once, on opening: the order of registration is the order in which Escape closes windows.
  const canLeave = onClose !== undefined;
  // A window over this one may have no key to leave by.
  const act = () => !element.current?.closest('[inert]') && leave.current?.();
  useLayoutEffect(() => (canLeave ? onBack(act) : undefined), [canLeave]);
  useLayoutEffect(() => {
    if (!canLeave || !action) return;
    const { primary, secondary, pad } = readBindings()[action];
    const codes = [primary, secondary].filter((code) => code !== null);
    const button = pad === null || WINDOW_BUTTONS.includes(pad) ? '' : pad;
    const stops = codes.map((code) => onShortcut({ code, pad: button, act }));
    return () => {
      for (const stop of stops) stop();
    };
  }, [canLeave, action, element]);
}

export function Window<Id extends string = string>(props: WindowProps<Id>) {
  const {
    title,
    subtitle,
    page,
    action,
    onClose,
    closeLabel,
    tabs,
    size = 'middle',
    isTall = tabs !== undefined || size === 'large' || size === 'map',
    isLow = false,
    legend,
    footer,
    children,
  } = props;
  const body = useRef<HTMLDivElement>(null);
  useWindowKeys(body, onClose, action);
  // Focuses the first control when the window opens or its page changes. Synchronously, so that a quick key
  // press is not lost.
  useLayoutEffect(() => {
    if (body.current) body.current.scrollTop = 0;
    focusFirst(body.current);
  }, [tabs?.active, page]);
  const foot = (footer || onClose) && (
    <>
      <div class="prompt prompts">{footer}</div>
      {onClose && (
        <Button onPress={onClose}>
          <KeyPrompt does="leave" /> {closeLabel ?? t('menu.sheet.close')}
        </Button>
      )}
    </>
  );
  return (
    <section
      class={`window${isTall ? '' : ' fits'}${size === 'small' ? ' over' : ''}${isLow ? ' low' : ''}`}
      style={vars({ '--window-width': SIZES[size] })}
      role="dialog"
      aria-label={title || undefined}
    >
      {(title || tabs) && (
        <header>
          <h2>
            {title}
            {subtitle && <small> {subtitle}</small>}
          </h2>
          {tabs && <Tabs {...tabs} />}
          {legend}
          {isLow && foot}
        </header>
      )}
      <div class="body" ref={body}>
        {children}
      </div>
      {!isLow && foot && <footer>{foot}</footer>}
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
    // Closing is harmless, other buttons of a footer may not be.
    window?.querySelector('footer > .button') ??
    window?.querySelector(controls);
  if (!(first instanceof HTMLElement)) return;
  first.focus({ preventScroll: true });
  // On another page, the chosen row may be far down in the list.
  if (first.matches('button[data-first]')) first.scrollIntoView({ block: 'nearest' });
}
