/**
 * A layer over the page for the shell's dialogs and menus. It is a frame with its own document, so that the
 * page's styles, keys and gamepad code do not affect it.
 */

import { SHELL_LAYER_EVENTS } from '../../../../src/core/shell';
import { attachMenuPad, domDoorUi } from '../../../../src/ui/parts/pad/menuPad';
import { nextFocus } from '../../../../src/ui/parts/pad/padWalk';
import { MENU_KEY } from '../keys';
import { OVERLAY_ID } from '../pagePort';
import { keepFromBrowser } from './keepFromBrowser';
import style from './overlay.css?inline';

export interface Layer {
  readonly doc: Document;
  close(): void;
}

const ARROWS = { ArrowUp: 'up', ArrowDown: 'down', ArrowLeft: 'left', ArrowRight: 'right' } as const;

/** The arrow keys move the focus, as a gamepad does. */
function walk(doc: Document, event: KeyboardEvent): void {
  const direction = ARROWS[event.key as keyof typeof ARROWS];
  if (!direction) return;
  event.preventDefault();
  const ui = domDoorUi(doc);
  const all = ui.candidates();
  const from = all.find(({ control }) => control === ui.active());
  const next = from ? nextFocus(from.rect, all, direction) : all[0];
  if (next) ui.focus(next.control);
}

export function openLayer(kind: 'dialog' | 'menu', cancel: () => void): Layer {
  const host = document.createElement('dialog');
  const frame = document.createElement('iframe');
  frame.id = OVERLAY_ID;
  // Read aloud before the dialog itself.
  frame.title = 'CVO Zuvuvu';
  const whole = {
    position: 'fixed',
    inset: '0',
    width: '100%',
    height: '100%',
    border: '0',
    background: 'none',
  };
  Object.assign(host.style, whole, { padding: '0', maxWidth: 'none', maxHeight: 'none', overflow: 'hidden' });
  Object.assign(frame.style, whole, { colorScheme: 'dark' });
  host.append(frame);
  document.body.append(host);
  // Before the pointer is released, so that the game does not open its own menu.
  dispatchEvent(new Event(SHELL_LAYER_EVENTS.opened));
  // The game may have requested the pointer lock just before, and get it only now.
  const freePointer = () => document.pointerLockElement && document.exitPointerLock();
  document.addEventListener('pointerlockchange', freePointer);
  document.exitPointerLock();
  host.showModal();

  const doc = frame.contentDocument;
  const view = frame.contentWindow as (Window & typeof globalThis) | null;
  if (!doc || !view) throw new Error('[shell] The page takes no layer.');
  const sheet = new view.CSSStyleSheet();
  sheet.replaceSync(style);
  doc.adoptedStyleSheets = [sheet];
  doc.body.className = kind;
  keepFromBrowser(view, (keys) => {
    if (kind === 'menu' && keys === MENU_KEY) cancel();
  });
  doc.addEventListener('keydown', (event) => {
    if (event.key === 'Escape') cancel();
    else walk(doc, event);
  });
  host.addEventListener('cancel', (event) => {
    event.preventDefault();
    cancel();
  });
  const detach = attachMenuPad({ doc, getPads: () => navigator.getGamepads(), focusStyle: false });
  frame.focus();
  return {
    doc,
    close() {
      detach();
      document.removeEventListener('pointerlockchange', freePointer);
      host.close();
      host.remove();
      dispatchEvent(new Event(SHELL_LAYER_EVENTS.closed));
    },
  };
}
