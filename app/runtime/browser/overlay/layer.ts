/**
 * A layer over the page, in the look of the game: what a desktop would show as a window or a menu of its own. It is a
 * frame with a document to itself, so the page's styles, keys and gamepad layer have no part in it.
 */

import { attachMenuPad } from '../../../../src/ui/menu/menuPad';
import { OVERLAY_ID } from '../pagePort';
import style from './overlay.css?inline';

export interface Layer {
  readonly doc: Document;
  close(): void;
}

type Child = Node | string;

/** Builds an element; every text reaches the page as text. */
export function make<K extends keyof HTMLElementTagNameMap>(
  doc: Document,
  tag: K,
  attributes: Readonly<Record<string, string>> = {},
  ...children: readonly Child[]
): HTMLElementTagNameMap[K] {
  const element = doc.createElement(tag);
  for (const [name, value] of Object.entries(attributes)) element.setAttribute(name, value);
  element.append(...children);
  return element;
}

export function openLayer(kind: 'dialog' | 'menu', cancel: () => void): Layer {
  const host = document.createElement('dialog');
  const frame = document.createElement('iframe');
  frame.id = OVERLAY_ID;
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
  document.exitPointerLock();
  host.showModal();

  const doc = frame.contentDocument;
  const view = frame.contentWindow as (Window & typeof globalThis) | null;
  if (!doc || !view) throw new Error('[shell] The page takes no layer.');
  const sheet = new view.CSSStyleSheet();
  sheet.replaceSync(style);
  doc.adoptedStyleSheets = [sheet];
  doc.body.className = kind;
  doc.addEventListener('keydown', (event) => {
    if (event.key === 'Escape') cancel();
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
      host.close();
      host.remove();
    },
  };
}
