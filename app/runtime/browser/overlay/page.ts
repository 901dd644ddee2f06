/**
 * The shell's script in every page, in an isolated world that the page's scripts cannot access. It shows the
 * shell's dialogs, and blocks the browser's own keys.
 */

import type { FolderListing } from '../folders';
import { type FolderPickerOptions, pickFolder } from './folderPicker';
import { keepFromBrowser } from './keepFromBrowser';
import { menuBar } from './menuBar';
import { messageBox } from './messageBox';

export type OverlayMessage =
  { readonly keys: string } | { readonly list: string; readonly ticket: number } | { readonly moved: true };

/** Interval for checking the window's position, because moving it fires no event. */
const PLACE_CHECK_MS = 1000;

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
  keepFromBrowser(window, (keys) => post({ keys }));
  const placeNow = () => [screenX, screenY, outerWidth, outerHeight].join();
  let place = placeNow();
  setInterval(() => {
    if (place === placeNow()) return;
    place = placeNow();
    post({ moved: true });
  }, PLACE_CHECK_MS);
  // Disables the browser's context menu, which offers to save, print and reload the page.
  addEventListener('contextmenu', (event) => event.preventDefault());
}
