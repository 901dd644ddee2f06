/**
 * The shell's own script in every page of its windows, in a world that the page's scripts cannot reach: it draws
 * what the shell has to ask, and keeps the browser's keys from the game.
 */

import type { FolderListing } from '../folders';
import { keysOf } from '../keys';
import { type FolderPickerOptions, pickFolder } from './folderPicker';
import { menuBar } from './menuBar';
import { messageBox } from './messageBox';

export type OverlayMessage =
  { readonly keys: string } | { readonly list: string; readonly ticket: number } | { readonly moved: true };

/** No event tells that a window was moved. */
const PLACE_LOOK_MS = 1000;

declare const corvelOverlayPost: (text: string) => void;

const post = (message: OverlayMessage) => corvelOverlayPost(JSON.stringify(message));

const waiting = new Map<number, (listing: FolderListing) => void>();
let tickets = 0;

const overlay = {
  messageBox,
  menuBar,
  pickFolder: (options: FolderPickerOptions) =>
    pickFolder(options, (folder) => {
      const ticket = ++tickets;
      post({ list: folder, ticket });
      return new Promise((resolve) => waiting.set(ticket, resolve));
    }),
  listed(ticket: number, listing: FolderListing): void {
    waiting.get(ticket)?.(listing);
    waiting.delete(ticket);
  },
};

export type OverlayPage = typeof overlay;

if (window === window.top) {
  Object.assign(globalThis, { corvelOverlay: overlay });
  const take = (event: KeyboardEvent) => {
    const keys = keysOf(event, document.pointerLockElement !== null);
    if (!keys) return;
    event.preventDefault();
    if (!keys.shell) return;
    // The game would hear Enter in Alt+Enter, and open its chat.
    event.stopImmediatePropagation();
    if (!event.repeat) post({ keys: keys.name });
  };
  addEventListener('keydown', take, true);
  // Whoever sneaks with Ctrl held and turns the wheel would make the whole page larger, for good.
  const keepSize = (event: WheelEvent) => event.ctrlKey && event.preventDefault();
  addEventListener('wheel', keepSize, { capture: true, passive: false });
  const placeNow = () => [screenX, screenY, outerWidth, outerHeight].join();
  let place = placeNow();
  setInterval(() => {
    if (place === placeNow()) return;
    place = placeNow();
    post({ moved: true });
  }, PLACE_LOOK_MS);
  // The browser's own menu offers to save, print and reload the game.
  addEventListener('contextmenu', (event) => event.preventDefault());
}
