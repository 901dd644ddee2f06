/**
 * Windows over the game, one above the other. The top one has the keys, the pointer and the pad.
 *
 *   showWindow((close) => <Window title={t('…')} onClose={close}>…</Window>);
 */

import { effect, signal } from '@preact/signals';
import { type ComponentChildren, render } from 'preact';
import { input } from '../../systems/input/input';
import { ensureEnhancedStyle } from '../skin/enhancedStyle';
import { ScreenLetters } from './screenLetters';
import { attachUiKeys, isUnread, onPadWrites, windowsChanged } from './uiKeys';

interface OpenWindow {
  readonly id: number;
  readonly content: (close: () => void) => ComponentChildren;
  readonly close: () => void;
}

const open = signal<readonly OpenWindow[]>([]);
/** The player writes in the chat: windows that open meanwhile wait unseen. */
const isHeldBack = signal(false);
let nextId = 1;
/** Far more than can be open: a window that opens itself again must not hold the page. */
const MOST_CLOSED = 100;
let mounted = false;

/**
 * Puts a window on top, and returns the function that closes it. One that may come up unasked, in the middle of play,
 * ignores presses at first.
 */
export function showWindow(
  content: OpenWindow['content'],
  onClose?: () => void,
  mayComeUnasked = false,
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
    // After the window is gone and the one beneath it can be focused again.
    requestAnimationFrame(() => {
      if (cameFrom instanceof HTMLElement && cameFrom.isConnected) cameFrom.focus({ preventScroll: true });
    });
  };
  open.value = [...open.value, { id, content, close }];
  return close;
}

/** The player is taken elsewhere: whatever was said or chosen here is over. */
export function closeAllWindows(): void {
  // A box may bring up the next one as it closes.
  for (let closed = 0; open.value.length > 0 && closed < MOST_CLOSED; closed++) open.value.at(-1)!.close();
}

export const anyWindowOpen = (): boolean => open.value.length > 0 || isHeldBack.value;

/** Lets windows wait until the returned function is called: what the player writes must not answer them. */
export function holdWindowsBack(): () => void {
  isHeldBack.value = true;
  return () => {
    isHeldBack.value = false;
    windowsChanged(open.value.length > 0);
  };
}

/** Keeps the focus out of a page's element while windows lie over it, until the answer is called. */
export const inertUnderWindows = (element: HTMLElement): (() => void) =>
  effect(() => {
    element.inert = anyWindowOpen();
  });

function mount(): void {
  if (mounted) return;
  mounted = true;
  ensureEnhancedStyle();
  attachUiKeys();
  onPadWrites((field) => showWindow((close) => <ScreenLetters field={field} close={close} />));
  const root = document.createElement('div');
  root.className = 'skin';
  root.style.cssText = 'position:fixed;inset:0;z-index:100;pointer-events:none';
  document.body.append(root);
  render(<Layers />, root);
}

function Layers() {
  const top = open.value.length - 1;
  if (isHeldBack.value) return null;
  return (
    <>
      {open.value.map((window, index) => (
        <div
          key={window.id}
          class="layer"
          style={{ pointerEvents: 'auto' }}
          inert={index < top}
          data-unread={isUnread.value || undefined}
        >
          {window.content(window.close)}
        </div>
      ))}
    </>
  );
}
