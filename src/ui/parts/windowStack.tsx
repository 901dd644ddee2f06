/**
 * A stack of windows over the game. The top one receives keys, pointer and pad.
 *
 *   showWindow((close) => <Window title={t('…')} onClose={close}>…</Window>);
 */

import { effect, signal } from '@preact/signals';
import { type ComponentChildren, render } from 'preact';
import { input } from '../../systems/input/input';
import { ensureEnhancedStyle } from '../skin/enhancedStyle';
import { ScreenLetters } from './screenLetters';
import { attachUiKeys, isInputIgnored, onPadTextField, windowsChanged } from './uiKeys';

interface WindowOptions {
  /** It may open in the middle of play, so it ignores input for a moment. */
  readonly mayComeUnasked?: boolean;
  /** It does not belong to the place where the player is: see `closeWindowsHere`. */
  readonly staysOnJourneys?: boolean;
}

interface OpenWindow {
  readonly id: number;
  readonly content: (close: () => void) => ComponentChildren;
  readonly close: () => void;
  readonly staysOnJourneys: boolean;
}

const open = signal<readonly OpenWindow[]>([]);
/** True while the player writes in the chat: new windows stay hidden until then. */
const areNewWindowsHidden = signal(false);
let nextId = 1;
/** Prevents an endless loop if a window reopens itself whenever it is closed. */
const MAX_CLOSED = 100;
let mounted = false;

/** Opens a window on top. Returns the function that closes it. */
export function showWindow(
  content: OpenWindow['content'],
  onClose?: () => void,
  { mayComeUnasked = false, staysOnJourneys = false }: WindowOptions = {},
): () => void {
  mount();
  const id = nextId++;
  windowsChanged(mayComeUnasked && input.playing);
  const release = input.openWindow();
  const cameFrom = document.activeElement;
  const close = () => {
    if (!open.value.some((window) => window.id === id)) return;
    open.value = open.value.filter((window) => window.id !== id);
    windowsChanged();
    release();
    onClose?.();
    // After the window is gone and the one below can be focused again.
    requestAnimationFrame(() => {
      if (cameFrom instanceof HTMLElement && cameFrom.isConnected) cameFrom.focus({ preventScroll: true });
    });
  };
  open.value = [...open.value, { id, content, close, staysOnJourneys }];
  return close;
}

function closeWhile(next: () => OpenWindow | undefined): void {
  // Closing a window may open the next one.
  for (let closed = 0; closed < MAX_CLOSED; closed++) {
    const window = next();
    if (!window) return;
    window.close();
  }
}

/** For when the player dies or leaves the game. */
export const closeAllWindows = (): void => closeWhile(() => open.value.at(-1));

/** For when the player is moved elsewhere: conversations and choices end, messages stay until they have been read. */
export const closeWindowsHere = (): void =>
  closeWhile(() => open.value.findLast(({ staysOnJourneys }) => !staysOnJourneys));

export const anyWindowOpen = (): boolean => open.value.length > 0 || areNewWindowsHidden.value;

/**
 * Hides new windows until the returned function is called, so that text typed in the chat does not operate
 * them.
 */
export function hideNewWindows(): () => void {
  areNewWindowsHidden.value = true;
  return () => {
    areNewWindowsHidden.value = false;
    windowsChanged(open.value.length > 0);
  };
}

/** Makes an element inert while windows are open. Returns the unsubscribe function. */
export const inertUnderWindows = (element: HTMLElement): (() => void) =>
  effect(() => {
    element.inert = anyWindowOpen();
  });

function mount(): void {
  if (mounted) return;
  mounted = true;
  ensureEnhancedStyle();
  attachUiKeys();
  onPadTextField((field) => showWindow((close) => <ScreenLetters field={field} close={close} />));
  const root = document.createElement('div');
  root.className = 'skin';
  root.style.cssText = 'position:fixed;inset:0;z-index:100;pointer-events:none';
  document.body.append(root);
  render(<Layers />, root);
}

function Layers() {
  const top = open.value.length - 1;
  if (areNewWindowsHidden.value) return null;
  return (
    <>
      {open.value.map((window, index) => (
        <div
          key={window.id}
          class="layer"
          style={{ pointerEvents: 'auto' }}
          inert={index < top}
          data-unread={isInputIgnored.value || undefined}
        >
          {window.content(window.close)}
        </div>
      ))}
    </>
  );
}
